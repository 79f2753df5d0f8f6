namespace Engine;

/// <summary>A scene on its way. With "activate" off it waits, read and ready, until <see cref="Activate"/>.</summary>
public sealed class SceneLoad : Operation
{
    private readonly LoadMode mode;
    private Blueprint? blueprint;
    private bool mayEnter;

    /// <summary>It stands, waits to be activated, or has failed.</summary>
    internal event Action? Ready;
    internal bool HasFailed { get; private set; }

    /// <summary>Its objects wake, or have woken.</summary>
    public bool HasObjects { get; private set; }
    /// <summary>New objects join it, also those that its own ones make as they wake. One that comes alone does so anyway.</summary>
    public bool BecomesActive { get; set; }
    /// <summary>None before it stands, and none when there is no such scene.</summary>
    public Scene? Scene { get; private set; }
    public override float Progress => IsDone ? 1 : blueprint is null ? 0 : 0.9f;

    /// <param name="isReadNow">The caller waits for the file, so that the scene stands with the next frame.</param>
    internal SceneLoad(ContentHome home, string nameOrIndex, LoadMode mode, bool activate, int priority = 0, bool isReadNow = false)
    {
        this.mode = mode;
        BecomesActive = mode == LoadMode.Single;
        mayEnter = activate;
        if (Scenes.Find(home, nameOrIndex) is not { } file) FrameLoop.Post(() => Fail($"there is no scene \"{nameOrIndex}\"{Scenes.Hint(nameOrIndex)}"));
        else if (isReadNow)
        {
            var data = Resources.ReadScene(file);
            FrameLoop.Post(() => Take(data));
        }
        else FrameLoop.Work(() => Resources.ReadScene(file), Take, e => Fail(e.Message), priority);
    }

    public void Activate()
    {
        mayEnter = true;
        Enter();
    }

    private void Take(Blueprint? read)
    {
        if (read is null)
        {
            End();                                           // why, its reader has told
            return;
        }
        blueprint = read;
        Enter();
        Guard.Raise(Ready);
    }

    private void Enter()
    {
        if (!mayEnter || blueprint is null || IsDone) return;
        HasObjects = true;
        var (name, index) = Scenes.Identify(blueprint.File);
        Scene = Engine.Scene.Enter(name, index, blueprint.MakeRoots(), mode, BecomesActive);
        Finish();
    }

    private void Fail(string why)
    {
        Log.Error($"{why}; nothing is loaded");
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
/// The scene files. Those in "Scenes/Build" (one name a line) are the ones that the program is built with, in that order; the first one
/// is where it begins.
/// </summary>
internal static class Scenes
{
    private static string[] Built => Resources.Load<TextAsset>("Scenes/Build")?.Text.Split('\n', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries) ?? [];

    public static ContentFile? Find(ContentHome home, string nameOrIndex)
    {
        var name = int.TryParse(nameOrIndex, out int index) && index >= 0 && index < Built.Length ? Built[index] : nameOrIndex;
        return home.At(name).Concat(home.At("Scenes/" + name)).FirstOrDefault(file => file.Kind == ".scene.json");
    }

    /// <summary>For a message about a scene that is not there.</summary>
    public static string Hint(string name) => Files.All.FirstOrDefault(file => file.Path == "Scenes/" + name || file.Kind == ".scene.json" && Path.GetFileName(file.Path) == name) is { } other
        ? $" ({other} is there, but scenes are called \"Scenes/{name}.scene.json\")"
        : Spelling.Hint(name, Files.All.Where(static file => file.Kind == ".scene.json").Select(static file => Path.GetFileName(file.Path)));

    public static (string Name, int Index) Identify(ContentFile file)
    {
        var name = Path.GetFileName(file.Path);
        return (name, Array.IndexOf(Built, name));
    }
}
