namespace Engine.Tests;

public sealed class EventTests
{
    /// <summary>Writes down what it hears; several may write into one list.</summary>
    private class Ears : Component, IPointerEnterHandler, IPointerExitHandler, IPointerDownHandler, IPointerUpHandler, IPointerClickHandler, ISelectHandler, IDeselectHandler
    {
        public List<string> Heard = [];
        public string Prefix = "";
        public Action<string>? Also;

        protected void Hear(string what)
        {
            Heard.Add(Prefix + what);
            Also?.Invoke(what);
        }

        public void OnPointerEnter(PointerEvent e) => Hear("enter");
        public void OnPointerExit(PointerEvent e) => Hear("exit");
        public void OnPointerDown(PointerEvent e) => Hear("down");
        public void OnPointerUp(PointerEvent e) => Hear(e.Dragging ? "up while dragging" : "up");
        public void OnPointerClick(PointerEvent e) => Hear("click");
        public void OnSelect(EventData e) => Hear("select");
        public void OnDeselect(EventData e) => Hear("deselect");
    }

    private sealed class DragEars : Component, IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler, IEndDragHandler, IDropHandler
    {
        public List<string> Heard = [];
        public bool IsEager;

        public void OnInitializePotentialDrag(PointerEvent e)
        {
            e.UseDragThreshold = !IsEager;
            Heard.Add("might drag");
        }

        public void OnBeginDrag(PointerEvent e) => Heard.Add("begin drag");
        public void OnDrag(PointerEvent e) => Heard.Add("drag");
        public void OnEndDrag(PointerEvent e) => Heard.Add("end drag");
        public void OnDrop(PointerEvent e) => Heard.Add("drop");
    }

    private static readonly Vector2 onButton = new(150, 150), beside = new(500, 500);

    public static TheoryData<string, Action<TestCanvas, Button>, string> Releases => new()
    {
        { "tap", (s, _) => s.Hand.Tap(onButton), "enter, down, up, click, exit" },
        { "moved just under the threshold", (s, _) => Drag(s, 9), "enter, down, up, click, exit" },
        { "moved by exactly the threshold", (s, _) => Drag(s, 10), "enter, down, up, click, exit" },
        { "released outside", (s, _) =>
            {
                s.Hand.Press(onButton);
                s.Hand.Move(beside);
                s.Hand.Lift();
            }, "enter, down, exit, up" },
        { "out and back in", (s, _) =>
            {
                s.Hand.Press(onButton);
                s.Hand.Move(beside);
                s.Hand.Move(onButton);
                s.Hand.Lift();
            }, "enter, down, exit, enter, up, click, exit" },
        { "went down elsewhere", (s, _) =>
            {
                s.Hand.Press(beside);
                s.Hand.Move(onButton);
                s.Hand.Lift();
            }, "enter, exit" },
        { "slides on under the finger", (s, button) =>
            {
                s.Hand.Press(onButton);
                button.Transform.LocalPosition += new Vector3(200, 0, 0);
                s.Hand.Move(onButton + new Vector2(1, 0));
                s.Hand.Lift();
            }, "enter, down, up, click, exit" },
        { "not interactable in between", (s, button) =>
            {
                s.Hand.Press(onButton);
                button.Interactable = false;
                s.Hand.Lift();
            }, "enter, down, up, click, exit, no call" },
        { "system off in between", (s, _) =>
            {
                s.Hand.Press(onButton);
                s.System.Enabled = false;
                s.Hand.Lift();
            }, "enter, down, exit, up" },
        { "object off in between", (s, button) =>
            {
                s.Hand.Press(onButton);
                button.Object.SetActive(false);
                s.Hand.Lift();
            }, "enter, down" },
        { "gone in between", (s, button) =>
            {
                s.Hand.Press(onButton);
                Objects.DestroyNow(button.Object);
                s.Hand.Lift();
            }, "enter, down" },
        { "finger lost", (s, _) =>
            {
                s.Hand.Press(onButton);
                s.Hand.CancelTouch();
            }, "enter, down, exit, up" }
    };

