using System.Diagnostics;
using System.Text.Json;

namespace Bench;

/// <summary>Physics and navigation in a world of the town's size.</summary>
public static class World
{
    private static readonly Hit[] s_hits = new Hit[16];

    [Measure]
    public static void Physics_step()
    {
        Dice.Seed(1);
        BuildTown(out var walkers, out var balls);
        float time = 0;
        var (step, bytes) = Measurements.Time(() =>
        {
            time += 1 / 60f;
            for (int i = 0; i < walkers.Length; i++) walkers[i].Position = PathPosition(i, time);
            // Kicks each ball every two seconds, so that some are always moving.
            var ball = balls[FrameLoop.FrameCount / 6 % balls.Length];
            if (FrameLoop.FrameCount % 6 == 0)
            {
                var impulse = new Vector3(FrameLoop.FrameCount % 4 - 1.5f, 3, FrameLoop.FrameCount % 5 - 2);
                ball.AddImpulse(impulse, ball.Transform.Position);
            }
            FrameLoop.Step(1 / 60f);
        }, times: 6000, warmUp: 20_000);                     // until the JIT compiler has optimized the code
        Measurements.Report("physics: step of 1,000 static and 50 moving objects", step, "ms", 0.15);
        Measurements.Report("physics: step of 1,000 static and 50 moving objects, allocated", bytes, "bytes", 1);
    }

    [Measure]
    public static void Physics_queries()
    {
        Dice.Seed(1);
        BuildTown(out _, out _);
        FrameLoop.Step(1 / 60f);
        Report("vertical raycast with all hits", () => Physics.RaycastAll(new Ray(RandomPosition(250), -Vector3.UnitY), s_hits, 500));
        Report("horizontal raycast of 60 m with all hits", () => Physics.RaycastAll(new Ray(RandomPosition(0.5f), Vector3.UnitX), s_hits, 60));
        Report("downward box sweep with all hits", () => SweepDown(RandomPosition(5), new Vector3(0.5f)));
        Report("capsule sweep of 5 m", () =>
        {
            var bottom = RandomPosition(0.5f);
            Physics.CapsuleSweepAll(bottom, bottom + Vector3.UnitY, 0.3f, Vector3.UnitX, 5, -1, s_hits);
        });
        Report("sphere overlap", () => Physics.AnyInSphere(RandomPosition(0.5f), 0.5f));

        static void Report(string name, Action query)
        {
            var (milliseconds, bytes) = Measurements.Time(() => { for (int i = 0; i < 100; i++) query(); });
            Measurements.Report($"physics: {name}", milliseconds * 10, bytes == 0 ? "µs" : $"µs, {bytes / 100} bytes", double.NaN);
        }
    }

