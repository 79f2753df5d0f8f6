using Kestry.TouchInput;

namespace Kestry.Tests.Touch;

/// <summary>A box in the world that notes what fingers do to it.</summary>
public sealed class Toy : Component, ITouchable, ITappable, IButton
{
    public readonly List<string> Notes = [];
    public bool Refuses { get; set; }
    public Action? Began { get; set; }
    public Action? Ended { get; set; }

    public string TakeNotes()
    {
        var notes = string.Join(" ", Notes);
        Notes.Clear();
        return notes;
    }

    public bool OnTouchBegan(TouchEvent touch) => Note("began", Began);
    public void OnTouchMoved(TouchEvent touch) => Note("moved");
    public void OnTouchEnded(TouchEvent touch) => Note("ended", Ended);
    public bool OnTapped(TouchEvent touch) => Note("tapped", Began);
    public bool OnButtonDown() => Note("down");
    public void OnButtonUp() => Note("up");
    public void OnButtonFire() => Note("fire", Ended);
    public void OnButtonCancel() => Note("cancel");

    private bool Note(string what, Action? then = null)
    {
        Notes.Add(what);
        then?.Invoke();
        return !Refuses;
    }
}

public sealed class Listener : Component
{
    public readonly List<string> Heard = [];
    public void Hear(TouchHandlerBehaviour sender, TouchEvent touch) => Heard.AddRange([sender.Name, touch.Phase.ToString()]);
    public void Ring() => Heard.Add("ring");
}

public sealed class TouchTests : IDisposable
{
    private readonly Play _play = new();
    private static readonly Vector2 Middle = new(640, 360), Beside = new(900, 360);

