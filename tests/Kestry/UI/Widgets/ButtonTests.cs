using Kestry.UI;

namespace Kestry.Tests.Frame.Widgets;

public sealed class ButtonTests : IDisposable
{
    private readonly TestCanvas _stage = new();
    private readonly KUIEventSystem _system;
    private readonly KUIButton _button;
    private readonly List<string> _told = [];

    public ButtonTests()
    {
        _system = Objects.New("Listens").Add<KUIEventSystem>();
        _system.DragThreshold = 20;
        _button = New("Button", 100);
        _button.Selected += _ => _told.Add("selected");
        _button.Pressed += _ => _told.Add("pressed");
        _button.Released += _ => _told.Add("released");
        _button.Deselected += _ => _told.Add("deselected");
        _stage.Play.Step();
    }

    private KUIButton New(string name, float x) => _stage.New<KUIButton>(name, x, 100, 200, 100);

    private static Vector2 On(float x) => new(110 + x, 150);

    public void Dispose() => _stage.Dispose();

    private string Told => string.Join(" ", _told);

    [Theory]
    [InlineData(0, "selected selected pressed released deselected deselected")]
    [InlineData(19, "selected selected pressed released deselected deselected")]
    // The click at the end tells it instead.
    [InlineData(20, "selected selected pressed released deselected deselected")]
    [InlineData(150, "selected selected pressed released deselected deselected")]
    [InlineData(300, "selected selected pressed deselected deselected")]
    public void A_tap_is_told_once_wherever_on_the_button_it_ends(float way, string expected)
    {
        _stage.Hand.Press(On(0));
        _stage.Hand.Move(On(way));
        _stage.Hand.Lift();
        Assert.Equal(expected, Told);
    }

    /// <summary>A bell, say, that sounds while it is held.</summary>
    private sealed class Bell : Component, IPointerDownHandler, IPointerUpHandler
    {
        public string Heard = "";
        public void OnPointerDown(PointerEvent e) => Heard += "down ";
        public void OnPointerUp(PointerEvent e) => Heard += "up ";
    }

    [Theory, InlineData(0, 0), InlineData(19, 19), InlineData(150, 150), InlineData(300, 300), InlineData(300, 0), InlineData(-15, -15)]
    public void One_that_may_be_pulled_is_pressed_once_by_a_tap_and_by_a_pull(float way, float end)
    {
        _button.ClickOnDrag = true;
        var bell = _button.Object.Add<Bell>();
        _stage.Hand.Drag(On(0), On(way));
        _stage.Hand.Move(On(end));
        _stage.Hand.Lift();
        Assert.Single(_told, "released");
        Assert.Equal("down up ", bell.Heard);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_whole_hand_presses_only_one_that_may_be_pulled(bool mayBePulled)
    {
        _button.ClickOnDrag = mayBePulled;
        var fingers = Input.Devices.Touches;
        foreach (var (finger, place) in ((int, Vector2)[])[(0, new(110, 220)), (1, On(0)), (2, On(40))])         // the first one beside it
        {
            fingers[finger] = place;
            _stage.Play.Step();
        }
        for (int finger = 0; finger < 3; finger++)
        {
            fingers.Remove(finger);
            _stage.Play.Step();
        }
        Assert.Equal(mayBePulled, _told.Contains("released"));
    }

    [Fact]
    public void A_list_that_takes_the_drag_leaves_the_button_untold()
    {
        var list = _stage.New<KUIScrollRect>("List", 0, 0, 600, 400);
        list.Content = (LayoutRect)_stage.New<Image>("Content", 0, 0, 600, 1000, list.Transform).Transform;
        var inner = _stage.New<KUIButton>("Inner", 100, 100, 200, 100, list.Content);
        inner.ClickOnDrag = true;
        inner.Released += _ => _told.Add("released");
        _stage.Play.Step();
        _stage.Hand.Drag(On(0), On(0) + new Vector2(0, 120));
        _stage.Hand.Lift();
        Assert.Empty(Told);
        _stage.Tap(inner);
        Assert.Equal("released", Told);
    }

    [Fact]
    public void A_screen_that_takes_over_under_the_finger_is_not_tapped_by_it()
    {
        _button.ClickOnDrag = true;
        _stage.Hand.Press(On(0));
        _stage.Hand.Move(On(5));
        Objects.New("Next").Add<KUIEventSystem>();
        _stage.Hand.Lift();
        Assert.Equal("selected selected pressed deselected", Told);
    }

    [Fact]
    public void One_that_hides_itself_when_it_is_released_hears_the_next_tap_too()
    {
        _button.Released += button => _button.Object.SetActive(false);
        _stage.Tap(_button);
        _button.Object.SetActive(true);
        _stage.Play.Step();
        _stage.Tap(_button);
        Assert.Equal(2, _told.Count(what => what == "released"));
    }

    [Fact]
    public void A_finger_that_is_left_over_from_an_advertisement_presses_nothing_and_spoils_nothing()
    {
        var close = _stage.New<KUIButtonAds>("Close", 400, 100, 200, 100);
        close.Click.Add(() => _told.Add("clicked"));
        _stage.Play.Step();
        var leftOver = new PointerEvent();
        for (int i = 0; i < 2; i++)
        {
            close.OnPointerDown(leftOver);
            close.OnPointerUp(leftOver);
            close.OnPointerClick(leftOver);
        }
        Assert.Empty(Told);
        _stage.Play.Step(2);
        _stage.Tap(close);
        Assert.Equal("clicked", Told);
    }

    [Fact]
    public void Nobody_hears_of_a_button_that_sleeps_or_whose_group_does()
    {
        _button.Interactable = false;
        _stage.Tap(_button);
        _button.Interactable = true;
        var group = _stage.Canvas.Object.Add<CanvasGroup>();
        group.Interactable = false;
        _stage.Tap(_button);
        Assert.Empty(Told);
        group.Interactable = true;
        _stage.Tap(_button);
        Assert.Contains("released", Told);
    }

    [Fact]
    public void Enter_submits_the_chosen_button_unless_nobody_listens()
    {
        _system.Select(_button.Object);
        _stage.Hand.PressKey(Key.Enter);
        Assert.Equal("selected released", Told);
        _system.Enabled = _stage.System.Enabled = false;
        _button.OnSubmit(new EventData());
        Assert.Single(_told, "released");
    }

    [Theory, InlineData("[]", false), InlineData("[\"Background\"]", true)]
    public void The_label_takes_the_colours_of_the_states_and_the_background_when_the_mask_says_so(string mask, bool isStyled)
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
    public void The_drag_threshold_is_a_length_on_the_glass()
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
