namespace Engine.Tests;

public sealed class TapDebounceTests : IDisposable
{
    private static readonly Vector2 s_here = new(150, 150), s_aside = new(170, 160), s_neighbour = new(205, 150);

    private readonly TestCanvas _stage = new();
    private readonly List<string> _clicked = [];

    public void Dispose() => _stage.Dispose();

    private Button New(string name, float x = 100, float width = 100, Transform? parent = null)
    {
        var button = _stage.New<Button>(name, x, 100, width, 100, parent);
        button.Click.Add(() => _clicked.Add(button.Name));
        return button;
    }

    private void Tap(Vector2 position, float after = 0)
    {
        _stage.Play.StepFor(after);
        _stage.Hand.Tap(position);
    }

    [Theory]
    [InlineData(0.1f, 1, "Yes")]
    [InlineData(0.5f, 1, "Yes")]
    [InlineData(0.15f, 8, "Yes")]
    [InlineData(1, 1, "Yes Yes")]
    public void Repeated_tap_does_not_press_a_button_that_has_just_appeared(float seconds, int times, string expected)
    {
        New("Yes");
        // Created later, so it covers the other button until it is clicked.
        var first = New("Yes");
        first.Click.Add(() => first.Object.SetActive(false));
        Tap(s_here);
        for (int i = 0; i < times; i++) Tap(s_aside, seconds);
        Assert.Equal(expected, string.Join(" ", _clicked));
    }

    [Fact]
    public void Repeated_tap_is_ignored_even_if_the_other_hand_has_tapped_elsewhere()
    {
        New("Below");
        var above = New("Above");
        above.Click.Add(() => above.Object.SetActive(false));
        Tap(s_here);
        Tap(new(600, 500), 0.1f);
        Tap(s_here, 0.1f);
        Assert.Equal("Above", string.Join(" ", _clicked));
    }

    /// <param name="seconds">From the opening of the view until the finger lands.</param>
    /// <param name="heldTime">Seconds until the finger is lifted.</param>
    [Theory, InlineData(0.1f, 0, "Open"), InlineData(0.25f, 0, "Open"), InlineData(0.35f, 0, "Open New"), InlineData(0.1f, 0.3f, "Open New")]
    public void Tap_elsewhere_presses_nothing_on_a_view_that_has_just_opened(
        float seconds,
        float heldTime,
        string expected)
    {
        TapSeries.ReactionTime = 0.3f;
        New("Open").Click.Add(() =>
        {
            Scene.Active = Scene.Create("New");
            var screen = Objects.New("New screen", layoutRectangle: true).Add<Canvas>();
            screen.Mode = RenderMode.ScreenOverlay;
            screen.Object.Add<CanvasRaycaster>();
            New("New", 200, parent: screen.Transform);
        });
        Tap(s_here, after: 1);
        _stage.Play.StepFor(seconds);
        _stage.Hand.Press(s_neighbour);
        _stage.Play.StepFor(heldTime);
        _stage.Hand.Lift();
        Assert.Equal(expected, string.Join(" ", _clicked));
    }

    /// <summary>A list activates entries while it scrolls.</summary>
    [Fact]
    public void New_entry_of_a_list_can_be_tapped_at_once()
    {
        TapSeries.ReactionTime = 0.3f;
        var list = _stage.New<ScrollRect>("List", 100, 100, 100, 200);
        list.Content = (LayoutRect)_stage.New<Image>("Rows", 0, 0, 100, 200, list.Transform).Transform;
        _stage.Play.StepFor(1);
        New("Row", 0, parent: list.Content);
        Tap(new(150, 250));
        Assert.Equal(["Row"], _clicked);
    }

    [Fact]
    public void Quick_taps_press_all_buttons_that_were_already_there()
    {
        New("1");
        New("2", 200);
        foreach (var position in (Vector2[])[s_here, s_here, s_neighbour, s_here]) Tap(position);
        Assert.Equal("1 1 2 1", string.Join(" ", _clicked));
    }

    /// <summary>Two hands tap alternately, each on its own toggle.</summary>
    [Theory, InlineData(0.1f, 2, true), InlineData(0.36f, 3, true), InlineData(0.45f, 3, true), InlineData(0.6f, 1, false)]
    public void Repeated_taps_on_a_toggle_switch_it_once(float seconds, int repetitions, bool isOn)
    {
        var (left, right) = (_stage.New<Toggle>("Left", 100, 100, 50, 50), _stage.New<Toggle>("Right", 160, 100, 50, 50));
        foreach (var toggle in (Toggle[])[left, right]) toggle.Object.Add<Image>();
        left.Value = right.Value = false;
        for (int i = 0; i <= repetitions; i++)
        {
            Tap(new(125, 125), i == 0 ? 0 : seconds / 2);
            Tap(new(185, 125), seconds / 2);
        }
        Assert.Equal((isOn, isOn), (left.Value, right.Value));
    }

    [Fact]
    public void Repeated_drags_scroll_a_list_each_time()
    {
        var list = _stage.New<ScrollRect>("List", 100, 100, 100, 200);
        var rows = (LayoutRect)_stage.New<Image>("Rows", 0, 0, 100, 2000, list.Transform).Transform;
        (list.Content, list.Horizontal, list.Movement) = (rows, false, ScrollMovement.Unrestricted);
        for (int i = 0; i < 40; i++) _stage.New<Button>($"Row {i}", 0, i * 50, 100, 50, rows);
        _stage.Play.Step();
        for (int i = 0; i < 3; i++)
        {
            float previous = rows.Position.Y;
            _stage.Hand.Drag(s_here, s_here + new Vector2(0, 100));
            _stage.Hand.Lift();
            Assert.InRange(rows.Position.Y - previous, 50, 150);
            _stage.Play.StepFor(0.15f);                     // a finger that landed sooner would continue the last drag
        }
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Held_touch_presses_a_button_that_has_just_appeared(bool isMouse)
    {
        New("Below");
        var above = New("Above");
        above.Click.Add(() => above.Object.SetActive(false));
        Press(true);
        Press(false);
        Press(true);
        _stage.Play.StepFor(1);
        Press(false);
        // A finger that has been still for a while may only have left the screen for a moment.
        _stage.Play.StepFor(0.3f);
        Assert.Equal(["Above", "Below"], _clicked);

        void Press(bool isHeld)
        {
            if (isMouse) _stage.Hand.Mouse(s_here, isHeld);
            else if (isHeld) _stage.Hand.Press(s_here);
            else _stage.Hand.Lift();
        }
    }

    /// <summary>For example, a child leads the character with a finger until a dialog opens.</summary>
    [Fact]
    public void Button_that_has_appeared_under_a_held_finger_reacts_to_the_next_tap()
    {
        _stage.Hand.Press(s_here);
        New("Late");
        _stage.Play.StepFor(1);
        _stage.Hand.Lift();
        Tap(s_here, after: 0.3f);
        Assert.Equal(["Late"], _clicked);
    }

    [Fact]
    public void Tapped_object_can_be_garbage_collected()
    {
        var tapped = TapOnTarget();
        GC.Collect();
        Assert.False(tapped.IsAlive);

        static WeakReference TapOnTarget()
        {
            var target = new object();
            TapDebounce.Once(target, static () => { });
            return new(target);
        }
    }
}
