using Desktop;
using Kestry;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Proxies;
using Kestry.Theatre;
using Kestry.Vellox.Props;

namespace Bench;

/// <summary>
/// Saltmere Bay as the child finds it: the whole program, from its first scene, with everything that goes on there. Needs a screen, as
/// <see cref="Picture"/> does.
/// </summary>
public static class PlayedTown
{
    private static readonly bool isOurShare = Environment.GetEnvironmentVariable("GALLIUM_NOOP") == "1";

    [Measure]
    public static void Frame()
    {
        foreach (var (level, width, height, most) in ((string, int, int, double)[])[("High", 1280, 720, double.NaN), ("Low", 640, 360, 50)]) Measure(level, width, height, isOurShare ? double.NaN : most);
    }

    /// <summary>The same town with and without whatever answers there, by turns: a busy machine slows both.</summary>
    [Measure]
    public static void Its_things()
    {
        using var window = Begin(1280, 720);
        GoThere();
        Quality.Set(Quality.Find("High"));
        if (isOurShare) FrameLoop.Draw = window.Painter.Draw;
        var things = Objects.Find("Things")!.AllInChildren<ObjectProxy>().Concat(Objects.FindActive<AdventureModePropProxy>()).Distinct().SelectMany(static proxy => proxy.Transform.Children).Select(static child => child.Object)
            .Where(static thing => thing.ActiveInHierarchy).ToArray();
        List<double> with = [], without = [];
        for (int turn = 0; turn < 12; turn++)
        {
            bool areThere = turn % 2 == 1;
            foreach (var thing in things) thing.SetActive(areThere);
            (areThere ? with : without).Add(Measurements.Time(static () => FrameLoop.Step(1 / 60f), times: 200, warmUp: 100).Milliseconds);
        }
        Measurements.Report($"the town's {things.Length} things{(isOurShare ? ", our share" : ", undrawn")}", with.Order().ElementAt(3) - without.Order().ElementAt(3), "ms", 1);
    }

    private static void Measure(string level, int width, int height, double most)
    {
        using var window = Begin(width, height);
        var draw = FrameLoop.Draw;
        GoThere();

        Quality.Set(Quality.Find(level));
        FrameLoop.Draw = isOurShare ? window.Painter.Draw : draw;
        var (milliseconds, bytes) = Measurements.Time(static () => FrameLoop.Step(1 / 60f), times: isOurShare ? 1000 : 100, warmUp: isOurShare ? 600 : 150);
        var name = $"the town as it is played, {level} {width}x{height}{(isOurShare ? " our share" : "")}";
        Measurements.Report(name, milliseconds, "ms", most);
        Measurements.Report(name, Measurements.Work(static () => FrameLoop.Step(1 / 60f), times: 100), "ms work", double.NaN);
        Measurements.Report(name, bytes, "bytes", 500);         // now and then somebody speaks or sets out; all other frames leave none
        Measurements.Report(name, window.Painter.Draws, "draws", double.NaN);
        Measurements.Report(name, window.Painter.Triangles, "triangles", double.NaN);
    }

    internal static Window Begin(int width, int height)
    {
        Statics.Reset();
        return new Window(width, height, "Bench", isHidden: true);
    }

    internal static void GoThere()
    {
        FrameLoop.Draw = null;                               // on the way there nobody looks
        Game.Start();
        Tap("Play");
        Measurements.StepUntil(static () => CoreServices.Get<ITheatreService>()?.ActiveStage is Stage { IsLoaded: true } && FlowManager.Instance.IsBusy == false && Scene.ByName("LoadingSea") is null);
        Tap(new Vector2(0.06f, 0.9f) * Display.Main.RenderingSize);     // the first friend
        for (int i = 0; i < 300; i++) FrameLoop.Step(1 / 60f);
    }

    private static void Tap(string name)
    {
        var button = Objects.Find(name)!;
        var middle = button.Transform is LayoutRect rect ? rect.ToWorld(new(rect.Rect.Center, 0)) : button.Transform.Position;
        Tap(button.InParents<Canvas>()!.Root.Camera!.WorldToScreen(middle).XY());
    }

    private static void Tap(Vector2 point)
    {
        Input.Devices.Touches[0] = point;
        FrameLoop.Step(1 / 60f);
        Input.Devices.Touches.Clear();
        FrameLoop.Step(1 / 60f);
    }
}
