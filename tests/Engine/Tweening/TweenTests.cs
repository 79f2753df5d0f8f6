namespace Engine.Tests;

public sealed class TweenTests : IDisposable
{
    private readonly Play play = new();
    private readonly Transform ball = Objects.New("Ball").Transform;
    private readonly List<string> heard = [];

    public void Dispose() => play.Dispose();

    private Action Say(string what) => () => heard.Add(what);

    [Fact]
    public void Every_ease_leads_from_0_to_1_and_the_middle_is_where_it_belongs()
    {
        foreach (var ease in Enum.GetValues<Ease>())
        {
            Assert.Equal((0, 1), (ease.At(0), ease.At(1)));
            Assert.InRange(ease.At(0.0001f), -0.02f, 0.02f);
            Assert.InRange(ease.At(0.9999f), 0.98f, 1.02f);
            if (ease.ToString().StartsWith("InOut")) Assert.Equal(0.5f, ease.At(0.5f), 3);
        }
        Assert.Equal((0.25f, 0.75f, 0.125f), (Ease.InQuad.At(0.5f), Ease.OutQuad.At(0.5f), Ease.InCubic.At(0.5f)));
        Assert.True(Ease.OutBack.At(0.7f) > 1 && Ease.OutElastic.At(0.15f) > 1 && Ease.InBack.At(0.3f) < 0);
        Assert.Equal(0.7071f, Ease.OutSine.At(0.5f), 3);
    }

    [Fact]
    public void It_starts_from_where_things_are_when_its_turn_comes()
    {
        var tween = ball.MoveTo(new(10, 0, 0), 1).Ease(Ease.Linear).Delay(0.5f).OnStart(Say("start")).OnComplete(Say("end"));
        play.StepFor(0.25f, 0.25f);
        ball.Position = new(2, 0, 0);
        play.StepFor(0.75f, 0.25f);
        Assert.Equal(6, ball.Position.X, 3);
        Assert.Equal((0.5f, 1), (tween.Elapsed, tween.Duration));
        play.StepFor(0.5f, 0.25f);
        Assert.Equal(10, ball.Position.X);
        Assert.Equal(["start", "end"], heard);
        Assert.False(tween.IsAlive);
        tween.Restart();
        tween.Complete();
        play.StepFor(0.5f);
        Assert.Equal(["start", "end"], heard);
    }

    [Fact]
    public void Kill_stops_in_silence_and_complete_jumps_to_the_end()
    {
        ball.MoveTo(new(10, 0, 0), 1).OnComplete(Say("never"));
        var other = Objects.New("Other").Transform;
        other.MoveTo(new(10, 0, 0), 1).Id("Stacked" + 1).OnComplete(Say("other"));
        var endless = other.ScaleTo(2, 1).Loops(-1, LoopKind.Yoyo).OnComplete(Say("endless"));
        play.StepFor(0.5f);
        float at = ball.Position.X;
        Assert.Equal(1, Tweens.Kill(ball));
        Assert.Equal(1, Tweens.Complete("Stacked1"));
        Assert.Equal(10, other.Position.X);
        endless.Complete();
        Assert.Equal(2, other.LocalScale.X);
        play.StepFor(1);
        Assert.Equal(at, ball.Position.X);
        Assert.Equal(["other", "endless"], heard);
        Assert.Equal(0, Tweens.Kill(ball));
    }

    [Fact]
    public void One_without_length_ends_at_its_next_update_and_not_before()
    {
        ball.MoveTo(new(3, 0, 0), 0).OnComplete(Say("there"));
        Assert.Empty(heard);
        play.Step();
        Assert.Equal(["there"], heard);
        Assert.Equal(3, ball.Position.X);
    }

    [Fact]
    public void What_is_destroyed_takes_its_tweens_with_it()
    {
        ball.MoveTo(Vector3.One, 0.1f).OnComplete(Say("never"));
        var other = Objects.New("Other").Transform;
        new Sequence().Append(ball.ScaleTo(2, 0.1f).OnComplete(Say("never"))).Append(other.ScaleTo(2, 0.1f).OnComplete(Say("other"))).OnComplete(Say("all"));
        Objects.DestroyNow(ball.Object);
        play.StepFor(0.5f);
        Assert.Equal(["other", "all"], heard);
    }

