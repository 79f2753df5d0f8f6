namespace Engine.Tests;

public sealed class BodyTests
{
    private static Collider Ground() => Box("Ground", new(0, -0.5f, 0), new(60, 1, 60));

    private static BoxCollider Box(string name, Vector3 at, Vector3 size)
    {
        var o = Objects.New(name);
        o.Transform.Position = at;
        var box = o.Add<BoxCollider>();
        box.Size = size;
        return box;
    }

    private static Rigidbody Ball(Vector3 at, float radius = 0.25f)
    {
        var o = Objects.New("Ball");
        o.Transform.Position = at;
        o.Add<SphereCollider>().Radius = radius;
        return o.Add<Rigidbody>();
    }

    [Fact]
    public void Falling_ball_bounces_a_little_and_comes_to_rest_on_the_ground()
    {
        using var play = new Play();
        Ground();
        var ball = Ball(new(0, 2, 0));
        float highest = 0;
        play.StepUntil(() => ball.Transform.Position.Y < 0.3f, seconds: 1);
        play.StepFor(0.1f);
        for (int i = 0; i < 60; i++)
        {
            play.Step();
            highest = Math.Max(highest, ball.Transform.Position.Y);
        }
        Assert.InRange(highest, 0.27f, 0.6f);
        play.StepFor(3);
        Assert.InRange(ball.Transform.Position.Y, 0.24f, 0.26f);
        Assert.InRange(ball.Velocity.Length(), 0, 0.01f);
    }

    [Fact]
    public void Raycasts_hit_a_hopping_ball_at_its_visual_position()
    {
        using var play = new Play();
        Ground();
        var ball = Ball(new(0, 0.25f, 0)).Transform;
        play.StepFor(0.5f);
        ball.JumpTo(ball.Position, 1, 1, 1);
        play.StepFor(0.5f);
        var ray = new Ray(ball.VisualPosition - Vector3.UnitZ, Vector3.UnitZ);
        Assert.True(Physics.Raycast(ray, out var hit) && hit.Transform == ball);
        play.StepFor(1);
        Assert.False(Physics.Raycast(new(new(0, 1.25f, -1), Vector3.UnitZ), out _));
    }

    [Theory, InlineData(1 / 60f), InlineData(1 / 30f), InlineData(1 / 144f), InlineData(1 / 60f, true)]
    public void Pushed_ball_rolls_some_metres_and_stops_at_any_frame_rate(float delta, bool hops = false)
    {
        using var play = new Play();
        Ground();
        var ball = Ball(new(0, 0.25f, 0));
        play.StepFor(0.5f, delta);
        ball.AddImpulse(new(0, 0, 3), ball.Transform.Position);
        if (hops) ball.Transform.JumpTo(ball.Transform.Position, 1, 1, 1);
        play.StepFor(1, delta);
        Assert.Equal(0.25f, ball.Transform.Position.Y, 0.01f);
        Assert.InRange(ball.Transform.Position.Z, 1.2f, 3);
        Assert.True(ball.AngularVelocity.X > 3, "the ball slides instead of rolling");
        play.StepFor(12, delta);
        float at = ball.Transform.Position.Z;
        Assert.InRange(at, 2, 9);
        Assert.InRange(Math.Abs(ball.Transform.Position.X), 0, 0.05f);
        play.StepFor(1, delta);
        Assert.Equal(at, ball.Transform.Position.Z, 2);
    }

    [Theory, InlineData(1), InlineData(2)]
    public void Walker_moved_by_code_pushes_a_ball_ahead(int stepsInAFrame)
    {
        using var play = new Play();
        Ground();
        var ball = Ball(new(0, 0.25f, 0));
        var walker = Objects.New("Walker");
        walker.Add<CapsuleCollider>().Center = new(0, 1, 0);
        walker.Transform.Position = new(0, 0, -2);
        play.StepFor(2);
        for (int i = 0; i < 90 / stepsInAFrame; i++)
        {
            walker.Transform.Position += new Vector3(0, 0, 2 / 60f * stepsInAFrame);
            play.Step(1, stepsInAFrame / 60f);
            Assert.Single(Physics.OverlapSphere(walker.Transform.Position + new Vector3(0, 1.5f, -0.49f), 0.02f));
            Assert.True(ball.Transform.Position.Z - walker.Transform.Position.Z > 0.6f, $"the ball is inside the walker at {i}");
        }
        Assert.InRange(ball.Velocity.Z, 1.4f, 4);
        Assert.True((walker.Transform.Position - new Vector3(0, 0, 1)).Length() < 1e-3f);
    }