    [Measure]
    public static void Paths_through_town()
    {
        Dice.Seed(1);
        var town = JsonDocument.Parse(File.ReadAllText(Path.Combine(Files.Root, "../art/places/saltmere.json"))).RootElement;
        var mesh = Objects.New("Ground").Add<NavigationMesh>();
        mesh.Outline = Outline(town.GetProperty("walkable"));
        mesh.Obstacles = [.. town.GetProperty("obstacles").EnumerateArray().Select(Outline)];
        var models = town.GetProperty("models")
            .EnumerateArray()
            .Where(model => model.GetProperty("model").GetString()!.Contains("/Ground", StringComparison.Ordinal))
            .ToArray();
        foreach (var model in models) Resources.Load<SceneObject>(model.GetProperty("model").GetString()!);
        long begin = Stopwatch.GetTimestamp();
        int triangles = models.Sum(AddGround);
        Physics.SyncTransforms();
        Measurements.Report($"physics: creating {triangles:N0} ground triangles", Stopwatch.GetElapsedTime(begin).TotalMilliseconds, "ms", double.NaN);
        var (buildTime, _) = Measurements.Time(() =>
        {
            mesh.WalkerRadius = 0.3f;                       // setting any property makes the mesh dirty
            Navigation.Nearest(Vector3.Zero, 1, -1, out var _);
        }, times: 30, warmUp: 30);
        Measurements.Report("navigation: building the town's mesh", buildTime, "ms", 40);

        var walker = Objects.New("Walker").Add<Navigator>();
        var path = new NavigationPath();
        var goals = Outline(town.GetProperty("stroll"));
        var (pathTime, bytes) = Measurements.Time(() =>
        {
            walker.Transform.Position = RandomGoal();
            walker.ComputePath(RandomGoal(), path);
        }, times: 4000, warmUp: 4000);
        Measurements.Report("navigation: path through town", pathTime * 1000, "µs", 60);          // 20 m as the crow flies, around houses and stalls
        Measurements.Report("navigation: path through town, allocated", bytes, "bytes", 1);
        var (nearestTime, _) = Measurements.Time(() =>
        {
            for (int i = 0; i < 100; i++) Navigation.Nearest(RandomPosition(0), 0.05f, 1, out var _);
        });
        Measurements.Report("navigation: nearest ground within 5 cm", nearestTime * 10, "µs", double.NaN);

        var (placementTime, _) = Measurements.Time(() =>
        {
            for (int i = 0; i < 100; i++)
            {
                var position = RandomPosition(0);
                if (Navigation.Nearest(position, 2, 1, out var hit)) SweepDown(hit.Point with { Y = 1 }, new(0.4f));
            }
        });
        Measurements.Report("props: placement query", placementTime * 10, "µs", double.NaN);

        var crates = Enumerable.Range(0, 40).Select(_ => Objects.New("Crate").Add<NavigationObstacle>()).ToArray();
        foreach (var crate in crates) crate.Transform.Position = RandomPosition(0);
        var (updateTime, _) = Measurements.Time(() =>
        {
            crates[0].Transform.Position = RandomPosition(0);
            walker.ComputePath(RandomGoal(), path);
        }, times: 1000, warmUp: 1000);
        Measurements.Report("navigation: path after moving one of 40 obstacles", updateTime, "ms", double.NaN);

        Vector3 RandomGoal() => Dice.Pick(goals) is var at ? new(at.X, 0, at.Y) : default;
        static int AddGround(JsonElement model)
        {
            var ground = Objects.Copy(Resources.Load<SceneObject>(model.GetProperty("model").GetString()!)!);
            var at = model.GetProperty("at");
            var position = new Vector3(at[0].GetSingle(), at[1].GetSingle(), at[2].GetSingle());
            var rotation = Maths.Rotation(model.GetProperty("turn").GetSingle(), Vector3.UnitY);
            ground.Transform.Place(position, rotation);
            ground.Layer = Layers.Find("Terrain");
            ground.Add<MeshCollider>();
            return ground.AllInChildren<MeshFilter>().Sum(part => part.SharedMesh!.Triangles.Length / 3);
        }

        static Vector2[] Outline(JsonElement points) =>
            [.. points.EnumerateArray().Select(point => new Vector2(point[0].GetSingle(), point[1].GetSingle()))];
    }

    private static void BuildTown(out Transform[] walkers, out Rigidbody[] balls)
    {
        var ground = Objects.New("Ground");
        ground.Transform.Position = new(0, -0.5f, 0);
        ground.Add<BoxCollider>().Size = new(80, 1, 80);
        for (int i = 0; i < 1000; i++)
        {
            var obstacle = Objects.New("Thing");
            obstacle.Transform.Place(RandomPosition(0.5f), Maths.Rotation(Dice.Range(0f, 360f), Vector3.UnitY));
            if (i % 3 == 0) obstacle.Add<SphereCollider>();
            else obstacle.Add<BoxCollider>();
        }
        walkers = new Transform[30];
        for (int i = 0; i < walkers.Length; i++)
        {
            var walker = Objects.New("Walker");
            walker.Add<CapsuleCollider>().Center = new(0, 1, 0);
            walkers[i] = walker.Transform;
        }
        balls = new Rigidbody[20];
        for (int i = 0; i < balls.Length; i++)
        {
            var ball = Objects.New("Ball");
            ball.Transform.Position = RandomPosition(2);
            ball.Add<SphereCollider>().Radius = 0.25f;
            balls[i] = ball.Add<Rigidbody>();
        }
    }

    private static void SweepDown(Vector3 position, Vector3 halfExtents) =>
        Physics.BoxSweepAll(
            position, halfExtents, Quaternion.Identity, -Vector3.UnitY, 500, Physics.DefaultMask, s_hits);

    private static Vector3 PathPosition(int walker, float time)
    {
        float x = MathF.Sin(time * 0.1f + walker) * 25;
        float z = MathF.Cos(time * 0.07f + walker * 2) * 25;
        return new(x, 0, z);
    }

    private static Vector3 RandomPosition(float height) => new(Dice.Range(-30f, 30f), height, Dice.Range(-30f, 30f));
}
