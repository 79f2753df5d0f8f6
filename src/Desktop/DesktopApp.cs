using System.Globalization;
using System.Reflection;
using System.Runtime.InteropServices;
using System.Threading.Tasks;
using Desktop.Drawing;
using Kestry;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Runs an app in its window, from the start of the program to its end.</summary>
/// <remarks>Start the program with "--help" to list its arguments. <see cref="CommandLine"/> describes them.</remarks>
/// <example><code>
/// new DesktopApp(args).Run();
/// </code></example>
public sealed class DesktopApp
{
    private const int RepeatWindow = 1000;                  // milliseconds; an exception that repeats sooner is not printed again

    private readonly LogFile logFile = new();
    private readonly Dictionary<string, long> lastExceptionTimes = [];
    private readonly Assembly[] assemblies;
    private readonly CommandLine commandLine;

    /// <summary>Raised after each frame has been updated and drawn.</summary>
    public event Action? FrameEnded;

    /// <param name="assemblies">Assemblies that define types for the app's content. The assembly of the program itself is always included.</param>
    public DesktopApp(string[] arguments, params Assembly[] assemblies)
    {
        // Read and write numbers in the same way on every machine, whatever its language.
        CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
        this.assemblies = [typeof(StartHooks).Assembly, App.Program, .. assemblies];
        commandLine = new(arguments);
        logFile.Write($"{App.ProductName} {App.Version}, {RuntimeInformation.OSDescription}, started {Clock.UtcNow:u}");
        Log.Line += WriteLog;
        AppDomain.CurrentDomain.UnhandledException += (_, error) => logFile.WriteCrash(error.ExceptionObject);
        if (commandLine.Find("player") is { } player) App.UserFolder = Path.GetFullPath(player);
    }

    private void WriteLog(string text, string trace, LogKind kind)
    {
        if (kind == LogKind.Debug || kind == LogKind.Exception && IsRepeated(trace)) return;
        // The first line of an exception's trace only repeats the message, so it is left out.
        int traceStart = kind == LogKind.Exception ? trace.IndexOf('\n') : -1;
        var line = $"{kind}: {text}{(traceStart < 0 ? "" : trace[traceStart..])}";
        logFile.Write(line);
        Console.Error.WriteLine(line);
    }

    /// <summary>Returns whether the same exception was logged less than a second ago. Printing it again would hide the messages that show the cause.</summary>
    private bool IsRepeated(string trace)
    {
        long now = Environment.TickCount64;
        bool isRepeated = lastExceptionTimes.TryGetValue(trace, out long last) && now - last < RepeatWindow;
        lastExceptionTimes[trace] = now;
        return isRepeated;
    }

    /// <summary>Returns whether the command line contains an option, so that an app can have options of its own.</summary>
    /// <remarks>Call this before <see cref="Run"/>. Otherwise, that method reports the option as unknown and ends the program.</remarks>
    public bool Has(string option) => commandLine.Find(option) is not null;

    /// <summary>Runs the app until it is closed. If it is already running, brings the existing window to the front instead.</summary>
    public void Run()
    {
        StartHooks.Add();
        FrameLoop.BecomeMainThread();
        Native.FindInContent();
        if (!Files.AreWhole) StartupError.ShowAndExit(StartupError.UnpackFirst);
        commandLine.Check();
        using var instance = SingleInstance.Begin(App.UserFolder);
        if (instance is null) return;
        logFile.Open(App.UserFolder);
        if (commandLine.Find("developer") is { } digits) Kestry.Debugging.Dashboard.DashboardActivator.Allow(digits);
        if (commandLine.Find("level") is { } level) Quality.Set(Quality.Find(level));
        SoundDecoder.Register();
        Gpu.Refused += EndWithOldDriver;

        // Opening the window takes longest, so everything else is prepared in the meantime.
        var types = Task.Run(() => KnownTypes.Add(assemblies));
        Scene.LoadAsync(commandLine.Scene);
        using var audioDevice = new AudioDevice();
        using var window = OpenWindow();
        if (Device.GraphicsCard is { } card) logFile.Write($"{card.Name}, driver {card.Version}");
        types.Wait();
        if (Has("servers")) Kestry.Configurations.DevelopmentServers.Connect();
        if (commandLine.Find("fetch") is { } contentPath) Kestry.Downloads.RefreshContentAction.ExtraFile = contentPath;
        App.UrlOpener = Browser.Open;
        Play(window, instance);
        logFile.Write("The program was closed normally");
    }

    private Window OpenWindow()
    {
        int[] size = [.. (commandLine.Find("size") ?? "0x0").Split('x').Select(int.Parse)];
        try
        {
            return new(size[0], size[1], App.ProductName) { MaxFrameRate = float.Parse(commandLine.Find("pictures") ?? "Infinity") };
        }
        catch (NotSupportedException e)
        {
            Log.Error(e.Message);                           // the reason why no window can be opened, for example that there is no display
            Environment.Exit(1);
            throw;
        }
    }

    private static unsafe void EndWithOldDriver()
    {
        Gpu.Refused -= EndWithOldDriver;                    // SaveNow may use the GPU, too; if the driver refuses that as well, this method must not be called a second time
        App.SaveNow();
        SDL_HideWindow(SDL_GL_GetCurrentWindow());          // a full-screen window would cover the message
        StartupError.ShowAndExit(StartupError.OldDriver);
    }

    private void Play(Window window, SingleInstance instance)
    {
        float speed = float.Parse(commandLine.Find("speed") ?? "1");
        var deviceInput = new DeviceInput(window);
        // When the process receives a signal to terminate, the app quits as if its window had been closed. So everything is saved.
        bool isTerminating = false;
        PosixSignalRegistration[] signals = [Handle(PosixSignal.SIGTERM), Handle(PosixSignal.SIGINT), Handle(PosixSignal.SIGHUP)];
        Window.SessionEnding += App.SaveNow;
        Window.SessionEnding += () => logFile.Write("The user's session ended");
        while (!App.HasQuit)
        {
            float seconds = window.WaitForFrame();
            deviceInput.UpdateDevices();
            if (isTerminating || window.IsClosing) App.Quit();
            if (instance.WasLaunchedAgain()) window.BringToFront();
            bool wasHidden = App.IsPaused;
            App.SetWindowState(!window.IsMinimized, window.IsFocused);
            if (wasHidden && App.IsPaused && !App.IsQuitting) continue;     // while the window is hidden, no frames are updated or drawn
            if (Input.KeyPressed(Key.F11)) window.ToggleFullScreen();
            FrameLoop.Step(seconds * speed);
            Guard.Raise(FrameEnded);
        }
        foreach (var signal in signals) signal.Dispose();

        PosixSignalRegistration Handle(PosixSignal signal) => PosixSignalRegistration.Create(signal, context => context.Cancel = isTerminating = true);
    }
}
