using System.Text.Json;

namespace Gallery;

/// <summary>Puts what is to be seen on stage, and a camera before it.</summary>
internal sealed class Exhibit(CommandLineOptions wishes)
{
    public bool Show(string what)
    {
        if (File.Exists(what)) Place(Read(what));
        else if (Resources.Load<SceneObject>(what) is { } template) Place(template);
        else if (!Load(what)) return false;
        if (SceneLighting.Current is null) Objects.New("Light").Add<SceneLighting>();
        return true;
    }

    // ---- Templates ----

    private void Place(SceneObject template)
    {
        if (template.Transform is LayoutRect)
        {
            PlaceOnCanvas(template);
            return;
        }
        var shown = Objects.Copy(template);
        if (shown.Get<Model>() is not null || wishes.Has("turn")) shown.Transform.LocalEuler = new(0, 180 - wishes.Number("turn", 20), 0);
        foreach (var part in wishes.Text("with", "").Split(',', StringSplitOptions.RemoveEmptyEntries))
            if (Resources.Load<SceneObject>(part) is { } worn) Objects.Copy(worn, shown.Transform);
            else Console.Error.WriteLine($"there is no {part}");
        Dye(shown);
        Pose(shown, wishes.Text("clip", "Idle"), wishes.Number("time", 0));

        var bounds = BoundsOf(shown);
        bool isProp = bounds.Size.Length() < 8;
        if (isProp && Resources.Load<SceneObject>("Models/floor") is { } floor) Objects.Copy(floor);
        if (isProp && shown.InChildren<SkinnedRenderer>() is null && Resources.Load<SceneObject>("Models/tansy") is { } tansy)
        {
            var friend = Objects.Copy(tansy, new(bounds.Min.X - 0.9f, 0, -0.3f), Maths.FromEuler(0, 150, 0));
            bounds = bounds.Including(BoundsOf(friend));
        }
        var camera = AddCamera();
        Frame(camera, bounds, wishes.Number("pitch", isProp ? 24 : 30), wishes.Number("heading", 0), wishes.Number("far", 0));
        if (wishes.Has("at")) LookAt(camera, wishes.Number("far", 16));
    }

    private static void PlaceOnCanvas(SceneObject template)
    {
        var camera = AddCamera();
        (camera.Orthographic, camera.Background, camera.Transform.LocalPosition) = (true, new Color32(0xEF, 0xE2, 0xCB, 255), new(0, 0, -600));
        var sheet = Objects.New("Canvas", layoutRectangle: true);
        var canvas = sheet.Add<Canvas>();
        (canvas.Mode, canvas.Camera) = (RenderMode.ScreenCamera, camera);
        sheet.Add<CanvasScaler>();
        Objects.Copy(template, sheet.Transform);
    }

    private void Dye(SceneObject shown)
    {
        if (!wishes.Has("dye")) return;
        string[] places = ["_Coat", "_Mane", "_Cloth"];
        var tones = wishes.Text("dye", "").Split(',');
        foreach (var renderer in shown.AllInChildren<Renderer>())
            for (int i = 0; i < Math.Min(places.Length, tones.Length); i++)
                if (Color.TryParse(tones[i], out var tone)) renderer.Material?.Set(places[i], tone);
    }

    internal static void Pose(SceneObject shown, string clipName, float time)
    {
        if (shown.Get<Model>()?.Clips.FirstOrDefault(clip => clip.Name == clipName) is not { } clip) return;
        foreach (var track in clip.Tracks)
        {
            if (shown.Transform.Find(track.Path) is not { } moved) continue;
            var value = track.At(time);
            if (track.Property == "rotation") moved.LocalRotation = value.AsQuaternion();
            if (track.Property == "position") moved.LocalPosition = new(value.X, value.Y, value.Z);
        }
    }

    internal static Box BoundsOf(SceneObject shown) =>
        shown.AllInChildren<Renderer>().Select(renderer => renderer.WorldBounds).DefaultIfEmpty(new(shown.Transform.Position, Vector3.One)).Aggregate((a, b) => a.Including(b));

    // ---- Scenes and lists ----

    private bool Load(string scene)
    {
        if (!Files.All.Any(file => file.Kind == ".scene.json" && (file.Path == scene || file.Path == "Scenes/" + scene))) return false;
        var load = Scene.LoadAsync(scene);
        while (!load.IsDone) FrameLoop.Step(1 / 60f);
        var main = Camera.Main;
        if (Camera.All.Count == 0) main = AddCamera();
        if (main is not null && !main.Orthographic && (wishes.Has("at") || main.Transform.Position == default)) LookAt(main, wishes.Number("far", 16));
        return load.Scene is not null;
    }

    /// <summary>A list or a screenplay, wherever it lies.</summary>
    internal static JsonElement Read(string file)
    {
        using var document = JsonDocument.Parse(File.ReadAllBytes(file), new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true });
        return document.RootElement.Clone();
    }

    /// <summary>The artists' lists: {"models": [{"model", "at", "turn", "size"}]}.</summary>
    private void Place(JsonElement list)
    {
        var place = Objects.New("Place");
        place.IsStatic = true;
        foreach (var entry in list.GetProperty("models").EnumerateArray())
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
        LookAt(AddCamera(), wishes.Number("far", 16));
    }

    // ---- Cameras ----

    internal static Camera AddCamera()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.IsMain = true;
        return camera;
    }

    /// <summary>As the game looks at a spot of the ground.</summary>
    private void LookAt(Camera camera, float far)
    {
        var at = wishes.Numbers("at", "0,0");
        camera.Transform.Rotation = Maths.FromEuler(wishes.Number("pitch", 30), wishes.Number("heading", 0), 0);
        camera.Transform.Position = new Vector3(at[0], 0.9f, at[1]) - camera.Transform.Forward * far;
    }

    /// <summary>So that all of something is seen.</summary>
    internal static void Frame(Camera camera, Box bounds, float pitch, float heading, float far)
    {
        if (far <= 0) far = Math.Max(1, bounds.Size.Length() / 2 / MathF.Sin(camera.FieldOfView / 2 * Maths.ToRadians) * 0.85f);
        camera.Transform.Rotation = Maths.FromEuler(pitch, heading, 0);
        camera.Transform.Position = bounds.Center - camera.Transform.Forward * far;
    }
}