    [Fact]
    public void A_sequence_runs_its_parts_at_their_times_also_in_one_long_frame()
    {
        Sequence Build() => (Sequence)new Sequence()
            .Append(ball.MoveTo(0, 4, 1).Ease(Ease.Linear).OnComplete(Say("a")))
            .Join(ball.MoveTo(1, 2, 0.5f).OnComplete(Say("b")))
            .AppendCallback(Say("c"))
            .AppendInterval(1)
            .Append(ball.MoveBy(new(1, 0, 0), 1).Ease(Ease.Linear).OnStart(Say("d")))
            .InsertCallback(0.25f, Say("e"))
            .OnComplete(Say("f"));
        Build();
        play.StepFor(1.5f);
        Assert.Equal(4, ball.Position.X, 3);
        play.StepFor(1);
        Assert.Equal(4.5f, ball.Position.X, 1);
        play.StepFor(1);
        Assert.Equal(["e", "b", "a", "c", "d", "f"], heard);
        Assert.Equal(new Vector3(5, 2, 0), ball.Position, new Near());

        heard.Clear();
        ball.Position = default;
        Build();
        play.Step(1, 10);
        Assert.Equal(new Vector3(5, 2, 0), ball.Position, new Near());
        Assert.Equal(["a", "b", "e", "c", "d", "f"], heard);
    }

    [Fact]
    public void Sequences_go_round_with_loops_within_loops()
    {
        var nod = new Sequence().Append(ball.TurnBy(new(0, 0, 40), 0.1f).OnComplete(Say("there"))).Append(ball.TurnBy(new(0, 0, -40), 0.1f)).Loops(3);
        new Sequence().Append(ball.TurnBy(new(0, 0, -20), 0.1f)).Append(nod).Append(ball.TurnBy(new(0, 0, 20), 0.1f)).Loops(2).OnComplete(Say("done"));
        play.StepFor(0.15f, 0.05f);
        Assert.InRange(Maths.DeltaAngle(0, ball.LocalEuler.Z), -19, 19);
        play.StepFor(2);
        Assert.Equal(7, heard.Count);
        Assert.Equal("done", heard[^1]);
        Assert.Equal(0, Maths.DeltaAngle(0, ball.LocalEuler.Z), 2);
    }

    [Fact]
    public void A_kept_sequence_plays_again_from_its_first_start()
    {
        var hover = new Sequence().Append(ball.MoveTo(1, 1, 0.5f)).AppendCallback(Say("up")).KeepWhenDone().OnComplete(Say("end"));
        hover.Pause();
        play.StepFor(1);
        Assert.Empty(heard);
        hover.Restart();
        play.StepFor(1);
        Assert.True(hover is { IsAlive: true, IsComplete: true, IsPlaying: false });
        ball.Position = new(0, 7, 0);
        hover.Restart();
        play.Step();
        Assert.InRange(ball.Position.Y, 0, 0.1f);
        play.StepFor(1);
        Assert.Equal(["up", "end", "up", "end"], heard);
        hover.Kill();
        hover.Restart();
        Assert.False(hover.IsAlive);
    }

    [Fact]
    public void A_kept_turn_plays_again_from_its_first_start()
    {
        var turn = ball.TurnBy(new(0, 90, 0), 0.5f).KeepWhenDone();
        play.StepFor(1);
        ball.LocalRotation = Quaternion.Identity;
        turn.Restart();
        play.StepFor(1);
        Assert.Equal(90, ball.LocalEuler.Y, 1);
    }

