namespace Engine.Tests;

/// <summary>Small children rest one hand on the screen while they play with the other one.</summary>
public sealed class SeveralFingersTests : IDisposable
{
    private static readonly Vector2 s_onFirst = new(150, 150), s_onSecond = new(350, 150), s_beside = new(700, 500);

    private readonly TestCanvas _ui = new();
    private readonly List<string> _clicked = [];

    public SeveralFingersTests()
    {
        foreach (var (name, x) in ((string, float)[])[("First", 100), ("Second", 300)])
            _ui.New<Button>(name, x, 100, 100, 100).Click.Add(() => _clicked.Add(name));
    }

    public void Dispose() => _ui.Dispose();

    private void Press(int finger, Vector2 position, float seconds = 0.05f)
    {
        Input.Devices.Touches[finger] = position;
        _ui.Play.StepFor(seconds);
    }

    private void Lift(int finger)
    {
        Input.Devices.EndTouch(finger);
        // A tap beside a resting finger is reported when it is over, and takes another frame.
        _ui.Play.Step(2);
    }

    public static TheoryData<string, Vector2, float> RestingPlaces => new()
    {
        { "background", s_beside, 2 },
        { "another button", s_onSecond, 2 },
        { "the same button", s_onFirst + new Vector2(20, 0), 2 },
        { "the same button, only just before", s_onFirst + new Vector2(20, 0), 0.05f }
    };

    [Theory, MemberData(nameof(RestingPlaces))]
    public void Finger_that_rests_on_the_screen_neither_prevents_a_tap_nor_adds_another(
        string place,
        Vector2 position,
        float seconds)
    {
        Press(1, position, seconds);
        Press(2, s_onFirst);
        Lift(2);
        Assert.True(_clicked is ["First"], $"{place}: {string.Join(" ", _clicked)}");
        _ui.Play.StepFor(1);
        Lift(1);
        _ui.Play.StepFor(0.3f);
        Assert.Single(_clicked);
    }

    [Theory, MemberData(nameof(HandTrackerTests.Hands), MemberType = typeof(HandTrackerTests))]
    public void Hand_that_rests_on_a_button_and_shifts_does_not_press_it(int fingers, bool rolls, float interval)
    {
        var hand = new RestingHand(_ui.Play, s_onFirst, fingers, rolls, interval).PutDown();
        hand.StepFor(6);
        hand.Lift();
        _ui.Play.StepFor(1);
        Assert.Empty(_clicked);
    }

    [Fact]
    public void Whole_hand_presses_the_button_that_only_its_second_finger_hits()
    {
        Press(1, s_onFirst - new Vector2(80, 0));
        Press(2, s_onFirst);
        Lift(1);
        Lift(2);
        Assert.Single(_clicked);
    }

    [Fact]
    public void Button_at_the_edge_can_be_pressed_while_a_finger_is_held_still()
    {
        _ui.New<Button>("Edge", 0, 300, 30, 100).Click.Add(() => _clicked.Add("Edge"));
        Press(1, s_beside, 2);
        Press(2, new(15, 350));
        Lift(2);
        Assert.Equal(["Edge"], _clicked);
    }

    [Fact]
    public void Hammering_on_a_button_after_a_slow_first_tap_presses_it_each_time()
    {
        for (int i = 0; i < 6; i++)
        {
            Press(1, s_onFirst, i == 0 ? 0.8f : 0.1f);
            Lift(1);
            _ui.Play.StepFor(0.1f);
        }
        // The second tap follows so soon that it may only continue the slow one.
        Assert.InRange(_clicked.Count, 5, 6);
    }

    [Fact]
    public void Two_buttons_can_be_tapped_at_the_same_time()
    {
        Input.Devices.Touches[1] = s_onFirst;
        Press(2, s_onSecond);
        Input.Devices.EndTouch(1);
        Lift(2);
        Assert.Equal(["First", "Second"], _clicked);
        Assert.All(Selectable.All, static button => Assert.False(button.IsPointerInside));
    }

    /// <summary>One child taps slowly. Another one taps something else in the meantime, or right after it.</summary>
    [Theory, InlineData(0.4f), InlineData(0.8f)]
    public void Slow_tap_counts_although_another_child_plays(float secondsBetween)
    {
        Press(1, s_onFirst, secondsBetween);
        if (secondsBetween > 0.7f) Lift(1);
        Press(2, s_onSecond);
        Lift(2);
        _ui.Play.StepFor(0.3f);
        Lift(1);
        _ui.Play.StepFor(0.3f);
        Assert.Equal(["First", "Second"], _clicked.Order());
    }

    [Fact]
    public void Mouse_works_while_a_finger_rests_on_the_screen()
    {
        Press(1, s_beside);
        _ui.Hand.Mouse(s_onFirst, held: true);
        _ui.Hand.Mouse(s_onFirst);
        Assert.Equal(["First"], _clicked);
    }

    [Fact]
    public void Mouse_button_that_is_held_when_the_window_loses_the_focus_clicks_nothing()
    {
        _ui.Hand.Mouse(s_onFirst, held: true);
        _ui.Hand.CancelTouch();
        Assert.Empty(_clicked);
    }

    /// <summary>Creates a list that consists of a single row.</summary>
    private ScrollRect NewList()
    {
        _ui.System.DragThreshold = 40;                       // small children don't hold a finger still
        var list = _ui.New<ScrollRect>("List", 500, 0, 300, 700);
        list.Content = _ui.New<Image>("Rows", 0, 0, 300, 9000, list.Transform).Rect;
        list.Horizontal = false;
        list.Movement = ScrollMovement.Unrestricted;
        _ui.New<Button>("Row", 0, 0, 300, 9000, list.Content).Click.Add(() => _clicked.Add("Row"));
        return list;
    }

