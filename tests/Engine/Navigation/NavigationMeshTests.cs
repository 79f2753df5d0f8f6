namespace Engine.Tests;

public sealed class NavigationMeshTests
{
    internal static Vector2[] Square(float x, float z, float width, float depth) =>
    [
        new(x - width / 2, z - depth / 2),
        new(x + width / 2, z - depth / 2),
        new(x + width / 2, z + depth / 2),
        new(x - width / 2, z + depth / 2)
    ];

    internal static NavigationMesh CreateGround(float size, params Vector2[][] obstacles)
    {
        var mesh = Objects.New("Ground").Add<NavigationMesh>();
        mesh.Outline = Square(0, 0, size, size);
        mesh.Obstacles = obstacles;
        return mesh;
    }

    private static int MaskOf(string area) => 1 << Navigation.AreaIndex(area);

    [Fact]
    public void Nearest_ground_is_found_exactly_and_only_in_the_given_areas()
    {
        using var play = new Play();
        var mesh = CreateGround(20, Square(0, 0, 4, 4));
        mesh.Areas = [new NavigationArea { Name = "CharacterOnly", Outline = Square(6, 0, 2, 20) }];

        Assert.True(Navigation.Nearest(new(4, 0, 0), 0.05f, -1, out var hit));
        Assert.Equal(0, hit.Distance);
        Assert.False(Navigation.Nearest(new(2.2f, 0, 0), 0.05f, -1, out _));
        Assert.True(Navigation.Nearest(new(2.26f, 0, 0), 0.05f, -1, out hit));
        Assert.Equal(2.3f, hit.Point.X, 2e-3f);
        Assert.Equal(0.04f, hit.Distance, 2e-3f);
        Assert.False(Navigation.Nearest(new(4, 0.1f, 0), 0.05f, -1, out _));

        Assert.True(Navigation.Nearest(new(5.9f, 0, 1), 5, MaskOf("Walkable"), out hit));
        Assert.Equal(5, hit.Point.X, 2e-3f);
        Assert.True(Navigation.Nearest(new(0, 0, 5), 50, MaskOf("CharacterOnly"), out hit));
        Assert.Equal(5, hit.Point.X, 2e-3f);
        Assert.True(Navigation.Nearest(new(1e6f, 3, -1e6f), float.PositiveInfinity, -1, out hit));
        var corner = new Vector3(9.7f, 0, -9.7f);
        Assert.True(corner.IsAbout(hit.Point) || Vector3.Distance(corner, hit.Point) < 0.01f);
        Assert.False(Navigation.Nearest(new(float.NaN, 0, 0), float.PositiveInfinity, -1, out _));

        Assert.True(Navigation.ClosestEdge(new(3, 0, 0), -1, out hit));
        Assert.Equal(2.3f, hit.Point.X, 2e-3f);
        Assert.True(Navigation.ClosestEdge(new(4.5f, 0, 0), MaskOf("Walkable"), out hit));
        Assert.Equal(5, hit.Point.X, 2e-3f);
    }

    [Theory]
    [InlineData(0, 0)]
    [InlineData(2, 0)]
    [InlineData(20, 30)]
    public void Navigation_queries_and_paths_fail_without_walkable_ground(float size, float obstacle)
    {
        using var play = new Play();
        if (size > 0)
        {
            var mesh = CreateGround(size, Square(0, 0, obstacle, obstacle));
            mesh.Outline = size == 2 ? [new(0, 0), new(5, 0), new(9, 0)] : Square(0, 0, size, size);
        }
        var walker = Objects.New("Walker").Add<Navigator>();
        Assert.False(Navigation.Nearest(Vector3.Zero, float.PositiveInfinity, -1, out _));
        Assert.False(Navigation.ClosestEdge(Vector3.Zero, -1, out _));
        Assert.False(walker.ComputePath(new(1, 0, 0), new NavigationPath()));
        walker.Destination = new(1, 0, 0);
        walker.Warp(new(1, 0, 0));
        play.Step(3);
        Assert.Equal(new(1, 0, 0), walker.Transform.Position);
        Assert.Equal(float.PositiveInfinity, walker.RemainingDistance);
    }

