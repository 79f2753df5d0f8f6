namespace Engine.Tests;

public sealed class NavigatorTests
{
    private static Navigator Walker(Vector3 at, float heading = 0)
    {
        var o = Objects.New("Trotling");
        o.Transform.Place(at, Maths.Rotation(heading, Vector3.UnitY));
        var walker = o.Add<Navigator>();
        (walker.Speed, walker.StoppingDistance) = (3.5f, 0.1f);
        return walker;
    }

    [Theory]
    [InlineData(0, 8, 1 / 60f)]
    [InlineData(180, 8, 1 / 60f)]
    [InlineData(90, 8, 1 / 30f)]
    [InlineData(90, 8, 1 / 144f)]
    [InlineData(-170, 0.4f, 1 / 60f)]
    public void It_turns_runs_brakes_and_stands_at_its_goal(float heading, float far, float delta)
    {
        using var play = new Play();
        NavigationMeshTests.Place(30);
        var walker = Walker(Vector3.Zero, heading);
        walker.Destination = new(0, 0, far);
        Assert.Equal(far, walker.RemainingDistance, 3);
        float fastest = 0, seconds = 0;
        while (walker.HasPath)
        {
            float before = walker.RemainingDistance;
            play.Step(1, delta);
            seconds += delta;
            fastest = Math.Max(fastest, walker.Velocity.Length());
            Assert.True(walker.RemainingDistance <= before + 0.06f, $"it overshoots at {seconds} s");
            Assert.True(seconds < far / 3.5f + 1.6f, $"still walking after {seconds} s, at {walker.Transform.Position}");
        }
        if (far > 1) Assert.Equal(3.5f, fastest, 1e-5f);
        Assert.Equal(Vector3.Zero, walker.Velocity);
        Assert.Equal(0, walker.RemainingDistance);
        Assert.InRange(Vector3.Distance(walker.Transform.Position, new(0, 0, far)), 0, 0.12f);
    }

    /// <summary>Some lie so that both hooves meet one at the same time.</summary>
    [Theory, InlineData(1, 0.08f), InlineData(0.3f, 0.04f)]
    public void It_does_not_stumble_over_the_joints_of_a_pavement_or_a_pier(float length, float joint)
    {
        using var play = new Play();
        NavigationMeshTests.Place(30);
        for (float z = 0; z < 8; z += length)
        {
            var stone = Objects.New("Stone").Add<BoxCollider>();
            (stone.Object.Layer, stone.Center, stone.Size) = (Layers.Find("Terrain"), new(0, 0, z), new(4, 0.3f, length - joint));
        }
        var walker = Walker(new(0, 0.15f, 0), heading: 0);
        walker.Destination = new(0, 0, 6.9f);
        while (walker.HasPath)
        {
            play.Step();
            Assert.Equal(0.15f, walker.Transform.Position.Y, 0.005f);
        }
        Assert.True(Navigation.Nearest(new(0, 0.15f, length / 2), 0.1f, Navigation.AllAreas, out _), "nobody can be sent to where a joint is");
    }

    [Fact]
    public void Sent_to_where_no_ground_is_it_walks_on_to_its_goal()
    {
        using var play = new Play();
        NavigationMeshTests.Place(30);
        var walker = Walker(Vector3.Zero);
        walker.Destination = new(0, 0, 6);
        play.Step(30);
        walker.Destination = new(0, 0, 200);
        Assert.Equal(new(0, 0, 6), walker.Destination);
        play.StepUntil(() => !walker.HasPath);
        Assert.InRange(Vector3.Distance(walker.Transform.Position, new(0, 0, 6)), 0, 0.12f);
    }