    [Fact]
    public void Crate_squeezed_between_two_characters_comes_to_rest_and_can_be_pushed_again()
    {
        using var play = new Play();
        Ground();
        var crate = Box("Crate", new(0, 0.4f, 0), new(0.62f, 0.8f, 0.62f)).Object.Add<Rigidbody>();
        (crate.Mass, crate.Transform.LocalEuler) = (4, new(0, 30, 0));
        var (left, right) = (Walker(new(-1.5f, 0, 0.1f)), Walker(new(1.5f, 0, -0.1f)));
        play.StepFor(0.5f);
        Walk(left, new(-0.45f, 0, 0.1f));
        Walk(right, new(0.45f, 0, -0.1f));
        play.StepUntil(() => crate.IsAtRest, seconds: 5);
        play.StepFor(3);
        Assert.True(crate.IsAtRest);
        var restPosition = crate.Transform.Position;
        Assert.InRange(restPosition.Y, 0.3f, 0.42f);

        Walk(right, new(1.5f, 0, 0));
        Walk(left, restPosition with { X = -1.5f, Y = 0 });
        Walk(left, restPosition with { X = 0.5f, Y = 0 });
        Assert.InRange(crate.Transform.Position.X - restPosition.X, 0.3f, 3);

        static Transform Walker(Vector3 at)
        {
            var walker = Objects.New("Walker");
            var body = walker.Add<CapsuleCollider>();
            (body.Center, body.Radius, body.Height) = (new(0, 0.6f, 0), 0.27f, 1.2f);
            walker.Transform.Position = at;
            return walker.Transform;
        }

        void Walk(Transform walker, Vector3 to)
        {
            for (; walker.Position != to; play.Step())
                walker.Position = Maths.MoveTowards(walker.Position, to, 1 / 60f);
        }
    }

    /// <summary>The gap is narrower than the crate, which used to tremble there forever.</summary>
    [Fact]
    public void Crate_wedged_between_two_walls_comes_to_rest()
    {
        using var play = new Play();
        Ground();
        foreach (int side in (int[])[-1, 1]) Box("Wall", new(side * 0.85f, 0.7f, 0), new(1, 1.4f, 3));
        var crate = Box("Crate", new(0, 0.5f, 0), Vector3.One).Object.Add<Rigidbody>();
        play.StepFor(3);
        Assert.False(crate.IsAtRest);
        play.StepUntil(() => crate.IsAtRest, seconds: 20);
        play.StepFor(3);
        Assert.True(crate.IsAtRest);
    }

    /// <summary>It bounces in one place for longer than it takes until a stuck body comes to rest.</summary>
    [Fact]
    public void Rubber_ball_comes_to_rest_on_the_ground_and_not_in_the_air()
    {
        using var play = new Play();
        Ground();
        var ball = Ball(new(0, 1, 0));
        ball.Bounce = 1;
        play.StepUntil(() => ball.IsAtRest, seconds: 60);
        Assert.Equal(0.25f, ball.Transform.Position.Y, 0.01f);
    }

    [Fact]
    public void Pin_with_its_pivot_at_the_foot_stands_until_it_is_hit()
    {
        using var play = new Play();
        Ground();
        var pin = Objects.New("Pin");
        var shape = pin.Add<BoxCollider>();
        (shape.Center, shape.Size) = (new(0, 0.4f, 0), new(0.2f, 0.8f, 0.2f));
        pin.Add<Rigidbody>().Mass = 0.5f;
        play.StepFor(3);
        Assert.InRange(Maths.Angle(pin.Transform.Up, Vector3.UnitY), 0, 1);
        Assert.InRange(pin.Transform.Position.Length(), 0, 0.01f);

        var ball = Ball(new(0, 0.25f, -2));
        ball.Mass = 2;
        ball.AddImpulse(new(0, 0, 12), ball.Transform.Position);
        play.StepFor(3);
        var euler = pin.Transform.LocalEuler;
        Assert.True(euler.X is > 50 and < 310 || euler.Z is > 50 and < 310, $"still standing: {euler}");
        Assert.InRange(pin.Transform.Position.Y, -0.02f, 0.25f);
    }

    [Fact]
    public void Crates_stay_stacked_and_fall_when_the_lowest_is_destroyed()
    {
        using var play = new Play();
        Ground();
        var crates = Enumerable.Range(0, 4).Select(i =>
        {
            var crate = Box("Crate", new(0, 0.5f + i * 1.001f, 0), Vector3.One).Object;
            crate.Add<Rigidbody>();
            return crate;
        }).ToArray();
        play.StepFor(4);
        for (int i = 0; i < 4; i++)
        {
            var position = crates[i].Transform.Position;
            float distance = (position - new Vector3(0, 0.5f + i, 0)).Length();
            Assert.True(distance < 0.05f, $"crate {i}: {position}");
        }

        Objects.Destroy(crates[0]);
        play.StepFor(2);
        Assert.InRange(crates[3].Transform.Position.Y, 2.4f, 2.55f);
    }

