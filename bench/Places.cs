using System.Diagnostics;
using Kestry.Theatre;

namespace Bench;

/// <summary>A place of 600 things that come and go with the view, half of which the child can move.</summary>
public static class Places
{
    [Measure]
    public static void A_place_of_600_things()
    {
        var (root, folder) = (Files.Root, Directory.CreateTempSubdirectory().FullName);
        App.UserFolder = Path.Combine(folder, "user");
        FrameLoop.WaitsForWork = true;
        KnownTypes.Add(typeof(Stage).Assembly);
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
        Stopwatch enter = new(), leave = new();
        long before = 0;
        for (int visit = 0; visit < 250; visit++)
        {
            if (visit == 200)                                // by then all threads have the buffers that they keep
            {
                (enter, leave) = (new(), new());
                before = GC.GetTotalMemory(forceFullCollection: true);
            }
            enter.Start();
            var load = Scene.LoadAsync("Place", LoadMode.Additive);
            Measurements.StepUntil(() => load.IsDone);
            var stage = Objects.FindFirst<Stage>()!;
            stage.Load();
            Measurements.StepUntil(() => stage.IsLoaded);
            enter.Stop();
            if (visit == 0)
            {
                var (frame, bytes) = Measurements.Time(() => FrameLoop.Step(1 / 60f));
                Measurements.Report("place: a frame at rest", frame, "ms", 0.1);
                Measurements.Report("place: garbage of that frame", bytes, "bytes", 1);
            }
            leave.Start();
            stage.Save();
            stage.Unload();
            Scene.Unload(load.Scene!);
            Measurements.StepUntil(() => stage == null);
            leave.Stop();
        }
        Measurements.Report("place: until it stands", enter.Elapsed.TotalMilliseconds / 50, "ms", 100);
        Measurements.Report("place: until it is gone", leave.Elapsed.TotalMilliseconds / 50, "ms", 100);
        Measurements.Report("place: left behind by 50 visits", (GC.GetTotalMemory(forceFullCollection: true) - before) / 1024.0, "KB", 1000);          // it wavers by that; if each place stayed behind, it would be 15,000 and more
    }

    private static void WriteContent(string folder)
    {
        Directory.CreateDirectory(Path.Combine(folder, "bench/Scenes"));
        File.WriteAllText(Path.Combine(folder, "bench/Thing.template.json"), """{"name": "Thing", "active": false, "children": [{"name": "Lid"}, {"name": "Box"}]}""");
        var names = Enumerable.Range(0, 600).Select(static i => $"Thing{i}").ToArray();
        var things = names.Select(static (name, i) => $$"""
            {"name": "{{name}}", "position": [{{i % 30 * 4 - 60}}, 0, {{i / 30 * 4 - 40}}], "components": [{"type": "GameObjectProxy", "_id": "{{name}}", "_assetReference": "Thing", "_data": {"SerializeData": {{(i % 2 == 0 ? "true" : "false")}} } }]}
            """);
        File.WriteAllText(Path.Combine(folder, "bench/Scenes/Place.scene.json"), $$"""
            {"objects": [{"name": "Place", "components": [{"type": "Kestry.Theatre.Stage", "_stageCompositions": [{"_tag": "Prop", "_proxyGroup": "#Things", "_proxyProbe": "#Probe"}]}], "children": [
                {"name": "Probe", "active": false, "components": [{"type": "ProxyCullingGroupProbe", "_activeDistance": 25, "_loadedDistance": 40, "_proxyGroup": "#Things"}]},
                {"name": "Things", "components": [{"type": "ProxyCullingGroup", "_proxies": [{{string.Join(", ", names.Select(static name => $"\"#{name}\""))}}]}], "children": [{{string.Join(",\n", things)}}]}]}]}
            """);
    }
}
