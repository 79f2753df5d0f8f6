using System.Text.Json;

namespace Gallery;

/// <summary>Creates the objects to draw, and a camera that shows them.</summary>
internal sealed class SceneBuilder(CommandLine options)
{
    /// <summary>Creates a template, a scene or a list of models.</summary>
    /// <remarks>Returns false if there is nothing with that name.</remarks>
    public bool Add(string nameOrFile)
    {
        if (File.Exists(nameOrFile)) Place(Read(nameOrFile));
        else if (Resources.Load<SceneObject>(nameOrFile) is { } template) Place(template);
        else if (!Load(nameOrFile)) return false;
        if (SceneLighting.Current is null) Objects.New("Light").Add<SceneLighting>();
        return true;
    }

    // ---- Templates ----

    /// <summary>Copies a template and makes the copy visible.</summary>
    /// <remarks>The templates of props are inactive: in the game, a proxy activates the copy.</remarks>
    internal static SceneObject Copy(SceneObject template)
    {
        var copy = Objects.Copy(template);
        copy.SetActive(true);
        return copy;
    }

    private void Place(SceneObject template)
    {
        if (template.Transform is LayoutRect)
        {
            PlaceOnCanvas(template);
            return;
        }
        var model = Copy(template);
        if (model.Get<Model>() is not null || options.Has("--turn"))
            model.Transform.LocalEuler = new(0, 180 - options.Number("--turn", 20), 0);
        foreach (var part in options.Text("--with", "").Split(',', StringSplitOptions.RemoveEmptyEntries))
            if (Resources.Load<SceneObject>(part) is { } attachment) Objects.Copy(attachment, model.Transform);
            else Console.Error.WriteLine($"There is no model or template \"{part}\"");
        ApplyDyes(model);
        Pose(model, options.Text("--clip", "Idle"), options.Number("--time", 0));

        var bounds = BoundsOf(model);
        bool isProp = bounds.Size.Length() < 8;
        if (isProp && Resources.Load<SceneObject>("Models/floor") is { } floor) Objects.Copy(floor);
        if (isProp && model.InChildren<SkinnedRenderer>() is null && Resources.Load<SceneObject>("Models/tansy") is { } tansy)
        {
            var character = Objects.Copy(tansy, new(bounds.Min.X - 0.9f, 0, -0.3f), Maths.FromEuler(0, 150, 0));
            bounds = bounds.Including(BoundsOf(character));
        }
        var camera = AddCamera();
        Frame(camera, bounds, options.Number("--pitch", isProp ? 24 : 30), options.Number("--heading", 0), options.Number("--far", 0));
        if (options.Has("--at")) LookAt(camera, options.Number("--far", 16));
    }

    private static void PlaceOnCanvas(SceneObject template)
    {
        var camera = AddCamera();
        camera.Orthographic = true;
        camera.Background = new Color32(0xEF, 0xE2, 0xCB, 255);
        camera.Transform.LocalPosition = new(0, 0, -600);
        var canvasObject = Objects.New("Canvas", layoutRectangle: true);
        var canvas = canvasObject.Add<Canvas>();
        (canvas.Mode, canvas.Camera) = (RenderMode.ScreenCamera, camera);
        canvasObject.Add<CanvasScaler>();
        Objects.Copy(template, canvasObject.Transform);
    }

    private void ApplyDyes(SceneObject model)
    {
        if (!options.Has("--dye")) return;
        string[] properties = ["_Coat", "_Mane", "_Cloth"];
        var colors = options.Text("--dye", "").Split(',');
        foreach (var renderer in model.AllInChildren<Renderer>())
            for (int i = 0; i < Math.Min(properties.Length, colors.Length); i++)
                if (Color.TryParse(colors[i], out var color)) renderer.Material?.Set(properties[i], color);
    }

