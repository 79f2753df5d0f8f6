namespace Engine.Tests;

public sealed class TweenTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Transform _ball = Objects.New("Ball").Transform;
    private readonly List<string> _events = [];

    public void Dispose() => _play.Dispose();

    private Action Record(string name) => () => _events.Add(name);

    [Fact]
    public void Every_ease_runs_from_0_to_1_along_its_curve()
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
    public void Tween_reads_its_start_value_after_the_delay()
    {
        var tween = _ball.MoveTo(new(10, 0, 0), 1).Ease(Ease.Linear).Delay(0.5f).OnStart(Record("start")).OnComplete(Record("end"));
        _play.StepFor(0.25f, 0.25f);
        _ball.Position = new(2, 0, 0);
        _play.StepFor(0.75f, 0.25f);
        Assert.Equal(6, _ball.Position.X, 3);
        Assert.Equal((0.5f, 1), (tween.Elapsed, tween.Duration));
        _play.StepFor(0.5f, 0.25f);
        Assert.Equal(10, _ball.Position.X);
        Assert.Equal(["start", "end"], _events);
        Assert.False(tween.IsAlive);
        tween.Restart();
        tween.Complete();
        _play.StepFor(0.5f);
        Assert.Equal(["start", "end"], _events);
    }

    [Fact]
    public void Kill_skips_OnComplete_and_Complete_jumps_to_the_end()
    {
        _ball.MoveTo(new(10, 0, 0), 1).OnComplete(Record("never"));
        var other = Objects.New("Other").Transform;
        other.MoveTo(new(10, 0, 0), 1).Id("Stacked" + 1).OnComplete(Record("other"));
        var endless = other.ScaleTo(2, 1).Loops(-1, LoopKind.Yoyo).OnComplete(Record("endless"));
        _play.StepFor(0.5f);
        float at = _ball.Position.X;
        Assert.Equal(1, Tweens.Kill(_ball));
        Assert.Equal(1, Tweens.Complete("Stacked1"));
        Assert.Equal(10, other.Position.X);
        endless.Complete();
        Assert.Equal(2, other.LocalScale.X);
        _play.StepFor(1);
        Assert.Equal(at, _ball.Position.X);
        Assert.Equal(["other", "endless"], _events);
        Assert.Equal(0, Tweens.Kill(_ball));
    }

    [Fact]
    public void Tween_with_zero_duration_ends_in_its_first_update()
    {
        _ball.MoveTo(new(3, 0, 0), 0).OnComplete(Record("there"));
        Assert.Empty(_events);
        _play.Step();
        Assert.Equal(["there"], _events);
        Assert.Equal(3, _ball.Position.X);
    }

    [Fact]
    public void Destroying_an_object_ends_its_tweens_but_not_their_sequence()
    {
        _ball.MoveTo(Vector3.One, 0.1f).OnComplete(Record("never"));
        var other = Objects.New("Other").Transform;
        new Sequence().Append(_ball.ScaleTo(2, 0.1f).OnComplete(Record("never")))
            .Append(other.ScaleTo(2, 0.1f).OnComplete(Record("other"))).OnComplete(Record("all"));
        Objects.DestroyNow(_ball.Object);
        _play.StepFor(0.5f);
        Assert.Equal(["other", "all"], _events);
    }

    [Fact]
    public void Sequence_plays_all_its_parts_even_within_one_long_frame()
    {
        Sequence Build() => (Sequence)new Sequence()
            .Append(_ball.MoveTo(0, 4, 1).Ease(Ease.Linear).OnComplete(Record("a")))
            .Join(_ball.MoveTo(1, 2, 0.5f).OnComplete(Record("b")))
            .AppendCallback(Record("c"))
            .AppendInterval(1)
            .Append(_ball.MoveBy(new(1, 0, 0), 1).Ease(Ease.Linear).OnStart(Record("d")))
            .InsertCallback(0.25f, Record("e"))
            .OnComplete(Record("f"));
        Build();
        _play.StepFor(1.5f);
        Assert.Equal(4, _ball.Position.X, 3);
        _play.StepFor(1);
        Assert.Equal(4.5f, _ball.Position.X, 1);
        _play.StepFor(1);
        Assert.Equal(["e", "b", "a", "c", "d", "f"], _events);
        Assert.Equal(new Vector3(5, 2, 0), _ball.Position, new Near());

        _events.Clear();
        _ball.Position = default;
        Build();
        _play.Step(1, 10);
        Assert.Equal(new Vector3(5, 2, 0), _ball.Position, new Near());
        Assert.Equal(["a", "b", "e", "c", "d", "f"], _events);
    }

    [Fact]
    public void Nested_sequence_repeats_its_loops_in_each_outer_loop()
    {
        var nod = new Sequence()
            .Append(_ball.TurnBy(new(0, 0, 40), 0.1f).OnComplete(Record("there")))
            .Append(_ball.TurnBy(new(0, 0, -40), 0.1f))
            .Loops(3);
        new Sequence()
            .Append(_ball.TurnBy(new(0, 0, -20), 0.1f))
            .Append(nod)
            .Append(_ball.TurnBy(new(0, 0, 20), 0.1f))
            .Loops(2)
            .OnComplete(Record("done"));
        _play.StepFor(0.15f, 0.05f);
        Assert.InRange(Maths.DeltaAngle(0, _ball.LocalEuler.Z), -19, 19);
        _play.StepFor(2);
        Assert.Equal(7, _events.Count);
        Assert.Equal("done", _events[^1]);
        Assert.Equal(0, Maths.DeltaAngle(0, _ball.LocalEuler.Z), 2);
    }

    [Fact]
    public void Sequence_with_KeepWhenDone_restarts_from_its_original_start_values()
    {
        var hover = new Sequence()
            .Append(_ball.MoveTo(1, 1, 0.5f))
            .AppendCallback(Record("up"))
            .KeepWhenDone()
            .OnComplete(Record("end"));
        hover.Pause();
        _play.StepFor(1);
        Assert.Empty(_events);
        hover.Restart();
        _play.StepFor(1);
        Assert.True(hover is { IsAlive: true, IsComplete: true, IsPlaying: false });
        _ball.Position = new(0, 7, 0);
        hover.Restart();
        _play.Step();
        Assert.InRange(_ball.Position.Y, 0, 0.1f);
        _play.StepFor(1);
        Assert.Equal(["up", "end", "up", "end"], _events);
        hover.Kill();
        hover.Restart();
        Assert.False(hover.IsAlive);
    }

    [Fact]
    public void TurnBy_with_KeepWhenDone_can_restart_after_the_rotation_was_reset()
    {
        var turn = _ball.TurnBy(new(0, 90, 0), 0.5f).KeepWhenDone();
        _play.StepFor(1);
        _ball.LocalRotation = Quaternion.Identity;
        turn.Restart();
        _play.StepFor(1);
        Assert.Equal(90, _ball.LocalEuler.Y, 1);
    }

    [Fact]
    public void Yoyo_loops_alternate_direction_and_Restart_loops_jump_back()
    {
        _ball.MoveTo(0, 1, 1).Ease(Ease.Linear).Loops(2, LoopKind.Yoyo);
        _ball.MoveTo(1, 1, 1).Ease(Ease.Linear).Loops(2);
        _play.StepFor(1.25f, 0.25f);
        Assert.Equal(new Vector3(0.75f, 0.25f, 0), _ball.Position, new Near());
        _play.StepFor(1, 0.25f);
        Assert.Equal(new Vector3(0, 1, 0), _ball.Position, new Near());

        new Sequence().Append(_ball.MoveTo(2, 1, 1)).Append(_ball.MoveTo(2, 5, 1)).Loops(2, LoopKind.Yoyo);
        _play.StepFor(2.01f, 0.1f);
        Assert.InRange(_ball.Position.Z, 4.9f, 5);
        _play.StepFor(1, 0.1f);
        Assert.InRange(_ball.Position.Z, 0.95f, 1.2f);
        _play.StepFor(1.2f, 0.1f);
        Assert.Equal(0, _ball.Position.Z);
    }

    [Fact]
    public void Callback_can_change_tweens_and_its_exception_ends_only_its_own_tween()
    {
        _play.ExpectErrors();
        Tween? self = null;
        self = _ball.MoveTo(Vector3.One, 0.1f).OnComplete(() =>
        {
            _events.Add("once");
            self!.Complete();
            self.Kill(complete: true);
            _ball.ScaleTo(2, 0.1f).OnComplete(Record("next"));
        });
        Objects.New("Faulty").Transform.MoveTo(Vector3.One, 1).OnUpdate(() => throw new InvalidOperationException("oh"));
        var gone = Objects.New("Gone");
        gone.Transform.MoveTo(Vector3.One, 1).OnUpdate(() => Objects.DestroyNow(gone)).OnComplete(Record("never"));
        _play.StepFor(2);
        Assert.Equal(["once", "next"], _events);
        Assert.Single(_play.LogErrors);
    }

    [Fact]
    public void Punch_and_shake_do_not_change_the_transform()
    {
        _ball.Position = new(0.1f, 0.7f, 1.3f);
        _ball.LocalEuler = new(10, 20, 30);
        _ball.LocalScale = new(1.1f);
        var before = (_ball.LocalPosition, _ball.LocalRotation, _ball.LocalScale);
        _ball.ShakeRotation(0.5f, new(0, 0, 30));
        _ball.PunchScale(new(-1.3f), 0.6f, 8);
        _ball.PunchPosition(new(30, 0, 0), 0.7f, 10, 0.3f);
        float minHeight = 1, maxX = 0, maxAngle = 0;
        for (int i = 0; i < 60; i++)
        {
            _play.Step();
            Assert.Equal(before, (_ball.LocalPosition, _ball.LocalRotation, _ball.LocalScale));
            minHeight = Math.Min(minHeight, _ball.ToWorld(Vector3.UnitY).Y - _ball.VisualPosition.Y);
            maxX = Math.Max(maxX, _ball.VisualPosition.X);
            maxAngle = Math.Max(maxAngle, Maths.Angle(before.LocalRotation, _ball.VisualRotation));
        }
        Assert.Equal(_ball.Position, _ball.VisualPosition);
        Assert.InRange(minHeight, -0.3f, 0.1f);
        Assert.InRange(maxX, 20, 30.2f);
        Assert.InRange(maxAngle, 10, 31);
    }

    [Fact]
    public void Glide_starts_where_the_object_was_and_follows_the_object()
    {
        var parent = Objects.New("Parent").Transform;
        (parent.LocalScale, parent.LocalEuler) = (new(2), new(0, 90, 0));
        _ball.SetParent(parent);
        _ball.Position = new(5, 0, 0);
        _ball.GlideFrom(Vector3.Zero, 0.5f);
        Assert.Equal(5, _ball.Position.X, 1e-4f);
        Assert.Equal(0, _ball.VisualPosition.Length(), 1e-4f);
        for (float last = 5; last > 0; last = Vector3.Distance(_ball.Position, _ball.VisualPosition))
        {
            _ball.Position += new Vector3(0, 0, 0.1f);
            _play.Step();
            Assert.InRange(Vector3.Distance(_ball.Position, _ball.VisualPosition), 0, last - 1e-4f);
        }
        Assert.InRange(_ball.Position.Z, 2.9f, 3.2f);
    }

    /// <summary>The object is already drawn at the start of the glide before the tween has started.</summary>
    [Theory, InlineData(0, false), InlineData(0, true), InlineData(2, false), InlineData(2, true)]
    public void Killed_glide_leaves_no_visual_offset(int frames, bool isInSequence)
    {
        var glide = _ball.GlideFrom(Vector3.UnitX, 0.5f);
        if (isInSequence) glide = new Sequence().Append(glide);
        _play.Step(frames);
        Assert.NotEqual(_ball.Position, _ball.VisualPosition);
        glide.Kill();
        Assert.Equal(_ball.Position, _ball.VisualPosition);
    }

    [Fact]
    public void Killing_a_punch_before_it_starts_does_not_disturb_another_one()
    {
        _ball.PunchPosition(Vector3.UnitX, 1, vibrato: 2);
        _play.StepFor(0.2f);
        var offset = _ball.VisualPosition;
        _ball.PunchPosition(Vector3.UnitY, 1).Kill();
        Assert.NotEqual(Vector3.Zero, offset);
        Assert.Equal(offset, _ball.VisualPosition);
    }

    [Fact]
    public void Overlapping_turns_add_up_and_overlapping_punches_leave_no_offset()
    {
        _ball.LocalScale = new(2);
        for (int taps = 0; taps < 3; taps++)
        {
            _ball.PunchPosition(Vector3.One, 0.5f);
            _ball.PunchScale(Vector3.One, 0.5f);
            _play.StepFor(0.15f);
        }
        _play.StepFor(1);
        Assert.Equal((Vector3.Zero, new Vector3(2)), (_ball.LocalPosition, _ball.LocalScale));

        for (int taps = 0; taps < 3; taps++)
        {
            _ball.TurnBy(new(0, 90, 0), 0.5f);
            _play.StepFor(0.15f);
        }
        _play.StepFor(1);
        Assert.Equal(270, _ball.LocalEuler.Y, 1);

        for (int taps = 0; taps < 3; taps++)
        {
            _ball.JumpTo(_ball.Position, 1, 1, 0.5f);
            _play.StepFor(0.15f);
        }
        Assert.InRange(_ball.VisualPosition.Y, 0.5f, 2);
        _play.StepFor(1);
        Assert.Equal((Vector3.Zero, Vector3.Zero), (_ball.Position, _ball.VisualPosition));

        var paused = _ball.PunchPosition(Vector3.One, 0.5f);
        _play.StepFor(0.15f);
        paused.Pause();
        _ball.Position = new(5, 0, 0);
        _ball.PunchPosition(Vector3.One, 0.5f);
        _play.StepFor(1);
        Assert.Equal(new(5, 0, 0), _ball.Position);

        _ball.PunchPosition(Vector3.One, 0.5f);
        _play.StepFor(0.15f);
        _ball.Position = new(3, 0, 0);
        _play.StepFor(1);
        Assert.Equal(new(3, 0, 0), _ball.Position);

        var stopped = new Sequence().Append(_ball.PunchPosition(Vector3.One, 0.5f));
        _play.StepFor(0.15f);
        stopped.Kill();
        Assert.Equal(_ball.Position, _ball.VisualPosition);

        var owner = Objects.New("Owner");
        new Sequence().Append(_ball.PunchPosition(Vector3.One, 0.5f).Target(owner));
        _play.StepFor(0.15f);
        Objects.Destroy(owner);
        _play.StepFor(1);
        Assert.Equal(_ball.Position, _ball.VisualPosition);
    }

    /// <summary>
    /// Moves and turns an object in each frame, even while a tween such as a punch is playing on the object.
    /// </summary>
    private sealed class Mover : Component
    {
        public Transform Target { get; set; } = null!;

        protected override void Update()
        {
            Target.Position += new Vector3(3 * Clock.Delta, 0, 0);
            Target.LocalRotation *= Maths.FromEuler(0, 90 * Clock.Delta, 0);
        }
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Repeated_punches_do_not_disturb_movement_by_a_component(bool isOwnComponent)
    {
        (isOwnComponent ? _ball.Object : Objects.New("Mover")).Add<Mover>().Target = _ball;
        for (int taps = 0; taps < 20; taps++)
        {
            _ball.PunchPosition(new(0, 0.3f, 0), 0.4f);
            _ball.PunchRotation(new(0, 0, 12), 0.4f);
            _ball.JumpTo(_ball.Position, 0.5f, 1, 0.3f);
            _play.StepFor(0.25f);
        }
        _play.StepFor(1);
        Assert.Equal((0, _ball.Position), (_ball.Position.Y, _ball.VisualPosition));
        Assert.Equal(0, Vector3.Distance(Vector3.UnitY, _ball.Up), 0.001f);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Punches_do_not_change_where_MoveBy_and_TurnBy_end(bool inSequence)
    {
        Tween[] all =
        [
            _ball.TurnBy(new(0, 90, 0), 1),
            _ball.MoveBy(new(0, 3, 0), 1),
            _ball.PunchRotation(new(0, 0, 10), 0.5f),
            _ball.PunchPosition(Vector3.UnitX, 0.5f)
        ];
        var sequence = new Sequence();
        if (inSequence) Array.ForEach(all, tween => sequence.Join(tween));
        _play.StepFor(2);
        Assert.Equal(0, Vector3.Distance(new(0, 90, 0), _ball.LocalEuler), 0.01f);
        Assert.Equal(0, Vector3.Distance(new(0, 3, 0), _ball.LocalPosition), 0.01f);
    }

    [Fact]
    public void Reparenting_during_a_jump_keeps_the_landing_position()
    {
        var hand = Objects.New("Hand").Transform;
        hand.Place(new(3, 1, 0), Maths.FromEuler(0, 90, 0));
        _ball.JumpTo(_ball.Position, 1, 1, 1);
        _ball.PunchRotation(new(0, 30, 0), 1);
        _play.StepFor(0.3f);
        _ball.SetParent(hand);
        _play.StepFor(1);
        Assert.Equal(Vector3.Zero, _ball.Position, new Near());
        Assert.Equal(0, Maths.DeltaAngle(0, _ball.Euler.Y), 1);
    }

    /// <summary>Effects that follow a jumping object read its position in OnUpdate.</summary>
    [Fact]
    public void OnUpdate_sees_the_current_height_of_a_jump()
    {
        float highest = 0;
        _ball.JumpTo(new(4, 0, 0), 1, 1, 1).OnUpdate(() => highest = Math.Max(highest, _ball.Position.Y));
        _play.StepFor(1);
        Assert.Equal(1, highest, 0.01f);
    }

    [Fact]
    public void Scale_set_after_killing_a_punch_survives_the_next_punch()
    {
        var punch = _ball.PunchScale(new(0.4f), 1, vibrato: 2, elasticity: 0);
        _play.StepFor(0.25f);
        punch.Kill();
        _ball.ScaleTo(1.4f, 0.2f);
        _play.StepFor(0.5f);
        _ball.PunchScale(new(0.1f), 0.3f);
        _play.StepFor(0.5f);
        Assert.Equal(new(1.4f), _ball.LocalScale);
    }

    [Fact]
    public void Adding_to_an_ended_sequence_throws()
    {
        var empty = new Sequence();
        _play.Step(2);
        Assert.Throws<InvalidOperationException>(() => empty.Append(_ball.MoveTo(Vector3.One, 1)));
    }

    [Fact]
    public void Jumps_follow_arcs_and_MoveAlong_keeps_its_speed_and_faces_forward()
    {
        _ball.JumpTo(new(4, 0, 0), 0.5f, 2, 1);
        _play.StepFor(0.25f, 0.05f);
        Assert.Equal(new Vector3(1, 0.5f, 0), _ball.Position, new Near());
        _play.StepFor(1);
        Assert.Equal(new Vector3(4, 0, 0), _ball.Position);

        new Sequence().Append(_ball.MoveTo(new(9, 0, 0), 0.5f)).Append(_ball.JumpTo(_ball.Position, 0.5f, 2, 0.5f));
        _play.StepFor(1.1f);
        Assert.Equal(new Vector3(4, 0, 0), _ball.Position);

        var path = _ball.MoveAlong([new(4, 0, 10), new(14, 0, 10)], 5, facesForward: true).SpeedBased();
        _play.StepFor(1, 0.1f);
        Assert.Equal(new Vector3(4, 0, 5), _ball.Position, new Near());
        Assert.Equal(0, Maths.DeltaAngle(0, _ball.Euler.Y), 1);
        path.Pause();
        _play.StepFor(1);
        path.Resume();
        _play.StepFor(2, 0.1f);
        Assert.Equal(new Vector3(9, 0, 10), _ball.Position, new Near());
        Assert.Equal(90, _ball.Euler.Y, 1);
    }

    /// <summary>Each tween covers a distance of 4 units at 2 units per second.</summary>
    [Theory, InlineData(false), InlineData(true)]
    public void Speed_based_tween_lasts_as_long_as_its_distance_requires(bool isInSequence)
    {
        var path = Cube().MoveAlong([new(2, 0, 0), new(2, 0, 2)], 2).Relative();
        Tween[] tweens =
        [
            Tweens.Value(1, 5, 2, static _ => { }),
            Cube().MoveTo(0, 14, 2),
            Cube().ScaleTo(1, 5, 2),
            Cube().MoveTo(new Vector3(14, 0, 0), 2),
            path
        ];
        foreach (var tween in tweens)
        {
            tween.SpeedBased();
            if (isInSequence) new Sequence().Append(tween);
        }
        _play.Step();
        Assert.Equal([2, 2, 2, 2, 2], tweens.Select(static tween => tween.Duration));

        static Transform Cube()
        {
            var cube = Objects.New("Cube").Transform;
            cube.Position = new(10, 0, 0);
            return cube;
        }
    }

    [Fact]
    public void TurnTo_and_TurnTowards_take_the_shortest_way()
    {
        _ball.LocalEuler = new(0, 350, 0);
        _ball.TurnTo(new(0, 20, 0), 1).Ease(Ease.Linear);
        _play.StepFor(0.5f, 0.1f);
        Assert.Equal(5, Maths.DeltaAngle(0, _ball.Euler.Y), 1);
        _play.StepFor(1);

        _ball.Object.Transform.TurnTowards(new(-5, 9, 0), 1).Ease(Ease.Linear);
        _play.StepFor(1.1f);
        Assert.Equal(270, _ball.Euler.Y, 1);
        Assert.Equal(0, Maths.DeltaAngle(0, _ball.Euler.X), 1);
    }

    [Fact]
    public void Late_tweens_run_after_LateUpdate_and_unscaled_ones_run_while_paused()
    {
        var writer = _ball.Object.Add<Writer>();
        float late = 0;
        Tweens.Value(0, 1, 1, v => late = _ball.Position.X).Late();
        Clock.TimeScale = 0;
        float unscaled = 0;
        Tweens.Value(0, 1, 1, v => unscaled = v).Unscaled();
        _play.StepFor(0.5f);
        Assert.Equal(writer.Written, late);
        Assert.InRange(unscaled, 0.5f, 1);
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