    [Fact]
    public void Slowed_down_each_frame_it_rolls_to_a_halt_without_a_jerk()
    {
        using var play = new Play();
        NavigationMeshTests.Place(30, NavigationMeshTests.Square(0, 5, 6, 1));
        var walker = Walker(Vector3.Zero);
        var goal = new Vector3(0, 0, 6.5f);
        walker.Destination = goal;
        float last = 0;
        for (int i = 0; i < 60 * 12 && walker.HasPath; i++)
        {
            float remaining = walker.RemainingDistance;
            if (remaining is <= 2 and > 0.1f)
            {
                var wish = (goal - walker.Transform.Position).Normalized() * 3.5f * remaining / 2;
                if (wish.LengthSquared() < walker.Velocity.LengthSquared()) walker.Velocity = wish;
                Assert.True(walker.Velocity.Length() <= last + 0.02f || last < 0.5f, $"it speeds up again {remaining} before the goal");
            }
            last = walker.Velocity.Length();
            play.Step();
        }
        Assert.False(walker.HasPath);
        Assert.InRange(Vector3.Distance(walker.Transform.Position, goal), 0, 0.12f);
    }

    [Fact]
    public void Others_may_move_the_object_while_it_is_disabled()
    {
        using var play = new Play();
        NavigationMeshTests.Place(20);
        var walker = Walker(Vector3.Zero);
        walker.Destination = new(5, 0, 0);
        play.Step(30);
        walker.Enabled = false;
        Assert.Equal(Vector3.Zero, walker.Velocity);
        var seat = new Vector3(0, 0.4f, 40);
        walker.Transform.Position = seat;
        play.Step(5);
        Assert.Equal(seat, walker.Transform.Position);

        walker.Enabled = true;                              // only to ask for a path
        Assert.False(walker.IsOnMesh);
        Assert.Equal(float.PositiveInfinity, walker.RemainingDistance);
        Assert.False(walker.ComputePath(new(1, 0, 0), new NavigationPath()));
        walker.Enabled = false;
        Assert.Equal(seat, walker.Transform.Position);

        walker.Enabled = true;
        walker.Warp(new(3, 2, 3));
        Assert.Equal(new(3, 0, 3), walker.Transform.Position);
        Assert.True(walker.IsOnMesh);
        walker.Destination = new(float.PositiveInfinity, 0, 0);
        Assert.False(walker.HasPath);
        walker.Destination = new(5, 0, 3);
        play.StepUntil(() => !walker.HasPath, 3);
        Assert.InRange(walker.Transform.Position.X, 4.85f, 5.05f);
    }

    [Fact]
    public void Stopped_or_without_speed_it_keeps_its_path_and_alone_it_leaves_its_object_behind()
    {
        using var play = new Play();
        NavigationMeshTests.Place(20);
        var walker = Walker(new(0, 0, -8));
        walker.Destination = new(0, 0, 8);
        play.StepFor(1);
        walker.IsStopped = true;
        play.StepFor(1);
        var at = walker.Transform.Position;
        Assert.Equal(Vector3.Zero, walker.Velocity);
        Assert.InRange(walker.RemainingDistance, 11, 14);

        (walker.IsStopped, walker.Speed) = (false, 0);
        play.StepFor(1);
        Assert.Equal(at, walker.Transform.Position);

        (walker.Speed, walker.UpdatePosition) = (3.5f, false);
        play.StepFor(6);
        Assert.Equal(at, walker.Transform.Position);
        Assert.Equal(8, walker.NextPosition.Z, 0.12f);
    }

    [Fact]
    public void A_thing_put_down_in_its_way_is_walked_around()
    {
        using var play = new Play();
        NavigationMeshTests.Place(20);
        var walker = Walker(new(0, 0, -8));
        walker.Destination = new(0, 0, 8);
        play.StepFor(1);
        var crate = Objects.New("Crate").Add<NavigationObstacle>();
        crate.Size = new(4, 1, 1);
        for (int i = 0; i < 60 * 8 && walker.HasPath; i++)
        {
            play.Step();
            var at = walker.Transform.Position;
            Assert.False(Math.Abs(at.X) < 2.2f && Math.Abs(at.Z) < 0.7f, $"it walks through the crate at {at}");
        }
        Assert.InRange(walker.Transform.Position.Z, 7.85f, 8.05f);
    }