    [Fact]
    public void Ground_follows_the_terrain()
    {
        using var play = new Play();
        CreateGround(20);
        var hill = Objects.New("Hill");
        hill.Layer = Layers.Find("Terrain");
        hill.Add<BoxCollider>().Size = new(4, 1, 4);
        Assert.True(Navigation.Nearest(new(0, 0.5f, 0), 0.05f, -1, out _));
        Assert.False(Navigation.Nearest(new(3, 0.5f, 0), 0.05f, -1, out _));
        Assert.True(Navigation.Nearest(new(3, 0, 0), 0.05f, -1, out _));
    }

    [Fact]
    public void Ground_is_available_before_any_component_of_its_scene_wakes()
    {
        using var play = new Play();
        var found = false;
        var template = Objects.New("Town");
        template.SetActive(false);
        var wakeCallback = template.Add<WakeCallback>();
        wakeCallback.OnWoken = () => found = Navigation.Nearest(new(1, 0, 1), 0.05f, -1, out _);
        var mesh = template.Add<NavigationMesh>();
        mesh.Outline = Square(0, 0, 10, 10);
        Assert.False(Navigation.Nearest(new(1, 0, 1), 0.05f, -1, out _));
        template.SetActive(true);
        Assert.True(found);
        Objects.DestroyNow(template);
        Assert.False(Navigation.Nearest(new(1, 0, 1), 0.05f, -1, out _));
    }

    [Fact]
    public void Navigation_mesh_can_be_defined_in_a_scene_file()
    {
        using var play = new Play();
        using var content = new TestContent();
        content.Write("room/Layers.json", """{"Terrain": 8}""");
        content.Write("room/Scenes/Yard.scene.json", """
            {"objects": [
                {"name": "Hill", "layer": "Terrain", "components": [{"type": "BoxCollider", "Center": [3, 0, 3], "Size": [2, 1, 2]}]},
                {"name": "Yard", "components": [{"type": "NavigationMesh", "Outline": [[-5, -5], [5, -5], [5, 5], [-5, 5]], "Obstacles": [[[-1, -1], [1, -1], [1, 1], [-1, 1]]],
                    "Areas": [{"Name": "CharacterOnly", "Outline": [[2, -5], [5, -5], [5, 5], [2, 5]]}]}]}]}
            """);
        play.Load("Yard");
        Assert.True(Navigation.Nearest(new(3, 0.5f, 3), 0.05f, MaskOf("CharacterOnly"), out _));
        Assert.False(Navigation.Nearest(new(3, 0, 3), 0.05f, -1, out _));
        Assert.False(Navigation.Nearest(new(3, 0.5f, 3), 0.05f, MaskOf("Walkable"), out _));
        Assert.False(Navigation.Nearest(new(0, 0, 1), 0.05f, -1, out _));
        Assert.True(Navigation.Nearest(new(0, 0, -3), 0.05f, MaskOf("Walkable"), out _));
    }

    private sealed class WakeCallback : Component
    {
        public Action? OnWoken;
        protected override void OnWake() => OnWoken?.Invoke();
    }

    private static float Length(NavigationPath path)
    {
        float length = 0;
        for (int i = 1; i < path.Corners.Count; i++) length += Vector3.Distance(path.Corners[i - 1], path.Corners[i]);
        return length;
    }