    internal static void Pose(SceneObject model, string clipName, float time)
    {
        if (model.Get<Model>()?.Clips.FirstOrDefault(clip => clip.Name == clipName) is not { } clip) return;
        foreach (var track in clip.Tracks)
        {
            if (model.Transform.Find(track.Path) is not { } bone) continue;
            var value = track.At(time);
            if (track.Property == "rotation") bone.LocalRotation = value.AsQuaternion();
            if (track.Property == "position") bone.LocalPosition = new(value.X, value.Y, value.Z);
        }
    }

    internal static Box BoundsOf(SceneObject model) =>
        model.AllInChildren<Renderer>()
            .Select(static renderer => renderer.WorldBounds)
            .DefaultIfEmpty(new(model.Transform.Position, Vector3.One))
            .Aggregate(static (a, b) => a.Including(b));

    // ---- Scenes and lists ----

    private bool Load(string scene)
    {
        if (!Files.All.Any(file => file.Kind == ".scene.json" && (file.Path == scene || file.Path == "Scenes/" + scene))) return false;
        var load = Scene.LoadAsync(scene);
        while (!load.IsDone) FrameLoop.Step(1 / 60f);
        var main = Camera.Main;
        if (Camera.All.Count == 0) main = AddCamera();
        if (main is { Orthographic: false } && (options.Has("--at") || main.Transform.Position == default))
            LookAt(main, options.Number("--far", 16));
        return load.Scene is not null;
    }

    /// <summary>Reads a JSON file outside the content, such as a list of models or a screenplay.</summary>
    internal static JsonElement Read(string file)
    {
        var syntax = new JsonDocumentOptions { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };
        using var document = JsonDocument.Parse(File.ReadAllBytes(file), syntax);
        return document.RootElement.Clone();
    }

    /// <summary>
    /// Places models from a list that the tools in <c>art</c> have written: {"models": [{"model", "at", "turn",
    /// "size"}]}.
    /// </summary>
    private void Place(JsonElement list)
    {
        var root = Objects.New("Place");
        root.IsStatic = true;
        foreach (var entry in list.GetProperty("models").EnumerateArray())
        {
            var path = entry.GetProperty("model").GetString()!;
            if (Resources.Load<SceneObject>(path) is not { } template)
            {
                Console.Error.WriteLine($"There is no model \"{path}\"");
                continue;
            }
            var at = entry.GetProperty("at").EnumerateArray().Select(n => n.GetSingle()).ToArray();
            var copy = Objects.Copy(template, root.Transform);
            copy.Transform.LocalPosition = new(at[0], at[1], at[2]);
            copy.Transform.LocalEuler = new(0, entry.TryGetProperty("turn", out var turn) ? turn.GetSingle() : 0, 0);
            copy.Transform.LocalScale = new(entry.TryGetProperty("size", out var size) ? size.GetSingle() : 1);
        }
        LookAt(AddCamera(), options.Number("--far", 16));
    }

    // ---- Cameras ----

    internal static Camera AddCamera()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.IsMain = true;
        return camera;
    }

    /// <summary>Looks at a position on the ground, from the same angle as the camera of the game.</summary>
    private void LookAt(Camera camera, float distance)
    {
        var at = options.Numbers("--at", "0,0");
        camera.Transform.Rotation = Maths.FromEuler(options.Number("--pitch", 30), options.Number("--heading", 0), 0);
        camera.Transform.Position = new Vector3(at[0], 0.9f, at[1]) - camera.Transform.Forward * distance;
    }

    /// <summary>Places the camera so that the whole bounding box is visible.</summary>
    /// <param name="distance">In metres. If it is 0, the distance depends on the size of the box.</param>
    internal static void Frame(Camera camera, Box bounds, float pitch, float heading, float distance)
    {
        if (distance <= 0)
        {
            float radius = bounds.Size.Length() / 2;
            distance = Math.Max(1, radius / MathF.Sin(camera.FieldOfView / 2 * Maths.ToRadians) * 0.85f);
        }
        camera.Transform.Rotation = Maths.FromEuler(pitch, heading, 0);
        camera.Transform.Position = bounds.Center - camera.Transform.Forward * distance;
    }
}