    /// <summary>Children pull things around a friend, and others come to look. Where the ground has a corner one of them is enough.</summary>
    [Theory]
    [InlineData("crates", 0, 1.1f, 0, 45, 90, 135, 180, 225, 270, 315)]
    [InlineData("ducks", 0, 1.1f, 0, 45, 90, 135, 180, 225, 270, 315)]
    [InlineData("people", 0, 1.1f, 0, 45, 90, 135, 180, 225, 270, 315)]
    [InlineData("people", 9.65f, 0.8f, 315)]
    [InlineData("a fence", 0, 1.1f, 0, 45, 90, 135, 180, 225, 270, 315)]
    public void Shut_in_it_pushes_through_things_and_people_but_through_no_fence(string what, float corner, float apart, params int[] sides)
    {
        using var play = new Play();
        NavigationMeshTests.Place(20);
        Vector3 start = new(corner, 0, -corner), goal = new(-6, 0, 0);
        foreach (int side in sides)
        {
            var place = start + Vector3.Transform(Vector3.UnitZ * apart, Maths.Rotation(side, Vector3.UnitY));
            if (what == "people")
            {
                Stand(place, side + 90, hasLegs: false);
                continue;
            }
            var thing = Objects.New(what).Add<NavigationObstacle>();
            thing.Transform.Position = place;
            if (what == "crates") thing.Object.Add<Rigidbody>().Kinematic = true;
            if (what == "ducks") (thing.Shape, thing.Radius) = (ObstacleShape.Capsule, 0.4f);
        }
        var walker = Walker(start);
        walker.Destination = goal;
        play.StepFor(8);
        Assert.Equal(what != "a fence", Vector3.Distance(walker.Transform.Position, goal) < 0.2f);
    }

    [Fact]
    public void On_its_way_to_a_row_of_crates_that_it_has_to_push_through_it_walks_around_people()
    {
        using var play = new Play();
        NavigationMeshTests.Place(20);
        for (float x = -10; x <= 10; x++)
        {
            var crate = Objects.New("Crate").Add<NavigationObstacle>();
            crate.Transform.Position = new(x, 0, 5);
            crate.Object.Add<Rigidbody>().Kinematic = true;
        }
        var (walker, other) = (Walker(new(0, 0, -6)), Walker(Vector3.Zero));
        walker.Destination = new(0, 0, 8);
        float nearest = float.MaxValue;
        play.StepUntil(() =>
        {
            nearest = Math.Min(nearest, Vector3.Distance(walker.Transform.Position, other.Transform.Position));
            return !walker.HasPath;
        });
        Assert.InRange(walker.Transform.Position.Z, 7.8f, 8);
        Assert.True(nearest > 0.5f, $"it walks through somebody: {nearest}");
    }

    [Fact]
    public void Whoever_is_sent_where_there_is_no_ground_tells_it_once()
    {
        using var play = new Play();
        var walker = Walker(Vector3.Zero);
        for (int i = 0; i < 2; i++) walker.Destination = new(0, 0, 3);
        Assert.Equal(["Trotling: it cannot walk anywhere, there is no NavigationMesh where it stands"], play.LogLines);
    }

    [Fact]
    public void Whoever_is_sent_to_another_ground_or_while_it_is_switched_off_tells_it_once()
    {
        using var play = new Play();
        foreach (float x in (float[])[0, 10])
        {
            var ground = Objects.New($"Room{x}").Add<NavigationMesh>();
            ground.Transform.Position = new(x, 0, 0);
            ground.Outline = [new(-5, -5), new(5, -5), new(5, 5), new(-5, 5)];
        }
        var walker = Walker(Vector3.Zero);
        for (int i = 0; i < 2; i++) walker.Destination = new(10, 0, 0);
        walker.Object.SetActive(false);
        for (int i = 0; i < 2; i++) walker.Destination = new(3, 0, 0);
        Assert.Equal(["Trotling: there is no way from one NavigationMesh to another, as from \"Room0\" to \"Room10\"", "Trotling: it was sent on its way while it is switched off, and stays"], play.LogLines);
    }

    /// <summary>A friend who lingers there seems not to have heard the child who sent her.</summary>
    [Theory, InlineData(0.7f, 30), InlineData(1, 0)]
    public void Sent_past_somebody_who_stands_there_it_sets_off_at_once(float behind, float heading)
    {
        foreach (float wall in (float[])[9, 1.8f, -1.8f])   // far away, then so near that there is room on one side only
        {
            using var play = new Play();
            NavigationMeshTests.Place(30, NavigationMeshTests.Square(wall, 0, 2, 20));
            Walker(Vector3.Zero);
            var walker = Walker(new(0, 0, -behind), heading);
            walker.Destination = new(0.1f, 0, 3);
            play.StepFor(0.75f);
            Assert.True(walker.Transform.Position.Z > 0, $"with a wall at {wall} it is still at {walker.Transform.Position}");
        }
    }