    [Fact]
    public void Paths_lead_around_the_current_obstacles()
    {
        using var play = new Play();
        CreateGround(20, Square(0, 0, 10, 1));
        var walker = Objects.New("Walker").Add<Navigator>();
        walker.Transform.Position = new(0, 0, -3);
        var path = new NavigationPath();

        Assert.True(walker.ComputePath(new(0, 0, 3), path));
        Assert.Equal(PathStatus.Complete, path.Status);
        Assert.Equal(new(0, 0, 3), path.Corners[^1]);
        Assert.InRange(Length(path), 12.7f, 13);        // the path leads around one end of the wall

        // The first crate blocks the way around one end of the wall, the second one the other.
        var crates = ((float[])[-7.5f, 7.5f]).Select(x =>
        {
            var crate = Objects.New("Crate").Add<NavigationObstacle>();
            crate.Transform.Position = new(x, 0, 0);
            crate.Size = new(6, 1, 1);
            return crate;
        }).ToArray();
        walker.ComputePath(new(-1, 0, 3), path);
        Assert.Equal(PathStatus.Partial, path.Status);
        Assert.Equal(-0.8f, path.Corners[^1].Z, 0.01f);
        Assert.Equal(-1, path.Corners[^1].X, 0.01f);

        crates[1].Enabled = false;
        walker.ComputePath(new(-1, 0, 3), path);
        Assert.Equal(PathStatus.Complete, path.Status);
        Assert.Contains(path.Corners, corner => corner.X > 5);
        crates[0].Transform.Position = new(0, 0, 9);
        walker.ComputePath(new(-1, 0, 3), path);
        Assert.DoesNotContain(path.Corners, corner => corner.X > 5);

        // Obstacles block paths, but the ground below them still counts as ground.
        Assert.True(Navigation.Nearest(new(0, 0, 9), 0.05f, -1, out _));
        walker.ComputePath(new(0, 0, 9), path);
        Assert.Equal(PathStatus.Partial, path.Status);
        walker.AreaMask = 0;
        Assert.False(walker.ComputePath(new(0, 0, 3), path));
        Assert.Empty(path.Corners);
    }

    /// <summary>Tries many random arrangements of obstacles.</summary>
    /// <remarks>No path may leave the ground or come too close to an obstacle.</remarks>
    [Fact]
    public void Paths_stay_on_the_ground_and_clear_of_random_obstacles()
    {
        using var play = new Play();
        Dice.Seed(7);
        var walker = Objects.New("Walker").Add<Navigator>();
        var path = new NavigationPath();
        int pathCount = 0;
        for (int round = 0; round < 12; round++)
        {
            var squares = Enumerable.Range(0, 6).Select(_ =>
            {
                float x = Dice.Range(-9f, 9f), z = Dice.Range(-9f, 9f);
                return Square(x, z, Dice.Range(0.5f, 4f), Dice.Range(0.5f, 4f));
            });
            var mesh = CreateGround(20, [.. squares]);
            var obstacles = Enumerable.Range(0, 12).Select(i =>
            {
                var obstacle = Objects.New("Thing").Add<NavigationObstacle>();
                obstacle.Shape = i % 2 == 0 ? ObstacleShape.Box : ObstacleShape.Capsule;
                obstacle.Size = new(Dice.Range(0.3f, 3f), 1, Dice.Range(0.3f, 3f));
                var position = new Vector3(Dice.Range(-9f, 9f), 0, Dice.Range(-9f, 9f));
                obstacle.Transform.Place(position, Maths.Rotation(Dice.Range(0f, 360f), Vector3.UnitY));
                return obstacle;
            }).ToArray();
            var obstaclesWithMatrices = obstacles
                .Select(obstacle => (obstacle, obstacle.Transform.WorldToLocal))
                .ToArray();
            for (int i = 0; i < 60; i++)
            {
                walker.Transform.Position = new(Dice.Range(-9f, 9f), 0, Dice.Range(-9f, 9f));
                var goal = new Vector3(Dice.Range(-9f, 9f), 0, Dice.Range(-9f, 9f));
                if (!walker.ComputePath(goal, path) || path.Corners.Count < 2) continue;
                pathCount++;
                for (int leg = 1; leg < path.Corners.Count; leg++)
                    for (float t = 0; t <= 1; t += 0.02f)
                    {
                        var at = Vector3.Lerp(path.Corners[leg - 1], path.Corners[leg], t);
                        Assert.True(Navigation.Nearest(at, 0.01f, -1, out _), $"round {round}: off the ground at {at}");
                        foreach (var (obstacle, toLocal) in obstaclesWithMatrices)
                        {
                            var local = Vector3.Transform(at, toLocal).WithoutHeight();
                            var halfSize = new Vector2(obstacle.Size.X, obstacle.Size.Z) / 2;
                            float gap = obstacle.Shape == ObstacleShape.Capsule
                                ? local.Length() - 0.5f
                                : Vector2.Max(Vector2.Abs(local) - halfSize, Vector2.Zero).Length();
                            Assert.True(gap > 0.25f, $"round {round}: {gap} from {obstacle.Shape} at {at}");
                        }
                    }
            }
            Objects.DestroyNow(mesh.Object);
            foreach (var obstacle in obstacles) Objects.DestroyNow(obstacle.Object);
        }
        Assert.True(pathCount > 400);
    }

