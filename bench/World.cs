using System.Diagnostics;
using System.Text.Json;

namespace Bench;

/// <summary>Physics and navigation at the size of the town.</summary>
public static class World
{
    private static readonly Hit[] hits = new Hit[16];

    [Measure]
    public static void Physics_step()
    {
        Dice.Seed(1);
        BuildTown(out var walkers, out var balls);
        float time = 0;
        var (step, bytes) = Measurements.Time(() =>
        {
            time += 1 / 60f;
            for (int i = 0; i < walkers.Length; i++) walkers[i].Position = Along(i, time);
            // Somebody kicks each of them every other second, so that they never all lie still.
            var ball = balls[FrameLoop.FrameCount / 6 % balls.Length];
            if (FrameLoop.FrameCount % 6 == 0) ball.AddImpulse(new(FrameLoop.FrameCount % 4 - 1.5f, 3, FrameLoop.FrameCount % 5 - 2), ball.Transform.Position);
            FrameLoop.Step(1 / 60f);
        }, times: 6000, warmUp: 20_000);                     // the runtime takes a second or two to make it quick
        Measurements.Report("physics: 1,000 fixed, 30 walkers, 20 balls", step, "ms", 0.15);
        Measurements.Report("physics: garbage of that step", bytes, "bytes", 1);
    }

    [Measure]
    public static void Physics_queries()
    {
        Dice.Seed(1);
        BuildTown(out _, out _);
        FrameLoop.Step(1 / 60f);
        Say("ray down, all hits", () => Physics.RaycastAll(new Ray(Somewhere(250), -Vector3.UnitY), hits, 500));
        Say("level ray of 60 m, all hits", () => Physics.RaycastAll(new Ray(Somewhere(0.5f), Vector3.UnitX), hits, 60));
        Say("box sweep down, all hits", () => Physics.BoxSweepAll(Somewhere(5), new Vector3(0.5f), Quaternion.Identity, -Vector3.UnitY, 500, Physics.DefaultMask, hits));
        Say("capsule sweep of 5 m", () =>
        {
            var foot = Somewhere(0.5f);
            Physics.CapsuleSweepAll(foot, foot + Vector3.UnitY, 0.3f, Vector3.UnitX, 5, -1, hits);
        });
        Say("any in a sphere", () => Physics.AnyInSphere(Somewhere(0.5f), 0.5f));

        static void Say(string name, Action query)
        {
            var (milliseconds, bytes) = Measurements.Time(() => { for (int i = 0; i < 100; i++) query(); });
            Measurements.Report($"physics: {name}", milliseconds * 10, bytes == 0 ? "µs" : $"µs, {bytes / 100} bytes", double.NaN);
        }
    }

