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
    public void A_ball_falls_bounces_a_little_and_comes_to_rest_on_the_ground()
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
    public void A_ball_that_hops_is_met_in_the_air()
    {
        using var play = new Play();
        Ground();
        var ball = Ball(new(0, 0.25f, 0)).Transform;
        play.StepFor(0.5f);
        ball.JumpTo(ball.Position, 1, 1, 1);
        play.StepFor(0.5f);
        Assert.True(Physics.Raycast(new(ball.VisualPosition - Vector3.UnitZ, Vector3.UnitZ), out var met) && met.Transform == ball);
        play.StepFor(1);
        Assert.False(Physics.Raycast(new(new(0, 1.25f, -1), Vector3.UnitZ), out _));
    }

    [Theory, InlineData(1 / 60f), InlineData(1 / 30f), InlineData(1 / 144f), InlineData(1 / 60f, true)]
    public void A_pushed_ball_rolls_some_metres_and_stops_whatever_the_frame_rate(float delta, bool hops = false)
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
        Assert.True(ball.AngularVelocity.X > 3, "it slides instead of rolling");
        play.StepFor(12, delta);
        float at = ball.Transform.Position.Z;
        Assert.InRange(at, 2, 9);
        Assert.InRange(Math.Abs(ball.Transform.Position.X), 0, 0.05f);
        play.StepFor(1, delta);
        Assert.Equal(at, ball.Transform.Position.Z, 2);
    }

    [Theory, InlineData(1), InlineData(2)]
    public void A_walker_moved_by_code_kicks_the_ball_ahead(int stepsInAFrame)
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
    public void What_two_who_stand_squeeze_between_them_comes_to_rest_and_can_be_pushed_again()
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
        var lies = crate.Transform.Position;
        Assert.InRange(lies.Y, 0.3f, 0.42f);

        Walk(right, new(1.5f, 0, 0));
        Walk(left, lies with { X = -1.5f, Y = 0 });
        Walk(left, lies with { X = 0.5f, Y = 0 });
        Assert.InRange(crate.Transform.Position.X - lies.X, 0.3f, 3);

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
            for (; walker.Position != to; play.Step()) walker.Position = Maths.MoveTowards(walker.Position, to, 1 / 60f);
        }
    }

    [Fact]
    public void A_pin_with_its_pivot_at_the_foot_stands_until_it_is_hit()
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
    public void Crates_stay_stacked_and_fall_when_the_lowest_is_taken_away()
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
        for (int i = 0; i < 4; i++) Assert.True((crates[i].Transform.Position - new Vector3(0, 0.5f + i, 0)).Length() < 0.05f, $"crate {i}: {crates[i].Transform.Position}");

        Objects.Destroy(crates[0]);
        play.StepFor(2);
        Assert.InRange(crates[3].Transform.Position.Y, 2.4f, 2.55f);
    }

    [Fact]
    public void A_held_thing_stays_where_it_is_put_and_falls_when_released()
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
    public void Contacts_begin_and_end_once_with_the_speed_of_the_fall()
    {
        using var play = new Play();
        var ground = Ground();
        var ball = Ball(new(0, 2, 0));
        ball.Bounce = 0;
        var diary = ball.Object.Add<ContactRecorder>();
        play.StepFor(3);
        Assert.Equal(["touch Ground"], diary.Events);
        Assert.InRange(diary.Velocity.Y, 5, 6.2f);

        ground.Enabled = false;
        Assert.Single(diary.Events);
        ground.Enabled = true;
        play.Step();
        Assert.Equal(["touch Ground", "part Ground", "touch Ground"], diary.Events);
        Objects.DestroyNow(ground.Object);
        Assert.Equal("part Ground", diary.Events[^1]);
    }

    [Fact]
    public void Things_that_only_code_moves_meet_as_well()
    {
        using var play = new Play();
        var looter = Box("Looter", new(-3, 0, 0), Vector3.One);
        var shimmer = Box("Shimmer", Vector3.Zero, Vector3.One);
        var diary = shimmer.Object.Add<ContactRecorder>();
        diary.Enabled = false;
        diary.Also = _ => Objects.DestroyNow(shimmer.Object);
        var other = looter.Object.Add<ContactRecorder>();
        for (int i = 0; i < 60; i++)
        {
            looter.Transform.Position += new Vector3(0.1f, 0, 0);
            play.Step();
        }
        Assert.Equal(["touch Shimmer", "part Shimmer"], other.Events);
        Assert.Equal("touch Looter", diary.Events[0]);
        Assert.Equal(6, Math.Abs(other.Velocity.X), 1);
    }

    [Fact]
    public void A_trigger_tells_who_enters_stays_and_leaves_and_agrees_with_the_overlap_test()
    {
        using var play = new Play();
        var zone = Box("Zone", Vector3.Zero, new(2, 2, 2));
        zone.IsTrigger = true;
        var diary = zone.Object.Add<ContactRecorder>();
        var guest = Box("Guest", new(-2.2f, 0, 0), Vector3.One);
        diary.Also = what => Assert.Equal(!what.StartsWith("exit"), Physics.AreOverlapping(zone, guest));
        for (int i = 0; i < 47; i++)
        {
            guest.Transform.Position += new Vector3(0.1f, 0, 0);
            play.Step();
        }
        Assert.Equal("enter Guest", diary.Events[0]);
        Assert.Equal("exit Guest", diary.Events[^1]);
        Assert.Equal(28, diary.Events.Count(said => said == "stay Guest"), 2f);
        Assert.Equal(1, diary.Events.Count(said => said == "enter Guest"));

        // A held prop turns its colliders into triggers: a new meeting of another kind.
        diary.Events.Clear();
        (zone.IsTrigger, guest.Transform.Position) = (false, Vector3.Zero);
        play.Step();
        guest.IsTrigger = true;
        play.Step();
        Assert.Equal(["touch Guest", "part Guest", "enter Guest"], diary.Events);
    }

    [Fact]
    public void Colliders_of_one_body_never_meet_and_the_body_speaks_for_all()
    {
        using var play = new Play();
        Ground();
        var table = Box("Table", new(0, 0.5f, 0), Vector3.One);
        table.Object.Add<Rigidbody>();
        var diary = table.Object.Add<ContactRecorder>();
        var top = Box("Top", new(0, 1.05f, 0), new(1.2f, 0.1f, 1.2f));
        top.Transform.SetParent(table.Transform);
        var surface = top.Object.Add<ContactRecorder>();
        play.StepFor(1);
        var vase = Ball(new(0, 1.5f, 0), 0.2f);
        var fallen = vase.Object.Add<ContactRecorder>();
        vase.Bounce = 0;
        play.StepFor(1);
        Assert.Equal(["touch Ground", "touch Ball"], diary.Events);
        Assert.Equal(["touch Ball"], surface.Events);
        Assert.Equal(["touch Table"], fallen.Events);
    }

    [Fact]
    public void A_lantern_swings_on_its_hook_until_it_is_pulled_too_hard()
    {
        using var play = new Play();
        var lantern = Ball(new(1, 2, 0));
        var diary = lantern.Object.Add<ContactRecorder>();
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
        Assert.Empty(diary.Events);
        lantern.AddImpulse(new(0, -100, 0), lantern.Transform.Position);
        play.StepFor(1);
        Assert.Equal(["broke"], diary.Events);
        Assert.True((lantern.Transform.Position - new Vector3(0, 2, 0)).Length() > 3);
    }

    [Fact]
    public void A_joint_without_a_body_is_told()
    {
        using var play = new Play();
        Objects.New("Lantern").Add<Joint>();
        play.Step(2);
        Assert.Equal(["Lantern: a Joint ties the Rigidbody beside it, and there is none"], play.LogLines);
    }

    [Fact]
    public void A_chain_hangs_straight_though_its_links_lie_in_each_other()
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
        for (int i = 0; i < links.Count; i++) Assert.True(Vector3.Distance(new(0, -i * 0.5f, 0), links[i].Transform.Position) < 0.03f);
    }

    [Fact]
    public void What_rests_on_a_thing_falls_when_that_is_switched_off_and_rides_when_it_is_moved()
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
    public void Time_that_stands_still_moves_nothing()
    {
        using var play = new Play();
        var ball = Ball(new(0, 5, 0));
        Clock.TimeScale = 0;
        play.StepFor(1);
        Assert.Equal(5, ball.Transform.Position.Y);
        Clock.TimeScale = 1;
        play.Step(1, delta: 10);                            // after a hitch it goes on, and does not catch up
        Assert.InRange(ball.Transform.Position.Y, 4.9f, 4.99f);
    }
}
