using Kestry.TouchInput;
using Kestry.UI.Scrollers;
using Kestry.UI.Scrollers.Draggable;

namespace Kestry.Tests.Touch.Scrolling;

public sealed class PullingOutTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    private Tray<DraggableScrollItemController> Tray(bool isVertical = false, Action<DraggableScrollItemController>? setUp = null) => new(_play, 20, isVertical, list =>
    {
        list.ItemContainersManager = Objects.New("Held").Add<DraggableItemContainerManager>();
        setUp?.Invoke(list);
    });

    private static DraggableItemContainer? Held(Tray<DraggableScrollItemController> tray) =>
        tray.List.ItemContainersManager!.CurrentDraggableItemContainers is [var held, ..] ? held.Need<DraggableItemContainer>() : null;

    [Theory, InlineData(false), InlineData(true)]
    public void An_item_pulled_across_comes_out_and_a_copy_stays(bool isVertical)
    {
        var tray = Tray(isVertical);
        _play.Hand.Press(tray.Point(0));
        _play.Hand.Move(tray.Point(0, 29.9f));
        Assert.Null(Held(tray));                             // not yet
        _play.Hand.Move(tray.Point(0, 31));
        var held = Held(tray)!;
        _play.Hand.Move(tray.Point(-150, 200));
        Assert.Equal(0, Vector2.Distance(tray.Point(-150, 200) - new Vector2(640, 360), held.Transform.Position.XY() - tray.Way(5).XY()), 0.1f);
        Assert.Equal(("0 1 2 3 4 @-195", "2"), (tray.View(), held.ItemID));                    // the tray stands still meanwhile
        Assert.True(tray.List.IsItemContainerDragged);

        _play.Hand.Lift();
        _play.Step();
        Assert.Equal("drop2", tray.Notes.TakeEvents());
        Assert.True(held == null);
        Assert.Equal("0 1 2 3 4 @-195", tray.View());
        Assert.True(tray.List.ScrollData!.ComponentList[2].ToBeDisplayed!.ActiveInHierarchy);

        _play.Hand.Tap(tray.Point(0));                       // the copy is as good as the first one
        Assert.Equal("tap2", tray.Notes.TakeEvents());
        tray.Swipe(100, -100);
        Assert.Equal("2 3 4 5 6 @-195", tray.View());
    }

    [Theory]
    [InlineData("along"), InlineData("scrolled before"), InlineData("fixed"), InlineData("plain containers"), InlineData("kept by who is told")]
    public void Not_everything_comes_out(string why)
    {
        var tray = Tray(setUp: list => list.ItemContainerIsDraggable = why != "plain containers");
        if (why == "fixed") ((DraggableScrollDataItem)tray.List.ScrollData!.ComponentList[2]).IsDraggable = false;
        if (why == "kept by who is told") tray.List.ItemContainers[2].Need<DraggableItemContainer>().OnItemDraggedOut += static held => held.CancelDragging();
        _play.Hand.Press(tray.Point(0));
        if (why is "along" or "scrolled before") _play.Hand.Move(tray.Point(-100));
        if (why != "along") _play.Hand.Move(tray.Point(-100, 55));
        _play.Hand.Lift();
        Assert.Null(Held(tray));
        Assert.DoesNotContain("drop", tray.Notes.TakeEvents(), StringComparison.Ordinal);
    }

    [Fact]
    public void What_was_kept_can_be_taken_up_and_put_down_again()
    {
        var tray = Tray(setUp: static list => list.AutoDestroyDraggableItemContainer = false);
        _play.Hand.Drag(tray.Point(0), tray.Point(0, 100));
        _play.Hand.Lift();
        _play.StepFor(1);
        _play.Hand.Drag(tray.Point(0, 100), tray.Point(-100, 250));
        _play.Hand.Lift();
        Assert.Equal("drop2 drop2", tray.Notes.TakeEvents());
    }

    [Fact]
    public void What_is_held_outlives_a_reset_of_the_tray_but_not_the_tray()
    {
        var tray = Tray();
        _play.Hand.Drag(tray.Point(0), tray.Point(0, 100));
        var held = Held(tray)!;
        tray.List.ResetScrollController();
        _play.Step();
        Assert.True(held != null && held.Item != null);
        Objects.Destroy(tray.List.ItemContainersManager!.Object);
        _play.Step(2);
        Assert.True(held == null);
    }

    [Fact]
    public void A_finger_that_ends_during_an_animation_is_forgotten()
    {
        var tray = Tray();
        var container = tray.List.ItemContainers[2].Need<ItemContainer>();
        _play.Hand.Press(tray.Point(0));
        container.IsAnimating = true;
        _play.Hand.Lift();
        container.IsAnimating = false;
        _play.Hand.Tap(tray.Point(0));
        Assert.Equal("tap2", tray.Notes.TakeEvents());
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Only_what_is_seen_can_be_touched_if_that_is_wanted(bool isVertical)
    {
        var tray = Tray(isVertical, static list => list.HandleTouchesOutOfBounds = false);
        _play.Hand.Tap(tray.Point(0));
        Assert.Equal("tap2", tray.Notes.TakeEvents());
        _play.Hand.Tap(tray.Point(260));                     // an edge that stands out of the view
        Assert.Equal("", tray.Notes.TakeEvents());
    }
}

