using Kestry.UI.Scrollers;

namespace Kestry.Tests.Touch.Scrolling;

/// <summary>
/// Drags and scrolls lists of all kinds at random, while their items and the size of their view change.
/// </summary>
public sealed class RandomListTests : IDisposable
{
    private const int StepCount = 12;

    private readonly Play _play = new();
    private Random _dice = new(0);
    private Tray<ScrollItemController> _tray = null!;
    private float _halfLength;                               // half the length of the view
    private int _createdItems;

    private ScrollItemController List => _tray.List;
    private List<ScrollDataItem> Items => List.ScrollData!.ComponentList;

    public void Dispose() => _play.Dispose();

    [Fact]
    public void List_at_rest_is_filled_and_detects_taps_after_random_actions()
    {
        for (int seed = 0; seed < 60; seed++)
        {
            _play.Restart();
            _dice = new(seed);
            CreateList();
            var history = $"seed {seed}:";
            for (int i = 0; i < StepCount; i++)
            {
                CheckView(history);
                history += " | " + DoRandomAction();
                WaitUntilStopped();
            }
            CheckView(history);
            for (int item = 0; item < Items.Count; item++) Assert.True(CanBeTapped(item), $"{history}: item {item} cannot be tapped");
        }
    }

    private void CreateList()
    {
        _createdItems = 0;
        _tray = new(_play, 1, _dice.Next(2) == 0, list =>
        {
            list.ScrollBehaviourType = (ScrollItemBehaviour)_dice.Next(3);
            list.IsLoopable = _dice.Next(4) == 0;
            list.SnapItems = _dice.Next(4) == 0;
            list.FirstItemAtBegin = _dice.Next(3) > 0;
            list.EvenlySpaceNonScrollable = _dice.Next(3) > 0;
            list.SnapSpeed = _dice.Next(2) * 800;
            // With the first item at the centre of the view, a short looping list could extend beyond the view.
            list.FirstItemAtBegin |= list.IsLoopable;
        });
        for (int i = _dice.Next(25); i >= 0; i--) AddItem();
        Objects.DestroyNow(Items[0].Object);
        Reshape();
        List.ResetScrollController();
    }

    private void AddItem()
    {
        var item = Objects.New($"Item{1000 + _createdItems}", List.ScrollData!.Transform).Add<ScrollDataItem>();
        (item.ItemID, item.ToBeDisplayed) = ($"{1000 + _createdItems++}", Objects.New("Picture", item.Transform));
        // If the items had different lengths, the end of the list could keep one from snapping to the centre.
        float length = List.SnapItems ? 90 : _dice.Next(2, 17) * 10;
        item.ToBeDisplayed.Add<BoxCollider>().Size = List.IsVertical ? new(90, length, 1) : new(length, 90, 1);
        List.ScrollData = List.ScrollData;
    }

    private void Reshape()
    {
        _halfLength = _dice.Next(10, 33) * 10;
        List.BeginClippingPoint!.Position = _tray.Offset(-_halfLength);
        List.EndClippingPoint!.Position = _tray.Offset(_halfLength);
        var length = 2 * _halfLength + 100;
        Objects.Find("Surface")!.Get<BoxCollider>()!.Size = List.IsVertical ? new(120, length, 1) : new(length, 120, 1);
    }

    private string DoRandomAction()
    {
        int item = _dice.Next(Items.Count);
        switch (_dice.Next(6))
        {
            case 0: List.ScrollTo(_dice.Next(300, 2000), item, true, false); return $"scroll to {item}";
            case 1: List.SnapToItem(item); return $"snap to {item}";
            case 2: return DoRandomChange();
            default:
                float from = _dice.Next((int)-_halfLength + 5, (int)_halfLength - 5), to = from + _dice.Next(-400, 400);
                _play.Hand.Drag(_tray.Point(from), _tray.Point(to), _dice.Next(1, 15));
                var drag = $"drag from {from} to {to}";
                if (_dice.Next(4) == 0) drag += ", and before its end " + DoRandomChange();
                _play.Hand.Lift();
                return drag;
        }
    }

