using System.Globalization;
using System.Text.Json;
using Desktop;

namespace Gallery;

internal static class Picture
{
    public static void Take(string what, string path, Dictionary<string, string> options)
    {
        string Option(string name, string otherwise) => options.GetValueOrDefault(name, otherwise);
        float[] Numbers(string name, string otherwise) => [.. Option(name, otherwise).Split(',', 'x').Select(n => float.Parse(n, CultureInfo.InvariantCulture))];

        KnownTypes.Add(typeof(Kestry.Core.CoreServices).Assembly);
        FrameLoop.BecomeMainThread();
        FrameLoop.WaitsForWork = true;
        var size = Numbers("size", "1280x720");
        using var window = new Window((int)size[0], (int)size[1], "Gallery", isHidden: true);
        Quality.Set(Quality.Find(Option("level", "High")));

        float far = 16;
        Vector3 target = default;
        if (what.EndsWith(".json", StringComparison.Ordinal)) Arrange(what);
        else if (Resources.Load<SceneObject>(what) is { } template)
        {
            var shown = Objects.Copy(template);
            shown.Transform.LocalEuler = new(0, 180 - float.Parse(Option("turn", "20"), CultureInfo.InvariantCulture), 0);
            Pose(shown, Option("clip", "Idle"), float.Parse(Option("time", "0"), CultureInfo.InvariantCulture));
            var bounds = shown.AllInChildren<Renderer>().Select(r => r.WorldBounds).Aggregate((a, b) => a.Including(b));
            far = Math.Max(5, bounds.Size.Length() * 2.4f);
            target = bounds.Center;
            if (Resources.Load<SceneObject>("Models/props/floor") is { } floor) Objects.Copy(floor);
        }
        else
        {
            var load = Scene.LoadAsync(what);
            while (!load.IsDone) FrameLoop.Step(1 / 60f);
        }
        if (Mood.Current is null) Objects.New("Mood").Add<Mood>();

        var at = Numbers("at", $"{target.X},{target.Z}");
        far = float.Parse(Option("far", far.ToString(CultureInfo.InvariantCulture)), CultureInfo.InvariantCulture);
        var turn = Maths.FromEuler(float.Parse(Option("pitch", "36"), CultureInfo.InvariantCulture), float.Parse(Option("heading", "0"), CultureInfo.InvariantCulture), 0);
        if (Camera.Main is null)
        {
            var camera = Objects.New("Camera").Add<Camera>();
            camera.IsMain = true;
            camera.Transform.LocalRotation = turn;
            camera.Transform.LocalPosition = new Vector3(at[0], target.Y == 0 ? 0.9f : target.Y, at[1]) - camera.Transform.Forward * far;
        }
        for (int i = 0; i < int.Parse(Option("frames", "3"), CultureInfo.InvariantCulture); i++) FrameLoop.Step(1 / 60f);
        long begin = System.Diagnostics.Stopwatch.GetTimestamp();
        FrameLoop.Step(1 / 60f);
        var picture = new Texture();
        Painter.Current.Read(null, picture);
        File.WriteAllBytes(path, picture.EncodePng());
        Console.Out.WriteLine($"{path}: {window.Painter.Draws} draws, {window.Painter.Triangles} triangles, {System.Diagnostics.Stopwatch.GetElapsedTime(begin).TotalMilliseconds:0} ms");
    }

    /// <summary>The artists' lists: {"models": [{"model", "at", "turn", "size"}]}.</summary>
    private static void Arrange(string file)
    {
        using var list = JsonDocument.Parse(File.ReadAllBytes(file), new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true });
        var place = Objects.New("Place");
        place.IsStatic = true;
        foreach (var entry in list.RootElement.GetProperty("models").EnumerateArray())
        {
            var path = entry.GetProperty("model").GetString()!;
            if (Resources.Load<SceneObject>(path) is not { } template)
            {
                Console.Error.WriteLine($"there is no {path}");
                continue;
            }
            var at = entry.GetProperty("at").EnumerateArray().Select(n => n.GetSingle()).ToArray();
            var placed = Objects.Copy(template, place.Transform);
            placed.Transform.LocalPosition = new(at[0], at[1], at[2]);
            placed.Transform.LocalEuler = new(0, entry.TryGetProperty("turn", out var turn) ? turn.GetSingle() : 0, 0);
            placed.Transform.LocalScale = new(entry.TryGetProperty("size", out var size) ? size.GetSingle() : 1);

        }
    }

    private static void Pose(SceneObject shown, string clipName, float time)
    {
        if (shown.Get<Model>()?.Clips.FirstOrDefault(clip => clip.Name == clipName) is not { } clip) return;
        foreach (var track in clip.Tracks)
        {
            if (shown.Transform.Find(track.Path) is not { } moved) continue;
            int key = Math.Max(0, Array.FindLastIndex(track.Times, t => t <= time));
            var value = track.Values[key];
            if (track.Property == "rotation") moved.LocalRotation = new(value.X, value.Y, value.Z, value.W);
            if (track.Property == "position") moved.LocalPosition = new(value.X, value.Y, value.Z);
        }
    }
}
