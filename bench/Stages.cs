using System.Diagnostics;
using Kestry.Theatre;

namespace Bench;

/// <summary>A stage with 600 props, which are loaded depending on their distance.</summary>
/// <remarks>The player can move half of them.</remarks>
public static class Stages
{
    [Measure]
    public static void Stage_with_600_props()
    {
        var (root, folder) = (Files.Root, Directory.CreateTempSubdirectory().FullName);
        App.UserFolder = Path.Combine(folder, "user");
        try
        {
            WriteContent(folder);
            Files.Root = folder;
            Measure();
        }
        finally
        {
            Files.Root = root;
            Directory.Delete(folder, recursive: true);
        }
    }

    private static void Measure()
    {
        var driver = new Driver();
        Stopwatch enter = new(), leave = new();
        long before = 0;
        int warmUp = Measurements.Times(200), visits = Measurements.Times(50);
        for (int visit = 0; visit < warmUp + visits; visit++)
        {
            // By now, all threads have allocated the buffers that they keep.
            if (visit == warmUp)
            {
                (enter, leave) = (new(), new());
                before = GC.GetTotalMemory(forceFullCollection: true);
            }
            enter.Start();
            var load = Scene.LoadAsync("Place", LoadMode.Additive);
            driver.StepUntil(() => load.IsDone);
            var stage = Objects.FindFirst<Stage>()!;
            stage.Load();
            driver.StepUntil(() => stage.IsLoaded);
            enter.Stop();
            if (visit == 0)
            {
                var (frame, bytes) = Measurements.Time(() => FrameLoop.Step(1 / 60f));
                Measurements.Report("stage: idle frame with 600 props", frame, "ms", 0.1);
                Measurements.Report("stage: idle frame with 600 props, allocated", bytes, "bytes", 1);
            }
            leave.Start();
            stage.Save();
            stage.Unload();
            Scene.Unload(load.Scene!);
            driver.StepUntil(() => stage == null);
            leave.Stop();
        }
        Measurements.Report("stage: loading", enter.Elapsed.TotalMilliseconds / visits, "ms", 100);
        Measurements.Report("stage: unloading", leave.Elapsed.TotalMilliseconds / visits, "ms", 100);
        // The heap size varies by up to 1 MB. If the stages stayed in memory, it would grow by more than 15 MB.
        Measurements.Report("stage: 50 visits, heap growth", (GC.GetTotalMemory(forceFullCollection: true) - before) / 1024.0, "KB", 1000);
    }

    private static void WriteContent(string folder)
    {
        Directory.CreateDirectory(Path.Combine(folder, "bench/Scenes"));
        File.WriteAllText(Path.Combine(folder, "bench/Thing.template.json"), """{"name": "Thing", "active": false, "children": [{"name": "Lid"}, {"name": "Box"}]}""");
        var ids = Enumerable.Range(0, 600).Select(static i => $"Thing{i}").ToArray();
        var props = ids.Select(static (name, i) => $$"""
            {"name": "{{name}}", "position": [{{i % 30 * 4 - 60}}, 0, {{i / 30 * 4 - 40}}], "components": [{"type": "GameObjectProxy", "_id": "{{name}}", "_assetReference": "Thing", "_data": {"SerializeData": {{(i % 2 == 0 ? "true" : "false")}} } }]}
            """);
        File.WriteAllText(Path.Combine(folder, "bench/Scenes/Place.scene.json"), $$"""
            {"objects": [{"name": "Place", "components": [{"type": "Kestry.Theatre.Stage", "_stageCompositions": [{"_tag": "Prop", "_proxyGroup": "#Things", "_proxyProbe": "#Probe"}]}], "children": [
                {"name": "Probe", "active": false, "components": [{"type": "ProxyCullingGroupProbe", "_activeDistance": 25, "_loadedDistance": 40, "_proxyGroup": "#Things"}]},
                {"name": "Things", "components": [{"type": "ProxyCullingGroup", "_proxies": [{{string.Join(", ", ids.Select(static name => $"\"#{name}\""))}}]}], "children": [{{string.Join(",\n", props)}}]}]}]}
            """);
    }
}