    private static void Drag(TestCanvas s, float pixels)
    {
        s.Hand.Press(onButton);
        s.Hand.Move(onButton + new Vector2(pixels, 0));
        s.Hand.Lift();
    }

    [Theory, MemberData(nameof(Releases))]
    public void A_release_is_heard_in_its_right_order(string name, Action<TestCanvas, Button> act, string expected)
    {
        using var stage = new TestCanvas();
        var button = stage.New<Button>("Button", 100, 100, 100, 100);
        button.Navigation.Mode = NavigationMode.None;
        var ears = button.Object.Add<Ears>();
        int calls = 0;
        button.Click.Add(() => calls++);
        act(stage, button);
        Assert.Equal(expected.Replace(", no call", ""), string.Join(", ", ears.Heard));
        Assert.True(calls == (expected.Contains("click") && !expected.Contains("no call") ? 1 : 0), name);
    }

    [Theory]
    [InlineData(9, "enter, down, up, click, exit")]
    [InlineData(10, "enter, down, up while dragging, exit")]
    public void A_scroll_view_takes_the_drag_of_a_button_in_it(float pixels, string expected)
    {
        using var stage = new TestCanvas();
        var view = stage.New<ScrollRect>("View", 50, 50, 300, 300);
        view.Content = stage.New<Image>("Content", 0, 0, 300, 900, view.Transform).Rect;
        var button = stage.New<Button>("Button", 50, 50, 100, 100, view.Content);
        button.Navigation.Mode = NavigationMode.None;
        var ears = button.Object.Add<Ears>();
        Drag(stage, pixels);
        Assert.Equal(expected, string.Join(", ", ears.Heard));
    }

    [Fact]
    public void A_press_selects_a_control_before_a_derived_one_hears_of_it()
    {
        using var stage = new TestCanvas();
        var said = new List<string>();
        var first = stage.New<Button>("First", 100, 100, 100, 100).Object.Add<Ears>();
        var second = stage.New<Button>("Second", 300, 100, 100, 100).Object.Add<Ears>();
        (first.Heard, first.Prefix, second.Heard, second.Prefix) = (said, "1 ", said, "2 ");
        first.Also = what =>
        {
            if (what == "up") stage.System.Select(null);            // as a screen does that closes itself
        };
        stage.Hand.Tap(onButton);
        Assert.Equal(["1 enter", "1 select", "1 down", "1 up", "1 deselect", "1 click", "1 exit"], said);

        first.Also = null;
        stage.Hand.Tap(onButton);
        said.Clear();
        stage.Hand.Press(onButton + new Vector2(200, 0));
        Assert.Equal(["2 enter", "1 deselect", "2 select", "2 down"], said);
        stage.Hand.Lift();
        stage.Hand.Tap(beside);
        Assert.Null(stage.System.Selected);
    }

    [Fact]
    public void A_dragged_thing_is_dropped_before_its_drag_ends()
    {
        using var stage = new TestCanvas();
        var thing = stage.New<DragEars>("Thing", 100, 100, 100, 100);
        var basket = stage.New<DragEars>("Basket", 450, 450, 100, 100);
        basket.Heard = thing.Heard;
        stage.Hand.Drag(onButton, beside, frames: 2);
        stage.Hand.Lift();
        Assert.Equal(["might drag", "begin drag", "drag", "drag", "drop", "end drag"], thing.Heard);

        thing.Heard.Clear();
        thing.IsEager = true;
        Drag(stage, 1);
        Assert.Equal(["might drag", "begin drag", "drag", "end drag"], thing.Heard);
    }