    private const float Long = 1.3f;

    /// <summary>Something that walks is passed as well as somebody who only stands. Those who come first brush past: a child waits for them.</summary>
    [Theory, InlineData(true, 50, 0.5f, 1), InlineData(false, 50, 0.5f, 1), InlineData(true, 10, 0, 0.45f)]
    public void It_keeps_clear_of_heads_and_tails(bool hasLegs, int priority, float nearest, float farthest)
    {
        using var play = new Play();
        NavigationMeshTests.Place(30);
        Stand(Vector3.Zero, heading: 90, hasLegs);          // across the way
        var walker = Walker(new(0.65f, 0, -4));
        walker.AvoidancePriority = priority;
        walker.Destination = new(0.65f, 0, 4);
        float apart = 9;
        while (walker.HasPath)
        {
            play.Step();
            apart = Math.Min(apart, Vector3.Distance(walker.Transform.Position, new(0.4f, 0, 0)));
        }
        Assert.InRange(apart, nearest, farthest);
    }

    private static void Stand(Vector3 at, float heading, bool hasLegs)
    {
        if (hasLegs) Walker(at, heading).Length = Long;
        else
        {
            var standing = Objects.New("Townsman").Add<NavigationObstacle>();
            standing.Transform.Place(at, Maths.Rotation(heading, Vector3.UnitY));
            (standing.Shape, standing.Radius, standing.Length) = (ObstacleShape.Capsule, 0.3f, Long);
        }
    }

    [Theory, InlineData(true, 0, 1.4f), InlineData(true, 90, 1), InlineData(false, 180, 1.3f), InlineData(false, -90, 1)]
    public void Sent_to_somebody_it_comes_to_a_halt_before_them(bool hasLegs, float heading, float apart)
    {
        using var play = new Play();
        NavigationMeshTests.Place(30);
        Stand(Vector3.Zero, heading, hasLegs);
        var walker = Walker(new(0, 0, -4));
        walker.Length = Long;
        walker.Destination = Vector3.Zero;
        for (float before = 0; walker.HasPath; before = walker.Velocity.Length())
        {
            play.Step();
            Assert.True(walker.Velocity.Length() > before - 0.7f, $"it stops with a jerk from {before} m/s");
        }
        Assert.InRange(walker.Transform.Position.Length(), apart, apart + 0.2f);
        Assert.InRange(walker.Transform.Position.Z, -2, -0.8f);                 // on its own side
    }

    [Fact]
    public void Nose_to_nose_with_somebody_over_a_fence_it_walks_around_that()
    {
        using var play = new Play();
        NavigationMeshTests.Place(30, NavigationMeshTests.Square(0, 0, 8, 0.2f));
        Stand(new(0, 0, 0.5f), heading: 180, hasLegs: false);
        var walker = Walker(new(0, 0, -0.8f));
        walker.Length = Long;
        walker.Destination = new(0, 0, 0.5f);
        play.StepUntil(() => !walker.HasPath);
        Assert.InRange(walker.Transform.Position.Z, 0.2f, 2);
    }

    [Theory]
    [InlineData(-5, 0, 0, true)]
    [InlineData(0, 1.6f, 180, true)]                        // face to face
    [InlineData(0, 1.2f, 180, false)]
    [InlineData(0, 1.2f, 90, true)]
    [InlineData(1.2f, 0, -90, true)]                        // beside somebody
    [InlineData(0.7f, 0, -90, false)]
    [InlineData(0.7f, 0, 0, true)]
    [InlineData(5, -4, 0, true)]                            // before a crate
    [InlineData(5, -4, 90, false)]
    [InlineData(14.5f, 0, 0, true)]                         // where the ground ends
    [InlineData(14.5f, 0, 90, false)]
    public void It_has_room_where_its_head_is_in_nothing_and_nobody(float x, float z, float heading, bool hasRoom)
    {
        foreach (bool hasLegs in (bool[])[true, false])
        {
            using var play = new Play();
            NavigationMeshTests.Place(30);
            Stand(Vector3.Zero, 0, hasLegs);
            Objects.New("Crate").Add<NavigationObstacle>().Transform.Position = new(6, 0, -4);
            var (walker, place) = (Walker(new(-9, 0, -9)), new Vector3(x, 0, z));
            walker.Length = Long;
            Assert.Equal(hasRoom, walker.HasSpaceAt(place, place + Vector3.Transform(Vector3.UnitZ, Maths.Rotation(heading, Vector3.UnitY))));
        }
    }

