using Kestry.Cameras;
using Kestry.TouchInput;
using Kestry.UI.Components;
using Kestry.UI.Scrollers;
using Kestry.UI.Scrollers.Draggable;

namespace Kestry.Tests.Touch;

/// <summary>
/// Tests touches in a 3D scene with its own perspective camera. It draws over the framework's orthographic camera, in
/// which one unit is one pixel.
/// </summary>
public sealed class PerspectiveTouchTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Camera _camera;

    public PerspectiveTouchTests()
    {
        CameraManager.Init();
        _ = TouchManager.Instance;
        _camera = Objects.New("Camera").Add<Camera>();
        _camera.Transform.Place(new(0, 4, -10), Maths.FromEuler(20, 0, 0));
        TouchManager.Instance.AddCamera(_camera);
    }

    public void Dispose() => _play.Dispose();

    private static T AddObject<T>(Vector3 size, Action<T>? setUp = null) where T : Component, new()
    {
        var target = Objects.New(typeof(T).Name);
        target.SetActive(false);
        target.Add<BoxCollider>().Size = size;
        var component = target.Add<T>();
        setUp?.Invoke(component);
        target.SetActive(true);
        return component;
    }

    private static Transform AddMarker(float x)
    {
        var marker = Objects.New("Marker").Transform;
        marker.Position = new(x, 0, 0);
        return marker;
    }

    private SceneObject AddDraggable(string kind)
    {
        switch (kind)
        {
            case "object": return AddObject<TransformableController>(Vector3.One).Object;
            case "copy":
                var original = AddObject<TransformableController>(Vector3.One).Object;
                _play.Step(2);
                Objects.Destroy(original);
                return Objects.Copy(original);
            case "slider":
                var knob = AddMarker(0);
                AddObject<UISlider>(new(4, 1, 1), slider =>
                {
                    slider.Slider = knob;
                    slider.MinBound = AddMarker(-2);
                    slider.MaxBound = AddMarker(2);
                });
                return knob.Object;
            case "list":
                var content = Objects.New("Content");
                content.Add<BoxCollider>().Size = new(20, 1, 1);
                AddObject<ScrollableView>(new(4, 1, 1), view =>
                {
                    view.ScrollingObject = content;
                    view.IsVertical = false;
                });
                return content;
            default: throw new ArgumentOutOfRangeException(nameof(kind));
        }
    }

    [Theory, InlineData("object"), InlineData("copy"), InlineData("slider"), InlineData("list")]
    public void Dragged_object_stays_under_the_finger(string kind)
    {
        var target = AddDraggable(kind);
        _play.Step(2);
        var from = _camera.WorldToScreen(default).XY();
        _play.Hand.Drag(from, from + new Vector2(-20, 0), frames: 2);
        var (startX, touchX) = (_camera.WorldToScreen(target.Transform.Position).X, from.X - 20);
        _play.Hand.Move(new(touchX - 60, from.Y));
        Assert.Equal(-60, _camera.WorldToScreen(target.Transform.Position).X - startX, 0.5f);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Object_is_dropped_where_a_quick_drag_ends(bool hasMouse)
    {
        var boot = Objects.New("Boot").Add<TouchRecorder>();
        boot.Object.Add<BoxCollider>();
        new DraggableComponent(boot).RegisterTouchComponent(TouchPriority.High);
        _play.Step(2);
        var from = _camera.WorldToScreen(default).XY();
        var to = from + new Vector2(60, 0);
        _play.Hand.Mouse(from);
        if (hasMouse) _play.Hand.Mouse(from, held: true);
        else _play.Hand.Press(from);
        // The drag moves and ends within the same frame.
        if (hasMouse) _play.Hand.Mouse(to);
        else
        {
            Input.Devices.Touches[0] = to;
            Input.Devices.EndTouch(0);
            _play.Step();
        }
        Assert.Equal("began moved ended", boot.TakeEvents());
        Assert.Equal(to.X, _camera.WorldToScreen(boot.Transform.Position).X, 0.5f);
    }

    /// <summary>For example, a piece of a puzzle that snaps into place, and would return when it is dropped.</summary>
    [Fact]
    public void Object_that_is_unregistered_by_the_end_of_a_quick_drag_is_not_dropped()
    {
        var piece = Objects.New("Piece").Add<TouchRecorder>();
        piece.Object.Add<BoxCollider>();
        var drag = new DraggableComponent(piece);
        drag.RegisterTouchComponent(TouchPriority.High);
        TouchManager.Instance.OnTouchMoved += _ => drag.UnregisterTouchComponent();
        _play.Step(2);
        var from = _camera.WorldToScreen(default).XY();
        _play.Hand.Mouse(from, held: true);
        _play.Hand.Mouse(from + new Vector2(60, 0));
        Assert.Equal("began moved", piece.TakeEvents());
    }

    [Fact]
    public void Flung_list_scrolls_on_after_the_touch()
    {
        var content = AddDraggable("list");
        _play.Step(2);
        var from = _camera.WorldToScreen(default).XY();
        _play.Hand.Drag(from, from + new Vector2(-60, 0), frames: 3);
        float releasedAt = ScreenX();
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.InRange(ScreenX() - releasedAt, -130, -80);

        float ScreenX() => _camera.WorldToScreen(content.Transform.Position).X;
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Tapping_an_object_whose_camera_is_not_registered_logs_a_hint(bool isUnregistered)
    {
        _camera.IsMain = true;
        if (isUnregistered) TouchManager.Instance.RemoveCamera(_camera);
        var house = Objects.New("House").Add<TouchRecorder>();
        house.Object.Add<BoxCollider>();
        new TappableComponent(house).RegisterTouchComponent();
        _play.Step(2);
        _play.Hand.Tap(_camera.WorldToScreen(default).XY());
        Assert.Equal(isUnregistered ? "" : "tapped", house.TakeEvents());
        Assert.Equal(isUnregistered, _play.LogLines.Any(static line => line.Contains("AddToTouchManager", StringComparison.Ordinal)));
    }

    [Fact]
    public void Button_in_front_of_a_draggable_object_receives_the_tap()
    {
        int taps = 0;
        var button = AddObject<UIButton>(Vector3.One, static lamp => lamp.SetTouchPriority(TouchPriority.High));
        button.ButtonFiredResponse += () => taps++;
        var boot = Objects.New("Boot").Add<TouchRecorder>();
        boot.Object.Add<BoxCollider>();
        boot.Transform.Position = new(0, 0, 0.9f);
        new DraggableComponent(boot).RegisterTouchComponent(TouchPriority.High);
        _play.Step(2);
        _play.Hand.Tap(_camera.WorldToScreen(default).XY());
        Assert.Equal((1, ""), (taps, boot.TakeEvents()));
    }

    [Theory, InlineData(5, 1), InlineData(-2, 0)]
    public void World_space_canvas_blocks_only_the_objects_behind_it(float z, int taps)
    {
        Objects.New("Events").Add<EventSystem>();
        var panel = Objects.New("Panel", layoutRectangle: true);
        (panel.Add<Canvas>().Mode, panel.Get<Canvas>()!.Camera) = (RenderMode.World, _camera);
        panel.Add<CanvasRaycaster>();
        panel.Add<Image>();
        ((LayoutRect)panel.Transform).SizeDelta = new(20, 20);
        panel.Transform.Position = new(0, 0, z);
        int fired = 0;
        var button = AddObject<UIButton>(Vector3.One, static lamp => lamp.SetTouchPriority(TouchPriority.High));
        button.ButtonFiredResponse += () => fired++;
        _play.Step(2);
        _play.Hand.Tap(_camera.WorldToScreen(default).XY());
        Assert.Equal(taps, fired);
    }

    [Fact]
    public void Object_that_only_a_covered_camera_shows_receives_no_touches()
    {
        var house = Objects.New("House").Add<TouchRecorder>();
        house.Object.Add<BoxCollider>().Size = new(30, 30, 1);
        house.Transform.Position = new(0, 0, -50);                // behind the perspective camera
        new TappableComponent(house).RegisterTouchComponent();
        _play.Step(2);
        _play.Hand.Tap(Display.Main.RenderingSize / 2);
        Assert.Equal("", house.TakeEvents());
    }

    /// <summary>
    /// The label's template is on the UI layer, which the scene camera doesn't draw. But the scene camera draws the
    /// canvas, and therefore also the label on it.
    /// </summary>
    [Fact]
    public void PointOf_locates_a_world_space_label_through_the_scene_camera()
    {
        var canvas = Objects.New("Canvas", layoutRectangle: true).Add<Canvas>();
        canvas.Mode = RenderMode.World;
        canvas.Transform.Position = new(2, 0, 0);
        var label = Objects.Copy(Resources.Load<SceneObject>("Interface/Label")!, canvas.Transform);
        _camera.CullingMask = Layers.Mask("Default");
        _play.Step(2);
        Assert.NotEqual(canvas.Object.Layer, label.Layer);
        Assert.Equal(_camera.WorldToScreen(canvas.Transform.Position).XY(), Play.PointOf(label));
    }
}
