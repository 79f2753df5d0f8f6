namespace Engine.Tests;

public sealed class NavigatorTests
{
    private const float BodyLength = 1.3f;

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
    public void Walker_turns_runs_brakes_and_stops_at_its_goal(float heading, float distance, float delta)
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30);
        var walker = Walker(Vector3.Zero, heading);
        walker.Destination = new(0, 0, distance);
        Assert.Equal(distance, walker.RemainingDistance, 3);
        float fastest = 0, seconds = 0;
        while (walker.HasPath)
        {
            float before = walker.RemainingDistance;
            play.Step(1, delta);
            seconds += delta;
            fastest = Math.Max(fastest, walker.Velocity.Length());
            Assert.True(walker.RemainingDistance <= before + 0.06f, $"overshoots after {seconds} s");
            Assert.True(seconds < distance / 3.5f + 1.6f, $"still walking after {seconds} s, at {walker.Transform.Position}");
        }
        if (distance > 1) Assert.Equal(3.5f, fastest, 1e-5f);
        Assert.Equal(Vector3.Zero, walker.Velocity);
        Assert.Equal(0, walker.RemainingDistance);
        Assert.InRange(Vector3.Distance(walker.Transform.Position, new(0, 0, distance)), 0, 0.12f);
    }

    /// <summary>With stones of 0.3 metres, the front and the hind hooves are above gaps at the same time.</summary>
    [Theory, InlineData(1, 0.08f), InlineData(0.3f, 0.04f)]
    public void Walker_keeps_its_height_while_crossing_gaps_in_the_pavement(float length, float gap)
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30);
        for (float z = 0; z < 8; z += length)
        {
            var stone = Objects.New("Stone").Add<BoxCollider>();
            (stone.Object.Layer, stone.Center, stone.Size) = (Layers.Find("Terrain"), new(0, 0, z), new(4, 0.3f, length - gap));
        }
        var walker = Walker(new(0, 0.15f, 0), heading: 0);
        walker.Destination = new(0, 0, 6.9f);
        while (walker.HasPath)
        {
            play.Step();
            Assert.Equal(0.15f, walker.Transform.Position.Y, 0.005f);
        }
        Assert.True(Navigation.Nearest(new(0, 0.15f, length / 2), 0.1f, Navigation.AllAreas, out _), "a point above a gap does not count as ground");
    }

    [Fact]
    public void Unreachable_destination_is_ignored_while_walking()
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30);
        var walker = Walker(Vector3.Zero);
        walker.Destination = new(0, 0, 6);
        play.Step(30);
        walker.Destination = new(0, 0, 200);
        Assert.Equal(new(0, 0, 6), walker.Destination);
        play.StepUntil(() => !walker.HasPath);
        Assert.InRange(Vector3.Distance(walker.Transform.Position, new(0, 0, 6)), 0, 0.12f);
    }

    [Fact]
    public void Walker_that_code_slows_down_each_frame_stops_smoothly()
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30, NavigationMeshTests.Square(0, 5, 6, 1));
        var walker = Walker(Vector3.Zero);
        var goal = new Vector3(0, 0, 6.5f);
        walker.Destination = goal;
        float last = 0;
        for (int i = 0; i < 60 * 12 && walker.HasPath; i++)
        {
            float remaining = walker.RemainingDistance;
            if (remaining is <= 2 and > 0.1f)
            {
                var velocity = (goal - walker.Transform.Position).Normalized() * 3.5f * remaining / 2;
                if (velocity.LengthSquared() < walker.Velocity.LengthSquared()) walker.Velocity = velocity;
                Assert.True(walker.Velocity.Length() <= last + 0.02f || last < 0.5f, $"speeds up again {remaining} m before the goal");
            }
            last = walker.Velocity.Length();
            play.Step();
        }
        Assert.False(walker.HasPath);
        Assert.InRange(Vector3.Distance(walker.Transform.Position, goal), 0, 0.12f);
    }

    [Fact]
    public void Other_code_may_move_the_object_while_the_navigator_is_disabled()
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(20);
        var walker = Walker(Vector3.Zero);
        walker.Destination = new(5, 0, 0);
        play.Step(30);
        walker.Enabled = false;
        Assert.Equal(Vector3.Zero, walker.Velocity);
        var seat = new Vector3(0, 0.4f, 40);
        walker.Transform.Position = seat;
        play.Step(5);
        Assert.Equal(seat, walker.Transform.Position);

        // Code may enable the navigator for a moment, only to compute a path.
        walker.Enabled = true;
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
    public void Walker_stays_in_place_while_stopped_or_without_UpdatePosition()
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(20);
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
    public void Obstacle_that_appears_on_the_path_is_avoided()
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(20);
        var walker = Walker(new(0, 0, -8));
        walker.Destination = new(0, 0, 8);
        play.StepFor(1);
        var crate = Objects.New("Crate").Add<NavigationObstacle>();
        crate.Size = new(4, 1, 1);
        for (int i = 0; i < 60 * 8 && walker.HasPath; i++)
        {
            play.Step();
            var at = walker.Transform.Position;
            Assert.False(Math.Abs(at.X) < 2.2f && Math.Abs(at.Z) < 0.7f, $"walks through the crate at {at}");
        }
        Assert.InRange(walker.Transform.Position.Z, 7.85f, 8.05f);
    }

    /// <summary>
    /// A character can be enclosed by props that the player drops around it, and by other characters that gather there.
    /// In a corner of the ground, a single character is enough to block the way out.
    /// </summary>
    [Theory]
    [InlineData("crates", 0, 1.1f, 0, 45, 90, 135, 180, 225, 270, 315)]
    [InlineData("ducks", 0, 1.1f, 0, 45, 90, 135, 180, 225, 270, 315)]
    [InlineData("people", 0, 1.1f, 0, 45, 90, 135, 180, 225, 270, 315)]
    [InlineData("people", 9.65f, 0.8f, 315)]
    [InlineData("a fence", 0, 1.1f, 0, 45, 90, 135, 180, 225, 270, 315)]
    public void Enclosed_walker_pushes_through_props_and_characters_but_not_through_a_fence(
        string kind,
        float corner,
        float distance,
        params int[] sides)
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(20);
        Vector3 start = new(corner, 0, -corner), goal = new(-6, 0, 0);
        foreach (int side in sides)
        {
            var position = start + Vector3.Transform(Vector3.UnitZ * distance, Maths.Rotation(side, Vector3.UnitY));
            if (kind == "people")
            {
                AddStandingCharacter(position, side + 90, isNavigator: false);
                continue;
            }
            var obstacle = Objects.New(kind).Add<NavigationObstacle>();
            obstacle.Transform.Position = position;
            if (kind == "crates") obstacle.Object.Add<Rigidbody>().Kinematic = true;
            if (kind == "ducks") (obstacle.Shape, obstacle.Radius) = (ObstacleShape.Capsule, 0.4f);
        }
        var walker = Walker(start);
        walker.Destination = goal;
        play.StepFor(8);
        Assert.Equal(kind != "a fence", Vector3.Distance(walker.Transform.Position, goal) < 0.2f);
    }

    [Fact]
    public void Walker_that_has_to_push_through_crates_still_avoids_characters()
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(20);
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
        Assert.True(nearest > 0.5f, $"walks through the other character, distance {nearest} m");
    }

    [Fact]
    public void Missing_navigation_mesh_is_logged_once()
    {
        using var play = new Play();
        var walker = Walker(Vector3.Zero);
        for (int i = 0; i < 2; i++) walker.Destination = new(0, 0, 3);
        Assert.Equal(["Trotling: cannot walk, there is no NavigationMesh at its position"], play.LogLines);
    }

    [Fact]
    public void Destination_on_another_mesh_or_for_a_disabled_navigator_is_logged_once()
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
        Assert.Equal(["Trotling: there is no path from one NavigationMesh to another, here from \"Room0\" to \"Room10\"", "Trotling: the Navigator is disabled and ignores its new destination"], play.LogLines);
    }

    /// <summary>A character that hesitates here seems to ignore the tap of the player.</summary>
    [Theory, InlineData(0.7f, 30), InlineData(1, 0)]
    public void Walker_passes_a_standing_character_without_hesitating(float behind, float heading)
    {
        // The wall is far away at first, and then so close that there is space on one side only.
        foreach (float wall in (float[])[9, 1.8f, -1.8f])
        {
            using var play = new Play();
            NavigationMeshTests.CreateGround(30, NavigationMeshTests.Square(wall, 0, 2, 20));
            Walker(Vector3.Zero);
            var walker = Walker(new(0, 0, -behind), heading);
            walker.Destination = new(0.1f, 0, 3);
            play.StepFor(0.75f);
            Assert.True(walker.Transform.Position.Z > 0, $"with a wall at {wall} the walker is still at {walker.Transform.Position}");
        }
    }

    /// <summary>
    /// A standing character is avoided whether it has a navigator or is an obstacle. A walker with right of way (the
    /// lower priority number) may brush past the head or tail, because the player is waiting for this walker to arrive.
    /// </summary>
    [Theory, InlineData(true, 50, 0.5f, 1), InlineData(false, 50, 0.5f, 1), InlineData(true, 10, 0, 0.45f)]
    public void Walker_avoids_the_heads_and_tails_of_standing_characters(
        bool isNavigator,
        int priority,
        float nearest,
        float farthest)
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30);
        AddStandingCharacter(Vector3.Zero, heading: 90, isNavigator);   // stands across the path of the walker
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

    private static void AddStandingCharacter(Vector3 at, float heading, bool isNavigator)
    {
        if (isNavigator) Walker(at, heading).Length = BodyLength;
        else
        {
            var standing = Objects.New("Townsman").Add<NavigationObstacle>();
            standing.Transform.Place(at, Maths.Rotation(heading, Vector3.UnitY));
            (standing.Shape, standing.Radius, standing.Length) = (ObstacleShape.Capsule, 0.3f, BodyLength);
        }
    }

    [Theory, InlineData(0.5f, false), InlineData(1, true), InlineData(2, true)]
    public void Standing_character_occupies_space_according_to_its_scale(float scale, bool isOccupied)
    {
        using var play = new Play();
        AddStandingCharacter(Vector3.Zero, heading: 0, isNavigator: false);
        Objects.Find("Townsman")!.Transform.LocalScale = new(scale);
        Assert.Equal(isOccupied, Navigation.IsOccupied(new(0, 0, BodyLength / 2), radius: 0.01f));
        Assert.Equal(scale > 1, Navigation.IsOccupied(new(0.5f, 0, 0), radius: 0.01f));
    }

    [Theory, InlineData(true, 0, 1.4f), InlineData(true, 90, 1), InlineData(false, 180, 1.3f), InlineData(false, -90, 1)]
    public void Walker_sent_to_a_character_stops_in_front_of_it(bool isNavigator, float heading, float apart)
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30);
        AddStandingCharacter(Vector3.Zero, heading, isNavigator);
        var walker = Walker(new(0, 0, -4));
        walker.Length = BodyLength;
        walker.Destination = Vector3.Zero;
        for (float before = 0; walker.HasPath; before = walker.Velocity.Length())
        {
            play.Step();
            Assert.True(walker.Velocity.Length() > before - 0.7f, $"stops abruptly from {before} m/s");
        }
        Assert.InRange(walker.Transform.Position.Length(), apart, apart + 0.2f);
        Assert.InRange(walker.Transform.Position.Z, -2, -0.8f);     // stops on the side from which it came
    }

    [Fact]
    public void Walker_goes_around_a_fence_to_reach_a_character_behind_it()
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30, NavigationMeshTests.Square(0, 0, 8, 0.2f));
        AddStandingCharacter(new(0, 0, 0.5f), heading: 180, isNavigator: false);
        var walker = Walker(new(0, 0, -0.8f));
        walker.Length = BodyLength;
        walker.Destination = new(0, 0, 0.5f);
        play.StepUntil(() => !walker.HasPath);
        Assert.InRange(walker.Transform.Position.Z, 0.2f, 2);
    }

    [Theory]
    [InlineData(-5, 0, 0, true)]
    [InlineData(0, 1.6f, 180, true)]                        // face to face with the character
    [InlineData(0, 1.2f, 180, false)]
    [InlineData(0, 1.2f, 90, true)]
    [InlineData(1.2f, 0, -90, true)]                        // stands beside the character and faces it
    [InlineData(0.7f, 0, -90, false)]
    [InlineData(0.7f, 0, 0, true)]
    [InlineData(5, -4, 0, true)]                            // stands in front of a crate
    [InlineData(5, -4, 90, false)]
    [InlineData(14.5f, 0, 0, true)]                         // stands at the edge of the ground
    [InlineData(14.5f, 0, 90, false)]
    public void HasSpaceAt_requires_free_ground_for_the_head(float x, float z, float heading, bool hasSpace)
    {
        foreach (bool isNavigator in (bool[])[true, false])
        {
            using var play = new Play();
            NavigationMeshTests.CreateGround(30);
            AddStandingCharacter(Vector3.Zero, 0, isNavigator);
            Objects.New("Crate").Add<NavigationObstacle>().Transform.Position = new(6, 0, -4);
            var (walker, position) = (Walker(new(-9, 0, -9)), new Vector3(x, 0, z));
            walker.Length = BodyLength;
            var direction = Vector3.Transform(Vector3.UnitZ, Maths.Rotation(heading, Vector3.UnitY));
            Assert.Equal(hasSpace, walker.HasSpaceAt(position, position + direction));
        }
    }

    /// <summary>
    /// The walker stands between a character and a fence. The new position has to leave space to turn, and must not be
    /// behind the fence: no path leads across the fence, and the path around it is too long for a step aside.
    /// </summary>
    [Theory, InlineData(true), InlineData(false)]
    public void FindSpaceNearby_finds_space_for_a_walker_that_overlaps_a_character(bool isNavigator)
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30, NavigationMeshTests.Square(1.5f, 0, 0.2f, 9));
        AddStandingCharacter(Vector3.Zero, 0, isNavigator);
        var walker = Walker(new(0.7f, 0, 0), heading: 0);
        walker.Length = BodyLength;
        Assert.False(walker.OverlapsCharacter);
        walker.Transform.Rotation = Maths.Rotation(-60, Vector3.UnitY);
        Assert.True(walker.OverlapsCharacter);
        Assert.True(walker.FindSpaceNearby(out var position));
        Assert.InRange(position.X, -2, 1.4f);
        Assert.InRange(Vector3.Distance(position, walker.Transform.Position), 0, 1.5f);
        walker.Warp(position);
        for (int heading = 0; heading < 360; heading += 30)
        {
            walker.Transform.Rotation = Maths.Rotation(heading, Vector3.UnitY);
            Assert.False(walker.OverlapsCharacter);
        }
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Turn_starts_and_ends_softly(bool isWalking)
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30);
        var walker = Walker(Vector3.Zero);
        var goal = new Vector3(6, 0, 0);
        play.Step();
        if (isWalking) walker.Destination = goal;
        float turned = 0, speed = 0, fastest = 0;
        for (int frame = 0; frame < 60; frame++)
        {
            if (!isWalking) walker.TurnTo(goal, walker.AngularSpeed / 60);
            play.Step();
            var ahead = walker.Transform.Forward;
            float angle = MathF.Atan2(ahead.X, ahead.Z) * Maths.ToDegrees, newSpeed = (angle - turned) * 60;
            Assert.InRange(newSpeed - speed, -walker.AngularSpeed / 3, walker.AngularSpeed / 3);
            (turned, speed, fastest) = (angle, newSpeed, Math.Max(fastest, newSpeed));
        }
        Assert.Equal(90, turned, 5f);              // the walker is beside its straight path after the turn
        Assert.InRange(fastest, walker.AngularSpeed * 0.9f, walker.AngularSpeed * 1.01f);
    }

    [Theory, InlineData(-90, -60, -10), InlineData(-170, -170, -170), InlineData(90, 90, 90)]
    public void TurnTo_never_turns_the_head_into_another_character(float goal, float min, float max)
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30);
        AddStandingCharacter(Vector3.Zero, 0, isNavigator: false);
        var walker = Walker(new(0.9f, 0, 0), heading: -5);
        walker.Length = BodyLength;
        var direction = Vector3.Transform(Vector3.UnitZ, Maths.Rotation(goal, Vector3.UnitY));
        while (walker.TurnTo(walker.Transform.Position + direction, 5)) play.Step();
        Assert.False(walker.OverlapsCharacter);
        var ahead = walker.Transform.Forward;
        Assert.InRange(MathF.Atan2(ahead.X, ahead.Z) * Maths.ToDegrees, min - 0.1f, max + 0.1f);
    }

    [Theory, InlineData(0.6f), InlineData(0.9f), InlineData(1.2f)]
    public void StopBefore_keeps_the_head_clear_of_a_character_near_the_goal(float apart)
    {
        for (int heading = 0; heading < 360; heading += 45)
        {
            using var play = new Play();
            NavigationMeshTests.CreateGround(30);
            AddStandingCharacter(Vector3.Zero, heading, isNavigator: false);
            var walker = Walker(new(0, 0, -4));
            walker.Length = BodyLength;
            var goal = Vector3.Transform(new(0, 0, apart), Maths.Rotation(heading * 3, Vector3.UnitY));
            for (int i = 0; i < 60 * 4; i++)
            {
                // The destination is set again and again, as when the player keeps touching the goal.
                if (i % 30 == 0) walker.Destination = walker.StopBefore(goal);
                play.Step();
            }
            Assert.False(walker.OverlapsCharacter);
            Assert.InRange(Vector3.Distance(walker.Transform.Position, goal), 0, 2.2f);
        }
    }

    [Fact]
    public void Velocity_includes_pushes_by_other_characters()
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30);
        Walker(new(0.2f, 0, 0));
        var walker = Walker(Vector3.Zero, heading: 180);
        walker.Destination = new(0, 0, 5);
        for (int i = 0; i < 30; i++)
        {
            var before = walker.Transform.Position;
            play.Step();
            float speed = Vector3.Distance(before, walker.Transform.Position) / Clock.Delta;
            Assert.InRange(walker.Velocity.Length(), speed - 0.15f, 3);
        }
        walker.ClearPath();
        // The walker stops so close to the other character that it is still pushed away.
        walker.Transform.Position = new(0.2f, 0, 0.1f);
        play.StepFor(2);
        Assert.Equal(Vector3.Zero, walker.Velocity);
    }

    [Fact]
    public void Walkers_with_the_same_goal_gather_around_it()
    {
        using var play = new Play();
        NavigationMeshTests.CreateGround(30);
        var walkers = Enumerable.Range(0, 6).Select(i =>
        {
            var position = Vector3.Transform(new Vector3(0, 0, 5 + i), Maths.Rotation(i * 60, Vector3.UnitY));
            return Walker(position);
        }).ToArray();
        foreach (var walker in walkers) walker.Destination = new(0.1f, 0, 0.1f);
        play.StepUntil(() => !walkers.Any(walker => walker.HasPath), seconds: 9);
        foreach (var walker in walkers) Assert.InRange(walker.Transform.Position.Length(), 0, 2);
    }

    /// <summary>Twenty walkers cross the square, each to the opposite side, so that all meet in the middle.</summary>
    [Theory, InlineData(1 / 60f), InlineData(1 / 30f)]
    public void Twenty_walkers_cross_a_square_without_getting_stuck(float delta)
    {
        using var play = new Play();
        Dice.Seed(1);
        Vector2[][] obstacles =
        [
            NavigationMeshTests.Square(0, 0, 3, 3),
            NavigationMeshTests.Square(-5, 3, 2, 1),
            NavigationMeshTests.Square(5, -4, 1, 3),
            NavigationMeshTests.Square(3, 6, 2, 2)
        ];
        NavigationMeshTests.CreateGround(30, obstacles);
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

        var standingTimes = new float[20];
        float longest = 0, closest = 9, seconds = 0;
        while (walkers.Any(walker => walker.HasPath) && seconds < 25)
        {
            play.Step(1, delta);
            seconds += delta;
            for (int i = 0; i < 20; i++)
            {
                var at = walkers[i].Transform.Position;
                var onGround = at.WithoutHeight();
                foreach (var obstacle in obstacles)
                {
                    Vector2 min = obstacle[0], max = obstacle[2];
                    bool isNearInX = at.X > min.X - 0.25f && at.X < max.X + 0.25f;
                    bool isNearInZ = at.Z > min.Y - 0.25f && at.Z < max.Y + 0.25f;
                    bool isNear = Vector2.Distance(Vector2.Clamp(onGround, min, max), onGround) < 0.28f;
                    Assert.False(isNearInX && isNearInZ && isNear, $"in an obstacle at {at}");
                }
                var nearestOfBench = Vector2.Clamp(onGround, new(-5, -5.5f), new(-3, -4.5f));
                Assert.True(Vector2.Distance(nearestOfBench, onGround) > 0.25f, $"in the bench at {at}");
                Assert.True(Vector2.Distance(onGround, new(4, 2)) > 0.58f, "inside the standing character");
                bool isStanding = walkers[i].HasPath && walkers[i].Velocity.Length() < 0.2f;
                standingTimes[i] = isStanding ? standingTimes[i] + delta : 0;
                longest = Math.Max(longest, standingTimes[i]);
                for (int j = 0; j < i; j++)
                    closest = Math.Min(closest, Vector3.Distance(at, walkers[j].Transform.Position));
            }
        }
        Assert.DoesNotContain(walkers, walker => walker.HasPath);
        Assert.True(seconds < 18, $"it took {seconds} s");
        Assert.True(longest < 1.6f, $"a walker stood still for {longest} s");
        Assert.True(closest > 0.25f, $"two walkers came as close as {closest} m");
    }
}