    private string DoRandomChange()
    {
        int item = _dice.Next(Items.Count), kind = _dice.Next(4);
        if (kind == 0) AddItem();
        else if (kind > 1 || Items.Count == 1) Reshape();
        else
        {
            Objects.DestroyNow(Items[item].Object);
            List.ResetScrollController();
        }
        return kind == 0 ? "add an item" : kind > 1 ? $"set half the view length to {_halfLength}" : $"remove item {item}";
    }

    private void WaitUntilStopped()
    {
        _tray.WaitUntilStopped();
        _play.Step(2);
    }

    /// <summary>Returns the visible items in their order.</summary>
    /// <remarks>Leaves out items that extend into the view by less than 1 unit.</remarks>
    private List<(int Item, float From, float To)> GetVisibleItems()
    {
        var visible = new List<(int Item, float From, float To)>();
        foreach (var holder in List.ItemContainers)
        {
            var bounds = holder.Need<BoxCollider>().Bounds;
            var (from, to) = List.IsVertical ? (-bounds.Max.Y, -bounds.Min.Y) : (bounds.Min.X, bounds.Max.X);
            bool isVisible = to > 1 - _halfLength && from < _halfLength - 1;
            if (isVisible) visible.Add((Items.IndexOf(holder.Need<ItemContainer>().ScrollDataItem!), from, to));
        }
        visible.Sort(static (a, b) => a.From.CompareTo(b.From));
        return visible;
    }

    private void CheckView(string history)
    {
        var visible = GetVisibleItems();
        history += $" [{string.Join(' ', visible)}]";
        for (int i = 1; i < visible.Count; i++)
        {
            Assert.True((visible[i - 1].Item + 1) % Items.Count == visible[i].Item, history);
            Assert.True(Math.Abs(visible[i].From - visible[i - 1].To - List.PaddingPerItem) < 1, history);
        }
        float edge = _halfLength - List.PaddingPerItem - 2;
        bool isWhole = !List.IsScrollable && visible.Count == Items.Count;
        Assert.True(isWhole || List.IsLoopable || visible[0].From < -edge && visible[^1].To > edge, history);

        float position = _dice.Next((int)-_halfLength + 3, (int)_halfLength - 3);
        if (visible.Exists(item => Math.Abs(item.From - position) < 2 || Math.Abs(item.To - position) < 2)) return;
        int under = visible.FindIndex(item => item.From < position && item.To > position);
        Assert.True(Tap(position) == (under < 0 ? null : Items[visible[under].Item].ItemID), $"{history} {position}");
    }

    /// <summary>Taps a position, and returns the ID of the item that the list has reported.</summary>
    /// <remarks>Null if there was none.</remarks>
    private string? Tap(float position)
    {
        _tray.Recorder.TakeEvents();
        _play.Hand.Tap(_tray.Point(position));
        var events = _tray.Recorder.TakeEvents().Split(' ');
        var tapped = Array.Find(events, static entry => entry.StartsWith("tap", StringComparison.Ordinal));
        WaitUntilStopped();
        return tapped?[3..];
    }

    private bool CanBeTapped(int item)
    {
        for (int drag = 0; drag < 80; drag++)
        {
            var visible = GetVisibleItems();
            var (_, from, to) = visible.Find(candidate => candidate.Item == item);
            float begin = Math.Max(from, -_halfLength);
            float end = Math.Min(to, _halfLength);
            if (end - begin > 12) return Tap((end + begin) / 2) == Items[item].ItemID;
            bool isAhead = List.IsLoopable || item > visible[0].Item;
            // Each attempt drags farther than the one before.
            float distance = Math.Min(_halfLength, 40 + drag % 12 * 10) * (isAhead ? 1 : -1);
            _play.Hand.Drag(_tray.Point(distance), _tray.Point(-distance));
            _play.Step(2);                                   // pause, so that the list does not continue to scroll
            _play.Hand.Move(_tray.Point(-distance));
            _play.Hand.Lift();
            WaitUntilStopped();
        }
        return false;
    }
}
