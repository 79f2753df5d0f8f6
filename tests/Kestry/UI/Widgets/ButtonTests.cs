using Kestry.UI;

namespace Kestry.Tests.UI.Widgets;

public sealed class ButtonTests : IDisposable
{
    private readonly TestCanvas _stage = new();
    private readonly KUIEventSystem _system;
    private readonly KUIButton _button;
    private readonly List<string> _events = [];

    public ButtonTests()
    {
        _system = Objects.New("Listens").Add<KUIEventSystem>();
        _system.DragThreshold = 20;
        _button = New("Button", 100);
        _button.Selected += _ => _events.Add("selected");
        _button.Pressed += _ => _events.Add("pressed");
        _button.Released += _ => _events.Add("released");
        _button.Deselected += _ => _events.Add("deselected");
        _stage.Play.Step();
    }

    private KUIButton New(string name, float x) => _stage.New<KUIButton>(name, x, 100, 200, 100);

    private static Vector2 On(float x) => new(110 + x, 150);

    public void Dispose() => _stage.Dispose();

    private string Events => string.Join(" ", _events);

    [Theory]
    [InlineData(0, "selected selected pressed released deselected deselected")]
    [InlineData(19, "selected selected pressed released deselected deselected")]
    // If the touch moves by the drag threshold of 20 pixels or more, Released is not raised at the end of the touch,
    // but by the click event after it.
    [InlineData(20, "selected selected pressed released deselected deselected")]
    [InlineData(150, "selected selected pressed released deselected deselected")]
    [InlineData(300, "selected selected pressed deselected deselected")]
    public void Tap_raises_Released_once_wherever_it_ends_on_the_button(float distance, string expected)
    {
        _stage.Hand.Press(On(0));
        _stage.Hand.Move(On(distance));
        _stage.Hand.Lift();
        Assert.Equal(expected, Events);
    }

    /// <summary>Stands for a component that reacts while the button is held, such as one that plays a sound.</summary>
    private sealed class PointerRecorder : Component, IPointerDownHandler, IPointerUpHandler
    {
        public string Events = "";
        public void OnPointerDown(PointerEvent e) => Events += "down ";
        public void OnPointerUp(PointerEvent e) => Events += "up ";
    }

