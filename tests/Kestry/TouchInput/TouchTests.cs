using Kestry.TouchInput;

namespace Kestry.Tests.Touch;

/// <summary>Records the touch events that its object receives.</summary>
public sealed class TouchRecorder : Component, ITouchable, ITappable, IButton
{
    public readonly List<string> Events = [];
    public bool Refuses { get; set; }
    public Action? Began { get; set; }
    public Action? Ended { get; set; }

    public string TakeEvents()
    {
        var events = string.Join(" ", Events);
        Events.Clear();
        return events;
    }

    public bool OnTouchBegan(TouchEvent touch) => Record("began", Began);
    public void OnTouchMoved(TouchEvent touch) => Record("moved");
    public void OnTouchEnded(TouchEvent touch) => Record("ended", Ended);
    public bool OnTapped(TouchEvent touch) => Record("tapped", Began);
    public bool OnButtonDown() => Record("down");
    public void OnButtonUp() => Record("up");
    public void OnButtonFire() => Record("fire", Ended);
    public void OnButtonCancel() => Record("cancel");

    private bool Record(string name, Action? callback = null)
    {
        Events.Add(name);
        callback?.Invoke();
        return !Refuses;
    }
}

public sealed class Listener : Component
{
    public readonly List<string> Events = [];

    public void RecordTouch(TouchHandlerBehaviour sender, TouchEvent touch) =>
        Events.AddRange([sender.Name, touch.Phase.ToString()]);

    public void Ring() => Events.Add("ring");
}

public sealed class TouchTests : IDisposable
{
    private static readonly Vector2 s_middle = new(640, 360), s_beside = new(900, 360);
    private readonly Play _play = new();

