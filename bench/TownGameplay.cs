using Desktop;
using Kestry.Proxies;
using Kestry.Vellox.Props;

namespace Bench;

/// <summary>
/// Saltmere Bay during normal play: the whole game, started from its first scene, with everything that happens in the
/// town. Needs a display, as <see cref="Rendering"/> does.
/// </summary>
public static class TownGameplay
{
    private static readonly bool s_isGpuDisabled = Environment.GetEnvironmentVariable("GALLIUM_NOOP") == "1";

    [Measure]
    public static void Frame()
    {
        Measure("High", 1280, 720, double.NaN);
        Measure("Low", 640, 360, s_isGpuDisabled ? double.NaN : 50);
    }

    /// <summary>
    /// Compares frames with and without the props of the town. The two are measured alternately, because other work on
    /// the machine slows down both.
    /// </summary>
    [Measure]
    public static void Props_overhead()
    {
        using var window = CreateWindow(1280, 720);
        EnterTown();
        Quality.Set(Quality.Find("High"));
        if (s_isGpuDisabled) FrameLoop.Draw = window.Painter.Draw;
        var proxies = Objects.Find("Things")!.AllInChildren<ObjectProxy>()
            .Concat(Objects.FindActive<AdventureModePropProxy>())
            .Distinct();
        var props = proxies
            .SelectMany(static proxy => proxy.Transform.Children)
            .Select(static child => child.Object)
            .Where(static prop => prop.ActiveInHierarchy)
            .ToArray();
        List<double> with = [], without = [];
        for (int round = 0; round < Measurements.Times(6) * 2; round++)
        {
            bool isWithProps = round % 2 == 1;
            foreach (var prop in props) prop.SetActive(isWithProps);
            var (milliseconds, _) = Measurements.Time(static () => FrameLoop.Step(1 / 60f), times: 200, warmUp: 100);
            (isWithProps ? with : without).Add(milliseconds);
        }
        Measurements.Report("town: props, count", props.Length, "", double.NaN);
        double overhead = with.Order().ElementAt(with.Count / 2) - without.Order().ElementAt(without.Count / 2);
        var rendering = s_isGpuDisabled ? "CPU only" : "not rendered";
        Measurements.Report($"town: overhead of its props ({rendering})", overhead, "ms", 1);
    }

    private static void Measure(string level, int width, int height, double bound)
    {
        using var window = CreateWindow(width, height);
        var draw = FrameLoop.Draw;
        EnterTown();

        Quality.Set(Quality.Find(level));
        FrameLoop.Draw = s_isGpuDisabled ? window.Painter.Draw : draw;
        int times = s_isGpuDisabled ? 1000 : 100;
        int warmUp = s_isGpuDisabled ? 600 : 150;
        var (milliseconds, bytes) = Measurements.Time(static () => FrameLoop.Step(1 / 60f), times, warmUp);
        var name = $"town: gameplay at {level} {width}x{height}{(s_isGpuDisabled ? " (CPU only)" : "")}";
        Measurements.Report(name, milliseconds, "ms", bound);
        double cpuTime = Measurements.CpuTime(static () => FrameLoop.Step(1 / 60f), times: 100);
        Measurements.Report(name + ", CPU time", cpuTime, "ms", double.NaN);
        // Most frames allocate nothing; the others start speech, or the movement of an NPC.
        Measurements.Report(name + ", allocated", bytes, "bytes", 500);
        Measurements.Report(name + ", draws", window.Painter.Draws, "draws", double.NaN);
        Measurements.Report(name + ", triangles", window.Painter.Triangles, "triangles", double.NaN);
    }

    internal static Window CreateWindow(int width, int height)
    {
        Statics.Reset();
        return new Window(width, height, "Bench", isHidden: true);
    }

    internal static Driver EnterTown()
    {
        FrameLoop.Draw = null;                               // no rendering on the way to the town
        var driver = new Driver();
        driver.StartIn("SaltmereBay", "Tansy");
        driver.Step(Measurements.Times(300));
        return driver;
    }
}
