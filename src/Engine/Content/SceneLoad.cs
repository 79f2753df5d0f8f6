namespace Engine;

/// <summary>
/// A request to load a scene. If the scene is not activated automatically, the request waits for <see cref="Activate"/>
/// once the file has been read.
/// </summary>
public sealed class SceneLoad : Operation
{
    private readonly LoadMode _mode;
    private Blueprint? _blueprint;
    private bool _isActivated;

    /// <param name="isReadNow">
    /// If true, the constructor blocks until the file has been read, so that the scene is loaded in the next frame.
    /// </param>
    internal SceneLoad(
        ContentResolver home,
        string nameOrIndex,
        LoadMode mode,
        bool activate,
        int priority = 0,
        bool isReadNow = false)
    {
        _mode = mode;
        BecomesActive = mode == LoadMode.Single;
        _isActivated = activate;
        if (Scenes.Find(home, nameOrIndex) is not { } file)
            FrameLoop.Post(() => Fail($"there is no scene \"{nameOrIndex}\"{Scenes.Hint(nameOrIndex)}"));
        else if (isReadNow)
        {
            var data = Resources.ReadScene(file);
            FrameLoop.Post(() => Take(data));
        }
        else
            FrameLoop.Work(() => Resources.ReadScene(file), Take, e => Fail(e.Message), priority);
    }

    /// <summary>
    /// Raised when the scene has been loaded, when loading has failed, or when the request begins to wait for
    /// <see cref="Activate"/>.
    /// </summary>
    internal event Action? Ready;
    internal bool HasFailed { get; private set; }

    /// <summary>Becomes true immediately before the objects of the scene are created.</summary>
    public bool HasObjects { get; private set; }
    /// <summary>
    /// If true, this scene becomes the active one, to which new objects are added. True by default for
    /// <see cref="LoadMode.Single"/>.
    /// </summary>
    /// <remarks>
    /// The scene is already active when its own objects wake, so objects that they create are added to it, too.
    /// </remarks>
    public bool BecomesActive { get; set; }
    /// <summary>Null until the scene is loaded. Remains null if there is no such scene.</summary>
    public Scene? Scene { get; private set; }
    public override float Progress => IsDone ? 1 : _blueprint is null ? 0 : 0.9f;

    public void Activate()
    {
        _isActivated = true;
        Enter();
    }

    private void Take(Blueprint? read)
    {
        if (read is null)
        {
            End();                                           // ReadScene has already logged why the scene can't be read
            return;
        }
        _blueprint = read;
        Enter();
        Guard.Raise(Ready);
    }

    private void Enter()
    {
        if (!_isActivated || _blueprint is null || IsDone) return;
        HasObjects = true;
        var (name, index) = Scenes.Identify(_blueprint.File);
        Scene = Engine.Scene.Enter(name, index, _blueprint.MakeRoots(), _mode, BecomesActive);
        Finish();
    }

    private void Fail(string reason)
    {
        Log.Error($"{reason}; nothing is loaded");
        End();
    }

    private void End()
    {
        HasFailed = true;
        Finish();
        Guard.Raise(Ready);
    }
}

/// <summary>
/// Finds scene files. The content file "Scenes/Build" lists the scenes of the game, one name per line. The game begins
/// with the first of them.
/// </summary>
internal static class Scenes
{
    private const StringSplitOptions SplitOptions =
        StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries;

    private static string[] Built => Resources.Load<TextAsset>("Scenes/Build")?.Text.Split('\n', SplitOptions) ?? [];

    public static ContentFile? Find(ContentResolver home, string nameOrIndex)
    {
        bool isIndex = int.TryParse(nameOrIndex, out int index) && index >= 0 && index < Built.Length;
        var name = isIndex ? Built[index] : nameOrIndex;
        return home.At(name).Concat(home.At("Scenes/" + name)).FirstOrDefault(file => file.Kind == ".scene.json");
    }

    /// <summary>Returns a hint for an error message about a missing scene.</summary>
    public static string Hint(string name)
    {
        if (Files.All.FirstOrDefault(IsMeant) is { } other)
            return $" ({other} exists, but scenes are called \"Scenes/{name}.scene.json\")";
        var scenes = Files.All.Where(static file => file.Kind == ".scene.json");
        return Spelling.Hint(name, scenes.Select(static file => Path.GetFileName(file.Path)));

        bool IsMeant(ContentFile file) =>
            file.Path == "Scenes/" + name || file.Kind == ".scene.json" && Path.GetFileName(file.Path) == name;
    }

    public static (string Name, int Index) Identify(ContentFile file)
    {
        var name = Path.GetFileName(file.Path);
        return (name, Array.IndexOf(Built, name));
    }
}