    /// <summary>Between somebody and a fence. It has to be free to turn there, and nobody climbs over the fence or walks around it for a step aside.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void Stopped_with_its_head_in_somebody_it_finds_room_a_few_steps_away(bool hasLegs)
    {
        using var play = new Play();
        NavigationMeshTests.Place(30, NavigationMeshTests.Square(1.5f, 0, 0.2f, 9));
        Stand(Vector3.Zero, 0, hasLegs);
        var walker = Walker(new(0.7f, 0, 0), heading: 0);
        walker.Length = Long;
        Assert.False(walker.OverlapsCharacter);
        walker.Transform.Rotation = Maths.Rotation(-60, Vector3.UnitY);
        Assert.True(walker.OverlapsCharacter);
        Assert.True(walker.FindSpaceNearby(out var place));
        Assert.InRange(place.X, -2, 1.4f);
        Assert.InRange(Vector3.Distance(place, walker.Transform.Position), 0, 1.5f);
        walker.Warp(place);
        for (int heading = 0; heading < 360; heading += 30)
        {
            walker.Transform.Rotation = Maths.Rotation(heading, Vector3.UnitY);
            Assert.False(walker.OverlapsCharacter);
        }
    }

    [Theory, InlineData(-90, -60, -10), InlineData(-170, -170, -170), InlineData(90, 90, 90)]
    public void Beside_somebody_it_turns_past_them_but_leaves_its_head_in_nobody(float wish, float least, float most)
    {
        using var play = new Play();
        NavigationMeshTests.Place(30);
        Stand(Vector3.Zero, 0, hasLegs: false);
        var walker = Walker(new(0.9f, 0, 0), heading: -5);
        walker.Length = Long;
        while (walker.TurnTo(walker.Transform.Position + Vector3.Transform(Vector3.UnitZ, Maths.Rotation(wish, Vector3.UnitY)), 5)) play.Step();
        Assert.False(walker.OverlapsCharacter);
        var ahead = walker.Transform.Forward;
        Assert.InRange(MathF.Atan2(ahead.X, ahead.Z) * Maths.ToDegrees, least - 0.1f, most + 0.1f);
    }

    [Theory, InlineData(0.6f), InlineData(0.9f), InlineData(1.2f)]
    public void Led_close_to_somebody_it_stops_with_its_head_in_nobody(float apart)
    {
        for (int heading = 0; heading < 360; heading += 45)
        {
            using var play = new Play();
            NavigationMeshTests.Place(30);
            Stand(Vector3.Zero, heading, hasLegs: false);
            var walker = Walker(new(0, 0, -4));
            walker.Length = Long;
            var goal = Vector3.Transform(new(0, 0, apart), Maths.Rotation(heading * 3, Vector3.UnitY));
            for (int i = 0; i < 60 * 4; i++)
            {
                if (i % 30 == 0) walker.Destination = walker.StopBefore(goal);                // the finger stays
                play.Step();
            }
            Assert.False(walker.OverlapsCharacter);
            Assert.InRange(Vector3.Distance(walker.Transform.Position, goal), 0, 2.2f);
        }
    }

    [Fact]
    public void Pushed_aside_while_it_turns_it_moves_its_legs()
    {
        using var play = new Play();
        NavigationMeshTests.Place(30);
        Walker(new(0.2f, 0, 0));
        var walker = Walker(Vector3.Zero, heading: 180);
        walker.Destination = new(0, 0, 5);
        for (int i = 0; i < 30; i++)
        {
            var before = walker.Transform.Position;
            play.Step();
            Assert.InRange(walker.Velocity.Length(), Vector3.Distance(before, walker.Transform.Position) / Clock.Delta - 0.15f, 3);
        }
        walker.ClearPath();
        walker.Transform.Position = new(0.2f, 0, 0.1f);     // and stopped where others still push
        play.StepFor(2);
        Assert.Equal(Vector3.Zero, walker.Velocity);
    }

