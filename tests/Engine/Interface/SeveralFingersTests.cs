namespace Engine.Tests;

/// <summary>Small children rest one hand on the screen while they play with the other one.</summary>
public sealed class SeveralFingersTests : IDisposable
{
    private static readonly Vector2 onFirst = new(150, 150), onSecond = new(350, 150), beside = new(700, 500);

    private readonly TestCanvas ui = new();
    private readonly List<string> clicked = [];

    public SeveralFingersTests()
    {
        foreach (var (name, x) in ((string, float)[])[("First", 100), ("Second", 300)]) ui.New<Button>(name, x, 100, 100, 100).Click.Add(() => clicked.Add(name));
    }

    public void Dispose() => ui.Dispose();

    private void Press(int finger, Vector2 position, float seconds = 0.05f)
    {
        Input.Devices.Touches[finger] = position;
        ui.Play.StepFor(seconds);
    }

    private void Lift(int finger)
    {
        Input.Devices.EndTouch(finger);
        ui.Play.Step(2);                                    // a tap beside a resting finger is reported when it is over, and takes another frame
    }

    public static TheoryData<string, Vector2, float> RestingPlaces => new()
    {
        { "background", beside, 2 },
        { "another button", onSecond, 2 },
        { "the same button", onFirst + new Vector2(20, 0), 2 },
        { "the same button, only just before", onFirst + new Vector2(20, 0), 0.05f }
    };

    [Theory, MemberData(nameof(RestingPlaces))]
    public void Finger_that_rests_on_the_screen_neither_prevents_a_tap_nor_adds_another(string place, Vector2 position, float seconds)
    {
        Press(1, position, seconds);
        Press(2, onFirst);
        Lift(2);
        Assert.True(clicked is ["First"], $"{place}: {string.Join(" ", clicked)}");
        ui.Play.StepFor(1);
        Lift(1);
        Assert.Single(clicked);
    }

    [Theory, MemberData(nameof(HandTrackerTests.Hands), MemberType = typeof(HandTrackerTests))]
    public void Hand_that_rests_on_a_button_and_shifts_does_not_press_it(int fingers, bool rolls, float interval)
    {
        var hand = new RestingHand(ui.Play, onFirst, fingers, rolls, interval).PutDown();
        hand.StepFor(6);
        hand.Lift();
        ui.Play.StepFor(1);
        Assert.Empty(clicked);
    }

    [Fact]
    public void Hammering_on_a_button_after_a_slow_first_tap_presses_it_each_time()
    {
        for (int i = 0; i < 6; i++)
        {
            Press(1, onFirst, i == 0 ? 0.8f : 0.1f);
            Lift(1);
            ui.Play.StepFor(0.1f);
        }
        Assert.InRange(clicked.Count, 5, 6);                 // the second tap follows so soon that it may only continue the slow one
    }

    [Fact]
    public void Two_buttons_can_be_tapped_at_the_same_time()
    {
        Input.Devices.Touches[1] = onFirst;
        Press(2, onSecond);
        Input.Devices.EndTouch(1);
        Lift(2);
        Assert.Equal(["First", "Second"], clicked);
        Assert.All(Selectable.All, static button => Assert.False(button.IsPointerInside));
    }

    [Fact]
    public void Mouse_works_while_a_finger_rests_on_the_screen()
    {
        Press(1, beside);
        ui.Hand.Mouse(onFirst, held: true);
        ui.Hand.Mouse(onFirst);
        Assert.Equal(["First"], clicked);
    }

    [Fact]
    public void Mouse_button_that_is_held_when_the_window_loses_the_focus_clicks_nothing()
    {
        ui.Hand.Mouse(onFirst, held: true);
        ui.Hand.CancelTouch();
        Assert.Empty(clicked);
    }

    /// <summary>The speed of the content is that of the finger that moves, also while another one rests on the list or moves along.</summary>
    [Fact]
    public void List_follows_the_finger_that_moves()
    {
        var list = ui.New<ScrollRect>("List", 500, 0, 300, 700);
        (list.Content, list.Horizontal, list.Movement, list.Inertia) = (ui.New<Image>("Rows", 0, 0, 300, 9000, list.Transform).Rect, false, ScrollMovement.Unrestricted, false);
        Vector2[] fingers = [new(550, 100), new(650, 100)];
        Move(0, 1, 20);                                     // both fingers grab the list
        AssertScrolled(100, () => Move(0, 1, 100));
        ui.Play.StepFor(1);
        AssertScrolled(100, () => Move(1, 1, 100), tolerance: 40);        // this finger first has to move noticeably
        ui.Play.StepFor(1);
        AssertScrolled(100, () => Move(0, 0, 100), tolerance: 40);
        Lift(0);
        AssertScrolled(100, () => Move(1, 1, 100));
        Lift(1);
        AssertScrolled(0, () => ui.Play.StepFor(0.5f));

        void Move(int from, int to, float distance)
        {
            for (int i = 0; i < 10; i++)
            {
                for (int finger = from; finger <= to; finger++) Input.Devices.Touches[finger] = fingers[finger] += new Vector2(0, distance / 10);
                ui.Play.Step();
            }
        }

        void AssertScrolled(float expected, Action act, float tolerance = 1)
        {
            float before = list.Content!.AnchoredPosition.Y;
            act();
            Assert.Equal(expected, list.Content.AnchoredPosition.Y - before, tolerance);
        }
    }
}