public sealed class TransformableTests : IDisposable
{
    private static readonly Vector2 Middle = new(640, 360);

    private readonly Play _play = new();
    private readonly Camera _camera;

    public TransformableTests()
    {
        _camera = Objects.New("Camera").Add<Camera>();
        _camera.Transform.Position = new(0, 0, -100);
        (_camera.IsMain, _camera.Orthographic, _camera.OrthographicSize) = (true, true, 360);
        _ = TouchManager.Instance;
    }

    public void Dispose() => _play.Dispose();

    private TransformableController Thing(string name = "Thing", float x = 0, TransformType type = TransformType.All)
    {
        var thing = Objects.New(name);
        thing.Transform.Position = new(x, 0, 0);
        thing.Add<BoxCollider>().Size = new(100, 100, 1);
        var transformable = thing.Add<TransformableController>();
        (transformable.Camera, transformable.Type) = (_camera, type);
        _play.Step(2);
        return transformable;
    }

    private void Fingers(Vector2 first, params Vector2[] others)
    {
        Input.Devices.Touches.Clear();
        Input.Devices.Touches[0] = Middle + first;
        for (int i = 0; i < others.Length; i++) Input.Devices.Touches[i + 1] = Middle + others[i];
        _play.Step(2);
    }

    /// <summary>A second finger comes down 100 to the right of the first, and goes there: what becomes of the thing.</summary>
    [Theory]
    [InlineData(TransformType.All, 200, 0, 2, 0)]
    [InlineData(TransformType.All, 300, 0, 2, 0)]
    [InlineData(TransformType.All, 25, 0, 0.5f, 0)]
    [InlineData(TransformType.All, 0, 100, 1, 90)]
    [InlineData(TransformType.Rotatable, 0, 200, 1, 90)]
    [InlineData(TransformType.Scalable, 0, 150, 1.5f, 0)]
    [InlineData(TransformType.Draggable, 0, 150, 1, 0)]
    [InlineData(TransformType.None, 0, 150, 1, 0)]
    public void Two_fingers_turn_and_size_what_may_be(TransformType type, float x, float y, float scale, float degrees)
    {
        var thing = Thing(type: type);
        Fingers(new(0, 0));
        Fingers(new(0, 0), new Vector2(100, 0));
        Fingers(new(0, 0), new Vector2(x, y));
        Assert.Equal(scale, thing.Transform.LocalScale.X, 1e-3f);
        Assert.Equal(degrees, thing.Transform.LocalEuler.Z, 0.1f);
    }

    /// <summary>As the camera sees it that is its own.</summary>
    [Theory, InlineData(360), InlineData(180)]
    public void One_finger_moves_it_to_where_the_finger_stops(float sizeSeen)
    {
        var thing = Thing();
        thing.Camera = Objects.New("Own").Add<Camera>();
        (thing.Camera.Orthographic, thing.Camera.OrthographicSize, thing.Camera.Transform.Position) = (true, sizeSeen, _camera.Transform.Position);
        _play.Hand.Drag(Middle + new Vector2(20, 0), Middle + new Vector2(120, 50), frames: 2);
        Assert.Equal(0, Vector3.Distance(new Vector3(100, 50, 0) * sizeSeen / 360, thing.Transform.Position), 1e-2f);
    }