    [Fact]
    public void Yoyo_runs_back_and_forth_and_restart_jumps()
    {
        var to = ball.MoveTo(0, 1, 1).Ease(Ease.Linear).Loops(2, LoopKind.Yoyo);
        var jump = ball.MoveTo(1, 1, 1).Ease(Ease.Linear).Loops(2);
        play.StepFor(1.25f, 0.25f);
        Assert.Equal(new Vector3(0.75f, 0.25f, 0), ball.Position, new Near());
        play.StepFor(1, 0.25f);
        Assert.Equal(new Vector3(0, 1, 0), ball.Position, new Near());

        new Sequence().Append(ball.MoveTo(2, 1, 1)).Append(ball.MoveTo(2, 5, 1)).Loops(2, LoopKind.Yoyo);
        play.StepFor(2.01f, 0.1f);
        Assert.InRange(ball.Position.Z, 4.9f, 5);
        play.StepFor(1, 0.1f);
        Assert.InRange(ball.Position.Z, 0.95f, 1.2f);
        play.StepFor(1.2f, 0.1f);
        Assert.Equal(0, ball.Position.Z);
    }

    [Fact]
    public void Callbacks_may_end_start_and_destroy_and_a_faulty_one_ends_only_its_tween()
    {
        play.ExpectErrors();
        Tween? self = null;
        self = ball.MoveTo(Vector3.One, 0.1f).OnComplete(() =>
        {
            heard.Add("once");
            self!.Complete();
            self.Kill(complete: true);
            ball.ScaleTo(2, 0.1f).OnComplete(Say("next"));
        });
        Objects.New("Faulty").Transform.MoveTo(Vector3.One, 1).OnUpdate(() => throw new InvalidOperationException("oh"));
        var gone = Objects.New("Gone");
        gone.Transform.MoveTo(Vector3.One, 1).OnUpdate(() => Objects.DestroyNow(gone)).OnComplete(Say("never"));
        play.StepFor(2);
        Assert.Equal(["once", "next"], heard);
        Assert.Single(play.Errors);
    }

    [Fact]
    public void Punch_and_shake_end_exactly_where_they_began()
    {
        ball.Position = new(0.1f, 0.7f, 1.3f);
        ball.LocalEuler = new(10, 20, 30);
        ball.LocalScale = new(1.1f);
        var before = (ball.LocalPosition, ball.LocalRotation, ball.LocalScale);
        ball.ShakeRotation(0.5f, new(0, 0, 30));
        ball.PunchScale(new(-1.3f), 0.6f, 8);
        ball.PunchPosition(new(30, 0, 0), 0.7f, 10, 0.3f);
        float least = 1, most = 0, widest = 0;
        for (int i = 0; i < 60; i++)
        {
            play.Step();
            Assert.Equal(before, (ball.LocalPosition, ball.LocalRotation, ball.LocalScale));
            least = Math.Min(least, ball.ToWorld(Vector3.UnitY).Y - ball.SeenPosition.Y);
            most = Math.Max(most, ball.SeenPosition.X);
            widest = Math.Max(widest, Maths.Angle(before.LocalRotation, ball.SeenRotation));
        }
        Assert.Equal(ball.Position, ball.SeenPosition);
        Assert.InRange(least, -0.3f, 0.1f);
        Assert.InRange(most, 20, 30.2f);
        Assert.InRange(widest, 10, 31);
    }