    [Fact]
    public void Kinematic_body_stays_where_code_puts_it_and_falls_when_released()
    {
        using var play = new Play();
        Ground();
        var ball = Ball(new(0, 3, 0));
        ball.Velocity = new(2, 0, 0);
        ball.Kinematic = true;
        play.StepFor(0.5f);
        Assert.Equal(new(0, 3, 0), ball.Transform.Position);
        ball.Transform.Position = new(1, 2, 0);
        play.Step(10);
        Assert.Equal(new(1, 2, 0), ball.Transform.Position);
        ball.Kinematic = false;
        play.StepFor(2);
        Assert.InRange(ball.Transform.Position.Y, 0.24f, 0.26f);
        Assert.InRange(ball.Transform.Position.X, 0.99f, 1.01f);
    }

    [Fact]
    public void Contacts_begin_and_end_once_and_report_the_impact_velocity()
    {
        using var play = new Play();
        var ground = Ground();
        var ball = Ball(new(0, 2, 0));
        ball.Bounce = 0;
        var recorder = ball.Object.Add<ContactRecorder>();
        play.StepFor(3);
        Assert.Equal(["touch Ground"], recorder.Events);
        Assert.InRange(recorder.Velocity.Y, 5, 6.2f);

        ground.Enabled = false;
        Assert.Single(recorder.Events);
        ground.Enabled = true;
        play.Step();
        Assert.Equal(["touch Ground", "part Ground", "touch Ground"], recorder.Events);
        Objects.DestroyNow(ground.Object);
        Assert.Equal("part Ground", recorder.Events[^1]);
    }

    [Fact]
    public void Objects_that_only_code_moves_receive_contact_events()
    {
        using var play = new Play();
        var looter = Box("Looter", new(-3, 0, 0), Vector3.One);
        var shimmer = Box("Shimmer", Vector3.Zero, Vector3.One);
        var recorder = shimmer.Object.Add<ContactRecorder>();
        recorder.Enabled = false;
        recorder.OnEvent = _ => Objects.DestroyNow(shimmer.Object);
        var other = looter.Object.Add<ContactRecorder>();
        for (int i = 0; i < 60; i++)
        {
            looter.Transform.Position += new Vector3(0.1f, 0, 0);
            play.Step();
        }
        Assert.Equal(["touch Shimmer", "part Shimmer"], other.Events);
        Assert.Equal("touch Looter", recorder.Events[0]);
        Assert.Equal(6, Math.Abs(other.Velocity.X), 1);
    }

    [Fact]
    public void Trigger_reports_contact_exactly_while_the_colliders_overlap()
    {
        using var play = new Play();
        var zone = Box("Zone", Vector3.Zero, new(2, 2, 2));
        zone.IsTrigger = true;
        var recorder = zone.Object.Add<ContactRecorder>();
        var guest = Box("Guest", new(-2.2f, 0, 0), Vector3.One);
        recorder.OnEvent = name => Assert.Equal(!name.StartsWith("exit"), Physics.AreOverlapping(zone, guest));
        for (int i = 0; i < 47; i++)
        {
            guest.Transform.Position += new Vector3(0.1f, 0, 0);
            play.Step();
        }
        Assert.Equal("enter Guest", recorder.Events[0]);
        Assert.Equal("exit Guest", recorder.Events[^1]);
        Assert.Equal(28, recorder.Events.Count(name => name == "stay Guest"), 2f);
        Assert.Equal(1, recorder.Events.Count(name => name == "enter Guest"));

        // While a prop is dragged, its colliders are triggers. When a collider becomes a trigger, its contacts end and
        // overlaps begin.
        recorder.Events.Clear();
        (zone.IsTrigger, guest.Transform.Position) = (false, Vector3.Zero);
        play.Step();
        guest.IsTrigger = true;
        play.Step();
        Assert.Equal(["touch Guest", "part Guest", "enter Guest"], recorder.Events);
    }

    [Fact]
    public void Body_is_notified_while_one_of_its_colliders_stays_in_a_trigger()
    {
        using var play = new Play();
        Box("Zone", Vector3.Zero, Vector3.One).IsTrigger = true;
        var table = Objects.New("Table");
        table.Add<Rigidbody>().Kinematic = true;
        var recorder = table.Add<ContactRecorder>();
        Box("Leg", Vector3.Zero, Vector3.One).Transform.SetParent(table.Transform);
        play.Step(3);
        Assert.Equal(["enter Zone", "stay Zone", "stay Zone"], recorder.Events);
    }

