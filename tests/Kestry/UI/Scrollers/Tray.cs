using Kestry.TouchInput;
using Kestry.UI.Scrollers;

namespace Kestry.Tests.Touch.Scrolling;

/// <summary>Records the events that a list sends to its <see cref="ItemManager"/>.</summary>
public sealed class TrayEventRecorder : ItemManager
{
    public readonly List<string> Events = [];
    public bool IsPaused { get; set; }
    public bool RecordsSelections { get; set; }

    public string TakeEvents()
    {
        var events = string.Join(" ", Events);
        Events.Clear();
        return events;
    }

    protected override void OnItemTouchTap(ItemContainer container) => Record("tap", container.ItemID);
    protected override void OnItemTouchDrop(ItemContainer container) => Record("drop", container.ItemID);

    protected override void OnScrollSelectItem(ScrollDataItem? item)
    {
        if (RecordsSelections) Record("selected", item?.ItemID ?? "");
    }

    protected override void OnScrollStarted(ScrollDataItem? item) => Record("started");
    protected override void OnScrollFinished() => Record("finished");

    private void Record(string eventName, string itemId = "")
    {
        if (!IsPaused) Events.Add(eventName + itemId);
    }
}

/// <summary>
/// A tray at the centre of a screen of 1280 × 720 pixels, on which one pixel is one unit. Its view is 500 long, and its
/// items have a length of 90 and gaps of 10.
/// </summary>
public sealed class Tray<T> where T : ScrollItemController, new()
{
    public const float Pitch = 100;

    private readonly Play _play;

    public Tray(Play play, int items = 20, bool isVertical = false, Action<T>? setUp = null)
    {
        _play = play;
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -100);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 360);
        _ = TouchManager.Instance;

        var data = Objects.New("Items");
        for (int i = 0; i < items; i++)
        {
            var itemObject = Objects.New($"Item{i:000}", data.Transform);
            var item = itemObject.Add<Kestry.UI.Scrollers.Draggable.DraggableScrollDataItem>();
            item.ItemID = i.ToString();
            item.ToBeDisplayed = Objects.New("Picture", item.Transform);
            item.ToBeDisplayed.Add<BoxCollider>().Size = new(90, 90, 1);
        }

        var tray = Objects.New("Tray");
        tray.SetActive(false);
        List = tray.Add<T>();
        List.IsVertical = isVertical;
        List.BeginClippingPoint = Objects.New("Begin", tray.Transform).Transform;
        List.EndClippingPoint = Objects.New("End", tray.Transform).Transform;
        List.BeginClippingPoint.Position = Offset(-250);
        List.EndClippingPoint.Position = Offset(250);
        List.FixedPadding = 10;
        setUp?.Invoke(List);
        tray.SetActive(true);
        List.ScrollData = data.Add<ScrollData>();
        Recorder = Objects.New("Notes").Add<TrayEventRecorder>();
        List.RegisterObserver(Recorder);

        var surface = Objects.New("Surface");
        surface.SetActive(false);
        surface.Transform.Position = new(0, 0, -10);
        surface.Add<BoxCollider>().Size = isVertical ? new(120, 600, 1) : new(600, 120, 1);
        var touch = surface.Add<ScrollTouchController>();
        touch.ScrollItemController = List;
        surface.SetActive(true);
        play.Step(2);
        Recorder.Events.Clear();
    }

    public T List { get; }
    public TrayEventRecorder Recorder { get; }

    /// <summary>Returns the offset for a distance along the list. Positive distances lead to later items.</summary>
    public Vector3 Offset(float along) => List.IsVertical ? new(0, -along, 0) : new(along, 0, 0);

    public Vector2 Point(float along, float across = 0)
    {
        var sideways = List.IsVertical ? new Vector2(across, 0) : new(0, across);
        return new Vector2(640, 360) + Offset(along).XY() + sideways;
    }

    /// <summary>Returns the position of an item along the list. Null if no container shows it.</summary>
    public float? PositionOf(int item)
    {
        foreach (var holder in List.ItemContainers)
            if (holder.Need<ItemContainer>() is { ScrollDataItem: { } shown } && shown.ItemID == item.ToString())
                return MathF.Round(List.IsVertical ? -holder.Transform.Position.Y : holder.Transform.Position.X, 1);
        return null;
    }

    /// <summary>Returns the visible items in their order, and the position of the first one.</summary>
    public string View()
    {
        var visible = Enumerable.Range(0, List.ScrollData!.ComponentList.Count)
            .Where(i => PositionOf(i) is > -250 and < 250)
            .OrderBy(i => PositionOf(i))
            .ToArray();
        return $"{string.Join(" ", visible)} @{PositionOf(visible[0])}";
    }

    public void Swipe(float from, float to, int frames = 5)
    {
        _play.Hand.Drag(Point(from), Point(to), frames);
        _play.Hand.Lift();
    }

    public void WaitUntilStopped() => _play.StepUntil(() => !List.IsScrolling);
}
