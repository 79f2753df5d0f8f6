using System.Text.Json;
using Kestry;
using Kestry.Flow;

/// <summary>Plays an app without a window, as its program does. Its tests compile this file.</summary>
internal static class AppPlay
{
    /// <summary>Where the program remembers how fast it has found the machine: so it need not find out.</summary>
    private const string MeasuredSpeed = "5f0c2f6e-3d57-4a0b-9a53-2b7b8f0c61de";

    /// <summary>From the first line of the app to its first screen.</summary>
    /// <typeparam name="T">Any type of the app's own.</typeparam>
    public static void Start<T>(this Play play)
    {
        Open<T>();
        play.Begin();
        play.StepUntil(static () => !FlowManager.IsInstanceNull && FlowManager.Instance is { IsBusy: false, CurrentView: not null }, seconds: 30);
        play.Step(3);
    }

    public static void Begin(this Play play)
    {
        Preferences.Set(MeasuredSpeed, "20000000");
        StartHooks.Add();
        play.Load("0");
    }

    /// <param name="key">As "XML/Flow.xml" calls it.</param>
    public static void AwaitScreen(this Play play, string key)
    {
        play.StepUntil(() => FlowManager.Instance is { IsBusy: false, CurrentViewNode: { } view } && view.Key == key, seconds: 30);
        play.StepFor(0.15f);                                 // a finger that comes down sooner cannot mean it yet
    }

    /// <summary>Its code and its content count, and none of the game's. The build has written down where they are.</summary>
    public static void Open<T>()
    {
        KnownTypes.Add(typeof(T).Assembly);
        using var document = JsonDocument.Parse(File.ReadAllText(Path.ChangeExtension(typeof(T).Assembly.Location, ".runtimeconfig.json")));
        var options = document.RootElement.GetProperty("runtimeOptions").GetProperty("configProperties");
        Files.SharedFolders = options.GetProperty("SharedFolders").GetString()!.Split(Path.PathSeparator);
        Files.Root = options.GetProperty("Content").GetString()!;
    }
}