    [Fact]
    public void Colliders_of_one_body_ignore_each_other_and_report_contacts_to_the_body()
    {
        using var play = new Play();
        Ground();
        var table = Box("Table", new(0, 0.5f, 0), Vector3.One);
        table.Object.Add<Rigidbody>();
        var recorder = table.Object.Add<ContactRecorder>();
        var top = Box("Top", new(0, 1.05f, 0), new(1.2f, 0.1f, 1.2f));
        top.Transform.SetParent(table.Transform);
        var topRecorder = top.Object.Add<ContactRecorder>();
        play.StepFor(1);
        var vase = Ball(new(0, 1.5f, 0), 0.2f);
        var vaseRecorder = vase.Object.Add<ContactRecorder>();
        vase.Bounce = 0;
        play.StepFor(1);
        Assert.Equal(["touch Ground", "touch Ball"], recorder.Events);
        Assert.Equal(["touch Ball"], topRecorder.Events);
        Assert.Equal(["touch Table"], vaseRecorder.Events);
    }

    [Fact]
    public void Joint_lets_a_lantern_swing_until_it_is_pulled_too_hard()
    {
        using var play = new Play();
        var lantern = Ball(new(1, 2, 0));
        var recorder = lantern.Object.Add<ContactRecorder>();
        var joint = lantern.Object.Add<Joint>();
        (joint.Anchor, joint.BreakForce) = (new(-1, 0, 0), 200);
        float lowest = 9;
        for (int i = 0; i < 240; i++)
        {
            play.Step();
            lowest = Math.Min(lowest, lantern.Transform.Position.Y);
            Assert.InRange((lantern.Transform.Position - new Vector3(0, 2, 0)).Length(), 0.95f, 1.05f);
        }
        Assert.InRange(lowest, 0.95f, 1.1f);
        Assert.Empty(recorder.Events);
        lantern.AddImpulse(new(0, -100, 0), lantern.Transform.Position);
        play.StepFor(1);
        Assert.Equal(["broke"], recorder.Events);
        Assert.True((lantern.Transform.Position - new Vector3(0, 2, 0)).Length() > 3);
    }

    [Fact]
    public void Joint_without_a_rigidbody_is_logged()
    {
        using var play = new Play();
        Objects.New("Lantern").Add<Joint>();
        play.Step(2);
        Assert.Equal(["Lantern: a Joint needs a Rigidbody on the same object, or it has no effect"], play.LogLines);
    }

    [Fact]
    public void Chain_with_overlapping_links_hangs_straight()
    {
        using var play = new Play();
        var links = new List<Rigidbody>();
        for (int i = 0; i < 5; i++)
        {
            var link = Box("Link", new(0, -i * 0.5f, 0), new(0.2f, 0.6f, 0.2f)).Object.Add<Rigidbody>();
            var joint = link.Object.Add<Joint>();
            (joint.Anchor, joint.To) = (new(0, 0.25f, 0), links.LastOrDefault());
            links.Add(link);
        }
        play.StepFor(2);
        for (int i = 0; i < links.Count; i++)
            Assert.True(Vector3.Distance(new(0, -i * 0.5f, 0), links[i].Transform.Position) < 0.03f);
    }

    [Fact]
    public void Objects_move_with_their_support_and_fall_when_it_is_disabled()
    {
        using var play = new Play();
        Ground();
        var table = Objects.New("Table");
        table.Transform.Position = new(0, 1, 0);
        table.Add<Rigidbody>().Kinematic = true;
        var top = Box("Top", new(0, 1, 0), new(2, 0.2f, 2));
        top.Transform.SetParent(table.Transform);
        var lift = Box("Lift", new(5, 0, 0), new(2, 0.2f, 2));
        var vase = Ball(new(0, 1.5f, 0), 0.2f);
        var guest = Ball(new(5, 0.4f, 0), 0.2f);
        play.StepFor(4);
        Assert.InRange(vase.Transform.Position.Y, 1.28f, 1.32f);

        for (int i = 0; i < 120; i++)
        {
            lift.Transform.Position += new Vector3(0, 0.01f, 0);
            play.Step();
        }
        Assert.InRange(guest.Transform.Position.Y, 1.45f, 1.6f);
        lift.IsTrigger = true;
        top.Enabled = false;
        play.StepFor(2);
        Assert.InRange(vase.Transform.Position.Y, 0.15f, 0.25f);
        Assert.InRange(guest.Transform.Position.Y, 0.15f, 0.25f);
    }

    [Fact]
    public void Physics_stops_while_paused_and_skips_time_after_a_hitch()
    {
        using var play = new Play();
        var ball = Ball(new(0, 5, 0));
        Clock.TimeScale = 0;
        play.StepFor(1);
        Assert.Equal(5, ball.Transform.Position.Y);
        Clock.TimeScale = 1;
        // After a hitch the simulation continues without catching up.
        play.Step(1, delta: 10);
        Assert.InRange(ball.Transform.Position.Y, 4.9f, 4.99f);
    }
}
