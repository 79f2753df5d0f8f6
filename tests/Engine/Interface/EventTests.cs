namespace Engine.Tests;

public sealed class EventTests
{
    /// <summary>Records the events that it receives. Several recorders can share a list.</summary>
    private class EventRecorder : Component,
        IPointerEnterHandler, IPointerExitHandler, IPointerDownHandler, IPointerUpHandler, IPointerClickHandler,
        ISelectHandler, IDeselectHandler
    {
        public List<string> Events = [];
        public string Prefix = "";
        public Action<string>? OnRecorded;

        protected void Record(string what)
        {
            Events.Add(Prefix + what);
            OnRecorded?.Invoke(what);
        }

        public void OnPointerEnter(PointerEvent e) => Record("enter");
        public void OnPointerExit(PointerEvent e) => Record("exit");
        public void OnPointerDown(PointerEvent e) => Record("down");
        public void OnPointerUp(PointerEvent e) => Record(e.Dragging ? "up while dragging" : "up");
        public void OnPointerClick(PointerEvent e) => Record("click");
        public void OnSelect(EventData e) => Record("select");
        public void OnDeselect(EventData e) => Record("deselect");
    }

    private sealed class DragRecorder : Component,
        IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler, IEndDragHandler, IDropHandler
    {
        public List<string> Events = [];
        public bool DragsImmediately;

        public void OnInitializePotentialDrag(PointerEvent e)
        {
            e.UseDragThreshold = !DragsImmediately;
            Events.Add("potential drag");
        }

        public void OnBeginDrag(PointerEvent e) => Events.Add("begin drag");
        public void OnDrag(PointerEvent e) => Events.Add("drag");
        public void OnEndDrag(PointerEvent e) => Events.Add("end drag");
        public void OnDrop(PointerEvent e) => Events.Add("drop");
    }

    private static readonly Vector2 s_onButton = new(150, 150), s_beside = new(500, 500);

    public static TheoryData<string, Action<TestCanvas, Button>, string> PressAndReleaseCases => new()
    {
        { "tap", (s, _) => s.Hand.Tap(s_onButton), "enter, down, up, click, exit" },
        { "moved just under the threshold", (s, _) => Drag(s, 9), "enter, down, up, click, exit" },
        { "moved by exactly the threshold", (s, _) => Drag(s, 10), "enter, down, up, click, exit" },
        { "released outside", (s, _) =>
            {
                s.Hand.Press(s_onButton);
                s.Hand.Move(s_beside);
                s.Hand.Lift();
            }, "enter, down, exit, up" },
        { "moved out and back in", (s, _) =>
            {
                s.Hand.Press(s_onButton);
                s.Hand.Move(s_beside);
                s.Hand.Move(s_onButton);
                s.Hand.Lift();
            }, "enter, down, exit, enter, up, click, exit" },
        { "pressed elsewhere", (s, _) =>
            {
                s.Hand.Press(s_beside);
                s.Hand.Move(s_onButton);
                s.Hand.Lift();
            }, "enter, exit" },
        { "button moves away under the finger", (s, button) =>
            {
                s.Hand.Press(s_onButton);
                button.Transform.LocalPosition += new Vector3(200, 0, 0);
                s.Hand.Move(s_onButton + new Vector2(1, 0));
                s.Hand.Lift();
            }, "enter, down, up, click, exit" },
        { "made non-interactable while pressed", (s, button) =>
            {
                s.Hand.Press(s_onButton);
                button.Interactable = false;
                s.Hand.Lift();
            }, "enter, down, up, click, exit, no call" },
        { "event system disabled while pressed", (s, _) =>
            {
                s.Hand.Press(s_onButton);
                s.System.Enabled = false;
                s.Hand.Lift();
            }, "enter, down, exit, up" },
        { "object deactivated while pressed", (s, button) =>
            {
                s.Hand.Press(s_onButton);
                button.Object.SetActive(false);
                s.Hand.Lift();
            }, "enter, down" },
        { "destroyed while pressed", (s, button) =>
            {
                s.Hand.Press(s_onButton);
                Objects.DestroyNow(button.Object);
                s.Hand.Lift();
            }, "enter, down" },
        { "touch cancelled", (s, _) =>
            {
                s.Hand.Press(s_onButton);
                s.Hand.CancelTouch();
            }, "enter, down, exit, up" }
    };