    public TouchTests()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -10);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 5);
        _ = TouchManager.Instance;
    }

    public void Dispose() => _play.Dispose();

    private static Toy Toy(string name, float z = 0)
    {
        var toy = Objects.New(name).Add<Toy>();
        toy.Transform.Position = new(0, 0, z);
        toy.Object.Add<BoxCollider>();
        return toy;
    }

    [Theory]
    [InlineData(TouchPriority.Interface6, TouchPriority.Lowest, "first")]      // by priority
    [InlineData(TouchPriority.Lowest, TouchPriority.Interface6, "second")]
    [InlineData(TouchPriority.Medium, TouchPriority.Medium, "second")]         // or the nearer one
    public void The_first_in_line_takes_the_finger(TouchPriority first, TouchPriority second, string taker)
    {
        var (far, near) = (Toy("first", 3), Toy("second"));
        new TouchableComponent(far, swallowsTouches: true).RegisterTouchComponent(first);
        new TouchableComponent(near, swallowsTouches: true).RegisterTouchComponent(second);
        _play.Hand.Tap(Middle);
        Assert.Equal("began ended", (taker == "first" ? far : near).TakeNotes());
        Assert.Equal("", (taker == "first" ? near : far).TakeNotes());
    }

    [Fact]
    public void Who_refuses_a_finger_leaves_it_to_the_next_one()
    {
        var (front, back) = (Toy("front"), Toy("back", 3));
        front.Refuses = true;
        new TouchableComponent(front, swallowsTouches: true).RegisterTouchComponent();
        new TouchableComponent(back, swallowsTouches: true).RegisterTouchComponent();
        _play.Hand.Tap(Middle);
        Assert.Equal("began", front.TakeNotes());
        Assert.Equal("began ended", back.TakeNotes());
    }

    /// <summary>Also if whoever is allowed goes before it has ever come, or without a word.</summary>
    [Theory, InlineData(false), InlineData(true)]
    public void As_long_as_some_are_allowed_the_others_rest(bool isDestroyed)
    {
        var (toy, lesson) = (Toy("toy"), new TouchableComponent(Toy("lesson", 3), swallowsTouches: true));
        new TouchableComponent(toy, swallowsTouches: true).RegisterTouchComponent();
        TouchManager.Instance.AddToAllowableTouches(lesson.TouchHandler);
        _play.Hand.Tap(Middle);
        Assert.Equal("", toy.TakeNotes());
        if (isDestroyed) Objects.DestroyNow(lesson.Owner);
        else lesson.UnregisterTouchComponent();
        _play.Hand.Tap(Middle);
        Assert.Equal("began ended", toy.TakeNotes());
    }

    /// <summary>It is told once that it has lost the finger; other things behind it are not asked, but the ground is.</summary>
    [Theory]
    [InlineData(0.35f, false, 0, 0, "began ended", "", "began ended")]         // it has stayed too long
    [InlineData(0.35f, false, 0, 200, "began ended", "", "began moved ended")] // it has gone elsewhere
    [InlineData(null, true, 0, 5, "began moved ended", "", "")]                // small fingers do not keep still
    [InlineData(null, true, 0, 200, "began moved ended", "", "")]              // or slip off
    [InlineData(null, true, 1, 200, "began ended", "", "began moved ended")]
    [InlineData(null, false, 1, 200, "began moved ended", "", "")]             // what is carried keeps it
    public void A_finger_that_only_taps_a_thing_leads_on(float? patience, bool isGoal, float seconds, float pixels, string thing, string behind, string ground)
    {
        var (lamp, vase, earth) = (Toy("lamp"), Toy("vase", 1), Toy("earth", 3));
        earth.Get<BoxCollider>()!.Size = new(20, 20, 0.1f);
        new TouchableComponent(lamp, swallowsTouches: true) { TouchHandler = { Patience = patience, IsGoal = isGoal } }.RegisterTouchComponent(TouchPriority.High);
        new TouchableComponent(vase, swallowsTouches: true).RegisterTouchComponent(TouchPriority.Medium);
        new TouchableComponent(earth, swallowsTouches: true).RegisterTouchComponent();
        Clock.TimeScale = 0.5f;                              // fingers do not follow that
        _play.Hand.Press(Middle);
        _play.StepFor(pixels == 0 ? 0.4f : seconds);
        if (pixels > 0) _play.Hand.Move(Middle + new Vector2(pixels, 0));
        _play.Hand.Lift();
        Assert.Equal((thing, behind, ground), (lamp.TakeNotes(), vase.TakeNotes(), earth.TakeNotes()));
    }

    [Fact]
    public void What_a_tap_begins_in_a_slow_world_is_slow()
    {
        var (lamp, light) = (Toy("lamp"), 0f);
        lamp.Ended = () => Tweens.Value(0, 1, 1, to => light = to).Ease(Ease.Linear);
        new TouchableComponent(lamp, swallowsTouches: true).RegisterTouchComponent();
        Clock.TimeScale = 0.5f;
        _play.Hand.Tap(Middle);
        _play.StepFor(1);
        Assert.Equal(0.5f, light, 0.05f);
    }

    [Theory]
    [InlineData(true, "")]
    [InlineData(false, "began moved ended")]                 // it has come from a lamp in the world, and still leads the friend
    public void A_finger_that_comes_on_a_screen_means_nothing_behind_it(bool isNew, string ground)
    {
        var (lamp, earth) = (Toy("lamp"), Toy("earth", 3));
        earth.Get<BoxCollider>()!.Size = new(20, 20, 0.1f);
        new TouchableComponent(lamp, swallowsTouches: true) { TouchHandler = { Patience = TouchHandler.LongestTap } }.RegisterTouchComponent(TouchPriority.High);
        new TouchableComponent(earth, swallowsTouches: true).RegisterTouchComponent();
        Objects.New("Events").Add<EventSystem>();
        var screen = Objects.New("Screen", layoutRectangle: true);
        screen.Add<Canvas>().Mode = RenderMode.ScreenOverlay;
        screen.Add<CanvasRaycaster>();
        var button = Objects.New("Button", screen.Transform, layoutRectangle: true);
        ((LayoutRect)button.Transform).Set(Vector2.Zero, Vector2.Zero, Beside, new(100, 100));
        button.Add<Image>();
        _play.Step();
        _play.Hand.Press(isNew ? Beside : Middle);
        _play.Hand.Move(Beside + new Vector2(10, 0));
        _play.Hand.Lift();
        Assert.Equal(ground, earth.TakeNotes());
    }

    [Fact]
    public void A_toy_is_felt_through_its_own_label()
    {
        var toy = Toy("toy");
        new TouchableComponent(toy, swallowsTouches: true).RegisterTouchComponent(TouchPriority.High);
        Objects.New("Events").Add<EventSystem>();
        var label = Objects.New("Label", toy.Transform, layoutRectangle: true);
        label.Transform.LocalPosition = new(0, 0, -1);
        ((LayoutRect)label.Transform).SizeDelta = Vector2.One;
        label.Add<Canvas>().Mode = RenderMode.World;
        label.Add<CanvasRaycaster>();
        label.Add<Image>();
        _play.Step();
        _play.Hand.Tap(Middle);
        Assert.Equal("began ended", toy.TakeNotes());
    }

    /// <summary>Things of the world come and go before a finger that aims at them.</summary>
    [Theory]
    [InlineData("toy", "began ended")]
    [InlineData("button", "")]
    public void Who_taps_twice_takes_no_thing_that_lay_under_a_button(string front, string expected)
    {
        var (first, second) = (Toy("first"), Toy("second", 3));
        first.Ended = () => first.Object.SetActive(false);
        BaseTouchComponent way = front == "button" ? new ButtonComponent(first) : new TouchableComponent(first, swallowsTouches: true);
        way.RegisterTouchComponent();
        new TouchableComponent(second, swallowsTouches: true).RegisterTouchComponent();
        _play.Hand.Tap(Middle);
        _play.Hand.Tap(Middle);
        Assert.Equal(expected, second.TakeNotes());
        _play.StepFor(1);
        _play.Hand.Tap(Middle);
        Assert.Equal("began ended", second.TakeNotes());
    }

    [Theory]
    [InlineData(0, "down up down fire")]                     // it may slide off and back
    [InlineData(50, "down cancel up")]                       // or not farther than this
    public void A_button_counts_where_the_finger_is_lifted(float threshold, string notes)
    {
        var toy = Toy("button");
        new ButtonComponent(toy) { CancelThreshold = threshold }.RegisterTouchComponent();
        _play.Hand.Press(Middle);
        _play.Hand.Move(Beside);
        _play.Hand.Move(Middle);
        _play.Hand.Lift();
        Assert.Equal(notes, toy.TakeNotes());

        _play.Hand.Press(Middle);
        _play.Hand.Lift();
        Assert.Equal("down fire", toy.TakeNotes());
    }

    [Fact]
    public void The_mouse_is_a_finger_and_its_click_may_be_shorter_than_a_frame()
    {
        var toy = Toy("button");
        new ButtonComponent(toy).RegisterTouchComponent();
        _play.Hand.Mouse(Middle, held: true);
        _play.Hand.Mouse(Middle);
        Assert.Equal("down fire", toy.TakeNotes());
        _play.Step(3);
        Assert.Equal("", toy.TakeNotes());

        _play.Hand.Mouse(Middle, held: true);                // the window is taken away under it
        App.Follow(isVisible: true, isFocused: false);
        _play.Hand.Mouse(Middle);
        Assert.Equal("down cancel", toy.TakeNotes());
    }

    /// <summary>What may happen to a toy under the finger. Afterwards a new finger reaches it again, though it has the same number.</summary>
    [Theory]
    [InlineData("unregistered"), InlineData("switched off"), InlineData("switched off at once"), InlineData("unregistered at once"), InlineData("failing"), InlineData("failing at once")]
    public void A_finger_is_never_held_for_ever(string fate)
    {
        var toy = Toy("toy");
        var component = new TouchableComponent(toy, swallowsTouches: true);
        component.RegisterTouchComponent();
        toy.Began = fate switch
        {
            "switched off at once" => () => TouchManager.Instance.IsHandlingTouches = false,
            "unregistered at once" => component.UnregisterTouchComponent,
            "failing at once" => static () => throw new InvalidOperationException("on purpose"),
            _ => null
        };
        if (fate == "failing") toy.Ended = () => throw new InvalidOperationException("on purpose");
        _play.Hand.Press(Middle);
        if (fate == "unregistered") component.UnregisterTouchComponent();
        if (fate == "switched off") TouchManager.Instance.IsHandlingTouches = false;
        _play.Hand.Lift();
        Assert.Equal(fate.StartsWith("unregistered", StringComparison.Ordinal) ? "began" : "began ended", toy.TakeNotes());

        toy.Began = toy.Ended = null;
        TouchManager.Instance.IsHandlingTouches = true;
        if (fate.StartsWith("unregistered", StringComparison.Ordinal)) component.RegisterTouchComponent();
        _play.Hand.Tap(Middle);
        Assert.Equal("began ended", toy.TakeNotes());
        if (fate.StartsWith("failing", StringComparison.Ordinal)) _play.ExpectErrors();
    }

    [Fact]
    public void Who_fails_to_follow_all_fingers_takes_none_away()
    {
        _play.ExpectErrors();
        var toy = Toy("toy");
        new TouchableComponent(toy, swallowsTouches: true).RegisterTouchComponent();
        var manager = TouchManager.Instance;
        manager.OnTouchBegan += Fail;
        manager.OnTouchMoved += Fail;
        manager.OnTouchEnded += Fail;
        _play.Hand.Press(Middle);
        _play.Hand.Move(Beside);
        _play.Hand.Lift();
        Assert.Equal("began moved ended", toy.TakeNotes());

        static void Fail(TouchEvent touch) => throw new InvalidOperationException("on purpose");
    }

    [Fact]
    public void A_second_finger_is_only_for_those_who_want_it()
    {
        var (one, many) = (Toy("one"), Toy("many"));
        many.Transform.Position = new(3, 0, 0);
        new TouchableComponent(one, swallowsTouches: true).RegisterTouchComponent();
        var component = new TouchableComponent(many, swallowsTouches: true);
        (component.TouchHandler.HandleMultipleTouch, component.TouchHandler.ShouldCancelPreviousTouches) = (true, true);
        component.RegisterTouchComponent();
        var there = Camera.Main!.WorldToScreen(many.Transform.Position).XY();

        Input.Hands.Fingers[4] = there;
        _play.Step();
        Input.Hands.Fingers[5] = Middle;
        Input.Hands.Fingers[6] = there;
        _play.Step();
        Assert.Equal("", one.TakeNotes());
        Assert.Equal("began ended began", many.TakeNotes());
    }

    /// <summary>One is lifted, and the window goes away under the other.</summary>
    [Theory, InlineData(false), InlineData(true)]
    public void Who_follows_several_fingers_hears_of_the_end_of_each_once(bool letsAllGo)
    {
        var toy = Toy("toy");
        var component = new TouchableComponent(toy, swallowsTouches: true) { TouchHandler = { HandleMultipleTouch = true } };
        component.RegisterTouchComponent();
        if (letsAllGo) toy.Ended = component.TouchHandler.CancelAllTouches;
        Input.Hands.Fingers[0] = Input.Hands.Fingers[1] = Middle;
        _play.Step();
        Input.Hands.Fingers.Remove(1);
        _play.Step();
        _play.Hand.Lose();
        Assert.Equal("began began ended ended", toy.TakeNotes());

        _play.Hand.Press(Middle);
        _play.Hand.Lose();
        Assert.Equal("began ended", toy.TakeNotes());
    }

    [Fact]
    public void Of_a_hand_that_lands_all_at_once_the_first_finger_counts()
    {
        var toy = Toy("toy");
        toy.Get<BoxCollider>()!.Size = new(20, 20, 0.1f);
        new TouchableComponent(toy, swallowsTouches: true).RegisterTouchComponent();
        for (int finger = 0; finger < 3; finger++) Input.Hands.Fingers[finger] = Middle + new Vector2(40 * finger, 0);
        _play.Step();
        Assert.Equal("began", toy.TakeNotes());
        _play.Hand.Lift();
        Assert.Equal("ended", toy.TakeNotes());
    }

    [Fact]
    public void The_second_component_that_wants_the_fingers_of_a_thing_is_told()
    {
        var toy = Toy("Toy");
        var first = new TouchableComponent(toy, swallowsTouches: true);
        for (int i = 0; i < 2; i++) first.RegisterTouchComponent();         // it wants them still
        Assert.Empty(_play.Lines);
        new TouchableComponent(toy, swallowsTouches: true).RegisterTouchComponent();
        Assert.Equal(["Toy: two of its components want its fingers, and only the first one feels them"], _play.Lines);
    }

    [Fact]
    public void Content_can_have_a_finger_call_somebody()
    {
        using var folder = new ContentFolder();
        folder.Write("test/Scenes/Bell.scene.json", """
            {"objects": [{"name": "Bell", "components": [{"type": "BoxCollider"}, {"type": "Listener"},
              {"type": "TouchHandlerBehaviour", "_handler": {"Priority": "High", "SwallowsTouches": true},
               "_touchStarted": [{"target": "#:Listener", "method": "Hear"}], "_touchEnded": [{"target": "#:Listener", "method": "Ring"}]}]}]}
            """);
        _play.Load("Bell", LoadMode.Additive);
        _play.Hand.Tap(Middle);
        Assert.Equal("Bell Began ring", string.Join(" ", Objects.FindFirst<Listener>()!.Heard));
        Objects.FindFirst<TouchHandlerBehaviour>()!.Filter = static _ => false;
        _play.Hand.Tap(Middle);
        Assert.Equal(3, Objects.FindFirst<Listener>()!.Heard.Count);
    }

    [Fact]
    public void A_block_lasts_until_all_who_set_it_let_go()
    {
        var toy = Toy("toy");
        new TappableComponent(toy).RegisterTouchComponent();
        object flow = new(), screen = new();
        TouchManager.Instance.Block(flow);
        TouchManager.Instance.Block(screen);
        TouchManager.Instance.Unblock(flow);
        _play.Hand.Tap(Middle);
        Assert.Equal("", toy.TakeNotes());
        TouchManager.Instance.Unblock(screen);
        _play.Hand.Tap(Middle);
        Assert.Equal("tapped", toy.TakeNotes());
    }

    [Theory]
    [InlineData(DragAxis.XAxis, 1, 0), InlineData(DragAxis.YAxis, 0, 1), InlineData(DragAxis.XzAxis, 1, 0), InlineData(DragAxis.AllAxis, 1, 1)]
    public void A_dragged_thing_follows_along_its_free_axes(DragAxis axis, float right, float up)
    {
        var toy = Toy("toy");
        new DraggableComponent(toy) { Axis = axis }.RegisterTouchComponent();
        _play.Hand.Press(Middle + new Vector2(20, 0));       // held beside its middle, it does not jump
        _play.Hand.Move(Middle + new Vector2(92, 72));       // 72 pixels are one metre
        Assert.Equal(0, Vector3.Distance(new(right, up, 0), toy.Transform.Position), 1e-4f);
    }

    /// <summary>Also where it is held beside its middle.</summary>
    [Theory]
    [InlineData(DragAxis.XzAxis, 40, 150), InlineData(DragAxis.XyAxis, 40, 150), InlineData(DragAxis.AllAxis, 40, 150)]
    [InlineData(DragAxis.XAxis, 150, 0), InlineData(DragAxis.YAxis, 0, 150), InlineData(DragAxis.ZAxis, 0, 150)]
    public void A_dragged_thing_stays_under_the_finger_however_the_camera_looks(DragAxis axis, float right, float up)
    {
        var (toy, camera) = (Toy("toy"), LookDown(36));
        new DraggableComponent(toy) { Axis = axis }.RegisterTouchComponent();
        var way = new Vector2(right, up);
        _play.Hand.Press(Middle + new Vector2(10, 5));
        _play.Hand.Move(Middle + new Vector2(10, 5) + way);
        Assert.Equal(0, Vector2.Distance(Middle + way, camera.WorldToScreen(toy.Transform.Position).XY()), 0.1f);
    }

    [Fact]
    public void A_thing_that_is_dragged_along_the_ground_does_not_leave_for_the_horizon()
    {
        var toy = Toy("toy");
        LookDown(15);
        new DraggableComponent(toy) { Axis = DragAxis.XzAxis }.RegisterTouchComponent();
        _play.Hand.Press(Middle);
        for (int up = 0; Middle.Y + up < Display.Main.RenderingSize.Y; up += 10) _play.Hand.Move(Middle + new Vector2(0, up));
        Assert.InRange(toy.Transform.Position.Z, 5, 30);
    }

    private static Camera LookDown(float degrees)
    {
        var camera = Camera.Main!;
        camera.Orthographic = false;
        camera.Transform.Euler = new(degrees, 0, 0);
        camera.Transform.Position = camera.Transform.Forward * -10;
        return camera;
    }

    // The framework has a main camera of its own, whose metres are pixels.
    [Theory, InlineData(true), InlineData(false)]
    public void What_is_there_before_the_camera_can_be_dragged_too(bool isMain)
    {
        var (toy, camera) = (Toy("toy"), Camera.Main!);
        camera.IsMain = false;
        new DraggableComponent(toy).RegisterTouchComponent();
        if (isMain) camera.IsMain = true;
        else Kestry.Cameras.CameraManager.Init();
        _play.Hand.Drag(Middle, Middle + new Vector2(72, 0));
        Assert.Equal(1, toy.Transform.Position.X, 1e-4f);
    }

    [Fact]
    public void Each_hand_pulls_its_own_toy()
    {
        var (one, another) = (Toy("one"), Toy("another"));
        another.Transform.Position = new(3, 0, 0);
        new DraggableComponent(one).RegisterTouchComponent();
        new DraggableComponent(another).RegisterTouchComponent();
        var there = Camera.Main!.WorldToScreen(another.Transform.Position).XY();
        _play.Hand.Press(Middle);
        Input.Hands.Fingers[1] = there;
        _play.Step();
        Input.Hands.Fingers[1] = there + new Vector2(0, 72);
        _play.Hand.Move(Middle - new Vector2(0, 72));
        Assert.Equal((-1, 1), (MathF.Round(one.Transform.Position.Y, 3), MathF.Round(another.Transform.Position.Y, 3)));
    }

    [Fact]
    public void Fingers_on_the_move_leave_no_garbage()
    {
        var toy = Toy("toy");
        new DraggableComponent(toy).RegisterTouchComponent();
        _play.Hand.Press(Middle);
        int frame = 0;
        toy.Notes.EnsureCapacity(10000);
        void Drag()
        {
            for (int i = 0; i < 20; i++) _play.Hand.Move(Middle + new Vector2(frame++ % 50, 0));
        }
        Drag();
        Assert.Equal(0, Play.GarbageOf(Drag));
    }
}