    [Fact]
    public void What_is_pushed_or_turned_again_before_it_is_done_ends_where_it_should()
    {
        ball.LocalScale = new(2);
        for (int taps = 0; taps < 3; taps++)
        {
            ball.PunchPosition(Vector3.One, 0.5f);
            ball.PunchScale(Vector3.One, 0.5f);
            play.StepFor(0.15f);
        }
        play.StepFor(1);
        Assert.Equal((Vector3.Zero, new Vector3(2)), (ball.LocalPosition, ball.LocalScale));

        for (int taps = 0; taps < 3; taps++)
        {
            ball.TurnBy(new(0, 90, 0), 0.5f);
            play.StepFor(0.15f);
        }
        play.StepFor(1);
        Assert.Equal(270, ball.LocalEuler.Y, 1);

        for (int taps = 0; taps < 3; taps++)
        {
            ball.JumpTo(ball.Position, 1, 1, 0.5f);
            play.StepFor(0.15f);
        }
        Assert.InRange(ball.SeenPosition.Y, 0.5f, 2);
        play.StepFor(1);
        Assert.Equal((Vector3.Zero, Vector3.Zero), (ball.Position, ball.SeenPosition));

        var paused = ball.PunchPosition(Vector3.One, 0.5f);
        play.StepFor(0.15f);
        paused.Pause();
        ball.Position = new(5, 0, 0);
        ball.PunchPosition(Vector3.One, 0.5f);
        play.StepFor(1);
        Assert.Equal(new(5, 0, 0), ball.Position);

        ball.PunchPosition(Vector3.One, 0.5f);
        play.StepFor(0.15f);
        ball.Position = new(3, 0, 0);
        play.StepFor(1);
        Assert.Equal(new(3, 0, 0), ball.Position);

        var stopped = new Sequence().Append(ball.PunchPosition(Vector3.One, 0.5f));
        play.StepFor(0.15f);
        stopped.Kill();
        Assert.Equal(ball.Position, ball.SeenPosition);

        var owner = Objects.New("Owner");
        new Sequence().Append(ball.PunchPosition(Vector3.One, 0.5f).Target(owner));
        play.StepFor(0.15f);
        Objects.Destroy(owner);
        play.StepFor(1);
        Assert.Equal(ball.Position, ball.SeenPosition);
    }

    /// <summary>Leads a thing by steps of its own, which know nothing of pushes.</summary>
    private sealed class Leader : Component
    {
        public Transform Led { get; set; } = null!;