    private static void Drag(TestCanvas s, float pixels)
    {
        s.Hand.Press(s_onButton);
        s.Hand.Move(s_onButton + new Vector2(pixels, 0));
        s.Hand.Lift();
    }

    [Theory, MemberData(nameof(PressAndReleaseCases))]
    public void Press_and_release_raise_events_in_order(string name, Action<TestCanvas, Button> act, string expected)
    {
        using var ui = new TestCanvas();
        var button = ui.New<Button>("Button", 100, 100, 100, 100);
        button.Navigation.Mode = NavigationMode.None;
        var recorder = button.Object.Add<EventRecorder>();
        int calls = 0;
        button.Click.Add(() => calls++);
        act(ui, button);
        Assert.Equal(expected.Replace(", no call", ""), string.Join(", ", recorder.Events));
        Assert.True(calls == (expected.Contains("click") && !expected.Contains("no call") ? 1 : 0), name);
    }

    [Theory]
    [InlineData(9, "enter, down, up, click, exit")]
    [InlineData(10, "enter, down, up while dragging, exit")]
    public void ScrollRect_takes_over_the_drag_of_a_button_in_it(float pixels, string expected)
    {
        using var ui = new TestCanvas();
        var view = ui.New<ScrollRect>("View", 50, 50, 300, 300);
        view.Content = ui.New<Image>("Content", 0, 0, 300, 900, view.Transform).Rect;
        var button = ui.New<Button>("Button", 50, 50, 100, 100, view.Content);
        button.Navigation.Mode = NavigationMode.None;
        var recorder = button.Object.Add<EventRecorder>();
        Drag(ui, pixels);
        Assert.Equal(expected, string.Join(", ", recorder.Events));
    }

    [Fact]
    public void Pressed_control_is_selected_before_other_components_handle_the_press()
    {
        using var ui = new TestCanvas();
        var events = new List<string>();
        var first = ui.New<Button>("First", 100, 100, 100, 100).Object.Add<EventRecorder>();
        var second = ui.New<Button>("Second", 300, 100, 100, 100).Object.Add<EventRecorder>();
        (first.Events, first.Prefix, second.Events, second.Prefix) = (events, "1 ", events, "2 ");
        first.OnRecorded = what =>
        {
            // Deselects the button, as if its view had closed itself.
            if (what == "up") ui.System.Select(null);
        };
        ui.Hand.Tap(s_onButton);
        Assert.Equal(["1 enter", "1 select", "1 down", "1 up", "1 deselect", "1 click", "1 exit"], events);

        first.OnRecorded = null;
        ui.Hand.Tap(s_onButton);
        events.Clear();
        ui.Hand.Press(s_onButton + new Vector2(200, 0));
        Assert.Equal(["2 enter", "1 deselect", "2 select", "2 down"], events);
        ui.Hand.Lift();
        ui.Hand.Tap(s_beside);
        Assert.Null(ui.System.Selected);
    }

    [Fact]
    public void Drop_event_precedes_the_end_of_the_drag()
    {
        using var ui = new TestCanvas();
        var item = ui.New<DragRecorder>("Thing", 100, 100, 100, 100);
        var basket = ui.New<DragRecorder>("Basket", 450, 450, 100, 100);
        basket.Events = item.Events;
        ui.Hand.Drag(s_onButton, s_beside, frames: 2);
        ui.Hand.Lift();
        Assert.Equal(["potential drag", "begin drag", "drag", "drag", "drop", "end drag"], item.Events);

        item.Events.Clear();
        item.DragsImmediately = true;
        Drag(ui, 1);
        Assert.Equal(["potential drag", "begin drag", "drag", "end drag"], item.Events);
    }