    /// <summary>
    /// The walker stands exactly where the footprints of three crates meet. In an earlier version, a character in such
    /// a position could not walk away.
    /// </summary>
    [Fact]
    public void Paths_lead_in_all_directions_from_a_corner_between_obstacles()
    {
        using var play = new Play();
        CreateGround(12);
        (float, float, float)[] places =
        [
            (-1.9852351f, 2.2777724f, 201.65187f),
            (-1.2651296f, 1.6279477f, 0),
            (-0.7934873f, 2.7889297f, 131.62914f)
        ];
        foreach (var (x, z, turn) in places)
        {
            var crate = Objects.New("Crate").Add<NavigationObstacle>();
            crate.Size = new(0.62f, 1, 0.62f);
            crate.Transform.Place(new(x, 0, z), Maths.Rotation(turn, Vector3.UnitY));
        }
        var walker = Objects.New("Walker").Add<Navigator>();
        walker.Transform.Position = new(-1.3050596f, 0, 2.419462f);
        var path = new NavigationPath();
        for (int side = 0; side < 360; side += 10)
        {
            var goal = Vector3.Transform(Vector3.UnitZ * 5, Maths.Rotation(side, Vector3.UnitY));
            Assert.True(walker.ComputePath(goal, path));
            Assert.True(path.Corners.Count > 1, $"there is no path towards {side}°");
        }
    }

    /// <summary>
    /// There are three obstacles at each position, whose sides are almost, but not exactly, on the same lines. Paths
    /// must be as long as with a single obstacle at each position.
    /// </summary>
    [Theory, InlineData(1e-7f), InlineData(1e-5f), InlineData(5e-4f)]
    public void Path_around_overlapping_obstacles_is_as_short_as_around_a_single_one(float maxOffset)
    {
        using var play = new Play();
        Dice.Seed(5);
        CreateGround(12);
        var walker = Objects.New("Walker").Add<Navigator>();
        var path = new NavigationPath();
        for (int round = 0; round < 150; round++)
        {
            float turn = Dice.Range(0f, 360f);
            var row = Maths.Rotation(turn, Vector3.UnitY);
            var obstacles = Enumerable.Range(0, 12).Select(i =>
            {
                var obstacle = Objects.New("Crate").Add<NavigationObstacle>();
                var place = Vector3.Transform(new(i / 3 * 1.9f - 2.85f, 0, 0), row);
                var offset = new Vector3(Offset(), 0, Offset());
                obstacle.Transform.Place(place + offset, Maths.Rotation(turn + Offset() * 50, Vector3.UnitY));
                return obstacle;
            }).ToArray();
            var routes = Enumerable.Range(0, 15).Select(_ => (From: RandomPoint(-1), To: RandomPoint(1))).ToArray();
            var lengths = routes.Select(PathLength).ToArray();
            for (int i = 0; i < obstacles.Length; i++) obstacles[i].Enabled = i % 3 == 0;
            for (int i = 0; i < routes.Length; i++) Assert.Equal(PathLength(routes[i]), lengths[i], 0.02f);
            foreach (var obstacle in obstacles) Objects.DestroyNow(obstacle.Object);

            float Offset() => Dice.Range(-maxOffset, maxOffset);
            Vector3 RandomPoint(int side) =>
                Vector3.Transform(new(Dice.Range(-3.5f, 3.5f), 0, side * Dice.Range(1f, 3f)), row);
        }

        float PathLength((Vector3 From, Vector3 To) route)
        {
            walker.Transform.Position = route.From;
            Assert.True(walker.ComputePath(route.To, path));
            Assert.Equal(PathStatus.Complete, path.Status);
            return Length(path);
        }
    }
}

internal static class Vector3Extensions
{
    public static Vector2 WithoutHeight(this Vector3 v) => new(v.X, v.Z);
}
