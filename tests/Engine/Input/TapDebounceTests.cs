namespace Engine.Tests;

public sealed class TapDebounceTests : IDisposable
{
    private static readonly Vector2 here = new(150, 150), aside = new(170, 160), neighbour = new(205, 150);

    private readonly TestCanvas stage = new();
    private readonly List<string> clicked = [];

    public void Dispose() => stage.Dispose();

    private Button New(string name, float x = 100, float width = 100, Transform? parent = null)
    {
        var button = stage.New<Button>(name, x, 100, width, 100, parent);
        button.Click.Add(() => clicked.Add(button.Name));
        return button;
    }

    private void Tap(Vector2 place, float after = 0)
    {
        stage.Play.StepFor(after);
        stage.Hand.Tap(place);
    }

    [Theory]
    [InlineData(0.1f, 1, "Yes")]
    [InlineData(0.5f, 1, "Yes")]
    [InlineData(0.15f, 8, "Yes")]
    [InlineData(1, 1, "Yes Yes")]
    public void Who_taps_on_does_not_press_what_has_come_there_meanwhile_even_by_the_same_name(float seconds, int times, string expected)
    {
        New("Yes");
        var first = New("Yes");                              // lies over it, and goes
        first.Click.Add(() => first.Object.SetActive(false));
        Tap(here);
        for (int i = 0; i < times; i++) Tap(aside, seconds);
        Assert.Equal(expected, string.Join(" ", clicked));
    }

    [Theory, InlineData(0.1f, "Open"), InlineData(0.2f, "Open New")]
    public void The_other_hand_presses_nothing_on_a_screen_that_has_come_with_the_first_tap(float seconds, string expected)
    {
        New("Open").Click.Add(() =>
        {
            Scene.Active = Scene.Create("New");
            var screen = Objects.New("New screen", layoutRectangle: true).Add<Canvas>();
            screen.Mode = RenderMode.ScreenOverlay;
            screen.Object.Add<CanvasRaycaster>();
            New("New", 200, parent: screen.Transform);
        });
        Tap(here);
        Tap(neighbour, seconds);
        Assert.Equal(expected, string.Join(" ", clicked));
    }

    [Fact]
    public void A_quick_hand_presses_all_that_has_lain_there_before()
    {
        New("1");
        New("2", 200);
        foreach (var place in (Vector2[])[here, here, neighbour, here]) Tap(place);
        Assert.Equal("1 1 2 1", string.Join(" ", clicked));
    }

    /// <summary>Both hands drum, each on its own.</summary>
    [Theory, InlineData(0.1f, 2, true), InlineData(0.36f, 3, true), InlineData(0.45f, 3, true), InlineData(0.6f, 1, false)]
    public void Who_drums_on_a_switch_means_it_once_whatever_else_is_tapped_meanwhile(float seconds, int more, bool isOn)
    {
        var (left, right) = (stage.New<Toggle>("Left", 100, 100, 50, 50), stage.New<Toggle>("Right", 160, 100, 50, 50));
        foreach (var toggle in (Toggle[])[left, right]) toggle.Object.Add<Image>();
        left.Value = right.Value = false;
        for (int i = 0; i <= more; i++)
        {
            Tap(new(125, 125), i == 0 ? 0 : seconds / 2);
            Tap(new(185, 125), seconds / 2);
        }
        Assert.Equal((isOn, isOn), (left.Value, right.Value));
    }

    [Fact]
    public void Who_pushes_a_list_on_and_on_moves_it_each_time()
    {
        var list = stage.New<ScrollRect>("List", 100, 100, 100, 200);
        var rows = (LayoutRect)stage.New<Image>("Rows", 0, 0, 100, 2000, list.Transform).Transform;
        (list.Content, list.Horizontal, list.Movement) = (rows, false, ScrollMovement.Unrestricted);
        for (int i = 0; i < 40; i++) stage.New<Button>($"Row {i}", 0, i * 50, 100, 50, rows);
        stage.Play.Step();
        for (int i = 0; i < 3; i++)
        {
            float before = rows.Position.Y;
            stage.Hand.Drag(here, here + new Vector2(0, 100));
            stage.Hand.Lift();
            Assert.InRange(rows.Position.Y - before, 50, 150);
        }
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_finger_that_stays_means_what_is_there_now(bool isMouse)
    {
        New("Below");
        var above = New("Above");
        above.Click.Add(() => above.Object.SetActive(false));
        Press(true);
        Press(false);
        Press(true);
        stage.Play.StepFor(1);
        Press(false);
        Assert.Equal(["Above", "Below"], clicked);

        void Press(bool isHeld)
        {
            if (isMouse) stage.Hand.Mouse(here, isHeld);
            else if (isHeld) stage.Hand.Press(here);
            else stage.Hand.Lift();
        }
    }

    [Fact]
    public void What_was_tapped_and_has_gone_is_kept_by_nobody()
    {
        var tapped = TapOnSomething();
        GC.Collect();
        Assert.False(tapped.IsAlive);

        static WeakReference TapOnSomething()
        {
            var something = new object();
            TapDebounce.Once(something, static () => { });
            return new(something);
        }
    }
}
