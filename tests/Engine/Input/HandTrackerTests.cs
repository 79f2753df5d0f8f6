namespace Engine.Tests;

/// <summary>
/// Small children slap the screen with the whole hand, and rest one hand on it while the other one plays.
/// </summary>
public sealed class HandTrackerTests : IDisposable
{
    private static readonly Vector2 s_here = new(200, 200), s_there = new(900, 500);

    private readonly Play _play = new();
    private readonly InputDevices _devices = Input.Devices;
    private readonly Recorder _recorder = Objects.New("Recorder").Add<Recorder>();

    public void Dispose() => _play.Dispose();

    /// <summary>Records each phase of each touch once, for example "1:Began 1:Moved 1:Ended".</summary>
    private sealed class Recorder : Component
    {
        private readonly List<string> _phases = [];

        public int EndCount { get; private set; }

        protected override void Update()
        {
            for (int i = 0; i < Input.TouchCount; i++)
                if (Input.GetTouch(i).Phase == TouchPhase.Ended) EndCount++;
            for (int i = 0; i < Input.TouchCount; i++)
            {
                var touch = Input.GetTouch(i);
                if (touch.Phase == TouchPhase.Stationary) continue;
                var phase = $"{touch.Id}:{touch.Phase}";
                if (!_phases.Contains(phase)) _phases.Add(phase);
            }
        }

        public string Take()
        {
            var taken = string.Join(" ", _phases);
            _phases.Clear();
            return taken;
        }
    }

    private void Press(int finger, Vector2 position, float seconds = 0.1f)
    {
        _devices.Touches[finger] = position;
        _play.StepFor(seconds);
    }

    private void Lift(int finger)
    {
        _devices.EndTouch(finger);
        _play.Step(2);
    }