    [Measure]
    public static void Ways_over_the_town()
    {
        Dice.Seed(1);
        var town = JsonDocument.Parse(File.ReadAllText(Path.Combine(Files.Root, "../art/places/saltmere.json"))).RootElement;
        var mesh = Objects.New("Ground").Add<NavigationMesh>();
        mesh.Outline = Outline(town.GetProperty("walkable"));
        mesh.Obstacles = [.. town.GetProperty("obstacles").EnumerateArray().Select(Outline)];
        var models = town.GetProperty("models").EnumerateArray().Where(model => model.GetProperty("model").GetString()!.Contains("/Ground", StringComparison.Ordinal)).ToArray();
        foreach (var model in models) Resources.Load<SceneObject>(model.GetProperty("model").GetString()!);
        long begin = Stopwatch.GetTimestamp();
        int triangles = models.Sum(Lay);
        Physics.SyncTransforms();
        Measurements.Report($"physics: {triangles:N0} triangles of ground", Stopwatch.GetElapsedTime(begin).TotalMilliseconds, "ms", double.NaN);
        var (build, _) = Measurements.Time(() =>
        {
            mesh.WalkerRadius = 0.3f;                       // anything that was set has it built anew
            Navigation.Nearest(Vector3.Zero, 1, -1, out var _);
        }, times: 30, warmUp: 30);
        Measurements.Report("navigation: the town's mesh", build, "ms", 40);

        var walker = Objects.New("Walker").Add<Navigator>();
        var path = new NavigationPath();
        var places = Outline(town.GetProperty("stroll"));
        var (way, bytes) = Measurements.Time(() =>
        {
            walker.Transform.Position = Place();
            walker.ComputePath(Place(), path);
        }, times: 4000, warmUp: 4000);
        Measurements.Report("navigation: a path over the town", way * 1000, "µs", 60);          // 20 metres as the gull flies, around houses and stalls
        Measurements.Report("navigation: garbage of a path", bytes, "bytes", 1);
        var (sample, _) = Measurements.Time(() => { for (int i = 0; i < 100; i++) Navigation.Nearest(Somewhere(0), 0.05f, 1, out var _); });
        Measurements.Report("navigation: ground within 0.05", sample * 10, "µs", double.NaN);

        var (candidate, _) = Measurements.Time(() =>
        {
            for (int i = 0; i < 100; i++)
            {
                var at = Somewhere(0);
                if (Navigation.Nearest(at, 2, 1, out var ground)) Physics.BoxSweepAll(ground.Point with { Y = 1 }, new(0.4f), Quaternion.Identity, -Vector3.UnitY, 500, Physics.DefaultMask, hits);
            }
        });
        Measurements.Report("both: trying a place for a prop", candidate * 10, "µs", double.NaN);

        var crates = Enumerable.Range(0, 40).Select(_ => Objects.New("Crate").Add<NavigationObstacle>()).ToArray();
        foreach (var crate in crates) crate.Transform.Position = Somewhere(0);
        var (change, _) = Measurements.Time(() =>
        {
            crates[0].Transform.Position = Somewhere(0);
            walker.ComputePath(Place(), path);
        }, times: 1000, warmUp: 1000);
        Measurements.Report("navigation: one of 40 obstacles moves, a path", change, "ms", double.NaN);

        Vector3 Place() => Dice.Pick(places) is var at ? new(at.X, 0, at.Y) : default;
        static int Lay(JsonElement model)
        {
            var o = Objects.Copy(Resources.Load<SceneObject>(model.GetProperty("model").GetString()!)!);
            var at = model.GetProperty("at");
            o.Transform.Place(new(at[0].GetSingle(), at[1].GetSingle(), at[2].GetSingle()), Maths.Rotation(model.GetProperty("turn").GetSingle(), Vector3.UnitY));
            o.Layer = Layers.Find("Terrain");
            o.Add<MeshCollider>();
            return o.AllInChildren<MeshFilter>().Sum(part => part.SharedMesh!.Triangles.Length / 3);
        }

        static Vector2[] Outline(JsonElement points) => [.. points.EnumerateArray().Select(point => new Vector2(point[0].GetSingle(), point[1].GetSingle()))];
    }

    private static void BuildTown(out Transform[] walkers, out Rigidbody[] balls)
    {
        var ground = Objects.New("Ground");
        ground.Transform.Position = new(0, -0.5f, 0);
        ground.Add<BoxCollider>().Size = new(80, 1, 80);
        for (int i = 0; i < 1000; i++)
        {
            var thing = Objects.New("Thing");
            thing.Transform.Place(Somewhere(0.5f), Maths.Rotation(Dice.Range(0f, 360f), Vector3.UnitY));
            if (i % 3 == 0) thing.Add<SphereCollider>();
            else thing.Add<BoxCollider>();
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
            ball.Transform.Position = Somewhere(2);
            ball.Add<SphereCollider>().Radius = 0.25f;
            balls[i] = ball.Add<Rigidbody>();
        }
    }

    private static Vector3 Along(int walker, float time) => new(MathF.Sin(time * 0.1f + walker) * 25, 0, MathF.Cos(time * 0.07f + walker * 2) * 25);
    private static Vector3 Somewhere(float height) => new(Dice.Range(-30f, 30f), height, Dice.Range(-30f, 30f));
}