    [Fact]
    public void Pointer_does_not_exit_a_panel_when_it_moves_onto_a_button_inside()
    {
        using var ui = new TestCanvas();
        var panel = ui.New<EventRecorder>("Panel", 50, 50, 400, 400);
        var button = ui.New<EventRecorder>("Button", 50, 50, 100, 100, panel.Transform);
        ui.Hand.Mouse(new(400, 400));
        ui.Hand.Mouse(s_onButton);
        ui.Hand.Mouse(s_beside);
        Assert.Equal(["enter", "exit"], panel.Events);
        Assert.Equal(["enter", "exit"], button.Events);
    }

    [Fact]
    public void EventSystem_that_was_enabled_last_is_the_current_one()
    {
        using var ui = new TestCanvas();
        var second = Objects.New("Second").Add<EventSystem>();
        Assert.Same(second, EventSystem.Current);
        second.Object.SetActive(false);
        Assert.Same(ui.System, EventSystem.Current);
        ui.System.Enabled = false;
        Assert.Null(EventSystem.Current);
        second.Object.SetActive(true);
        Assert.Same(second, EventSystem.Current);
    }

    [Fact]
    public void New_EventSystem_is_not_used_if_cancelling_the_current_touch_disables_it()
    {
        using var ui = new TestCanvas();
        var next = Objects.New("Next").Add<EventSystem>();
        next.Enabled = false;
        ui.New<EventRecorder>("Held", 100, 100, 200, 100).OnRecorded = what => next.Enabled &= what != "up";
        ui.Play.Step();
        ui.Hand.Press(s_onButton);
        next.Enabled = true;
        Assert.Same(ui.System, EventSystem.Current);
    }

    [Theory]
    [InlineData(95, 150, "Small")]                           // in the touch margin beside the image
    [InlineData(85, 150, "Panel")]
    [InlineData(155, 150, "Small")]
    [InlineData(165, 150, "Large")]                          // on the neighbouring image "Large"
    [InlineData(125, 207, "Switch")]                         // in the touch margin of "Small", but on a control in the next row
    public void Touch_margin_extends_a_small_control_but_not_over_its_neighbours(float x, float y, string expected)
    {
        using var ui = new TestCanvas();
        var panel = ui.New<Image>("Panel", 0, 0, 400, 400);
        ui.New<EventRecorder>("Switch", 100, 0, 50, 50, ui.New<Image>("Row", 0, 205, 400, 50, panel.Transform).Transform);
        foreach (var (name, left, width) in new[] { ("Large", 160, 100), ("Small", 100, 50) })
            ui.New<Image>(name, left, 100, width, 100, panel.Transform).TouchMargin = 10;
        var results = new List<RayResult>();
        ui.Canvas.Object.Get<CanvasRaycaster>()!.Raycast(new PointerEvent(ui.System) { Position = new(x, y) }, results);
        Assert.Equal(expected, results[0].Object!.Name);
    }

    [Fact]
    public void Frontmost_object_receives_the_touch()
    {
        using var ui = new TestCanvas();
        var below = ui.New<EventRecorder>("Below", 100, 100, 100, 100);
        var above = ui.New<EventRecorder>("Above", 100, 100, 100, 100);
        var group = above.Object.Add<CanvasGroup>();
        var far = Objects.New("Far", layoutRectangle: true).Add<Canvas>();
        (far.Mode, far.SortingOrder) = (RenderMode.ScreenOverlay, -1);
        far.Object.Add<CanvasRaycaster>();
        var behind = ui.New<EventRecorder>("Behind", 100, 100, 100, 100, far.Transform);
        EventRecorder[] all = [below, above, behind];

        Assert.Same(above, Tapped());
        group.BlocksRays = false;
        Assert.Same(below, Tapped());
        far.SortingOrder = 1;
        Assert.Same(behind, Tapped());
        far.SortingOrder = 0;
        Assert.Same(behind, Tapped());                      // created later than the other canvas, so it is drawn last
        far.Transform.LocalPosition = far.Transform.LocalPosition.WithZ(5);
        Assert.Same(below, Tapped());

        EventRecorder? Tapped()
        {
            foreach (var recorder in all) recorder.Events.Clear();
            ui.Play.StepFor(1);                             // otherwise this would be a repeated tap
            ui.Hand.Tap(s_onButton);
            return all.SingleOrDefault(recorder => recorder.Events.Contains("click"));
        }
    }
}
