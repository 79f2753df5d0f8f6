using Kestry.Cameras;
using Kestry.Tagging;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Progression;

namespace Bench;

/// <summary>What a trail costs that lies there, and what flies from it into the bar.</summary>
public static class ShimmerFigures
{
    [Measure]
    public static void Forty_on_the_ground_and_ten_in_flight()
    {
        KnownTypes.Add(typeof(Tag).Assembly, typeof(Shimmer).Assembly);
        CameraManager.Init();
        Objects.New("View").Add<Camera>().IsMain = true;
        var overlay = Objects.New("ShimmerCamera").Add<Camera>();
        (overlay.Orthographic, overlay.OrthographicSize, overlay.Depth) = (true, 4.3f, 5);
        CameraTags.ShimmerCamera.Add(overlay.Object);
        var screen = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        (screen.Mode, screen.Camera) = (RenderMode.ScreenCamera, CameraManager.Instance.GUICamera);
        Objects.Copy(Resources.Load<SceneObject>("Interface/ShimmerBar")!, screen.Transform);
        var (empty, _) = Measurements.Time(Frame);

        var template = Resources.Load<SceneObject>("Tokens/Shimmer")!;
        List<Shimmer> all = [.. Enumerable.Range(0, 50).Select(i => Objects.Copy(template, new Vector3(i % 10, 0, i / 10 + 10), Quaternion.Identity).Need<Shimmer>())];
        var (lying, garbage) = Measurements.Time(Frame);
        Measurements.Report("shimmer: 50 on the ground", lying - empty, "ms", 0.2);
        Measurements.Report("shimmer: garbage of that frame", garbage, "bytes", 0);
        foreach (var shimmer in all.Take(10)) shimmer.Collect(false);
        var (flying, more) = Measurements.Time(Frame, times: 40, warmUp: 10);
        Measurements.Report("shimmer: 40 on the ground, 10 in flight", flying - empty, "ms", 0.2);
        Measurements.Report("shimmer: garbage of that frame", more, "bytes", 0);
    }

    private static void Frame() => FrameLoop.Step(1 / 60f);
}
