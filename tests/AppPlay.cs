using System.Text.Json;
using Kestry;
using Kestry.Flow;

/// <summary>Starts an app in the same way as its own program, but without a window.</summary>
/// <remarks>The app's test project compiles this file.</remarks>
internal static class AppPlay
{
    /// <summary>ID under which the graphics benchmark saves its result.</summary>
    /// <remarks>A saved result keeps the benchmark from running in each test.</remarks>
    private const string BenchmarkResultKey = "5f0c2f6e-3d57-4a0b-9a53-2b7b8f0c61de";

    /// <summary>Starts the app and waits for its first view.</summary>
    /// <typeparam name="T">Any type from the assembly of the app.</typeparam>
    public static void Start<T>(this Play play)
    {
        Open<T>();
        play.Begin();
        play.StepUntil(
            () => !FlowManager.IsInstanceNull && FlowManager.Instance is { IsBusy: false, CurrentView: not null },
            seconds: 30);
        play.Step(3);
    }

    public static void Begin(this Play play)
    {
        Preferences.Set(BenchmarkResultKey, "20000000");
        StartHooks.Add();
        play.Load("0");
    }

    /// <param name="key">The key of the view in "XML/Flow.xml".</param>
    public static void AwaitView(this Play play, string key)
    {
        play.StepUntil(
            () => FlowManager.Instance is { IsBusy: false, CurrentViewNode: { } view } && view.Key == key,
            seconds: 30);
        play.StepFor(0.15f);                                 // touches that begin earlier are ignored
    }

    /// <summary>
    /// Loads the code and the content of the app, but not those of the game. The build has written the paths of the
    /// content folders to the app's <c>runtimeconfig.json</c>.
    /// </summary>
    public static void Open<T>()
    {
        KnownTypes.Add(typeof(T).Assembly);
        using var document = JsonDocument.Parse(File.ReadAllText(Path.ChangeExtension(typeof(T).Assembly.Location, ".runtimeconfig.json")));
        var options = document.RootElement.GetProperty("runtimeOptions").GetProperty("configProperties");
        Files.SharedFolders = options.GetProperty("SharedFolders").GetString()!.Split(Path.PathSeparator);
        Files.Root = options.GetProperty("Content").GetString()!;
    }
}
