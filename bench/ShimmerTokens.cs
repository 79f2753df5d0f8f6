using Kestry.Cameras;
using Kestry.Tagging;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Progression;

namespace Bench;

/// <summary>
/// Measures how much shimmer slows down a frame, while it lies on the ground and while it flies into the bar.
/// </summary>
public static class ShimmerTokens
{
    [Measure]
    public static void Forty_on_the_ground_and_ten_in_flight()
    {
        CameraManager.Init();
        Objects.New("View").Add<Camera>().IsMain = true;
        var overlay = Objects.New("ShimmerCamera").Add<Camera>();
        (overlay.Orthographic, overlay.OrthographicSize, overlay.Depth) = (true, 4.3f, 5);
        CameraTags.ShimmerCamera.Add(overlay.Object);
        var canvas = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        (canvas.Mode, canvas.Camera) = (RenderMode.ScreenCamera, CameraManager.Instance.GUICamera);
        Objects.Copy(Resources.Load<SceneObject>("Interface/ShimmerBar")!, canvas.Transform);
        var (empty, _) = Measurements.Time(Frame);

        var template = Resources.Load<SceneObject>("Tokens/Shimmer")!;
        var tokens = new List<Shimmer>();
        for (int i = 0; i < 50; i++)
        {
            var token = Objects.Copy(template, new Vector3(i % 10, 0, i / 10 + 10), Quaternion.Identity);
            tokens.Add(token.Need<Shimmer>());
        }
        var (onGround, bytesOnGround) = Measurements.Time(Frame);
        Measurements.Report("shimmer: 50 on the ground", onGround - empty, "ms", 0.2);
        Measurements.Report("shimmer: 50 on the ground, allocated", bytesOnGround, "bytes", 0);
        foreach (var token in tokens.Take(10)) token.Collect(false);
        var (inFlight, bytesInFlight) = Measurements.Time(Frame, times: 40, warmUp: 10);
        Measurements.Report("shimmer: 40 on the ground and 10 in flight", inFlight - empty, "ms", 0.2);
        Measurements.Report("shimmer: 10 in flight, allocated", bytesInFlight, "bytes", 0);
    }

    private static void Frame() => FrameLoop.Step(1 / 60f);
}