    [Theory, InlineData(0), InlineData(30)]
    public void In_a_place_it_stays_under_the_finger(float tilt)
    {
        var place = Objects.New("Place").Add<Camera>();
        place.Transform.Place(new(0, tilt / 6, -10), Maths.FromEuler(tilt, 0, 0));
        TouchManager.Instance.AddCamera(place);
        var thing = Objects.New("Thing");
        thing.Add<BoxCollider>();
        thing.Add<TransformableController>();
        _play.Step(2);
        Vector2 from = Play.PointOf(thing), way = new(120, 50);
        _play.Hand.Drag(from, from + way);
        Assert.Equal(0, Vector2.Distance(from + way, Play.PointOf(thing)), 0.1f);
    }

    private sealed class Sleeper : Component, ITouchable
    {
        public bool OnTouchBegan(TouchEvent touch) => false;
        public void OnTouchMoved(TouchEvent touch) { }
        public void OnTouchEnded(TouchEvent touch) { }
    }

    [Fact]
    public void Content_says_who_may_refuse_a_finger()
    {
        using var folder = new TestContent();
        folder.Write("test/Bed.template.json", """{"name": "Bed", "components": [{"type": "BoxCollider", "Size": [100, 100, 1]}, {"type": "Sleeper"}, {"type": "TransformableController", "DraggableObject": "#:Sleeper"}]}""");
        var bed = Objects.Copy(Resources.Load<TransformableController>("Bed")!);
        bed.Camera = _camera;
        _play.Step(2);
        _play.Hand.Drag(Middle, Middle + new Vector2(100, 50));
        Assert.Equal(Vector3.Zero, bed.Transform.Position);
    }

    [Fact]
    public void Two_fingers_on_one_spot_do_no_harm()
    {
        var thing = Thing();
        Fingers(new(0, 0));
        Fingers(new(0, 0), new Vector2(0, 0));
        Fingers(new(0, 0), new Vector2(100, 0));
        Fingers(new(0, 0), new Vector2(150, 0));
        Assert.Equal(1.5f, thing.Transform.LocalScale.X, 1e-3f);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Two_fingers_size_a_thing_also_when_the_page_of_another_has_gone(bool isDestroyed)
    {
        var page = Objects.New("Page");
        Objects.New("Thing", page.Transform).Add<TransformableController>().Camera = _camera;
        _play.Step(2);
        if (isDestroyed) Objects.Destroy(page);
        else page.SetActive(false);
        Two_fingers_turn_and_size_what_may_be(TransformType.All, 150, 0, 1.5f, 0);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void One_thing_is_held_at_a_time_and_gives_way_when_it_goes(bool isDestroyed)
    {
        var (first, second) = (Thing("first"), Thing("second", 300));
        var follower = Objects.New("Follower").Add<TouchRecorder>();
        first.DraggableObject = follower;
        Fingers(new(0, 0));
        Fingers(new(0, 0), new Vector2(300, 0));
        Assert.Null(second.FirstFinger);
        if (isDestroyed) Objects.Destroy(first.Object);
        else first.Enabled = false;
        Input.Devices.Touches.Clear();
        _play.Step(2);
        Assert.Equal("began ended", follower.TakeEvents());
        _play.Hand.Drag(Middle + new Vector2(300, 0), Middle + new Vector2(300, 70));
        Assert.Equal(70, second.Transform.Position.Y, 1e-2f);
    }

    [Fact]
    public void A_dropped_item_is_as_big_as_its_picture_and_can_be_moved()
    {
        using var folder = new TestContent();
        folder.Write("test/Drops/Lamp.template.json", """{"name": "Lamp", "scale": [3, 3, 1], "components": [{"type": "BoxCollider", "Size": [20, 10, 1]}]}""");
        Objects.New("Assets").Add<ScrollItemAssetManager>().TemplatePath = "Drops";
        var lamp = Objects.New("Dropped").Add<DroppedItem>();
        Assert.True(lamp.LoadDropItem("Lamp"));
        Assert.Equal(new(60, 30, 1), lamp.Get<BoxCollider>()!.Size);
        lamp.Get<TransformableController>()!.Camera = _camera;
        _play.Step(2);
        _play.Hand.Drag(Middle + new Vector2(25, 0), Middle + new Vector2(125, 0));
        Assert.Equal(100, lamp.Transform.Position.X, 1e-2f);

        var nothing = Objects.New("Nothing").Add<DroppedItem>();
        Assert.False(nothing.LoadDropItem("Unheard"));
        _play.Step();
        Assert.True(nothing == null);
    }
}