        protected override void Update()
        {
            Led.Position += new Vector3(3 * Clock.Delta, 0, 0);
            Led.LocalRotation *= Maths.FromEuler(0, 90 * Clock.Delta, 0);
        }
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Who_is_pushed_again_and_again_while_somebody_leads_her_rests_on_her_way(bool byHerself)
    {
        (byHerself ? ball.Object : Objects.New("Shoal")).Add<Leader>().Led = ball;
        for (int taps = 0; taps < 20; taps++)
        {
            ball.PunchPosition(new(0, 0.3f, 0), 0.4f);
            ball.PunchRotation(new(0, 0, 12), 0.4f);
            ball.JumpTo(ball.Position, 0.5f, 1, 0.3f);
            play.StepFor(0.25f);
        }
        play.StepFor(1);
        Assert.Equal((0, ball.Position), (ball.Position.Y, ball.SeenPosition));
        Assert.Equal(0, Vector3.Distance(Vector3.UnitY, ball.Up), 0.001f);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void What_swings_while_it_goes_and_turns_comes_where_it_was_sent(bool inSequence)
    {
        Tween[] all = [ball.TurnBy(new(0, 90, 0), 1), ball.MoveBy(new(0, 3, 0), 1), ball.PunchRotation(new(0, 0, 10), 0.5f), ball.PunchPosition(Vector3.UnitX, 0.5f)];
        var together = new Sequence();
        if (inSequence) Array.ForEach(all, tween => together.Join(tween));
        play.StepFor(2);
        Assert.Equal(0, Vector3.Distance(new(0, 90, 0), ball.LocalEuler), 0.01f);
        Assert.Equal(0, Vector3.Distance(new(0, 3, 0), ball.LocalPosition), 0.01f);
    }

    [Fact]
    public void What_is_hung_elsewhere_in_the_middle_of_a_hop_lands_where_it_would_have()
    {
        var hand = Objects.New("Hand").Transform;
        hand.Place(new(3, 1, 0), Maths.FromEuler(0, 90, 0));
        ball.JumpTo(ball.Position, 1, 1, 1);
        ball.PunchRotation(new(0, 30, 0), 1);
        play.StepFor(0.3f);
        ball.SetParent(hand);
        play.StepFor(1);
        Assert.Equal(Vector3.Zero, ball.Position, new Near());
        Assert.Equal(0, Maths.DeltaAngle(0, ball.Euler.Y), 1);
    }

    /// <summary>Such as sparks that fly with it.</summary>
    [Fact]
    public void Whoever_hears_of_a_jump_sees_it()
    {
        float highest = 0;
        ball.JumpTo(new(4, 0, 0), 1, 1, 1).OnUpdate(() => highest = Math.Max(highest, ball.Position.Y));
        play.StepFor(1);
        Assert.Equal(1, highest, 0.01f);
    }

    [Fact]
    public void What_was_killed_while_it_swings_and_then_got_another_size_keeps_that_when_it_is_pushed()
    {
        var punch = ball.PunchScale(new(0.4f), 1, vibrato: 2, elasticity: 0);
        play.StepFor(0.25f);
        punch.Kill();
        ball.ScaleTo(1.4f, 0.2f);
        play.StepFor(0.5f);
        ball.PunchScale(new(0.1f), 0.3f);
        play.StepFor(0.5f);
        Assert.Equal(new(1.4f), ball.LocalScale);
    }

    [Fact]
    public void A_sequence_that_is_over_takes_nothing_more()
    {
        var empty = new Sequence();
        play.Step(2);
        Assert.Throws<InvalidOperationException>(() => empty.Append(ball.MoveTo(Vector3.One, 1)));
    }

    [Fact]
    public void A_jump_rises_above_the_line_and_a_path_keeps_its_pace_and_looks_ahead()
    {
        ball.JumpTo(new(4, 0, 0), 0.5f, 2, 1);
        play.StepFor(0.25f, 0.05f);
        Assert.Equal(new Vector3(1, 0.5f, 0), ball.Position, new Near());
        play.StepFor(1);
        Assert.Equal(new Vector3(4, 0, 0), ball.Position);

        new Sequence().Append(ball.MoveTo(new(9, 0, 0), 0.5f)).Append(ball.JumpTo(ball.Position, 0.5f, 2, 0.5f));
        play.StepFor(1.1f);
        Assert.Equal(new Vector3(4, 0, 0), ball.Position);

        var way = ball.MoveAlong([new(4, 0, 10), new(14, 0, 10)], 5, faces: true).SpeedBased();
        play.StepFor(1, 0.1f);
        Assert.Equal(new Vector3(4, 0, 5), ball.Position, new Near());
        Assert.Equal(0, Maths.DeltaAngle(0, ball.Euler.Y), 1);
        way.Pause();
        play.StepFor(1);
        way.Resume();
        play.StepFor(2, 0.1f);
        Assert.Equal(new Vector3(9, 0, 10), ball.Position, new Near());
        Assert.Equal(90, ball.Euler.Y, 1);
    }

    [Fact]
    public void Turns_take_the_short_way()
    {
        ball.LocalEuler = new(0, 350, 0);
        ball.TurnTo(new(0, 20, 0), 1).Ease(Ease.Linear);
        play.StepFor(0.5f, 0.1f);
        Assert.Equal(5, Maths.DeltaAngle(0, ball.Euler.Y), 1);
        play.StepFor(1);

        ball.Object.Transform.TurnTowards(new(-5, 9, 0), 1).Ease(Ease.Linear);
        play.StepFor(1.1f);
        Assert.Equal(270, ball.Euler.Y, 1);
        Assert.Equal(0, Maths.DeltaAngle(0, ball.Euler.X), 1);
    }

    [Fact]
    public void Late_ones_write_last_and_unscaled_ones_go_on_in_a_stopped_world()
    {
        var writer = ball.Object.Add<Writer>();
        float late = 0;
        Tweens.Value(0, 1, 1, v => late = ball.Position.X).Late();
        Clock.TimeScale = 0;
        float real = 0;
        Tweens.Value(0, 1, 1, v => real = v).Unscaled();
        play.StepFor(0.5f);
        Assert.Equal(writer.Written, late);
        Assert.InRange(real, 0.5f, 1);
    }

    private sealed class Writer : Component
    {
        public float Written;
        protected override void LateUpdate() => Transform.Position = new(++Written, 0, 0);
    }

    private sealed class Near : IEqualityComparer<Vector3>
    {
        public bool Equals(Vector3 a, Vector3 b) => Vector3.Distance(a, b) < 0.01f;
        public int GetHashCode(Vector3 v) => 0;
    }
}