    /// <summary>The finger rolls over its tip when it is lifted. This looks as if it had skipped.</summary>
    [Fact]
    public void Tap_on_a_row_of_a_list_counts_if_the_finger_moves_quickly_when_it_is_lifted()
    {
        NewList();
        Press(1, new(650, 100), seconds: 0.2f);
        for (int i = 1; i <= 4; i++) Press(1, new(650, 100 - i * 6), 0.015f);
        Lift(1);
        _ui.Play.StepFor(0.15f);
        Assert.Equal(["Row"], _clicked);
    }

    /// <summary>A finger that drums leaves the screen as briefly as one that skips.</summary>
    [Fact]
    public void Every_tap_counts_if_a_child_drums_on_a_row_of_a_list()
    {
        NewList();
        for (int tap = 0; tap < 6; tap++)
        {
            Press(1, new(650, 100));
            Lift(1);
        }
        Assert.Equal(6, _clicked.Count);
    }

    /// <summary>
    /// A dry or wet finger leaves the screen for a moment when it begins to move, on its way, or just before it is
    /// lifted.
    /// </summary>
    /// <param name="speed">Pixels per frame.</param>
    /// <param name="speedAfter">The same after the finger has landed again.</param>
    [Theory, InlineData(3, 8, 8), InlineData(15, 25, 25), InlineData(15, 25, 0), InlineData(27, 8, 8)]
    public void Finger_that_skips_scrolls_a_list_as_far_as_usual_and_clicks_nothing(
        int firstMissingFrame,
        int speed,
        int speedAfter)
    {
        var list = NewList();
        float start = list.Content!.AnchoredPosition.Y;
        var position = new Vector2(650, 50);
        Press(1, position, seconds: 0.2f);
        for (int frame = 0; frame <= 30; frame++)
        {
            bool isMissing = frame >= firstMissingFrame && frame < firstMissingFrame + 4;
            position.Y += frame < firstMissingFrame || isMissing && speedAfter > 0 ? speed : speedAfter;
            if (isMissing) Input.Devices.EndTouch(1);
            else Input.Devices.Touches[1] = position;
            _ui.Play.Step();
        }
        Lift(1);
        Assert.Equal(position.Y - 50, list.Content.AnchoredPosition.Y - start, 100f);
        _ui.Play.StepFor(1);
        Assert.Empty(_clicked);
    }

    /// <summary>The finger returns to where the swipe began. This takes no longer than a skip.</summary>
    [Fact]
    public void Each_of_several_quick_swipes_scrolls_a_list()
    {
        var list = NewList();
        list.Inertia = false;
        for (int swipe = 0; swipe < 4; swipe++)
        {
            for (int y = 200; y <= 350; y += 15) Press(1, new(650, y), seconds: 0.015f);
            Input.Devices.EndTouch(1);
            _ui.Play.StepFor(0.08f);
        }
        Assert.InRange(list.Content!.AnchoredPosition.Y, 400, 600);
    }

    /// <summary>
    /// The touch lasts a moment longer than the finger stays on the screen, but the list must not wait for its end.
    /// </summary>
    [Fact]
    public void List_glides_on_without_a_stop_when_the_finger_is_lifted()
    {
        var list = NewList();
        const int Speed = 15;                                // pixels per frame
        for (int y = 50; y < 350; y += Speed) Press(1, new(650, y), seconds: 0.015f);
        Input.Devices.EndTouch(1);
        for (int frame = 0; frame < 12; frame++)
        {
            float before = list.Content!.AnchoredPosition.Y;
            _ui.Play.Step();
            Assert.InRange(list.Content.AnchoredPosition.Y - before, Speed / 2, Speed + 1);
        }
    }

    /// <summary>
    /// The speed of the content is that of the finger that moves, also while another one rests on the list or moves
    /// along.
    /// </summary>
    [Fact]
    public void List_follows_the_finger_that_moves()
    {
        var list = _ui.New<ScrollRect>("List", 500, 0, 300, 700);
        list.Content = _ui.New<Image>("Rows", 0, 0, 300, 9000, list.Transform).Rect;
        list.Horizontal = false;
        list.Movement = ScrollMovement.Unrestricted;
        list.Inertia = false;
        Vector2[] fingers = [new(550, 100), new(650, 100)];
        Move(0, 1, 20);                                     // both fingers grab the list
        AssertScrolled(100, () => Move(0, 1, 100));
        _ui.Play.StepFor(1);
        AssertScrolled(100, () => Move(1, 1, 100), tolerance: 40);        // this finger first has to move noticeably
        _ui.Play.StepFor(1);
        AssertScrolled(100, () => Move(0, 0, 100), tolerance: 40);
        Lift(0);
        AssertScrolled(100, () => Move(1, 1, 100));
        Lift(1);
        AssertScrolled(0, () => _ui.Play.StepFor(0.5f));

        void Move(int from, int to, float distance)
        {
            for (int i = 0; i < 10; i++)
            {
                for (int finger = from; finger <= to; finger++)
                {
                    fingers[finger] += new Vector2(0, distance / 10);
                    Input.Devices.Touches[finger] = fingers[finger];
                }
                _ui.Play.Step();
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
