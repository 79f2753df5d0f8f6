using Kestry.UI.Scrollers;

namespace Kestry.Tests.Touch.Scrolling;

/// <summary>Lists of all kinds, pulled, flung and sent at random, while their items and the shape of their page change.</summary>
public sealed class RandomListTests : IDisposable
{
    private const int Acts = 12;

    private readonly Play _play = new();
    private Random _dice = new(0);
    private Tray<ScrollItemController> _tray = null!;
    private float _half;                                     // of the view
    private int _made;

    private ScrollItemController List => _tray.List;
    private List<ScrollDataItem> Items => List.ScrollData!.ComponentList;

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Whatever_happens_a_list_at_rest_is_full_and_a_tap_means_what_lies_under_the_finger()
    {
        for (int seed = 0; seed < 60; seed++)
        {
            _play.Restart();
            _dice = new(seed);
            Make();
            var story = $"seed {seed}:";
            for (int i = 0; i < Acts; i++)
            {
                Look(story);
                story += " " + Act();
                Rest();
            }
            Look(story);
            for (int item = 0; item < Items.Count; item++) Assert.True(CanBeTapped(item), $"{story}: nobody can tap {item}");
        }
    }

    private void Make()
    {
        _made = 0;
        _tray = new(_play, 1, _dice.Next(2) == 0, list =>
        {
            list.ScrollBehaviourType = (ScrollItemBehaviour)_dice.Next(3);
            (list.IsLoopable, list.SnapItems, list.FirstItemAtBegin, list.EvenlySpaceNonScrollable) = (_dice.Next(4) == 0, _dice.Next(4) == 0, _dice.Next(3) > 0, _dice.Next(3) > 0);
            list.SnapSpeed = _dice.Next(2) * 800;
            list.FirstItemAtBegin |= list.IsLoopable;        // of a short one without ends that stands around its centre, an end may stick out
        });
        for (int i = _dice.Next(25); i >= 0; i--) AddItem();
        Objects.DestroyNow(Items[0].Object);
        Reshape();
        List.ResetScrollController();
    }

    private void AddItem()
    {
        var item = Objects.New($"Item{1000 + _made}", List.ScrollData!.Transform).Add<ScrollDataItem>();
        (item.ItemID, item.ToBeDisplayed) = ($"{1000 + _made++}", Objects.New("Picture", item.Transform));
        float length = List.SnapItems ? 90 : _dice.Next(2, 17) * 10;       // the middle of one must not be farther away than the end of the list
        item.ToBeDisplayed.Add<BoxCollider>().Size = List.IsVertical ? new(90, length, 1) : new(length, 90, 1);
        List.ScrollData = List.ScrollData;
    }

    private void Reshape()
    {
        _half = _dice.Next(10, 33) * 10;
        (List.BeginClippingPoint!.Position, List.EndClippingPoint!.Position) = (_tray.Way(-_half), _tray.Way(_half));
        Objects.Find("Surface")!.Get<BoxCollider>()!.Size = new(List.IsVertical ? 120 : 2 * _half + 100, List.IsVertical ? 2 * _half + 100 : 120, 1);
    }

    private string Act()
    {
        int item = _dice.Next(Items.Count);
        switch (_dice.Next(6))
        {
            case 0: List.ScrollTo(_dice.Next(300, 2000), item, true, false); return $"to {item}";
            case 1: List.SnapToItem(item); return $"at {item}";
            case 2: return Change();
            default:
                float from = _dice.Next((int)-_half + 5, (int)_half - 5), to = from + _dice.Next(-400, 400);
                _play.Hand.Drag(_tray.Point(from), _tray.Point(to), _dice.Next(1, 15));
                var pull = $"{from}>{to}";
                if (_dice.Next(4) == 0) pull += " while " + Change();
                _play.Hand.Lift();
                return pull;
        }
    }

    private string Change()
    {
        int item = _dice.Next(Items.Count), kind = _dice.Next(4);
        if (kind == 0) AddItem();
        else if (kind > 1 || Items.Count == 1) Reshape();
        else
        {
            Objects.DestroyNow(Items[item].Object);
            List.ResetScrollController();
        }
        return kind == 0 ? "one comes" : kind > 1 ? $"half the view becomes {_half}" : $"{item} goes";
    }

    private void Rest()
    {
        _tray.Rest();
        _play.Step(2);
    }

    /// <summary>From the beginning of the view to its end.</summary>
    private List<(int Item, float From, float To)> Seen()
    {
        var seen = new List<(int Item, float From, float To)>();
        foreach (var holder in List.ItemContainers)
        {
            var bounds = holder.Need<BoxCollider>().Bounds;
            var (from, to) = List.IsVertical ? (-bounds.Max.Y, -bounds.Min.Y) : (bounds.Min.X, bounds.Max.X);
            if (to > 1 - _half && from < _half - 1) seen.Add((Items.IndexOf(holder.Need<ItemContainer>().ScrollDataItem!), from, to));
        }
        seen.Sort(static (a, b) => a.From.CompareTo(b.From));
        return seen;
    }

    private void Look(string story)
    {
        var seen = Seen();
        story += $" [{string.Join(' ', seen)}]";
        for (int i = 1; i < seen.Count; i++)
        {
            Assert.True((seen[i - 1].Item + 1) % Items.Count == seen[i].Item, story);
            Assert.True(Math.Abs(seen[i].From - seen[i - 1].To - List.PaddingPerItem) < 1, story);
        }
        float edge = _half - List.PaddingPerItem - 2;
        bool isWhole = !List.IsScrollable && seen.Count == Items.Count;
        Assert.True(isWhole || List.IsLoopable || seen[0].From < -edge && seen[^1].To > edge, story);

        float finger = _dice.Next((int)-_half + 3, (int)_half - 3);
        if (seen.Exists(item => Math.Abs(item.From - finger) < 2 || Math.Abs(item.To - finger) < 2)) return;
        int under = seen.FindIndex(item => item.From < finger && item.To > finger);
        Assert.True(Tap(finger) == (under < 0 ? null : Items[seen[under].Item].ItemID), $"{story} {finger}");
    }

    /// <summary>Who was meant.</summary>
    private string? Tap(float place)
    {
        _tray.Notes.TakeEvents();
        _play.Hand.Tap(_tray.Point(place));
        var heard = _tray.Notes.TakeEvents().Split(' ').FirstOrDefault(static note => note.StartsWith("tap", StringComparison.Ordinal));
        Rest();
        return heard?[3..];
    }

    private bool CanBeTapped(int item)
    {
        for (int pull = 0; pull < 80; pull++)
        {
            var seen = Seen();
            var (_, from, to) = seen.Find(one => one.Item == item);
            if (Math.Min(to, _half) - Math.Max(from, -_half) > 12) return Tap((Math.Min(to, _half) + Math.Max(from, -_half)) / 2) == Items[item].ItemID;
            float way = Math.Min(_half, 40 + pull % 12 * 10) * (List.IsLoopable || item > seen[0].Item ? 1 : -1);         // farther, if that was not enough
            _play.Hand.Drag(_tray.Point(way), _tray.Point(-way));
            _play.Step(2);                                   // it is not flung
            _play.Hand.Move(_tray.Point(-way));
            _play.Hand.Lift();
            Rest();
        }
        return false;
    }
}