    [Fact]
    public void A_panel_is_not_left_for_a_button_in_it()
    {
        using var stage = new TestCanvas();
        var panel = stage.New<Ears>("Panel", 50, 50, 400, 400);
        var button = stage.New<Ears>("Button", 50, 50, 100, 100, panel.Transform);
        stage.Hand.Mouse(new(400, 400));
        stage.Hand.Mouse(onButton);
        stage.Hand.Mouse(beside);
        Assert.Equal(["enter", "exit"], panel.Heard);
        Assert.Equal(["enter", "exit"], button.Heard);
    }

    [Fact]
    public void One_system_at_a_time_is_the_current_one()
    {
        using var stage = new TestCanvas();
        var second = Objects.New("Second").Add<EventSystem>();
        Assert.Same(second, EventSystem.Current);
        second.Object.SetActive(false);
        Assert.Same(stage.System, EventSystem.Current);
        stage.System.Enabled = false;
        Assert.Null(EventSystem.Current);
        second.Object.SetActive(true);
        Assert.Same(second, EventSystem.Current);
    }

    [Fact]
    public void A_system_that_is_switched_off_while_it_takes_over_is_not_the_current_one()
    {
        using var stage = new TestCanvas();
        var next = Objects.New("Next").Add<EventSystem>();
        next.Enabled = false;
        stage.New<Ears>("Held", 100, 100, 200, 100).Also = what => next.Enabled &= what != "up";
        stage.Play.Step();
        stage.Hand.Press(onButton);
        next.Enabled = true;
        Assert.Same(stage.System, EventSystem.Current);
    }

    [Theory]
    [InlineData(95, 150, "Small")]                           // beside it
    [InlineData(85, 150, "Panel")]
    [InlineData(155, 150, "Small")]
    [InlineData(165, 150, "Large")]                          // on its neighbour
    [InlineData(125, 207, "Switch")]                         // on what lies in the next row
    public void A_small_thing_is_met_beside_its_edge_but_not_on_its_neighbour(float x, float y, string met)
    {
        using var stage = new TestCanvas();
        var panel = stage.New<Image>("Panel", 0, 0, 400, 400);
        stage.New<Ears>("Switch", 100, 0, 50, 50, stage.New<Image>("Row", 0, 205, 400, 50, panel.Transform).Transform);
        foreach (var (name, left, width) in new[] { ("Large", 160, 100), ("Small", 100, 50) })
            stage.New<Image>(name, left, 100, width, 100, panel.Transform).TouchMargin = 10;
        var results = new List<RayResult>();
        stage.Canvas.Object.Get<CanvasRaycaster>()!.Raycast(new PointerEvent(stage.System) { Position = new(x, y) }, results);
        Assert.Equal(met, results[0].Object!.Name);
    }

    [Fact]
    public void What_lies_in_front_is_met_first()
    {
        using var stage = new TestCanvas();
        var below = stage.New<Ears>("Below", 100, 100, 100, 100);
        var above = stage.New<Ears>("Above", 100, 100, 100, 100);
        var veil = above.Object.Add<CanvasGroup>();
        var far = Objects.New("Far", layoutRectangle: true).Add<Canvas>();
        (far.Mode, far.SortingOrder) = (RenderMode.ScreenOverlay, -1);
        far.Object.Add<CanvasRaycaster>();
        var behind = stage.New<Ears>("Behind", 100, 100, 100, 100, far.Transform);
        Ears[] all = [below, above, behind];

        Assert.Same(above, Tapped());
        veil.BlocksRays = false;
        Assert.Same(below, Tapped());
        far.SortingOrder = 1;
        Assert.Same(behind, Tapped());
        far.SortingOrder = 0;
        Assert.Same(behind, Tapped());                      // it is the younger of both, and so drawn last
        far.Transform.LocalPosition = far.Transform.LocalPosition.WithZ(5);
        Assert.Same(below, Tapped());

        Ears? Tapped()
        {
            foreach (var ears in all) ears.Heard.Clear();
            stage.Play.StepFor(1);                          // or it would be a second tap on the one before
            stage.Hand.Tap(onButton);
            return all.SingleOrDefault(ears => ears.Heard.Contains("click"));
        }
    }
}
