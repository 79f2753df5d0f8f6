using Desktop;

namespace Bench;

/// <summary>
/// Renders the square of Saltmere Bay with eight Trotlings. Needs a display: <c>xvfb-run -a dotnet run -c Release
/// --project bench -- Rendering</c>. With <c>GALLIUM_NOOP=1</c> in the environment, the graphics driver ignores all
/// drawing, so that only the engine's own CPU time is measured.
/// </summary>
public static class Rendering
{
    private static readonly bool s_isGpuDisabled = Environment.GetEnvironmentVariable("GALLIUM_NOOP") == "1";

    [Measure]
    public static void Town_scenery()
    {
        if (s_isGpuDisabled)
        {
            Measure("High", 1280, 720, 1.5);
            return;
        }
        // These limits are for software rendering, whose timings vary by half from day to day.
        Measure("High", 1280, 720, 45);
        Measure("Medium", 1280, 720, double.NaN);
        Measure("Low", 1280, 720, 33);
        Measure("Low", 640, 360, 50);
    }

    private static void Measure(string level, int width, int height, double bound)
    {
        Statics.Reset();
        Quality.Set(Quality.Find(level));
        FrameLoop.WaitsForWork = true;
        using var window = new Window(width, height, "Bench", isHidden: true);
        var crowd = CreateScene();
        // Skips the presentation of the frame, which copies the image in software if there is no GPU.
        if (s_isGpuDisabled) FrameLoop.Draw = window.Painter.Draw;
        int times = s_isGpuDisabled ? 1000 : 30;
        int warmUp = s_isGpuDisabled ? 300 : 20;
        var (milliseconds, bytes) = Measurements.Time(Frame, times, warmUp);
        var name = $"rendering: town at {level} {width}x{height}{(s_isGpuDisabled ? " (CPU only)" : "")}";
        Measurements.Report(name, milliseconds, "ms", bound);
        Measurements.Report(name + ", CPU time", Measurements.CpuTime(Frame, times: 60), "ms", double.NaN);
        // The components of the town allocate memory in a few frames.
        Measurements.Report(name + ", allocated", bytes, "bytes", 50);
        Measurements.Report(name + ", draws", window.Painter.Draws, "draws", 300);
        Measurements.Report(name + ", triangles", window.Painter.Triangles, "triangles", double.NaN);

        void Frame()
        {
            float pitch = 0.1f * MathF.Sin(FrameLoop.FrameCount * 0.1f);
            foreach (var bones in crowd)
                foreach (var bone in bones) bone.LocalRotation = Quaternion.CreateFromYawPitchRoll(0, pitch, 0);
            FrameLoop.Step(1 / 60f);
        }
    }

    private static Transform[][] CreateScene()
    {
        new Driver().Load("SaltmereBayScenery");
        Objects.New("Light").Add<SceneLighting>();
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.LocalRotation = Maths.FromEuler(36, 0, 0);
        camera.Transform.LocalPosition = new Vector3(0, 0.9f, -1) - camera.Transform.Forward * 16;

        string[] hairstyles = ["coils", "brush", "ribbons", "feathers", "pompoms", "feathers", "brush", "coils"];
        var crowd = new Transform[hairstyles.Length][];
        for (int i = 0; i < hairstyles.Length; i++)
        {
            var kind = i % 2 == 0 ? "mare" : "stallion";
            var body = Objects.Copy(Resources.Load<SceneObject>($"Models/Crowd/{kind}")!);
            body.Transform.LocalPosition = new(MathF.Sin(i) * 3, 0, MathF.Cos(i) * 3 - 1);
            body.Transform.LocalEuler = new(0, i * 50, 0);
            foreach (var part in (string[])[hairstyles[i], "tail_plume", "kerchief"])
            {
                var attachment = Resources.Load<SceneObject>($"Models/Crowd/{kind}-{part}")!;
                Objects.Copy(attachment, body.Transform);
            }
            var bones = body.AllInChildren<Transform>().Where(t => t.Parent is not null && t.Object.Name.Contains('.'));
            crowd[i] = [.. bones];
        }
        return crowd;
    }
}
