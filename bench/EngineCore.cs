using System.Text;

namespace Bench;

public static class EngineCore
{
    private sealed class MovingComponent : Component
    {
        protected override void Update()
        {
            bool isEvenFrame = (FrameLoop.FrameCount & 1) == 0;
            Transform.LocalPosition = new Vector3(0, isEvenFrame ? 1 : 2, 0);
        }
    }

    private sealed class IdleComponent : Component
    {
        [Authored] public float Weight = 1;
        [Authored] public string Label = "";
        [Authored] public Transform? Neighbour = null;
    }

    [Measure]
    public static void Frame_of_10000_objects()
    {
        for (int i = 0; i < 10_000; i++)
        {
            var created = Objects.New("Thing");
            if (i % 5 == 0) created.Add<MovingComponent>();
            else created.Add<IdleComponent>();
        }
        var (milliseconds, bytes) = Measurements.Time(static () => FrameLoop.Step(1 / 60f), 1000);
        Measurements.Report("engine: 10,000 objects (2,000 updating)", milliseconds, "ms", 0.3);
        Measurements.Report("engine: 10,000 objects, allocated", bytes, "bytes", 1);
    }

    [Measure]
    public static void Template_copy()
    {
        var template = Objects.NewTemplate("Template");
        var last = template.Transform;
        for (int i = 1; i < 20; i++)
        {
            var part = Objects.New("Part", i % 4 == 0 ? template.Transform : last).Add<IdleComponent>();
            part.Neighbour = last;
            last = part.Transform;
        }
        // As in a game, old copies are destroyed while new ones are created.
        var copies = new Queue<SceneObject>();
        var (milliseconds, bytes) = Measurements.Time(() => copies.Enqueue(Objects.Copy(template)), 2000, 500, () =>
        {
            if (copies.Count > 100) Objects.DestroyNow(copies.Dequeue());
        });
        Measurements.Report("engine: copying a template of 20 objects", milliseconds * 1000, "µs", 30);
        Measurements.Report("engine: copying a template, allocated", bytes, "bytes", double.NaN);
    }

    [Measure]
    public static void Scene_file()
    {
        KnownTypes.Add(typeof(EngineCore).Assembly);
        var originalRoot = Files.Root;
        var folder = Directory.CreateTempSubdirectory().FullName;
        var text = new StringBuilder("""{"objects": [""");
        for (int i = 0; i < 1000; i++)
            text.Append($$"""{"name": "Thing{{i}}", "position": [{{i}}, 0, 1], "rotation": 90, "components": [{"type": "IdleComponent", "Weight": 2.5, "Label": "thing {{i}}", "Neighbour": "#Thing{{(i * 7) % 1000}}"}]},""");
        Directory.CreateDirectory(Path.Combine(folder, "room", "Scenes"));
        File.WriteAllText(Path.Combine(folder, "room", "Scenes", "Large.scene.json"), text + "]}");
        Files.Root = folder;
        var file = Files.At("Scenes/Large")[0];

        var (milliseconds, _) = Measurements.Time(() => Blueprint.Read(file).MakeRoots(), 50, 20);
        Measurements.Report("engine: reading a scene file of 1,000 objects", milliseconds, "ms", 20);

        Files.Root = originalRoot;
        Directory.Delete(folder, true);
    }
}
