using System.Globalization;
using System.Reflection;
using System.Runtime.InteropServices;
using System.Threading.Tasks;
using Desktop.Drawing;
using Kestry;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Runs an app in its window, from the start of the program to its end.</summary>
/// <remarks>Start the program with "--help" to list its options.</remarks>
/// <example><code>
/// new DesktopApp(args).Run();
/// </code></example>
public sealed class DesktopApp
{
    private const int RepeatWindow = 1000;                  // milliseconds; sooner repeats are only printed once

    private static readonly CommandLineOption[] s_options =
    [
        new("--quality Low", "sets the quality of the graphics: Low, Medium or High", string.Join('|', Quality.Names)),
        new("--size 1280x720", "sets the size of the window", "[1-9][0-9]{1,3}x[1-9][0-9]{1,3}"),
        new("--save-folder out/anna", "keeps the save data in this folder", CommandLineOption.Text),
        new("--speed 2", "runs everything at twice the normal speed", CommandLineOption.PositiveNumber),
        new("--frame-rate 30", "limits the frame rate to 30 per second", CommandLineOption.PositiveNumber),
        new("--developer 12345", "enables the developer panel with this five-digit access code", "[0-9]{5}"),
        new("--servers", "connects to the servers that tests/Servers runs on this machine"),
        new("--fetch Notes/hello.txt", "downloads a file from these servers", CommandLineOption.Text)
    ];

    private readonly LogFile _logFile = new();
    private readonly Dictionary<string, (long LastTime, int Count)> _repeats = [];
    private readonly Assembly[] _assemblies;
    private readonly CommandLine _commandLine;

    /// <param name="assemblies">
    /// Assemblies that define types for the app's content. The assembly of the program itself is always included.
    /// </param>
    public DesktopApp(string[] arguments, params Assembly[] assemblies)
    {
        // Read and write numbers in the same way on every machine, whatever its language.
        CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
        _assemblies = [typeof(StartHooks).Assembly, App.Program, .. assemblies];
        // The shortcuts of families may still have the old form of this option.
        _commandLine = new([.. arguments.Select(ReplaceOldForm)], s_options);
        _logFile.Write($"{App.ProductName} {App.Version}, {RuntimeInformation.OSDescription}");
        Log.Written += WriteLog;
        AppDomain.CurrentDomain.UnhandledException += (_, error) => _logFile.WriteCrash(error.ExceptionObject);
        // A quotation mark at the end is left over if a quoted path on Windows ends with a backslash.
        string? folder = _commandLine.Find("--save-folder")?.TrimEnd('"');
        if (!string.IsNullOrEmpty(folder)) App.UserFolder = Path.GetFullPath(folder);

        static string ReplaceOldForm(string argument) =>
            argument.StartsWith("player=", StringComparison.Ordinal)
                ? "--save-folder" + argument["player".Length..]
                : argument;
    }

    /// <summary>Raised after each frame has been updated and drawn.</summary>
    public event Action? FrameEnded;

    private void WriteLog(string text, string trace, LogKind kind)
    {
        if (kind == LogKind.Debug) return;
        int count = CountRepeats(kind == LogKind.Exception ? trace : text);
        if (count > 2) return;
        var line = $"{kind}: {text}";
        int firstLineEnd = trace.IndexOf('\n');             // the first line of the trace only repeats the message
        if (count == 2) line += " (repeated; not logged again while this continues)";
        else if (kind == LogKind.Exception && firstLineEnd >= 0) line += trace[firstLineEnd..];
        _logFile.Write(line);
        Console.Error.WriteLine(line);
    }

    /// <summary>Returns how often a message was logged in a row, with less than a second in between.</summary>
    /// <remarks>Printing it each time would hide the messages that show the cause.</remarks>
    private int CountRepeats(string message)
    {
        long now = Environment.TickCount64;
        lock (_repeats)
        {
            var (last, count) = _repeats.GetValueOrDefault(message);
            _repeats[message] = (now, count = now - last < RepeatWindow ? count + 1 : 1);
            return count;
        }
    }

    /// <summary>
    /// Returns whether the command line contains an option such as "--diary", so that an app can have options of its
    /// own.
    /// </summary>
    /// <remarks>
    /// Call this before <see cref="Run"/>. Otherwise, that method reports the option as unknown and ends the program.
    /// </remarks>
    public bool Has(string option) => _commandLine.Has(option);