    [Fact]
    public void Friends_with_one_goal_gather_around_it()
    {
        using var play = new Play();
        NavigationMeshTests.Place(30);
        var friends = Enumerable.Range(0, 6).Select(i => Walker(Vector3.Transform(new Vector3(0, 0, 5 + i), Maths.Rotation(i * 60, Vector3.UnitY)))).ToArray();
        foreach (var friend in friends) friend.Destination = new(0.1f, 0, 0.1f);
        play.StepUntil(() => !friends.Any(friend => friend.HasPath), seconds: 9);
        foreach (var friend in friends) Assert.InRange(friend.Transform.Position.Length(), 0, 2);
    }

    /// <summary>Twenty cross the square, each to the other side, so that all meet in the middle.</summary>
    [Theory, InlineData(1 / 60f), InlineData(1 / 30f)]
    public void Twenty_cross_the_town_square_without_a_knot(float delta)
    {
        using var play = new Play();
        Dice.Seed(1);
        Vector2[][] things = [NavigationMeshTests.Square(0, 0, 3, 3), NavigationMeshTests.Square(-5, 3, 2, 1), NavigationMeshTests.Square(5, -4, 1, 3), NavigationMeshTests.Square(3, 6, 2, 2)];
        NavigationMeshTests.Place(30, things);
        var bench = Objects.New("Bench").Add<NavigationObstacle>();
        bench.Transform.Position = new(-4, 0, -5);
        bench.Size = new(2, 1, 1);
        var standing = Objects.New("Idle").Add<NavigationObstacle>();
        standing.Transform.Position = new(4, 0, 2);
        (standing.Shape, standing.Radius) = (ObstacleShape.Capsule, 0.3f);

        var walkers = Enumerable.Range(0, 20).Select(i =>
        {
            var side = Vector3.Transform(new Vector3(0, 0, 12), Maths.Rotation(i * 18, Vector3.UnitY));
            var walker = Walker(side, Dice.Range(0, 360));
            walker.Speed = 2 + i % 4 * 0.5f;
            walker.Destination = -side;
            return walker;
        }).ToArray();

        var still = new float[20];
        float longest = 0, closest = 9, seconds = 0;
        while (walkers.Any(walker => walker.HasPath) && seconds < 25)
        {
            play.Step(1, delta);
            seconds += delta;
            for (int i = 0; i < 20; i++)
            {
                var at = walkers[i].Transform.Position;
                foreach (var thing in things) Assert.False(at.X > thing[0].X - 0.25f && at.X < thing[2].X + 0.25f && at.Z > thing[0].Y - 0.25f && at.Z < thing[2].Y + 0.25f
                    && Vector2.Distance(Vector2.Clamp(at.OnPlan(), thing[0], thing[2]), at.OnPlan()) < 0.28f, $"in an obstacle at {at}");
                Assert.True(Vector2.Distance(Vector2.Clamp(at.OnPlan(), new(-5, -5.5f), new(-3, -4.5f)), at.OnPlan()) > 0.25f, $"in the bench at {at}");
                Assert.True(Vector2.Distance(at.OnPlan(), new(4, 2)) > 0.58f, "in somebody who stands there");
                still[i] = walkers[i].HasPath && walkers[i].Velocity.Length() < 0.2f ? still[i] + delta : 0;
                longest = Math.Max(longest, still[i]);
                for (int j = 0; j < i; j++) closest = Math.Min(closest, Vector3.Distance(at, walkers[j].Transform.Position));
            }
        }
        Assert.DoesNotContain(walkers, walker => walker.HasPath);
        Assert.True(seconds < 18, $"it took {seconds} s");
        Assert.True(longest < 1.6f, $"somebody stood still for {longest} s");
        Assert.True(closest > 0.25f, $"two came as near as {closest} m");
    }
}
