using Desktop;

namespace Bench;

/// <summary>
/// The square of Saltmere Bay with eight Trotlings. Needs a screen: "xvfb-run -a dotnet run -c Release --project bench -- Picture". With
/// GALLIUM_NOOP=1 in the environment the graphics card costs nothing, and what is left is our own share.
/// </summary>
public static class Picture
{
    private static readonly bool isOurShare = Environment.GetEnvironmentVariable("GALLIUM_NOOP") == "1";

    [Measure]
    public static void Town()
    {
        if (isOurShare) Measure("High", 1280, 720, 1.5);
        else                                                 // there is no graphics card here, and what the processor takes varies by half from day to day
            foreach (var (level, width, height, most) in ((string, int, int, double)[])[("High", 1280, 720, 45), ("Medium", 1280, 720, double.NaN), ("Low", 1280, 720, 33), ("Low", 640, 360, 50)])
                Measure(level, width, height, most);
    }

    private static void Measure(string level, int width, int height, double most)
    {
        Statics.Reset();
        Quality.Set(Quality.Find(level));
        FrameLoop.WaitsForWork = true;
        using var window = new Window(width, height, "Bench", isHidden: true);
        var crowd = Arrange();
        // What brings the picture to the screen copies it, where there is no card that would.
        if (isOurShare) FrameLoop.Draw = window.Painter.Draw;
        var (milliseconds, bytes) = Measurements.Time(Frame, times: isOurShare ? 1000 : 30, warmUp: isOurShare ? 300 : 20);
        var name = $"Picture.Town {level} {width}x{height}{(isOurShare ? " our share" : "")}";
        Measurements.Report(name, milliseconds, "ms", most);
        Measurements.Report(name, Measurements.Work(Frame, times: 60), "ms work", double.NaN);
        Measurements.Report(name, bytes, "bytes", 30);          // 0 alone; what was measured before may have services that still tick
        Measurements.Report(name, window.Painter.Draws, "draws", 300);
        Measurements.Report(name, window.Painter.Triangles, "triangles", double.NaN);

        void Frame()
        {
            foreach (var bones in crowd)
                foreach (var bone in bones) bone.LocalRotation = Quaternion.CreateFromYawPitchRoll(0, 0.1f * MathF.Sin(FrameLoop.FrameCount * 0.1f), 0);
            FrameLoop.Step(1 / 60f);
        }
    }

    private static Transform[][] Arrange()
    {
        var load = Scene.LoadAsync("SaltmereBayScenery");
        Measurements.StepUntil(() => load.IsDone);
        Objects.New("Light").Add<SceneLighting>();
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.LocalRotation = Maths.FromEuler(36, 0, 0);
        camera.Transform.LocalPosition = new Vector3(0, 0.9f, -1) - camera.Transform.Forward * 16;

        string[] hair = ["coils", "brush", "ribbons", "feathers", "pompoms", "feathers", "brush", "coils"];
        var crowd = new Transform[hair.Length][];
        for (int i = 0; i < hair.Length; i++)
        {
            var kind = i % 2 == 0 ? "mare" : "stallion";
            var body = Objects.Copy(Resources.Load<SceneObject>($"Models/Crowd/{kind}")!);
            body.Transform.LocalPosition = new(MathF.Sin(i) * 3, 0, MathF.Cos(i) * 3 - 1);
            body.Transform.LocalEuler = new(0, i * 50, 0);
            foreach (var part in (string[])[hair[i], "tail_plume", "kerchief"]) Objects.Copy(Resources.Load<SceneObject>($"Models/Crowd/{kind}-{part}")!, body.Transform);
            crowd[i] = [.. body.AllInChildren<Transform>().Where(t => t.Parent is not null && t.Object.Name.Contains('.'))];
        }
        return crowd;
    }
}
