using System.Diagnostics;
using System.Globalization;
using System.Reflection;
using System.Runtime.InteropServices;
using System.Threading.Tasks;
using Kestry;
using Raylib_cs;

namespace Desktop;

/// <summary>
/// An app in its window, from the program's first line to its last. On its command line stands "[scene] [level=Low] [size=1280x720] [developer=CODE]":
/// without a scene it begins with its first one, "0".
/// </summary>
/// <remarks>
/// For trials: "player=FOLDER" plays with what is saved in that folder, "servers=yes" joins the servers that tests/Servers plays on this machine,
/// "fetch=PATH" then downloads a file of their content; "speed=2" lets the clock run twice as fast, "pictures=5" draws no more than that in a second.
/// </remarks>
/// <example><code>
/// new DesktopApp(args).Run();
/// </code></example>
public sealed class DesktopApp
{
    private const int Pause = 1000;                          // milliseconds after which a failure is a new one

    private readonly Dictionary<string, long> failures = [];
    private readonly Assembly[] code;
    private readonly string scene;
    private readonly Dictionary<string, string> options;

    /// <summary>Each time that all was moved and drawn.</summary>
    public event Action? FrameEnded;

    /// <param name="code">Where the types are that the app's content names, beside the program itself.</param>
    public DesktopApp(string[] words, params Assembly[] code)
    {
        // Who writes a number and does not say how means it like this, wherever the program runs.
        CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
        this.code = [typeof(StartHooks).Assembly, App.Program, .. code];
        scene = words.FirstOrDefault(static word => !word.Contains('=')) ?? "0";
        options = words.Where(static word => word.Contains('=')).Select(static word => word.Split('=', 2)).ToDictionary(static pair => pair[0], static pair => pair[1]);
        Log.Line += Tell;
        if (options.TryGetValue("player", out var player)) App.UserFolder = Path.GetFullPath(player);
    }

    private void Tell(string text, string trace, LogKind kind)
    {
        if (kind == LogKind.Debug || kind == LogKind.Exception && GoesOn(trace)) return;
        // The text names whose step failed, which the trace's own first line does not know.
        int place = kind == LogKind.Exception ? trace.IndexOf('\n') : -1;
        Console.Error.WriteLine($"{kind}: {text}{(place < 0 ? "" : trace[place..])}");
    }

    /// <summary>What fails in each frame is told when it begins: its lines would hide the one that says why.</summary>
    private bool GoesOn(string failure)
    {
        long now = Environment.TickCount64;
        bool goesOn = failures.TryGetValue(failure, out long last) && now - last < Pause;
        failures[failure] = now;
        return goesOn;
    }

    /// <summary>For what only this app knows.</summary>
    public bool Has(string option) => options.ContainsKey(option);

    /// <summary>Until somebody closes it.</summary>
    public void Run()
    {
        StartHooks.Add();
        FrameLoop.BecomeMainThread();
        if (!Files.AreWhole) StartupError.ShowAndExit(StartupError.UnpackFirst);
        Native.FindInContent();
        using var onlyCopy = SingleInstance.Begin(App.UserFolder);
        if (onlyCopy is null) return;
        if (options.TryGetValue("developer", out var digits)) Kestry.Debugging.Dashboard.DashboardActivator.Allow(digits);
        if (options.TryGetValue("level", out var level)) Quality.Set(Quality.Find(level));
        SoundDecoder.PlugIn();

        // Opening the window takes longest: the rest is got ready meanwhile.
        var types = Task.Run(() => KnownTypes.Add(code));
        Scene.LoadAsync(scene);
        using var loudspeaker = new AudioDevice();
        using var window = OpenWindow();
        types.Wait();
        if (Has("servers")) Kestry.Configurations.DevelopmentServers.Connect();
        if (options.TryGetValue("fetch", out var wanted)) Kestry.Downloads.RefreshContentAction.ExtraFile = wanted;
        App.UrlOpener = static address => Process.Start(new ProcessStartInfo(address.AbsoluteUri) { UseShellExecute = true })?.Dispose();
        Play(window, onlyCopy);
    }

    private Window OpenWindow()
    {
        int[] size = [.. options.GetValueOrDefault("size", "0x0").Split('x').Select(int.Parse)];
        try
        {
            return new(size[0], size[1], App.ProductName) { MaxFrameRate = float.Parse(options.GetValueOrDefault("pictures", "Infinity")) };
        }
        catch (NotSupportedException e)
        {
            Console.Error.WriteLine(e.Message);                  // there is no screen that could show it
            Environment.Exit(1);
            throw;
        }
    }

    private void Play(Window window, SingleInstance onlyCopy)
    {
        float speed = float.Parse(options.GetValueOrDefault("speed", "1"));
        var mouseAndKeys = new MouseAndKeys(window);
        // Who ends the program from outside is as welcome as who closes the window: all is saved.
        bool isAskedToEnd = false;
        PosixSignalRegistration[] signals = [On(PosixSignal.SIGTERM), On(PosixSignal.SIGINT), On(PosixSignal.SIGHUP)];
        Window.SessionEnding += App.SaveNow;
        while (!App.HasQuit)
        {
            float seconds = window.WaitForFrame();
            mouseAndKeys.UpdateDevices();
            if (isAskedToEnd || Raylib.WindowShouldClose()) App.Quit();
            if (onlyCopy.WasLaunchedAgain()) Window.ComeForward();
            bool wasHidden = App.IsPaused;
            App.SetWindowState(!Raylib.IsWindowMinimized(), Raylib.IsWindowFocused());
            if (wasHidden && App.IsPaused && !App.IsQuitting) continue;              // nothing happens where nobody sees it
            if (Input.KeyPressed(Key.F11)) Window.ToggleFullScreen();
            FrameLoop.Step(seconds * speed);
            Guard.Raise(FrameEnded);
        }
        foreach (var signal in signals) signal.Dispose();

        PosixSignalRegistration On(PosixSignal signal) => PosixSignalRegistration.Create(signal, asked => asked.Cancel = isAskedToEnd = true);
    }
}