    private void Drag(int finger, Vector2 distance)
    {
        for (int i = 0; i < 10; i++)
        {
            _devices.Touches[finger] += distance / 10;
            _play.Step();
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
    public void Taps_are_the_only_touches_while_the_other_hand_rests_on_the_screen(
        int fingers,
        bool rolls,
        float interval)
    {
        var hand = new RestingHand(_play, s_here, fingers, rolls, interval).PutDown();
        hand.StepFor(0.3f);
        Press(1, s_there);
        Lift(1);
        hand.StepFor(0.5f);                                 // until the hand has come to rest
        _recorder.Take();
        for (int i = 0; i < 4; i++)
        {
            hand.StepFor(1.3f);
            Press(1, i % 2 == 0 ? s_there : s_here + new Vector2(110, 30));      // also beside the hand
            Lift(1);
            Assert.Equal("1:Began 1:Ended", _recorder.Take());
        }
        hand.Lift();
        _play.StepFor(1);
        Assert.Equal("", _recorder.Take());
    }

    /// <summary>Small children press a button for as long as a second or two.</summary>
    [Theory, InlineData(1, 0.1f), InlineData(1, 2), InlineData(5, 0.05f), InlineData(5, 2)]
    public void Finger_or_whole_hand_is_one_tap(int fingers, float seconds)
    {
        for (int i = 0; i < fingers; i++) Press(i, s_here + new Vector2(50 * i, 30 * (i % 3)), 0.03f);
        Assert.Equal(fingers > 1, Input.GetTouch(0).IsWholeHand);
        _play.StepFor(seconds);
        for (int i = 0; i < fingers; i++) Lift(fingers - 1 - i);
        _play.StepFor(0.3f);
        Assert.Equal("0:Began 0:Ended", _recorder.Take());
    }

    [Fact]
    public void Whole_hand_touches_the_first_object_that_one_of_its_fingers_hits()
    {
        Input.ReactsInWorld = static position => position.X > 240;
        for (int i = 0; i < 4; i++) Press(i, s_here + new Vector2(30 * i, 0), 0.03f);
        Assert.Equal((1, new(260, 200)), (Input.TouchCount, Input.GetTouch(0).Position));
        for (int i = 0; i < 4; i++) Lift(i);
        Assert.Equal("0:Began 0:Canceled 2:Began 2:Ended", _recorder.Take());
    }

    [Fact]
    public void Whole_hand_touches_what_the_first_finger_hits_if_all_land_within_a_frame()
    {
        Input.ReactsInWorld = static _ => true;
        for (int i = 0; i < 4; i++) _devices.Touches[i] = s_there;
        for (int i = 0; i < 4; i++) _devices.EndTouch(i);    // an earlier slap
        _play.StepFor(1);
        for (int i = 4; i < 8; i++) _devices.Touches[i] = s_here + new Vector2(40 * (i - 4), 0);
        _play.Step();
        Assert.Equal(s_here, Input.GetTouch(0).Position);
    }

    /// <summary>
    /// The first finger that is lifted ends the tap, although the rest of the hand stays on the screen.
    /// </summary>
    [Fact]
    public void Hand_that_shifts_right_after_it_has_landed_is_one_tap()
    {
        for (int i = 0; i < 3; i++) Press(i, s_here + new Vector2(50 * i, 0), 0.03f);
        for (int i = 0; i < 3; i++)
        {
            Lift(i);
            _play.StepFor(0.1f);
            Press(i + 3, s_here + new Vector2(50 * i, 5));
        }
        _play.StepFor(1);
        for (int i = 3; i < 6; i++) Lift(i);
        _play.StepFor(0.3f);
        Assert.Equal("0:Began 0:Ended", _recorder.Take());
    }

    [Fact]
    public void Finger_beside_a_resting_hand_drags_from_where_it_landed()
    {
        Press(1, s_here, seconds: 1);
        Press(2, s_here + new Vector2(60, 0), seconds: 1);
        Assert.Equal("1:Began", _recorder.Take());
        _devices.Touches[2] += new Vector2(0, 50);
        _play.Step();
        Assert.Equal(s_here + new Vector2(60, 0), Input.FindTouch(2)!.Value.Position);
        _play.Step();
        Assert.Equal(s_here + new Vector2(60, 50), Input.FindTouch(2)!.Value.Position);
        Drag(2, new(300, 0));
        Lift(2);
        Assert.Equal("1:Canceled 2:Began 2:Moved 2:Ended", _recorder.Take());
    }

    [Fact]
    public void Resting_hand_plays_again_when_it_moves_away()
    {
        Press(1, s_here, seconds: 1);
        Press(2, s_there);
        Lift(2);
        _recorder.Take();
        _play.StepFor(3);
        Drag(1, new(200, 0));
        Lift(1);
        Assert.Equal("1:Began 1:Moved 1:Ended", _recorder.Take());
    }

    [Theory, InlineData(60), InlineData(15)]
    public void Resting_hand_does_nothing_when_it_rolls_while_it_is_lifted(int frameRate)
    {
        Press(1, s_here, seconds: 1);
        Press(2, s_there);
        Lift(2);
        _play.StepFor(1);
        _recorder.Take();
        for (int i = 0; i < frameRate / 15; i++)
        {
            _devices.Touches[1] += new Vector2(0, 60f * 15 / frameRate);
            if (i == frameRate / 15 - 1) _devices.EndTouch(1);
            _play.Step(1, 1f / frameRate);
        }
        _play.StepFor(0.3f);
        Assert.Equal("", _recorder.Take());
    }

    /// <summary>Small children hold a tablet with one hand.</summary>
    /// <remarks>Its thumb rests at the edge of the screen, or only brushes it.</remarks>
    [Theory, InlineData(900, "1:Began 1:Ended"), InlineData(1270, "1:Began 1:Canceled 2:Began 2:Ended")]
    public void Thumb_at_the_edge_does_not_interrupt_a_finger_that_is_held_still(float x, string expected)
    {
        foreach (float seconds in (float[])[0.2f, 1])
        {
            Press(1, new(x, 500));                           // a finger, or the thumb itself
            Input.AllowSkips(1);                             // it leads a character
            _play.StepFor(2);
            Press(2, new(10, 300), seconds);
            Lift(2);
            Lift(1);
            _play.StepFor(1);
            Assert.Equal(expected, _recorder.Take());
        }
    }

    /// <summary>
    /// Otherwise, the character would go to the thumb, and the camera would take the dragged object along.
    /// </summary>
    [Theory, InlineData(false, 0.2f, ""), InlineData(true, 0.2f, " 2:Began 2:Ended"), InlineData(true, 1, " 2:Began 2:Ended"), InlineData(true, 2, " 2:Began 2:Ended")]
    public void Thumb_at_the_edge_only_touches_objects_while_another_finger_drags(
        bool isOnObject,
        float seconds,
        string thumb)
    {
        Input.ReactsInWorld = _ => isOnObject;
        Press(1, s_there);
        Input.AllowSkips(1);
        Drag(1, new(100, 0));
        Press(2, new(10, 300), seconds);
        Lift(2);
        _play.StepFor(0.1f);
        Drag(1, new(100, 0));
        Lift(1);
        _play.StepFor(0.2f);
        Assert.Equal($"1:Began 1:Moved{thumb} 1:Ended", _recorder.Take());
    }

    /// <summary>
    /// The other touch belongs to a palm, to a finger that plays, or to a hand that is ignored since another one has
    /// played.
    /// </summary>
    [Theory, InlineData("palm", 10), InlineData("brief", 10), InlineData("ignored", 10), InlineData("held still", 100)]
    public void Tap_at_the_edge_counts_if_no_other_finger_is_held_still(string other, float x)
    {
        Press(1, s_there, 0.03f);
        if (other == "palm") Press(2, s_there + new Vector2(50, 0));
        if (other != "brief") _play.StepFor(2);
        if (other == "ignored")
        {
            Press(2, s_here);
            Lift(2);
            _play.StepFor(2);
        }
        _recorder.Take();
        Press(3, new(x, 300));
        Lift(3);
        Assert.EndsWith("3:Began 3:Ended", _recorder.Take(), StringComparison.Ordinal);
    }

    [Fact]
    public void Whole_hand_touches_what_is_below_its_highest_finger_if_it_hits_no_object_nearby()
    {
        Input.ReactsInWorld = static position => position.X > 350;
        Press(1, s_here, 0.1f);                              // the thumb
        Press(2, s_here + new Vector2(40, 120), 0.1f);
        Press(3, s_here + new Vector2(80, 20), 0.1f);
        Press(4, s_here + new Vector2(160, 20));
        Assert.Equal((1, s_here + new Vector2(40, 120)), (Input.TouchCount, Input.GetTouch(0).Position));
    }

    /// <summary>For example, the palm of a hand that has rested on its fingertips.</summary>
    [Fact]
    public void Fingers_that_land_beside_a_resting_hand_and_stay_or_are_cancelled_do_nothing()
    {
        Input.ReactsInWorld = static position => position.X > 240;
        Press(1, s_here, seconds: 1);
        Press(2, s_here + new Vector2(0, 50));
        _devices.CancelTouch(2);
        _play.StepFor(0.3f);
        Press(2, s_here + new Vector2(30, 0), 0.03f);
        Press(3, s_here + new Vector2(60, 0), seconds: 1);
        Lift(3);
        Lift(2);
        _play.StepFor(0.3f);
        Assert.Equal("1:Began", _recorder.Take());
    }

    [Fact]
    public void Finger_that_lands_in_the_frame_in_which_a_touch_with_its_ID_ends_begins_another_touch()
    {
        Press(1, s_here);
        Drag(1, new(200, 0));
        Press(2, s_here + new Vector2(230, 10));
        Lift(1);
        _devices.EndTouch(2);
        Press(1, s_there);
        Assert.Equal("1:Began 1:Moved 1:Ended 2:Began", _recorder.Take());
    }

    [Fact]
    public void Resting_hand_loses_its_touch_when_the_mouse_or_another_finger_is_used()
    {
        Press(1, s_here, seconds: 1);
        _devices.MouseButtons[0] = true;
        _play.Step(2);
        _devices.MouseButtons[0] = false;
        Assert.Equal("1:Began 1:Canceled", _recorder.Take());
        Drag(1, new(200, 0));
        _play.StepFor(1);                                    // a player who moves something may stop to think
        Press(2, s_there);
        Lift(2);
        Assert.Equal("1:Began 1:Moved 2:Began 2:Ended", _recorder.Take());
        _play.StepFor(1);
        Assert.Equal("1:Canceled", _recorder.Take());
    }

    /// <summary>The player puts the second hand on what the first one is dragging, and lifts the first one.</summary>
    [Theory, InlineData(0), InlineData(1)]
    public void Second_hand_continues_a_drag_without_a_jump(float pause)
    {
        Press(1, s_here);
        Drag(1, new(200, 0));
        _play.StepFor(pause);
        Press(2, s_here + new Vector2(230, 10));
        Lift(1);
        Assert.Equal(s_here + new Vector2(200, 0), Input.GetTouch(0).Position);
        Press(1, s_there);                                   // the ID of the lifted finger is used again
        Lift(1);
        Drag(2, new(0, 200));
        Assert.Equal(s_here + new Vector2(200, 200), Input.FindTouch(1)!.Value.Position);
        Lift(2);
        Assert.Equal("1:Began 1:Moved 2:Began 2:Ended 1:Ended", _recorder.Take());
    }

    /// <param name="distance">How far the finger moves while it is not on the screen. A brush may turn round.</param>
    [Theory]
    [InlineData(false, 20, "1:Began 1:Moved 1:Ended 2:Began 2:Moved 2:Ended")]
    [InlineData(true, 20, "1:Began 1:Moved 1:Ended")]
    [InlineData(true, -120, "1:Began 1:Moved 1:Ended")]
    public void Drag_that_holds_something_continues_if_the_finger_briefly_leaves_the_screen(
        bool isHeld,
        float distance,
        string expected)
    {
        Press(1, s_here);
        if (isHeld) Input.Hold(1);
        Drag(1, new(200, 0));
        _devices.EndTouch(1);
        _play.StepFor(0.07f);
        Press(2, s_here + new Vector2(200 + distance, 0));
        Drag(2, new(200, 0));
        Lift(2);
        _play.StepFor(0.3f);
        Assert.Equal(expected, _recorder.Take());
    }

    /// <summary>
    /// The finger misses a quarter of the screen's height. Anything farther away is another finger, and so is one that
    /// lands after the drag has stopped.
    /// </summary>
    [Theory]
    [InlineData(170, 0, "1:Began 1:Moved 1:Ended"), InlineData(200, 0, "1:Began 1:Moved 2:Began 1:Ended 2:Ended")]
    [InlineData(170, 0.2f, "1:Began 1:Moved 2:Began 1:Ended 2:Ended")]
    public void Fast_drag_continues_where_the_finger_lands_again(float distance, float pause, string expected)
    {
        Press(1, s_here);
        Input.AllowSkips(1);
        Drag(1, new(50, 0));
        _play.StepFor(pause);
        _devices.EndTouch(1);
        _play.StepFor(0.07f);
        Press(2, s_here + new Vector2(50 + distance, 0), seconds: 0.2f);
        Lift(2);
        _play.StepFor(0.2f);
        Assert.Equal(expected, _recorder.Take());
    }

    /// <summary>The finger skips for 0.1 seconds. A slow computer may notice this later.</summary>
    [Theory, InlineData(60), InlineData(15)]
    public void Touch_that_allows_skips_continues_after_a_skip_and_ends_soon_after_the_finger_is_lifted(int frameRate)
    {
        float frame = 1f / frameRate;
        Press(1, s_here);
        Input.AllowSkips(1);
        Drag(1, new(200, 0));
        _devices.EndTouch(1);
        _play.StepFor(0.1f, frame);
        _devices.Touches[2] = s_here + new Vector2(220, 0);
        _play.StepFor(1, frame);
        Assert.Equal("1:Began 1:Moved", _recorder.Take());
        _devices.EndTouch(2);
        _play.StepFor(0.1f + 2 * frame, frame);
        Assert.Equal("1:Ended", _recorder.Take());
    }

    [Fact]
    public void Touch_that_holds_something_continues_while_another_hand_plays_and_ends_when_it_is_lifted()
    {
        Press(1, s_here);
        Input.Hold(1);
        Drag(1, new(200, 0));
        _play.StepFor(6);
        Press(2, s_there);
        Lift(2);
        Lift(1);
        _play.StepFor(0.3f);
        Assert.Equal("1:Began 1:Moved 2:Began 2:Ended 1:Ended", _recorder.Take());
    }

    /// <summary>A child pats an object with both hands. Each one lands before the other is lifted.</summary>
    [Theory, InlineData(0.3f), InlineData(0.1f)]
    public void Patting_with_both_hands_is_a_series_of_taps(float pause)
    {
        for (int i = 0; i < 10; i++)
        {
            Press(i % 2, s_here + new Vector2(i % 2 * 40, 0), 0.05f);
            Lift((i + 1) % 2);
            _play.StepFor(pause);
        }
        Assert.InRange(_recorder.EndCount, 5, 10);
    }

    [Fact]
    public void Two_children_can_play_at_the_same_time()
    {
        Press(1, s_here);
        Press(2, s_there);
        for (int i = 0; i < 5; i++)
        {
            Drag(1, new(40, 0));
            Drag(2, new(0, -40));
        }
        Lift(1);
        Drag(2, new(0, -40));
        Lift(2);
        Assert.Equal("1:Began 2:Began 1:Moved 2:Moved 1:Ended 2:Ended", _recorder.Take());
    }

    /// <summary>A child drums with both hands. The fingers of a hand leave the screen one after another.</summary>
    [Fact]
    public void Each_slap_counts_when_a_child_drums_with_whole_hands()
    {
        for (int i = 0; i < 6; i++)
        {
            for (int finger = 0; finger < 3; finger++)
                Press(finger, s_here + new Vector2(50 * finger + i % 2 * 30, 0), 0.03f);
            _play.StepFor(0.1f);
            for (int finger = 0; finger < 3; finger++) Lift(finger);
            _play.StepFor(0.08f);
        }
        Assert.Equal(6, _recorder.EndCount);
    }

    [Fact]
    public void Finger_that_landed_at_the_edge_can_lead_after_the_other_hand_was_lifted()
    {
        Press(1, s_there);
        Input.AllowSkips(1);
        Drag(1, new(100, 0));
        Press(2, new(10, 300), 0.2f);
        Lift(1);
        _play.StepFor(1);
        Drag(2, new(400, 0));
        Assert.False(Input.IsGripping(2));
    }
}
