using Kestry.TouchInput;
using Kestry.UI.Scrollers;

namespace Kestry.Tests.Touch.Scrolling;

/// <summary>Notes what a list tells, as those who use one hear it.</summary>
public sealed class TrayEventRecorder : ItemManager
{
    public readonly List<string> Events = [];
    public bool IsDeaf { get; set; }
    public bool HearsChoices { get; set; }

    public string TakeEvents()
    {
        var notes = string.Join(" ", Events);
        Events.Clear();
        return notes;
    }

    protected override void OnItemTouchTap(ItemContainer container) => Note("tap", container.ItemID);
    protected override void OnItemTouchDrop(ItemContainer container) => Note("drop", container.ItemID);

    protected override void OnScrollSelectItem(ScrollDataItem? item)
    {
        if (HearsChoices) Note("chosen", item?.ItemID ?? "");
    }

    protected override void OnScrollStarted(ScrollDataItem? item) => Note("started");
    protected override void OnScrollFinished() => Note("finished");

    private void Note(string what, string of = "")
    {
        if (!IsDeaf) Events.Add(what + of);
    }
}

/// <summary>A tray in the middle of a screen of 1280 by 720, where a pixel is a unit: items of 90 with gaps of 10 in a view 500 long.</summary>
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
            var item = Objects.New($"Item{i:000}", data.Transform).Add<UI.Scrollers.Draggable.DraggableScrollDataItem>();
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
        List.BeginClippingPoint.Position = Way(-250);
        List.EndClippingPoint.Position = Way(250);
        List.FixedPadding = 10;
        setUp?.Invoke(List);
        tray.SetActive(true);
        List.ScrollData = data.Add<ScrollData>();
        Notes = Objects.New("Notes").Add<TrayEventRecorder>();
        List.RegisterObserver(Notes);

        var surface = Objects.New("Surface");
        surface.SetActive(false);
        surface.Transform.Position = new(0, 0, -10);
        surface.Add<BoxCollider>().Size = isVertical ? new(120, 600, 1) : new(600, 120, 1);
        var touch = surface.Add<ScrollTouchController>();
        touch.ScrollItemController = List;
        surface.SetActive(true);
        play.Step(2);
        Notes.Events.Clear();
    }

    public T List { get; }
    public TrayEventRecorder Notes { get; }

    /// <summary>So far along the list, towards later items.</summary>
    public Vector3 Way(float along) => List.IsVertical ? new(0, -along, 0) : new(along, 0, 0);
    public Vector2 Point(float along, float across = 0) => new Vector2(640, 360) + Way(along).XY() + (List.IsVertical ? new Vector2(across, 0) : new(0, across));

    /// <summary>Where an item stands along the list; none if no container shows it.</summary>
    public float? PlaceOf(int item)
    {
        foreach (var holder in List.ItemContainers)
            if (holder.Need<ItemContainer>() is { ScrollDataItem: { } shown } && shown.ItemID == item.ToString())
                return MathF.Round(List.IsVertical ? -holder.Transform.Position.Y : holder.Transform.Position.X, 1);
        return null;
    }

    /// <summary>The items in the view from its beginning to its end, and where the first one stands.</summary>
    public string View()
    {
        var seen = Enumerable.Range(0, List.ScrollData!.ComponentList.Count).Where(i => PlaceOf(i) is > -250 and < 250).OrderBy(i => PlaceOf(i)).ToArray();
        return $"{string.Join(" ", seen)} @{PlaceOf(seen[0])}";
    }

    public void Swipe(float from, float to, int frames = 5)
    {
        _play.Hand.Drag(Point(from), Point(to), frames);
        _play.Hand.Lift();
    }

    public void Rest() => _play.StepUntil(() => !List.IsScrolling);
}
