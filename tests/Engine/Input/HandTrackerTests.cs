namespace Engine.Tests;

/// <summary>Small children slap the screen with the whole hand, and rest one hand on it while the other one plays.</summary>
public sealed class HandTrackerTests : IDisposable
{
    private static readonly Vector2 here = new(200, 200), there = new(900, 500);

    private readonly Play play = new();
    private readonly InputDevices devices = Input.Devices;
    private readonly Recorder recorder = Objects.New("Recorder").Add<Recorder>();

    public void Dispose() => play.Dispose();

    /// <summary>Records each phase of each touch once, for example "1:Began 1:Moved 1:Ended".</summary>
    private sealed class Recorder : Component
    {
        private readonly List<string> phases = [];

        public int EndCount { get; private set; }

        protected override void Update()
        {
            for (int i = 0; i < Input.TouchCount; i++)
                if (Input.GetTouch(i).Phase == TouchPhase.Ended) EndCount++;
            for (int i = 0; i < Input.TouchCount; i++)
                if (Input.GetTouch(i) is { Phase: not TouchPhase.Stationary } touch && $"{touch.Id}:{touch.Phase}" is var phase && !phases.Contains(phase)) phases.Add(phase);
        }

        public string Take()
        {
            var taken = string.Join(" ", phases);
            phases.Clear();
            return taken;
        }
    }

    private void Press(int finger, Vector2 position, float seconds = 0.1f)
    {
        devices.Touches[finger] = position;
        play.StepFor(seconds);
    }

    private void Lift(int finger)
    {
        devices.EndTouch(finger);
        play.Step(2);
    }

    private void Drag(int finger, Vector2 distance)
    {
        for (int i = 0; i < 10; i++)
        {
            devices.Touches[finger] += distance / 10;
            play.Step();
        }
    }

    public static TheoryData<int, bool, float> Hands()
    {
        var hands = new TheoryData<int, bool, float>();
        foreach (int fingers in (int[])[1, 2, 3, 4])
            foreach (var interval in (float[])[0.8f, 1.1f, 1.6f])
            {
                hands.Add(fingers, false, interval);
                hands.Add(fingers, true, interval);
            }
        return hands;
    }

    [Theory, MemberData(nameof(Hands))]
    public void Taps_are_the_only_touches_while_the_other_hand_rests_on_the_screen(int fingers, bool rolls, float interval)
    {
        var hand = new RestingHand(play, here, fingers, rolls, interval).PutDown();
        hand.StepFor(0.3f);
        Press(1, there);
        Lift(1);
        hand.StepFor(0.5f);                                 // until the hand has come to rest
        recorder.Take();
        for (int i = 0; i < 4; i++)
        {
            hand.StepFor(1.3f);
            Press(1, i % 2 == 0 ? there : here + new Vector2(110, 30));          // also beside the hand
            Lift(1);
            Assert.Equal("1:Began 1:Ended", recorder.Take());
        }
        hand.Lift();
        play.StepFor(1);
        Assert.Equal("", recorder.Take());
    }

    /// <summary>Small children press a button for as long as a second or two.</summary>
    [Theory, InlineData(1, 0.1f), InlineData(1, 2), InlineData(5, 0.05f), InlineData(5, 2)]
    public void Finger_or_whole_hand_is_one_tap(int fingers, float seconds)
    {
        for (int i = 0; i < fingers; i++) Press(i, here + new Vector2(50 * i, 30 * (i % 3)), 0.03f);
        Assert.Equal(fingers > 1, Input.GetTouch(0).IsWholeHand);
        play.StepFor(seconds);
        for (int i = 0; i < fingers; i++) Lift(fingers - 1 - i);
        play.StepFor(0.3f);
        Assert.Equal("0:Began 0:Ended", recorder.Take());
    }

    [Fact]
    public void Whole_hand_touches_the_first_object_that_one_of_its_fingers_hits()
    {
        Input.ReactsInWorld = static position => position.X > 240;
        for (int i = 0; i < 4; i++) Press(i, here + new Vector2(30 * i, 0), 0.03f);
        Assert.Equal((1, new(260, 200)), (Input.TouchCount, Input.GetTouch(0).Position));
        for (int i = 0; i < 4; i++) Lift(i);
        Assert.Equal("0:Began 0:Canceled 2:Began 2:Ended", recorder.Take());
    }