    public TouchTests()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -10);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 5);
        _ = TouchManager.Instance;
    }

    public void Dispose() => _play.Dispose();

    private static TouchRecorder AddBox(string name, float z = 0)
    {
        var box = Objects.New(name).Add<TouchRecorder>();
        box.Transform.Position = new(0, 0, z);
        box.Object.Add<BoxCollider>();
        return box;
    }

    /// <summary>
    /// Small children touch a prop with the whole hand, whose first finger often lands on the ground beside it.
    /// </summary>
    [Fact]
    public void Whole_hand_touches_the_prop_rather_than_the_ground_beside_it()
    {
        var (ground, prop) = (AddBox("ground", 3), AddBox("prop"));
        ground.Transform.LocalScale = new(20, 20, 1);
        new TouchableComponent(ground, swallowsTouches: true).RegisterTouchComponent(TouchPriority.Lowest);
        new TouchableComponent(prop, swallowsTouches: true).RegisterTouchComponent(TouchPriority.Medium);
        for (int finger = 0; finger < 2; finger++)
        {
            Input.Devices.Touches[finger] = s_middle - new Vector2(100 * (1 - finger), 0);
            _play.Step(2);
        }
        Assert.Equal("began", prop.TakeEvents());
    }

    [Theory]
    [InlineData(TouchPriority.Interface6, TouchPriority.Lowest, "first")]      // the first object is farther away, but has the higher priority
    [InlineData(TouchPriority.Lowest, TouchPriority.Interface6, "second")]
    [InlineData(TouchPriority.Medium, TouchPriority.Medium, "second")]         // with the same priority, the nearer object gets the touch
    public void Touch_goes_to_the_highest_priority_then_to_the_nearest_object(
        TouchPriority first, TouchPriority second, string expected)
    {
        var (far, near) = (AddBox("first", 3), AddBox("second"));
        new TouchableComponent(far, swallowsTouches: true).RegisterTouchComponent(first);
        new TouchableComponent(near, swallowsTouches: true).RegisterTouchComponent(second);
        _play.Hand.Tap(s_middle);
        Assert.Equal("began ended", (expected == "first" ? far : near).TakeEvents());
        Assert.Equal("", (expected == "first" ? near : far).TakeEvents());
    }

    [Fact]
    public void Refused_touch_is_offered_to_the_next_object()
    {
        var (front, back) = (AddBox("front"), AddBox("back", 3));
        front.Refuses = true;
        new TouchableComponent(front, swallowsTouches: true).RegisterTouchComponent();
        new TouchableComponent(back, swallowsTouches: true).RegisterTouchComponent();
        _play.Hand.Tap(s_middle);
        Assert.Equal("began", front.TakeEvents());
        Assert.Equal("began ended", back.TakeEvents());
    }

    /// <summary>
    /// The allowed handler was never registered to receive touches. Unregistering it, or destroying its object, removes
    /// it from the allow list nevertheless.
    /// </summary>
    [Theory, InlineData(false), InlineData(true)]
    public void Allowed_touch_handlers_exclude_all_others_until_they_are_removed(bool isDestroyed)
    {
        var (box, allowed) = (AddBox("box"), new TouchableComponent(AddBox("allowed", 3), swallowsTouches: true));
        new TouchableComponent(box, swallowsTouches: true).RegisterTouchComponent();
        TouchManager.Instance.AddToAllowableTouches(allowed.TouchHandler);
        _play.Hand.Tap(s_middle);
        Assert.Equal("", box.TakeEvents());
        if (isDestroyed) Objects.DestroyNow(allowed.Owner);
        else allowed.UnregisterTouchComponent();
        _play.Hand.Tap(s_middle);
        Assert.Equal("began ended", box.TakeEvents());
    }

    /// <summary>
    /// If a touch on the lamp turns out to be no tap, the lamp loses the touch, and receives a single end event. The
    /// touch is then passed to the ground, but not to the vase behind the lamp.
    /// </summary>
    [Theory]
    [InlineData(KeptTouches.Taps, 0, 0, "began ended", "", "began ended")]           // too long for a tap
    [InlineData(KeptTouches.Taps, 0, 200, "began ended", "", "began moved ended")]   // the touch has moved away from the lamp
    [InlineData(KeptTouches.TapsToWalk, 0, 5, "began moved ended", "", "")]          // a walk target also accepts a touch that moves a little
    [InlineData(KeptTouches.TapsToWalk, 0, 200, "began moved ended", "", "")]        // a walk target also accepts a touch that soon leaves it
    [InlineData(KeptTouches.TapsToWalk, 1, 200, "began ended", "", "began moved ended")]
    [InlineData(KeptTouches.All, 1, 200, "began moved ended", "", "")]               // the lamp is not limited to taps, so it keeps the touch
    public void Touch_that_is_no_tap_goes_to_the_ground(
        KeptTouches keeps, float seconds, float pixels, string tapped, string behind, string ground)
    {
        var (lamp, vase, floor) = (AddBox("lamp"), AddBox("vase", 1), AddBox("floor", 3));
        floor.Get<BoxCollider>()!.Size = new(20, 20, 0.1f);
        var lampTouches = new TouchableComponent(lamp, swallowsTouches: true);
        lampTouches.TouchHandler.Keeps = keeps;
        lampTouches.RegisterTouchComponent(TouchPriority.High);
        new TouchableComponent(vase, swallowsTouches: true).RegisterTouchComponent(TouchPriority.Medium);
        new TouchableComponent(floor, swallowsTouches: true).RegisterTouchComponent();
        Clock.TimeScale = 0.5f;                              // tap durations ignore the time scale
        _play.Hand.Press(s_middle);
        _play.StepFor(pixels == 0 ? 0.4f : seconds);
        if (pixels > 0) _play.Hand.Move(s_middle + new Vector2(pixels, 0));
        _play.Hand.Lift();
        Assert.Equal((tapped, behind, ground), (lamp.TakeEvents(), vase.TakeEvents(), floor.TakeEvents()));
    }

    [Fact]
    public void Tween_started_by_a_touch_follows_the_time_scale()
    {
        var (lamp, light) = (AddBox("lamp"), 0f);
        lamp.Ended = () => Tweens.Value(0, 1, 1, to => light = to).Ease(Ease.Linear);
        new TouchableComponent(lamp, swallowsTouches: true).RegisterTouchComponent();
        Clock.TimeScale = 0.5f;
        _play.Hand.Tap(s_middle);
        _play.StepFor(1);
        Assert.Equal(0.5f, light, 0.05f);
    }

    [Theory]
    [InlineData(true, "")]
    [InlineData(false, "began moved ended")]                 // the touch began on the lamp, and moves onto the UI
    public void UI_blocks_new_touches_but_not_those_that_began_in_the_scene(bool isNew, string ground)
    {
        var (lamp, floor) = (AddBox("lamp"), AddBox("floor", 3));
        floor.Get<BoxCollider>()!.Size = new(20, 20, 0.1f);
        var lampTouches = new TouchableComponent(lamp, swallowsTouches: true);
        lampTouches.TouchHandler.Keeps = KeptTouches.Taps;
        lampTouches.RegisterTouchComponent(TouchPriority.High);
        new TouchableComponent(floor, swallowsTouches: true).RegisterTouchComponent();
        Objects.New("Events").Add<EventSystem>();
        var screen = Objects.New("Screen", layoutRectangle: true);
        screen.Add<Canvas>().Mode = RenderMode.ScreenOverlay;
        screen.Add<CanvasRaycaster>();
        var button = Objects.New("Button", screen.Transform, layoutRectangle: true);
        ((LayoutRect)button.Transform).Set(Vector2.Zero, Vector2.Zero, s_beside, new(100, 100));
        button.Add<Image>();
        _play.Step();
        _play.Hand.Press(isNew ? s_beside : s_middle);
        _play.Hand.Move(s_beside + new Vector2(10, 0));
        _play.Hand.Lift();
        Assert.Equal(ground, floor.TakeEvents());
    }

    [Fact]
    public void Label_on_an_object_does_not_block_its_touches()
    {
        var box = AddBox("box");
        new TouchableComponent(box, swallowsTouches: true).RegisterTouchComponent(TouchPriority.High);
        Objects.New("Events").Add<EventSystem>();
        var label = Objects.New("Label", box.Transform, layoutRectangle: true);
        label.Transform.LocalPosition = new(0, 0, -1);
        ((LayoutRect)label.Transform).SizeDelta = Vector2.One;
        label.Add<Canvas>().Mode = RenderMode.World;
        label.Add<CanvasRaycaster>();
        label.Add<Image>();
        _play.Step();
        _play.Hand.Tap(s_middle);
        Assert.Equal("began ended", box.TakeEvents());
    }

    /// <summary>
    /// If a tapped button disappears, the object behind it ignores a quick second tap. This only applies to buttons:
    /// other objects often appear and disappear under the finger.
    /// </summary>
    [Theory]
    [InlineData("box", "began ended")]
    [InlineData("button", "")]
    public void Object_behind_a_vanished_button_ignores_a_quick_second_tap(string front, string expected)
    {
        var (first, second) = (AddBox("first"), AddBox("second", 3));
        first.Ended = () => first.Object.SetActive(false);
        BaseTouchComponent component = front == "button"
            ? new ButtonComponent(first)
            : new TouchableComponent(first, swallowsTouches: true);
        component.RegisterTouchComponent();
        new TouchableComponent(second, swallowsTouches: true).RegisterTouchComponent();
        _play.Hand.Tap(s_middle);
        _play.Hand.Tap(s_middle);
        Assert.Equal(expected, second.TakeEvents());
        _play.StepFor(1);
        _play.Hand.Tap(s_middle);
        Assert.Equal("began ended", second.TakeEvents());
    }

    [Theory]
    [InlineData(0, "down up down fire")]                     // without a threshold, the touch may leave the button and return
    [InlineData(50, "down cancel up")]                       // moving farther than the threshold cancels the press
    public void Button_fires_when_the_touch_ends_on_it(float threshold, string events)
    {
        var box = AddBox("button");
        new ButtonComponent(box) { CancelThreshold = threshold }.RegisterTouchComponent();
        _play.Hand.Press(s_middle);
        _play.Hand.Move(s_beside);
        _play.Hand.Move(s_middle);
        _play.Hand.Lift();
        Assert.Equal(events, box.TakeEvents());

        _play.Hand.Press(s_middle);
        _play.Hand.Lift();
        Assert.Equal("down fire", box.TakeEvents());
    }

    [Fact]
    public void Second_touch_on_a_button_does_not_cancel_the_first()
    {
        var box = AddBox("button");
        box.Transform.LocalScale = new(2);
        var button = new ButtonComponent(box) { CancelThreshold = 50 };
        button.TouchHandler.HandleMultipleTouch = true;
        button.RegisterTouchComponent();
        var touches = Input.Devices.Touches;
        touches[0] = s_middle - new Vector2(50, 0);
        _play.StepFor(0.2f);
        touches[1] = s_middle + new Vector2(50, 0);
        _play.Step();
        touches[0] = s_middle - new Vector2(49, 0);
        _play.Step();
        _play.Hand.Lift();
        Assert.Equal("down down down fire", box.TakeEvents());
    }

    [Fact]
    public void Mouse_click_fires_a_button_unless_the_window_loses_focus()
    {
        var box = AddBox("button");
        new ButtonComponent(box).RegisterTouchComponent();
        _play.Hand.Mouse(s_middle, held: true);
        _play.Hand.Mouse(s_middle);
        Assert.Equal("down fire", box.TakeEvents());
        _play.Step(3);
        Assert.Equal("", box.TakeEvents());

        _play.Hand.Mouse(s_middle, held: true);              // begins a click, during which the window loses focus
        App.SetWindowState(isVisible: true, isFocused: false);
        _play.Hand.Mouse(s_middle);
        Assert.Equal("down cancel", box.TakeEvents());
    }

    /// <summary>
    /// Whatever has interrupted a touch, the object accepts the next one, even if both have the same ID.
    /// </summary>
    [Theory]
    [InlineData("unregistered"), InlineData("disabled"), InlineData("disabled by the object"), InlineData("unregistered by the object")]
    [InlineData("exception at the end"), InlineData("exception at the start")]
    public void Object_accepts_a_new_touch_after_an_interrupted_one(string interruption)
    {
        var box = AddBox("box");
        var component = new TouchableComponent(box, swallowsTouches: true);
        component.RegisterTouchComponent();
        box.Began = interruption switch
        {
            "disabled by the object" => () => TouchManager.Instance.IsHandlingTouches = false,
            "unregistered by the object" => component.UnregisterTouchComponent,
            "exception at the start" => static () => throw new InvalidOperationException("on purpose"),
            _ => null
        };
        if (interruption == "exception at the end") box.Ended = () => throw new InvalidOperationException("on purpose");
        _play.Hand.Press(s_middle);
        if (interruption == "unregistered") component.UnregisterTouchComponent();
        if (interruption == "disabled") TouchManager.Instance.IsHandlingTouches = false;
        _play.Hand.Lift();
        Assert.Equal(interruption.StartsWith("unregistered", StringComparison.Ordinal) ? "began" : "began ended", box.TakeEvents());

        box.Began = box.Ended = null;
        TouchManager.Instance.IsHandlingTouches = true;
        if (interruption.StartsWith("unregistered", StringComparison.Ordinal)) component.RegisterTouchComponent();
        _play.Hand.Tap(s_middle);
        Assert.Equal("began ended", box.TakeEvents());
        if (interruption.StartsWith("exception", StringComparison.Ordinal)) _play.ExpectErrors();
    }

    [Fact]
    public void Exceptions_in_TouchManager_events_do_not_block_touches()
    {
        _play.ExpectErrors();
        var box = AddBox("box");
        new TouchableComponent(box, swallowsTouches: true).RegisterTouchComponent();
        var manager = TouchManager.Instance;
        manager.OnTouchBegan += Fail;
        manager.OnTouchMoved += Fail;
        manager.OnTouchEnded += Fail;
        _play.Hand.Press(s_middle);
        _play.Hand.Move(s_beside);
        _play.Hand.Lift();
        Assert.Equal("began moved ended", box.TakeEvents());

        static void Fail(TouchEvent touch) => throw new InvalidOperationException("on purpose");
    }

    [Fact]
    public void Second_touch_is_accepted_only_with_HandleMultipleTouch()
    {
        var (one, many) = (AddBox("one"), AddBox("many"));
        (many.Transform.Position, many.Transform.LocalScale) = (new(3, 0, 0), new(2));
        new TouchableComponent(one, swallowsTouches: true).RegisterTouchComponent();
        var component = new TouchableComponent(many, swallowsTouches: true);
        (component.TouchHandler.HandleMultipleTouch, component.TouchHandler.ShouldCancelPreviousTouches) = (true, true);
        component.RegisterTouchComponent();
        var there = Camera.Main!.WorldToScreen(many.Transform.Position).XY();

        Input.Devices.Touches[4] = there - new Vector2(50, 0);
        _play.StepFor(0.2f);
        Input.Devices.Touches[5] = s_middle;
        Input.Devices.Touches[6] = there + new Vector2(50, 0);
        _play.Step();
        Assert.Equal("", one.TakeEvents());
        Assert.Equal("began ended began", many.TakeEvents());
    }

    [Theory, InlineData(0.05f, false, ""), InlineData(0.05f, true, "began ended"), InlineData(1, false, "began ended")]
    public void Single_touch_handler_accepts_a_second_touch_if_the_first_rests_or_belongs_to_another_player(
        float pause, bool hasSeveralPlayers, string expected)
    {
        TouchManager.Instance.HasSeveralPlayers = hasSeveralPlayers;
        var box = AddBox("box");
        new TouchableComponent(box, swallowsTouches: true).RegisterTouchComponent();
        for (int finger = 1; finger < 7; finger++)
            Input.Devices.Touches[finger] = s_beside + new Vector2(20 * finger, 0);
        _play.StepFor(pause);
        Input.Devices.Touches[7] = s_middle;
        _play.Step();
        Input.Devices.EndTouch(7);
        _play.Step();
        Assert.Equal(expected, box.TakeEvents());
    }

    /// <summary>One touch is lifted, the other is cancelled because the window loses focus.</summary>
    [Theory, InlineData(false), InlineData(true)]
    public void Multi_touch_handler_is_notified_once_when_each_touch_ends(bool cancelsAll)
    {
        var box = AddBox("box");
        var component = new TouchableComponent(box, swallowsTouches: true);
        component.TouchHandler.HandleMultipleTouch = true;
        component.RegisterTouchComponent();
        if (cancelsAll) box.Ended = component.TouchHandler.CancelAllTouches;
        box.Transform.LocalScale = new(2);
        Input.Devices.Touches[0] = s_middle - new Vector2(50, 0);
        _play.StepFor(0.2f);
        Input.Devices.Touches[1] = s_middle + new Vector2(50, 0);
        _play.Step();
        Input.Devices.Touches.Remove(1);
        _play.Step();
        _play.Hand.CancelTouch();
        Assert.Equal("began began ended ended", box.TakeEvents());

        _play.Hand.Press(s_middle);
        _play.Hand.CancelTouch();
        Assert.Equal("began ended", box.TakeEvents());
    }

    [Fact]
    public void Only_the_first_of_several_simultaneous_touches_is_accepted()
    {
        var box = AddBox("box");
        box.Get<BoxCollider>()!.Size = new(20, 20, 0.1f);
        new TouchableComponent(box, swallowsTouches: true).RegisterTouchComponent();
        for (int finger = 0; finger < 3; finger++)
            Input.Devices.Touches[finger] = s_middle + new Vector2(40 * finger, 0);
        _play.Step();
        Assert.Equal("began", box.TakeEvents());
        _play.Hand.Lift();
        Assert.Equal("ended", box.TakeEvents());
    }

    [Theory, InlineData(false, 1), InlineData(true, 0)]
    public void Missing_collider_is_logged_unless_the_touch_component_was_unregistered(
        bool isUnregistered, int warnings)
    {
        var component = new TouchableComponent(Objects.New("Bare").Add<TouchRecorder>(), swallowsTouches: true);
        component.RegisterTouchComponent();
        if (isUnregistered) component.UnregisterTouchComponent();
        _play.Step(2);
        Assert.Equal(warnings, _play.LogLines.Count(static line => line.StartsWith("Bare: add a collider", StringComparison.Ordinal)));
    }

    [Fact]
    public void Second_touch_component_on_an_object_is_logged()
    {
        var box = AddBox("Box");
        var first = new TouchableComponent(box, swallowsTouches: true);
        for (int i = 0; i < 2; i++) first.RegisterTouchComponent();         // registering it again is allowed
        Assert.Empty(_play.LogLines);
        new TouchableComponent(box, swallowsTouches: true).RegisterTouchComponent();
        Assert.Equal(["Box: two components handle touches on this object; only the first one receives them"], _play.LogLines);
    }

    [Fact]
    public void Scene_files_can_connect_touches_to_methods()
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Bell.scene.json", """
            {"objects": [{"name": "Bell", "components": [{"type": "BoxCollider"}, {"type": "Listener"},
              {"type": "TouchHandlerBehaviour", "_handler": {"Priority": "High", "SwallowsTouches": true},
               "_touchStarted": [{"target": "#:Listener", "method": "RecordTouch"}], "_touchEnded": [{"target": "#:Listener", "method": "Ring"}]}]}]}
            """);
        _play.Load("Bell", LoadMode.Additive);
        _play.Hand.Tap(s_middle);
        Assert.Equal("Bell Began ring", string.Join(" ", Objects.FindFirst<Listener>()!.Events));
        Objects.FindFirst<TouchHandlerBehaviour>()!.Filter = static _ => false;
        _play.Hand.Tap(s_middle);
        Assert.Equal(3, Objects.FindFirst<Listener>()!.Events.Count);
    }

    [Fact]
    public void Touches_stay_blocked_until_every_block_is_removed()
    {
        var box = AddBox("box");
        new TappableComponent(box).RegisterTouchComponent();
        object flow = new(), screen = new();
        TouchManager.Instance.Block(flow);
        TouchManager.Instance.Block(screen);
        TouchManager.Instance.Unblock(flow);
        _play.Hand.Tap(s_middle);
        Assert.Equal("", box.TakeEvents());
        TouchManager.Instance.Unblock(screen);
        _play.Hand.Tap(s_middle);
        Assert.Equal("tapped", box.TakeEvents());
    }

    [Theory]
    [InlineData(DragAxis.XAxis, 1, 0), InlineData(DragAxis.YAxis, 0, 1), InlineData(DragAxis.XzAxis, 1, 0), InlineData(DragAxis.AllAxis, 1, 1)]
    public void Dragged_object_moves_only_along_its_free_axes(DragAxis axis, float right, float up)
    {
        var box = AddBox("box");
        new DraggableComponent(box) { Axis = axis }.RegisterTouchComponent();
        _play.Hand.Press(s_middle + new Vector2(20, 0));     // touched beside its centre, the object must not jump
        _play.Hand.Move(s_middle + new Vector2(92, 72));     // 72 pixels are one metre
        Assert.Equal(0, Vector3.Distance(new(right, up, 0), box.Transform.Position), 1e-4f);
    }

    /// <summary>The object also keeps its distance to the finger if it is touched beside its centre.</summary>
    [Theory]
    [InlineData(DragAxis.XzAxis, 40, 150), InlineData(DragAxis.XyAxis, 40, 150), InlineData(DragAxis.AllAxis, 40, 150)]
    [InlineData(DragAxis.XAxis, 150, 0), InlineData(DragAxis.YAxis, 0, 150), InlineData(DragAxis.ZAxis, 0, 150)]
    public void Dragged_object_stays_under_the_finger_when_the_camera_is_tilted(DragAxis axis, float right, float up)
    {
        var (box, camera) = (AddBox("box"), LookDown(36));
        new DraggableComponent(box) { Axis = axis }.RegisterTouchComponent();
        var offset = new Vector2(right, up);
        _play.Hand.Press(s_middle + new Vector2(10, 5));
        _play.Hand.Move(s_middle + new Vector2(10, 5) + offset);
        Assert.Equal(0, Vector2.Distance(s_middle + offset, camera.WorldToScreen(box.Transform.Position).XY()), 0.1f);
    }

    [Fact]
    public void Object_dragged_along_the_ground_stops_before_the_horizon()
    {
        var box = AddBox("box");
        LookDown(15);
        new DraggableComponent(box) { Axis = DragAxis.XzAxis }.RegisterTouchComponent();
        _play.Hand.Press(s_middle);
        for (int up = 0; s_middle.Y + up < Display.Main.RenderingSize.Y; up += 10)
            _play.Hand.Move(s_middle + new Vector2(0, up));
        Assert.InRange(box.Transform.Position.Z, 5, 30);
    }

    private static Camera LookDown(float degrees)
    {
        var camera = Camera.Main!;
        camera.Orthographic = false;
        camera.Transform.Euler = new(degrees, 0, 0);
        camera.Transform.Position = camera.Transform.Forward * -10;
        return camera;
    }

    // Until the scene has a main camera, the framework uses a camera of its own, which shows one unit as one pixel.
    // This must not affect the drag.
    [Theory, InlineData(true), InlineData(false)]
    public void Object_created_before_the_main_camera_can_be_dragged(bool isMain)
    {
        var (box, camera) = (AddBox("box"), Camera.Main!);
        camera.IsMain = false;
        new DraggableComponent(box).RegisterTouchComponent();
        if (isMain) camera.IsMain = true;
        else Kestry.Cameras.CameraManager.Init();
        _play.Hand.Drag(s_middle, s_middle + new Vector2(72, 0));
        Assert.Equal(1, box.Transform.Position.X, 1e-4f);
    }

    [Fact]
    public void Two_touches_drag_two_objects_independently()
    {
        var (one, another) = (AddBox("one"), AddBox("another"));
        another.Transform.Position = new(3, 0, 0);
        new DraggableComponent(one).RegisterTouchComponent();
        new DraggableComponent(another).RegisterTouchComponent();
        var there = Camera.Main!.WorldToScreen(another.Transform.Position).XY();
        _play.Hand.Press(s_middle);
        Input.Devices.Touches[1] = there;
        _play.Step();
        Input.Devices.Touches[1] = there + new Vector2(0, 72);
        _play.Hand.Move(s_middle - new Vector2(0, 72));
        Assert.Equal((-1, 1), (MathF.Round(one.Transform.Position.Y, 3), MathF.Round(another.Transform.Position.Y, 3)));
    }

    [Fact]
    public void Second_finger_on_a_dragged_object_continues_the_drag_when_the_first_is_lifted()
    {
        var box = AddBox("box");
        new DraggableComponent(box).RegisterTouchComponent();
        (Input.Devices.Touches[1], Input.Devices.Touches[2]) = (s_middle, s_middle + new Vector2(20, 0));
        _play.Step();
        MoveFingers(1, 2);
        Assert.Equal(1, box.Transform.Position.X, 1e-4f);
        Input.Devices.EndTouch(1);
        _play.Step();
        MoveFingers(2);
        Assert.Equal(2, box.Transform.Position.X, 1e-4f);
        Input.Devices.EndTouch(2);
        _play.Step();
        Assert.Equal("began moved moved ended", box.TakeEvents());
    }

    [Fact]
    public void Object_under_a_resting_palm_can_be_dragged_with_another_finger()
    {
        var box = AddBox("box");
        new DraggableComponent(box).RegisterTouchComponent();
        Input.Devices.Touches[1] = s_middle;
        _play.StepFor(1);
        Input.Devices.Touches[2] = s_middle + new Vector2(20, 0);
        _play.Step();
        for (int i = 0; i < 3; i++) MoveFingers(2);
        Input.Devices.EndTouch(2);
        _play.Step();
        Assert.EndsWith("moved ended", box.TakeEvents());    // the palm no longer holds the object
        Assert.InRange(box.Transform.Position.X, 2, 3);
        Input.Devices.Touches[2] = s_middle + new Vector2(72 * 3, 0);
        _play.Step();
        Assert.Equal("began", box.TakeEvents());
    }

    /// <summary>Moves fingers by 72 pixels, which are one metre.</summary>
    private void MoveFingers(params int[] fingers)
    {
        foreach (int finger in fingers) Input.Devices.Touches[finger] += new Vector2(72, 0);
        _play.Step();
    }

    [Fact]
    public void Mouse_drags_an_object_while_fingers_are_on_the_screen()
    {
        var box = AddBox("box");
        new DraggableComponent(box).RegisterTouchComponent();
        Input.Devices.Touches[1] = s_beside;
        _play.Hand.Mouse(s_middle);
        _play.Hand.Mouse(s_middle, held: true);
        Input.Devices.Touches[2] = s_beside;
        _play.Hand.Mouse(s_middle + new Vector2(72, 0), held: true);
        Input.Devices.EndTouch(1);
        _play.Hand.Mouse(s_middle + new Vector2(144, 0), held: true);
        _play.Hand.Mouse(s_middle + new Vector2(144, 0));
        Assert.Equal("began moved moved ended", box.TakeEvents());
        Assert.Equal(2, box.Transform.Position.X, 1e-4f);
    }

    [Fact]
    public void Moving_touches_allocate_nothing()
    {
        var box = AddBox("box");
        new DraggableComponent(box).RegisterTouchComponent();
        _play.Hand.Press(s_middle);
        int frame = 0;
        box.Events.EnsureCapacity(10000);
        void Drag()
        {
            for (int i = 0; i < 20; i++) _play.Hand.Move(s_middle + new Vector2(frame++ % 50, 0));
        }
        Drag();
        Assert.Equal(0, Play.AllocatedBytes(Drag));
    }
}