    [Theory, InlineData(0, 0), InlineData(19, 19), InlineData(150, 150), InlineData(300, 300), InlineData(300, 0), InlineData(-15, -15)]
    public void Button_with_ClickOnDrag_is_pressed_once_by_a_tap_or_a_drag(float distance, float endDistance)
    {
        _button.ClickOnDrag = true;
        var recorder = _button.Object.Add<PointerRecorder>();
        _stage.Hand.Drag(On(0), On(distance));
        _stage.Hand.Move(On(endDistance));
        _stage.Hand.Lift();
        Assert.Single(_events, "released");
        Assert.Equal("down up ", recorder.Events);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Palm_touch_only_presses_a_button_with_ClickOnDrag(bool clickOnDrag)
    {
        _button.ClickOnDrag = clickOnDrag;
        var touches = Input.Devices.Touches;
        // The first touch is beside the button.
        foreach (var (touchId, position) in ((int, Vector2)[])[(0, new(110, 220)), (1, On(0)), (2, On(40))])
        {
            touches[touchId] = position;
            _stage.Play.Step();
        }
        for (int touchId = 0; touchId < 3; touchId++)
        {
            touches.Remove(touchId);
            _stage.Play.Step();
        }
        Assert.Equal(clickOnDrag, _events.Contains("released"));
    }

    [Fact]
    public void Dragging_a_list_does_not_press_a_button_in_it()
    {
        var list = _stage.New<KUIScrollRect>("List", 0, 0, 600, 400);
        list.Content = (LayoutRect)_stage.New<Image>("Content", 0, 0, 600, 1000, list.Transform).Transform;
        var inner = _stage.New<KUIButton>("Inner", 100, 100, 200, 100, list.Content);
        inner.ClickOnDrag = true;
        inner.Released += _ => _events.Add("released");
        _stage.Play.Step();
        _stage.Hand.Drag(On(0), On(0) + new Vector2(0, 120));
        _stage.Hand.Lift();
        _stage.Play.StepFor(0.2f);                            // a finger that lands again earlier has only skipped
        Assert.Empty(Events);
        _stage.Tap(inner);
        Assert.Equal("released", Events);
    }

    [Fact]
    public void Button_held_while_another_event_system_takes_over_is_not_clicked()
    {
        _button.ClickOnDrag = true;
        _stage.Hand.Press(On(0));
        _stage.Hand.Move(On(5));
        Objects.New("Next").Add<KUIEventSystem>();
        _stage.Hand.Lift();
        Assert.Equal("selected selected pressed deselected", Events);
    }

    [Fact]
    public void Button_that_hides_itself_when_released_still_reacts_to_the_next_tap()
    {
        _button.Released += button => _button.Object.SetActive(false);
        _stage.Tap(_button);
        _button.Object.SetActive(true);
        _stage.Play.Step();
        _stage.Tap(_button);
        Assert.Equal(2, _events.Count(name => name == "released"));
    }

    [Fact]
    public void KUIButtonAds_ignores_touches_that_began_on_the_advertisement()
    {
        var close = _stage.New<KUIButtonAds>("Close", 400, 100, 200, 100);
        close.Click.Add(() => _events.Add("clicked"));
        _stage.Play.Step();
        var leftOver = new PointerEvent();
        for (int i = 0; i < 2; i++)
        {
            close.OnPointerDown(leftOver);
            close.OnPointerUp(leftOver);
            close.OnPointerClick(leftOver);
        }
        Assert.Empty(Events);
        _stage.Play.Step(2);
        _stage.Tap(close);
        Assert.Equal("clicked", Events);
    }

    [Fact]
    public void Button_raises_no_events_while_it_or_its_group_is_disabled()
    {
        _button.Interactable = false;
        _stage.Tap(_button);
        _button.Interactable = true;
        var group = _stage.Canvas.Object.Add<CanvasGroup>();
        group.Interactable = false;
        _stage.Tap(_button);
        Assert.Empty(Events);
        group.Interactable = true;
        _stage.Tap(_button);
        Assert.Contains("released", Events);
    }

    [Fact]
    public void Enter_submits_the_selected_button_unless_all_event_systems_are_disabled()
    {
        _system.Select(_button.Object);
        _stage.Hand.PressKey(Key.Enter);
        Assert.Equal("selected released", Events);
        _system.Enabled = _stage.System.Enabled = false;
        _button.OnSubmit(new EventData());
        Assert.Single(_events, "released");
    }

    [Theory, InlineData("[]", false), InlineData("[\"Background\"]", true)]
    public void Style_mask_decides_whether_the_button_background_shows_state_colours(string mask, bool isStyled)
    {
        using var content = new TestContent();
        content.Write("test/Colored.template.json", $$"""
            {"name": "Colored", "rect": {"SizeDelta": [100, 100]},
             "components": [{"type": "Image"}, {"type": "KUIButton", "Transition": "None", "Colors": {"Pressed": "FF0000"}, "DefaultStyleMask": {{mask}},
                             "_text": "#Label", "_textColors": {"Pressed": "0000FF"} }],
             "children": [{"name": "Label", "rect": {}, "components": [{"type": "KUIText", "Value": "Go", "ReceivesRays": false}]}]}
            """);
        var button = Objects.Copy(Resources.Load<KUIButton>("Colored")!, _stage.Canvas.Transform);
        _stage.Play.Step();
        _stage.Hand.Press(Play.PointOf(button.Object));
        _stage.Play.StepFor(0.3f);
        Assert.Equal((Color.Blue, isStyled ? Color.Red : Color.White), (button.Text!.Tint, button.TargetGraphic!.Tint));
        _stage.Hand.Lift();
        _stage.Play.StepFor(0.3f);
        Assert.Equal((Color.White, Color.White), (button.Text.Tint, button.TargetGraphic.Tint));
    }

    [Fact]
    public void Drag_threshold_is_a_physical_length()
    {
        (Display.Main.RenderingSize, Display.Main.Dpi) = (new(720, 1280), 320);
        _stage.Canvas.Camera = Objects.New("Camera").Add<Camera>();
        _stage.Canvas.Camera.OrthographicSize = 640;
        _system.SetPhysicalDragThreshold(_stage.Canvas, 0.5f);
        Assert.Equal(80, _system.DragThreshold);
        Display.Main.Dpi = 0;
        _system.SetPhysicalDragThreshold(_stage.Canvas, 0.5f);
        Assert.True(_system.DragThreshold > 0);
    }
}