    /// <summary>Runs the app until it is closed.</summary>
    /// <remarks>If it is already running, brings the existing window to the front instead.</remarks>
    public void Run()
    {
        StartHooks.Add();
        FrameLoop.BecomeMainThread();
        Native.FindInContent();
        if (Files.AreWhole) CheckCommandLine();
        _logFile.Open(App.UserFolder);
        if (!Files.AreWhole)
        {
            LogMissingFiles();
            StartupError.ShowAndExit(StartupError.UnpackFirst);
        }
        using var instance = SingleInstance.Begin(App.UserFolder);
        if (instance is null) return;
        // Read first: identifies the game to which the other files belong.
        _ = App.DeviceId;
        if (Native.FindProblem() is { } problem)
        {
            Log.Error(problem);
            StartupError.ShowAndExit(StartupError.OldSystem);
        }
        if (!instance.CanSave) StartupError.Show(StartupError.NotSaving);
        if (_commandLine.Find("--developer") is { } digits) Kestry.Debugging.Dashboard.DashboardActivator.Allow(digits);
        if (_commandLine.Find("--quality") is { } level) Quality.Set(Quality.Find(level));
        SoundDecoder.Register();
        Gpu.Refused += EndWithOldDriver;

        // Opening the window takes longest, so everything else is prepared in the meantime.
        var types = Task.Run(() => KnownTypes.Add(_assemblies));
        Scene.LoadAsync(_commandLine.Words.FirstOrDefault("0"));
        using var audioDevice = new AudioDevice();
        using var window = OpenWindow();
        if (Device.GraphicsCard is { } card) _logFile.Write($"{card.Name}, driver {card.Version}");
        types.Wait();
        if (Has("--servers")) Kestry.Configurations.DevelopmentServers.Connect();
        if (_commandLine.Find("--fetch") is { } contentPath)
            Kestry.Downloads.RefreshContentAction.ExtraFile = contentPath;
        App.UrlOpener = Browser.Open;
        Play(window, instance);
        _logFile.Write("The program was closed normally", isEnd: true);
    }

    private static void LogMissingFiles()
    {
        // Without Files.txt, the others are unknown.
        string[] missing = [.. Files.FindMissing().DefaultIfEmpty("Files.txt and others")];
        string others = missing.Length > 10 ? $" and {missing.Length - 10} others" : "";
        Log.Error($"Content files are missing or incomplete: {string.Join(", ", missing.Take(10))}{others}");
    }

    /// <summary>Ends the program with a message if the user has asked for help or has made a mistake.</summary>
    private void CheckCommandLine()
    {
        string? mistake = null;
        var missing = _commandLine.Words.FirstOrDefault(static word => Scenes.Find(ContentResolver.App, word) is null);
        if (missing is not null)
        {
            mistake = $"There is no scene \"{missing}\"{Scenes.Hint(missing)}.";
            if (_commandLine.Has("--save-folder"))
                mistake += " If the name of the folder contains spaces, put it in quotation marks.";
        }
        const string usage = "Arguments: the name of the scene to start with, and any of these options:";
        if (_commandLine.Check(usage, mistake) is not var (text, exitCode)) return;
        if (Files.ArePacked) StartupError.Show(text, text);     // players start the program without a terminal
        else (exitCode == 0 ? Console.Out : Console.Error).WriteLine(text);
        Environment.Exit(exitCode);
    }

    private Window OpenWindow()
    {
        var size = _commandLine.Numbers("--size", "0x0");
        try
        {
            return new((int)size[0], (int)size[1], App.ProductName)
            {
                MaxFrameRate = _commandLine.Number("--frame-rate", float.PositiveInfinity)
            };
        }
        catch (NotSupportedException e)
        {
            Log.Error(e.Message);                           // why no window can be opened
            Environment.Exit(1);
            throw;
        }
    }

    private static unsafe void EndWithOldDriver()
    {
        Gpu.Refused -= EndWithOldDriver;                    // the driver may also refuse what SaveNow does
        App.SaveNow();
        SDL_HideWindow(SDL_GL_GetCurrentWindow());          // a full-screen window would cover the message
        StartupError.ShowAndExit(StartupError.OldDriver);
    }

    private void Play(Window window, SingleInstance instance)
    {
        float speed = _commandLine.Number("--speed", 1);
        var deviceInput = new DeviceInput(window);
        // When the process receives a signal to terminate, the app quits as if its window had been closed. So
        // everything is saved.
        bool isTerminating = false;
        PosixSignalRegistration[] signals =
            [Handle(PosixSignal.SIGTERM), Handle(PosixSignal.SIGINT), Handle(PosixSignal.SIGHUP)];
        window.CloseButtonClicked += App.Close;
        if (instance.CanSave) Scribe.Delayed += StartupError.ShowNotSaving;         // otherwise, it was already shown
        SessionEnd.Detected += App.SaveNow;
        SessionEnd.Detected += () => _logFile.Write("The user's session ended", isEnd: true);
        while (!App.HasQuit)
        {
            float seconds = window.WaitForFrame();
            deviceInput.UpdateDevices();
            if (isTerminating || window.IsClosing) App.Quit();
            if (instance.WasLaunchedAgain()) window.BringToFront();
            bool wasHidden = App.IsPaused;
            App.SetWindowState(!window.IsMinimized, window.IsFocused);
            // While the window is hidden, no frames are updated or drawn.
            if (wasHidden && App.IsPaused && !App.IsQuitting) continue;
            if (Input.KeyPressed(Key.F11)) window.ToggleFullScreen();
            FrameLoop.Step(seconds * speed);
            Guard.Raise(FrameEnded);
        }
        foreach (var signal in signals) signal.Dispose();

        PosixSignalRegistration Handle(PosixSignal signal) =>
            PosixSignalRegistration.Create(signal, context => context.Cancel = isTerminating = true);
    }
}
