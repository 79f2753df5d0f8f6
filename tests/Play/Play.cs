using System.Globalization;
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// A small scene played: begin anew, put something on stage, let time pass in fixed steps, look. Errors in the log fail the test, unless it
/// expects them.
/// </summary>
/// <example><code>
/// using var play = new Play();
/// var lamp = Objects.New("Lamp");
/// play.Tap("Lamp");
/// play.StepUntil(() => lamp.Transform.Position.Y > 1, seconds: 3);
/// </code></example>
public sealed class Play : IDisposable
{
    private readonly List<string> errors = [];
    private readonly List<string> lines = [];
    private readonly string folder = Path.Combine(Path.GetTempPath(), "trotlings-" + Guid.NewGuid().ToString("N"));
    private bool expectsErrors;
    private Exception? failedAssertion;

    public Play()
    {
        Hand = new Hand(this);
        CultureInfo.CurrentCulture = CultureInfo.CurrentUICulture = CultureInfo.InvariantCulture;
        foreach (var name in (string[])["Kestry", "Vellox"])
            if (File.Exists(Path.Combine(AppContext.BaseDirectory, name + ".dll"))) KnownTypes.Add(Assembly.Load(name));
        foreach (var assembly in AppDomain.CurrentDomain.GetAssemblies())
            if (assembly.GetName().Name!.EndsWith(".Tests", StringComparison.Ordinal)) KnownTypes.Add(assembly);
        Begin();
        Log.Line += Hear;
        AppDomain.CurrentDomain.FirstChanceException += OnException;
    }

    private void OnException(object? sender, System.Runtime.ExceptionServices.FirstChanceExceptionEventArgs e)
    {
        if (e.Exception is Xunit.Sdk.XunitException) failedAssertion = e.Exception;
    }

    private void Begin()
    {
        var calendar = Clock.CalendarSource;                // the day goes on, whoever closes a program
        Statics.Reset();
        Clock.CalendarSource = calendar;
        Dice.Seed(1);                                       // chance falls the same way each time
        App.UserFolder = folder;
        FrameLoop.WaitsForWork = true;
        WebHosts.Fallback = _ => HostResponse.Unreachable;       // no test talks to the world
    }

    /// <summary>The player closes the program and starts it again. Nothing is left but the files.</summary>
    public void Restart()
    {
        End();
        Begin();
    }

    private void End()
    {
        App.Quit();
        Step();
    }

    /// <summary>The program ends without a word, and is started again.</summary>
    public void Crash() => Begin();

    /// <summary>All that was logged, whatever its kind.</summary>
    public IReadOnlyList<string> LogLines => lines;
    public IReadOnlyList<string> LogErrors => errors;

    /// <summary>For a test of what goes wrong: it looks at <see cref="LogErrors"/> itself.</summary>
    public Play ExpectErrors()
    {
        expectsErrors = true;
        return this;
    }

    /// <summary>Taps, drags and types.</summary>
    public Hand Hand { get; }

    /// <summary>Taps the active object of that name where the player sees it.</summary>
    public void Tap(string name) => Tap(Objects.Find(name) ?? throw new KeyNotFoundException($"no active object is called \"{name}\""));

    /// <summary>The finger stays until it is felt: what has only just come to lie under it is not meant sooner. A <see cref="Hand"/> may be hasty.</summary>
    public void Tap(SceneObject o)
    {
        Hand.Press(PointOf(o));
        StepUntil(static () => Input.IsTouched);
        Hand.Lift();
    }

    /// <summary>The middle of a widget or of a thing's picture, on the screen.</summary>
    public static Vector2 PointOf(SceneObject o) => o.ActiveInHierarchy && ScreenBounds.Of(o) is { } seen ? seen.Middle : throw new InvalidOperationException($"nobody sees \"{o.Name}\"");

    public void Step(int frames = 1, float delta = 1 / 60f)
    {
        for (int i = 0; i < frames; i++) FrameLoop.Step(delta);
    }

    public void StepFor(float seconds, float delta = 1 / 60f) => Step((int)MathF.Ceiling(seconds / delta), delta);

    public void StepUntil(Func<bool> condition, float seconds = 10, float delta = 1 / 60f, [CallerArgumentExpression(nameof(condition))] string expression = "")
    {
        for (double end = Clock.UnscaledTime + seconds; !condition();)
        {
            if (Clock.UnscaledTime > end) Assert.Fail($"Timed out after {seconds} s of game time waiting for: {expression}\nLast log lines:\n{string.Join("\n", lines.TakeLast(5))}");
            FrameLoop.Step(delta);
        }
    }

    /// <summary>The bytes that a run leaves behind on this thread: the least of some, since the runtime now and then leaves a few of its own.</summary>
    public static long AllocatedBytes(Action run)
    {
        long least = long.MaxValue;
        for (int i = 0; i < 5; i++)
        {
            long before = GC.GetAllocatedBytesForCurrentThread();
            run();
            least = Math.Min(least, GC.GetAllocatedBytesForCurrentThread() - before);
        }
        return least;
    }

    /// <summary>Loads a scene alone and lets its first frame pass.</summary>
    public Scene Load(string scene, LoadMode mode = LoadMode.Single)
    {
        var load = Scene.LoadAsync(scene, mode);
        StepUntil(() => load.IsDone);
        return load.Scene ?? throw new FileNotFoundException($"scene \"{scene}\" did not load: {string.Join("; ", errors)}");
    }

    /// <summary>Everything takes its last steps, or those who listen to an app's static events would hear of the next test.</summary>
    public void Dispose()
    {
        FrameLoop.Set(new([FrameLoop.GetCurrent()[typeof(Phase.End)]]));                // nothing new begins
        if (!App.HasQuit) End();
        Log.Line -= Hear;
        AppDomain.CurrentDomain.FirstChanceException -= OnException;
        Statics.Reset();                                    // whoever still writes has come to an end
        if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
        if (!expectsErrors && errors.Count > 0) Assert.Fail($"{(failedAssertion is null ? "" : $"{failedAssertion.Message}\n{failedAssertion.StackTrace}\n\n")}The log has {errors.Count} errors (ExpectErrors() was not called):\n{string.Join("\n", errors)}");
    }

    private void Hear(string text, string trace, LogKind kind)
    {
        lines.Add(text);
        if (kind is LogKind.Error or LogKind.Exception or LogKind.Assert) errors.Add(kind == LogKind.Exception ? trace : text);
    }
}
