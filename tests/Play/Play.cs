using System.Globalization;
using System.Reflection;

namespace Engine;

/// <summary>
/// Runs the engine in a test. Resets all global state at the beginning and at the end. The test fails if an error was
/// logged, unless it has called <see cref="ExpectErrors"/>.
/// </summary>
/// <example><code>
/// using var play = new Play();
/// var lamp = Objects.New("Lamp");
/// play.Tap("Lamp");
/// play.StepUntil(() => lamp.Transform.Position.Y > 1, seconds: 3);
/// </code></example>
public sealed class Play : Driver, IDisposable
{
    private readonly List<string> _errors = [];
    private readonly List<string> _lines = [];
    private readonly string _folder = Path.Combine(Path.GetTempPath(), "trotlings-" + Guid.NewGuid().ToString("N"));
    private bool _expectsErrors;
    private Exception? _failedAssertion;

    public Play()
    {
        CultureInfo.CurrentCulture = CultureInfo.CurrentUICulture = CultureInfo.InvariantCulture;
        foreach (var name in (string[])["Kestry", "Vellox"])
            if (File.Exists(Path.Combine(AppContext.BaseDirectory, name + ".dll"))) KnownTypes.Add(Assembly.Load(name));
        foreach (var assembly in AppDomain.CurrentDomain.GetAssemblies())
            if (assembly.GetName().Name!.EndsWith(".Tests", StringComparison.Ordinal)) KnownTypes.Add(assembly);
        StartApp();
        Log.Line += OnLogLine;
        AppDomain.CurrentDomain.FirstChanceException += OnException;
    }

    private void OnException(object? sender, System.Runtime.ExceptionServices.FirstChanceExceptionEventArgs e)
    {
        if (e.Exception is Xunit.Sdk.XunitException) _failedAssertion = e.Exception;
    }

    private void StartApp()
    {
        // The calendar that the test has set also applies after a restart.
        var calendar = Clock.CalendarSource;
        Statics.Reset();
        Clock.CalendarSource = calendar;
        Dice.Seed(1);                                       // random values are the same in each run
        App.UserFolder = _folder;
        SetUp();
    }

    /// <summary>Quits the app and starts it again. Only its files are kept.</summary>
    public void Restart()
    {
        QuitApp();
        StartApp();
    }

    private void QuitApp()
    {
        App.Quit();
        Step();
    }

    /// <summary>Simulates a crash and starts the app again.</summary>
    /// <remarks>There are no quit events, and nothing else is saved.</remarks>
    public void Crash() => StartApp();

    /// <summary>All lines of the log, including information and warnings.</summary>
    public IReadOnlyList<string> LogLines => _lines;
    public IReadOnlyList<string> LogErrors => _errors;

    /// <summary>Allows errors in the log. The test can check <see cref="LogErrors"/> itself.</summary>
    public Play ExpectErrors()
    {
        _expectsErrors = true;
        return this;
    }

    protected override Exception Timeout(string message) =>
        Xunit.Sdk.FailException.ForFailure($"{message}\nLast log lines:\n{string.Join("\n", _lines.TakeLast(5))}");

    /// <summary>
    /// Returns how many bytes an action allocates on this thread. This is the minimum of several runs, because the
    /// runtime sometimes allocates a few bytes itself.
    /// </summary>
    public static long AllocatedBytes(Action action)
    {
        long minimum = long.MaxValue;
        for (int i = 0; i < 5; i++)
        {
            long before = GC.GetAllocatedBytesForCurrentThread();
            action();
            minimum = Math.Min(minimum, GC.GetAllocatedBytesForCurrentThread() - before);
        }
        return minimum;
    }

    /// <summary>
    /// Shuts the engine down, so that handlers of static events do not receive the events of the next test.
    /// </summary>
    public void Dispose()
    {
        // Remove all other phases of the frame, so that they start nothing new.
        FrameLoop.Set(new([FrameLoop.GetCurrent()[typeof(Phase.End)]]));
        if (!App.HasQuit) QuitApp();
        Log.Line -= OnLogLine;
        AppDomain.CurrentDomain.FirstChanceException -= OnException;
        Statics.Reset();                                    // waits for pending file writes
        if (Directory.Exists(_folder)) Directory.Delete(_folder, recursive: true);
        if (_expectsErrors || _errors.Count == 0) return;
        var failure = _failedAssertion is null ? "" : $"{_failedAssertion.Message}\n{_failedAssertion.StackTrace}\n\n";
        Assert.Fail($"{failure}The log has {_errors.Count} errors (ExpectErrors() was not called):\n{string.Join("\n", _errors)}");
    }

    private void OnLogLine(string text, string trace, LogKind kind)
    {
        _lines.Add(text);
        if (kind is not (LogKind.Error or LogKind.Exception or LogKind.Assert)) return;
        _errors.Add(kind == LogKind.Exception ? trace : text);
    }
}