    [Fact]
    public void Whole_hand_touches_what_the_first_finger_hits_if_all_land_within_a_frame()
    {
        Input.ReactsInWorld = static _ => true;
        for (int i = 0; i < 4; i++) devices.Touches[i] = there;
        for (int i = 0; i < 4; i++) devices.EndTouch(i);     // an earlier slap
        play.StepFor(1);
        for (int i = 4; i < 8; i++) devices.Touches[i] = here + new Vector2(40 * (i - 4), 0);
        play.Step();
        Assert.Equal(here, Input.GetTouch(0).Position);
    }

    /// <summary>The first finger that is lifted ends the tap, although the rest of the hand stays on the screen.</summary>
    [Fact]
    public void Hand_that_shifts_right_after_it_has_landed_is_one_tap()
    {
        for (int i = 0; i < 3; i++) Press(i, here + new Vector2(50 * i, 0), 0.03f);
        for (int i = 0; i < 3; i++)
        {
            Lift(i);
            play.StepFor(0.1f);
            Press(i + 3, here + new Vector2(50 * i, 5));
        }
        play.StepFor(1);
        for (int i = 3; i < 6; i++) Lift(i);
        play.StepFor(0.3f);
        Assert.Equal("0:Began 0:Ended", recorder.Take());
    }

    [Fact]
    public void Finger_beside_a_resting_hand_drags_from_where_it_landed()
    {
        Press(1, here, seconds: 1);
        Press(2, here + new Vector2(60, 0), seconds: 1);
        Assert.Equal("1:Began", recorder.Take());
        devices.Touches[2] += new Vector2(0, 50);
        play.Step();
        Assert.Equal(here + new Vector2(60, 0), Input.FindTouch(2)!.Value.Position);
        play.Step();
        Assert.Equal(here + new Vector2(60, 50), Input.FindTouch(2)!.Value.Position);
        Drag(2, new(300, 0));
        Lift(2);
        Assert.Equal("1:Canceled 2:Began 2:Moved 2:Ended", recorder.Take());
    }

    [Fact]
    public void Resting_hand_plays_again_when_it_moves_away()
    {
        Press(1, here, seconds: 1);
        Press(2, there);
        Lift(2);
        recorder.Take();
        play.StepFor(3);
        Drag(1, new(200, 0));
        Lift(1);
        Assert.Equal("1:Began 1:Moved 1:Ended", recorder.Take());
    }

    /// <summary>The player puts the second hand on what the first one is dragging, and lifts the first one.</summary>
    [Fact]
    public void Second_hand_continues_a_drag_without_a_jump()
    {
        Press(1, here);
        Drag(1, new(200, 0));
        Press(2, here + new Vector2(230, 10));
        Lift(1);
        Assert.Equal(here + new Vector2(200, 0), Input.GetTouch(0).Position);
        Press(1, there);                                     // the ID of the lifted finger is used again
        Lift(1);
        Drag(2, new(0, 200));
        Assert.Equal(here + new Vector2(200, 200), Input.FindTouch(1)!.Value.Position);
        Lift(2);
        Assert.Equal("1:Began 1:Moved 2:Began 2:Ended 1:Ended", recorder.Take());
    }

    [Theory, InlineData(false, "1:Began 1:Moved 1:Ended 2:Began 2:Moved 2:Ended"), InlineData(true, "1:Began 1:Moved 1:Ended")]
    public void Drag_that_holds_something_continues_if_the_finger_briefly_leaves_the_screen(bool isHeld, string expected)
    {
        Press(1, here);
        if (isHeld) Input.Hold(1);
        Drag(1, new(200, 0));
        devices.EndTouch(1);
        play.StepFor(0.07f);
        Press(2, here + new Vector2(220, 0));
        Drag(2, new(200, 0));
        Lift(2);
        play.StepFor(0.3f);
        Assert.Equal(expected, recorder.Take());
    }

    /// <summary>A child pats an object with both hands. Each one lands before the other is lifted.</summary>
    [Fact]
    public void Patting_with_both_hands_is_a_series_of_taps()
    {
        for (int i = 0; i < 10; i++)
        {
            Press(i % 2, here + new Vector2(i % 2 * 40, 0), 0.05f);
            Lift((i + 1) % 2);
            play.StepFor(0.3f);
        }
        Assert.InRange(recorder.EndCount, 5, 10);
    }

    [Fact]
    public void Two_children_can_play_at_the_same_time()
    {
        Press(1, here);
        Press(2, there);
        for (int i = 0; i < 5; i++)
        {
            Drag(1, new(40, 0));
            Drag(2, new(0, -40));
        }
        Lift(1);
        Drag(2, new(0, -40));
        Lift(2);
        Assert.Equal("1:Began 2:Began 1:Moved 2:Moved 1:Ended 2:Ended", recorder.Take());
    }
}
