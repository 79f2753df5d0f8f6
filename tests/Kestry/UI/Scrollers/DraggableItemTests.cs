using Kestry.TouchInput;
using Kestry.UI.Scrollers;
using Kestry.UI.Scrollers.Draggable;

namespace Kestry.Tests.Touch.Scrolling;

public sealed class DraggableItemTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    private Tray<DraggableScrollItemController> CreateTray(
        bool isVertical = false, Action<DraggableScrollItemController>? setUp = null)
    {
        return new(_play, 20, isVertical, list =>
        {
            list.ItemContainersManager = Objects.New("Held").Add<DraggableItemContainerManager>();
            setUp?.Invoke(list);
        });
    }

    private static DraggableItemContainer? GetDraggedContainer(Tray<DraggableScrollItemController> tray)
    {
        var containers = tray.List.ItemContainersManager!.CurrentDraggableItemContainers;
        return containers is [var dragged, ..] ? dragged.Need<DraggableItemContainer>() : null;
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Item_dragged_sideways_leaves_the_tray_and_is_replaced_by_a_copy(bool isVertical)
    {
        var tray = CreateTray(isVertical);
        _play.Hand.Press(tray.Point(0));
        _play.Hand.Move(tray.Point(0, 29.9f));
        Assert.Null(GetDraggedContainer(tray));              // an item only leaves the tray after more than 30 pixels
        _play.Hand.Move(tray.Point(0, 31));
        var dragged = GetDraggedContainer(tray)!;
        _play.Hand.Move(tray.Point(-150, 200));
        var fingerPosition = tray.Point(-150, 200) - new Vector2(640, 360);
        var itemPosition = dragged.Transform.Position.XY() - tray.Offset(5).XY();
        Assert.Equal(0, Vector2.Distance(fingerPosition, itemPosition), 0.1f);
        Assert.Equal(("0 1 2 3 4 @-195", "2"), (tray.View(), dragged.ItemID));                 // the tray itself does not scroll
        Assert.True(tray.List.IsItemContainerDragged);

        _play.Hand.Lift();
        _play.Step();
        Assert.Equal("drop2", tray.Recorder.TakeEvents());
        Assert.True(dragged == null);
        Assert.Equal("0 1 2 3 4 @-195", tray.View());
        Assert.True(tray.List.ScrollData!.ComponentList[2].ToBeDisplayed!.ActiveInHierarchy);

        _play.Hand.Tap(tray.Point(0));                       // the copy works like the original container
        Assert.Equal("tap2", tray.Recorder.TakeEvents());
        tray.Swipe(100, -100);
        Assert.Equal("2 3 4 5 6 @-195", tray.View());
    }

    [Theory]
    [InlineData("dragged along the list"), InlineData("list scrolls already"), InlineData("not draggable"), InlineData("plain containers"), InlineData("cancelled by a handler")]
    public void Item_stays_in_the_tray_when_it_cannot_be_dragged_out(string reason)
    {
        var tray = CreateTray(setUp: list => list.ItemContainerIsDraggable = reason != "plain containers");
        if (reason == "not draggable") ((DraggableScrollDataItem)tray.List.ScrollData!.ComponentList[2]).IsDraggable = false;
        if (reason == "cancelled by a handler")
        {
            var container = tray.List.ItemContainers[2].Need<DraggableItemContainer>();
            container.OnItemDraggedOut += static dragged => dragged.CancelDragging();
        }
        _play.Hand.Press(tray.Point(0));
        if (reason is "dragged along the list" or "list scrolls already") _play.Hand.Move(tray.Point(-100));
        if (reason != "dragged along the list") _play.Hand.Move(tray.Point(-100, 55));
        _play.Hand.Lift();
        Assert.Null(GetDraggedContainer(tray));
        Assert.DoesNotContain("drop", tray.Recorder.TakeEvents(), StringComparison.Ordinal);
    }

    [Fact]
    public void Dropped_item_can_be_dragged_again_unless_its_container_is_destroyed()
    {
        var tray = CreateTray(setUp: static list => list.AutoDestroyDraggableItemContainer = false);
        _play.Hand.Drag(tray.Point(0), tray.Point(0, 100));
        _play.Hand.Lift();
        _play.StepFor(1);
        _play.Hand.Drag(tray.Point(0, 100), tray.Point(-100, 250));
        _play.Hand.Lift();
        Assert.Equal("drop2 drop2", tray.Recorder.TakeEvents());
    }

    [Fact]
    public void Dragged_item_survives_a_reset_of_its_list_but_not_its_destruction()
    {
        var tray = CreateTray();
        _play.Hand.Drag(tray.Point(0), tray.Point(0, 100));
        var dragged = GetDraggedContainer(tray)!;
        tray.List.ResetScrollController();
        _play.Step();
        Assert.True(dragged != null && dragged.Item != null);
        Objects.Destroy(tray.List.ItemContainersManager!.Object);
        _play.Step(2);
        Assert.True(dragged == null);
    }

    [Fact]
    public void Touch_that_ends_during_an_animation_does_not_block_the_next_tap()
    {
        var tray = CreateTray();
        var container = tray.List.ItemContainers[2].Need<ItemContainer>();
        _play.Hand.Press(tray.Point(0));
        container.IsAnimating = true;
        _play.Hand.Lift();
        container.IsAnimating = false;
        _play.Hand.Tap(tray.Point(0));
        Assert.Equal("tap2", tray.Recorder.TakeEvents());
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Touches_outside_the_view_are_ignored_without_HandleTouchesOutOfBounds(bool isVertical)
    {
        var tray = CreateTray(isVertical, static list => list.HandleTouchesOutOfBounds = false);
        _play.Hand.Tap(tray.Point(0));
        Assert.Equal("tap2", tray.Recorder.TakeEvents());
        _play.Hand.Tap(tray.Point(260));                     // taps the part of an item that extends beyond the view
        Assert.Equal("", tray.Recorder.TakeEvents());
    }
}

public sealed class TransformableTests : IDisposable
{
    private static readonly Vector2 s_middle = new(640, 360);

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

    private TransformableController CreateObject(string name = "Thing", float x = 0, TransformType type = TransformType.All)
    {
        var target = Objects.New(name);
        target.Transform.Position = new(x, 0, 0);
        target.Add<BoxCollider>().Size = new(100, 100, 1);
        var transformable = target.Add<TransformableController>();
        (transformable.Camera, transformable.Type) = (_camera, type);
        _play.Step(2);
        return transformable;
    }

    private void SetTouches(Vector2 first, params Vector2[] others)
    {
        Input.Devices.Touches.Clear();
        Input.Devices.Touches[0] = s_middle + first;
        for (int i = 0; i < others.Length; i++) Input.Devices.Touches[i + 1] = s_middle + others[i];
        _play.Step(2);
    }

    /// <summary>A second touch begins 100 pixels to the right of the first one and moves to (x, y).</summary>
    /// <remarks>The object then has this scale and rotation.</remarks>
    [Theory]
    [InlineData(TransformType.All, 200, 0, 2, 0)]
    [InlineData(TransformType.All, 300, 0, 2, 0)]
    [InlineData(TransformType.All, 25, 0, 0.5f, 0)]
    [InlineData(TransformType.All, 0, 100, 1, 90)]
    [InlineData(TransformType.Rotatable, 0, 200, 1, 90)]
    [InlineData(TransformType.Scalable, 0, 150, 1.5f, 0)]
    [InlineData(TransformType.Draggable, 0, 150, 1, 0)]
    [InlineData(TransformType.None, 0, 150, 1, 0)]
    public void TransformType_decides_whether_two_touches_rotate_or_scale_an_object(
        TransformType type, float x, float y, float scale, float degrees)
    {
        var target = CreateObject(type: type);
        SetTouches(new(0, 0));
        SetTouches(new(0, 0), new Vector2(100, 0));
        SetTouches(new(0, 0), new Vector2(x, y));
        Assert.Equal(scale, target.Transform.LocalScale.X, 1e-3f);
        Assert.Equal(degrees, target.Transform.LocalEuler.Z, 0.1f);
    }

    /// <summary>Distances depend on the object's own camera, not on the main camera.</summary>
    [Theory, InlineData(360), InlineData(180)]
    public void Object_follows_a_touch_in_the_view_of_its_own_camera(float orthographicSize)
    {
        var target = CreateObject();
        target.Camera = Objects.New("Own").Add<Camera>();
        target.Camera.Orthographic = true;
        target.Camera.OrthographicSize = orthographicSize;
        target.Camera.Transform.Position = _camera.Transform.Position;
        _play.Hand.Drag(s_middle + new Vector2(20, 0), s_middle + new Vector2(120, 50), frames: 2);
        var expected = new Vector3(100, 50, 0) * orthographicSize / 360;
        Assert.Equal(0, Vector3.Distance(expected, target.Transform.Position), 1e-2f);
    }

    [Theory, InlineData(0), InlineData(30)]
    public void Object_stays_under_the_touch_in_a_perspective_view(float tilt)
    {
        var camera = Objects.New("Place").Add<Camera>();
        camera.Transform.Place(new(0, tilt / 6, -10), Maths.FromEuler(tilt, 0, 0));
        TouchManager.Instance.AddCamera(camera);
        var target = Objects.New("Thing");
        target.Add<BoxCollider>();
        target.Add<TransformableController>();
        _play.Step(2);
        Vector2 from = Play.PointOf(target), offset = new(120, 50);
        _play.Hand.Drag(from, from + offset);
        Assert.Equal(0, Vector2.Distance(from + offset, Play.PointOf(target)), 0.1f);
    }

    private sealed class RefusingTouchable : Component, ITouchable
    {
        public bool OnTouchBegan(TouchEvent touch) => false;
        public void OnTouchMoved(TouchEvent touch) { }
        public void OnTouchEnded(TouchEvent touch) { }
    }

    [Fact]
    public void TransformableController_ignores_touches_that_its_DraggableObject_refuses()
    {
        using var folder = new TestContent();
        folder.Write("test/Bed.template.json", """{"name": "Bed", "components": [{"type": "BoxCollider", "Size": [100, 100, 1]}, {"type": "RefusingTouchable"}, {"type": "TransformableController", "DraggableObject": "#:RefusingTouchable"}]}""");
        var bed = Objects.Copy(Resources.Load<TransformableController>("Bed")!);
        bed.Camera = _camera;
        _play.Step(2);
        _play.Hand.Drag(s_middle, s_middle + new Vector2(100, 50));
        Assert.Equal(Vector3.Zero, bed.Transform.Position);
    }

    [Fact]
    public void Pinch_scaling_works_if_both_touches_begin_at_the_same_position()
    {
        var target = CreateObject();
        SetTouches(new(0, 0));
        SetTouches(new(0, 0), new Vector2(0, 0));
        SetTouches(new(0, 0), new Vector2(100, 0));
        SetTouches(new(0, 0), new Vector2(150, 0));
        Assert.Equal(1.5f, target.Transform.LocalScale.X, 1e-3f);
    }

    [Fact]
    public void Pinch_scaling_works_on_an_object_that_one_finger_has_held_still()
    {
        var target = CreateObject();
        SetTouches(new(0, 0));
        _play.StepFor(2);
        SetTouches(new(0, 0), new Vector2(100, 0));
        SetTouches(new(0, 0), new Vector2(150, 0));
        Assert.Equal(1.5f, target.Transform.LocalScale.X, 1e-3f);
    }

    [Fact]
    public void Dragged_object_keeps_its_size_when_the_finger_leaves_the_screen_for_a_moment()
    {
        var target = CreateObject();
        for (int x = 0; x <= 200; x += 5)
        {
            Input.Devices.Touches.Clear();
            if (x is < 100 or > 110) Input.Devices.Touches[x < 100 ? 0 : 1] = s_middle + new Vector2(x, 0);
            _play.Step();
        }
        Assert.Equal(Vector3.One, target.Transform.LocalScale);
        Assert.Equal(200, target.Transform.Position.X, 1e-2f);
        foreach (int x in (int[])[300, 350])
        {
            Input.Devices.Touches[2] = s_middle + new Vector2(x, 0);
            _play.Step(2);
        }
        Assert.Equal(1.5f, target.Transform.LocalScale.X, 1e-3f);          // two fingers can still resize it
    }

    /// <param name="isCleared">The app clears the touches while the first finger may still land again.</param>
    [Theory, InlineData(false), InlineData(true)]
    public void Pinch_scaling_works_again_after_the_first_finger_was_lifted(bool isCleared)
    {
        var target = CreateObject();
        SetTouches(new(0, 0), new Vector2(300, 0));
        SetTouches(new(20, 0), new Vector2(320, 0));
        Input.Devices.Touches.Remove(0);
        _play.Step(3);
        if (isCleared) target.ClearTouches();
        _play.StepFor(0.5f);
        Input.Devices.Touches[2] = s_middle + new Vector2(20, 0);
        _play.Step(2);
        Input.Devices.Touches[1] = s_middle + new Vector2(470, 0);
        _play.Step(2);
        Assert.Equal(1.5f, target.Transform.LocalScale.X, 1e-3f);
    }

    /// <summary>For example, a piece of a puzzle that has snapped into place.</summary>
    [Fact]
    public void Object_that_was_unregistered_while_it_was_held_keeps_its_size()
    {
        var target = CreateObject();
        SetTouches(new(0, 0));
        target.TouchComponent!.UnregisterTouchComponent();
        Input.Devices.Touches.Clear();
        _play.StepFor(0.5f);
        SetTouches(new(300, 0), new Vector2(400, 0));
        SetTouches(new(300, 0), new Vector2(500, 0));
        Assert.Equal(Vector3.One, target.Transform.LocalScale);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Pinch_scaling_works_after_another_object_was_hidden_or_destroyed(bool isDestroyed)
    {
        var page = Objects.New("Page");
        Objects.New("Thing", page.Transform).Add<TransformableController>().Camera = _camera;
        _play.Step(2);
        if (isDestroyed) Objects.Destroy(page);
        else page.SetActive(false);
        TransformType_decides_whether_two_touches_rotate_or_scale_an_object(TransformType.All, 150, 0, 1.5f, 0);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Held_object_blocks_dragging_others_until_it_is_disabled_or_destroyed(bool isDestroyed)
    {
        var (first, second) = (CreateObject("first"), CreateObject("second", 300));
        var follower = Objects.New("Follower").Add<TouchRecorder>();
        first.DraggableObject = follower;
        SetTouches(new(0, 0));
        SetTouches(new(0, 0), new Vector2(300, 0));
        Assert.Null(second.FirstFinger);
        if (isDestroyed) Objects.Destroy(first.Object);
        else first.Enabled = false;
        Input.Devices.Touches.Clear();
        _play.Step(2);
        Assert.Equal("began ended", follower.TakeEvents());
        _play.Hand.Drag(s_middle + new Vector2(300, 0), s_middle + new Vector2(300, 70));
        Assert.Equal(70, second.Transform.Position.Y, 1e-2f);
    }

    [Fact]
    public void Dropped_item_has_the_size_of_its_template_and_can_be_moved()
    {
        using var folder = new TestContent();
        folder.Write("test/Drops/Lamp.template.json", """{"name": "Lamp", "scale": [3, 3, 1], "components": [{"type": "BoxCollider", "Size": [20, 10, 1]}]}""");
        Objects.New("Assets").Add<ScrollItemAssetManager>().TemplatePath = "Drops";
        var lamp = Objects.New("Dropped").Add<DroppedItem>();
        Assert.True(lamp.LoadDropItem("Lamp"));
        Assert.Equal(new(60, 30, 1), lamp.Get<BoxCollider>()!.Size);
        lamp.Get<TransformableController>()!.Camera = _camera;
        _play.Step(2);
        _play.Hand.Drag(s_middle + new Vector2(25, 0), s_middle + new Vector2(125, 0));
        Assert.Equal(100, lamp.Transform.Position.X, 1e-2f);

        var missing = Objects.New("Nothing").Add<DroppedItem>();
        Assert.False(missing.LoadDropItem("Unheard"));
        _play.Step();
        Assert.True(missing == null);
    }
}
