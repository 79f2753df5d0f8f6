using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Desktop.Drawing;
using Raylib_cs;

namespace Desktop;

/// <summary>
/// The native window. The picture fills it, whatever its shape between those of a tablet and of a wide screen; beyond them felt is left over.
/// </summary>
internal sealed class Window : IDisposable
{
    private const float LongestStep = 0.1f;                  // after a halt the game goes on where it was
    private const int Nap = 100;                             // milliseconds between two looks while it is minimised
    private const float Narrowest = 4 / 3f, Widest = 21 / 9f;

    private const float MostBehind = 30, MostInFront = 80;   // pictures a second: a fast screen shows every other one, which halves the work

    private readonly bool isRemembered, isHidden;
    private Vector2 size;
    private long lastFrame = System.Diagnostics.Stopwatch.GetTimestamp();
    private double nextPicture;

    public ScreenPainter Painter { get; }

    /// <summary>In a second. Time passes in steps as small as ever.</summary>
    public float MaxFrameRate { get; set; } = float.PositiveInfinity;

    /// <summary>Where in the window the picture lies, in pixels from its lower left corner.</summary>
    public Rect Area { get; private set; }

    /// <summary>The session ends, or the display has broken off: when this is done, the program may end within a line.</summary>
    public static event Action? SessionEnding;

    /// <summary>Of no size: as the player left it.</summary>
    public Window(int width, int height, string title, bool isHidden = false)
    {
        SystemMemory.Keep();
        // Without a display the library would end the program without a word.
        nint display = OperatingSystem.IsLinux() && NativeLibrary.TryLoad("libX11.so.6", out _) ? XOpenDisplay(0) : 0;
        if (OperatingSystem.IsLinux() && display == 0) throw new NotSupportedException("no window can be opened: is there a display?");
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
        isRemembered = width == 0;
        this.isHidden = isHidden;
        // Minimised, the library would hear nobody but the window: neither a second start nor a signal.
        Raylib.SetConfigFlags(ConfigFlags.ResizableWindow | ConfigFlags.AlwaysRunWindow | (isHidden ? 0 : ConfigFlags.VSyncHint) | (isHidden || isRemembered ? ConfigFlags.HiddenWindow : 0));
        Open(isRemembered ? 1280 : width, isRemembered ? 720 : height, title);
        if (display != 0) XCloseDisplay(display);            // not before: some displays begin anew when nobody is left
        if (!Raylib.IsWindowReady()) throw new NotSupportedException("no window can be opened: is there a display?");
        Raylib.SetWindowMinSize(640, 360);
        Raylib.SetExitKey(KeyboardKey.Null);                 // Escape is the back button
        ShowIcon();
        Listen();
        Display.Main.Resizing = Resize;
        if (isRemembered)
        {
            WindowSize.Restore();
            Raylib.SwapScreenBuffer();                       // some drivers learn the new size only with this, and would put the first picture too low
        }
        if (!isHidden) Raylib.ClearWindowState(ConfigFlags.HiddenWindow);
        Gpu.BeginWindow();
        Engine.Painter.Current = Painter = new ScreenPainter();
        TakeSize();
        FrameLoop.Draw = Draw;
    }

    public static void ToggleFullScreen() =>
        Display.Main.Resize(Display.Main.RenderingSize, Display.Main.FullScreen ? FullScreenMode.Windowed : FullScreenMode.FullScreenWindow);

    public static void ComeForward()
    {
        if (Raylib.IsWindowMinimized()) Raylib.RestoreWindow();
        Raylib.SetWindowFocused();
    }

    /// <summary>Waits until the next frame is due, hears what has happened to the window meanwhile, and tells how long the last one took.</summary>
    public float WaitForFrame()
    {
        bool isMinimized = Raylib.IsWindowMinimized();
        ScreenSleep.Prevent(Display.Main.NeverSleeps && !isMinimized);
        if (isMinimized) Doze();
        else KeepPace();
        Raylib.PollInputEvents();
        TakeSize();                                          // before anything is laid out, or a picture would not fit its window
        float seconds = (float)System.Diagnostics.Stopwatch.GetElapsedTime(lastFrame).TotalSeconds;
        lastFrame = System.Diagnostics.Stopwatch.GetTimestamp();
        return Math.Min(seconds, LongestStep);
    }

    private void KeepPace()
    {
        // Where the display sets the pace, this limit is never met.
        float limit = FrameLoop.TargetFrameRate > 0 ? FrameLoop.TargetFrameRate : Math.Max(60, Raylib.GetMonitorRefreshRate(Raylib.GetCurrentMonitor())) * 1.1f;
        double rest = 1 / limit - System.Diagnostics.Stopwatch.GetElapsedTime(lastFrame).TotalSeconds;
        if (rest > 0) Raylib.WaitTime(rest);
    }

#pragma warning disable RS0030 // no frame could pass, and the library would keep the processor busy for some of that time
    private static void Doze() => System.Threading.Thread.Sleep(Nap);
#pragma warning restore RS0030

    private void Draw()
    {
        if (Clock.RealTime < nextPicture) return;
        nextPicture = Clock.RealTime + (isHidden ? 0 : 1 / Math.Min(MaxFrameRate, Raylib.IsWindowFocused() ? MostInFront : MostBehind));
        Painter.Draw();
        Painter.Show(Area, size);
        Raylib.SwapScreenBuffer();
    }

    private void TakeSize()
    {
        var now = new Vector2(Raylib.GetRenderWidth(), Raylib.GetRenderHeight());
        if (now.X == 0 || now.Y == 0) return;                // minimised, on Windows
        if (isRemembered && now != size) WindowSize.Remember();
        size = now;
        var picture = Vector2.Min(size, new(MathF.Round(size.Y * Widest), MathF.Round(size.X / Narrowest)));
        var corner = (size - picture) / 2;
        Area = new((int)corner.X, (int)corner.Y, picture.X, picture.Y);
        if (Display.Main.RenderingSize == picture) return;
        Display.Main.RenderingSize = picture;
        App.ChangeDisplays();
    }

    private static void Resize(Vector2 size, FullScreenMode mode)
    {
        bool isFull = Raylib.IsWindowState(ConfigFlags.BorderlessWindowMode);
        if (isFull != (mode != FullScreenMode.Windowed)) Raylib.ToggleBorderlessWindowed();         // back in a window, it has the size that it had
        else if (mode == FullScreenMode.Windowed) Raylib.SetWindowSize((int)size.X, (int)size.Y);
    }

    [DllImport("libX11.so.6")]
    private static extern nint XOpenDisplay(nint name);

    [DllImport("libX11.so.6")]
    private static extern int XCloseDisplay(nint display);

    /// <summary>Where the driver cannot draw, the library only warns, and breaks down in the next line.</summary>
    private static unsafe void Open(int width, int height, string title)
    {
        Raylib.SetTraceLogCallback(&Warn);
        Raylib.InitWindow(width, height, title);
        Raylib.SetTraceLogCallback(null);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static unsafe void Warn(int level, sbyte* text, sbyte* values)
    {
        var warning = Logging.GetLogMessage((nint)text, (nint)values);
        Log.Warning(warning);
        if (warning.Split("Description: ") is [_, var failure] && failure.Contains("GL")) StartupError.ShowAndExit(StartupError.OldDriver);
    }

    internal static void RaiseSessionEnding() => Guard.Raise(SessionEnding);

    private static unsafe void Listen()
    {
        if (OperatingSystem.IsWindows()) WindowsMessages.Listen(Raylib.GetWindowHandle());
        else if (OperatingSystem.IsMacOS()) MacEvents.Listen(Raylib.GetWindowHandle());
        else XEvents.Listen();
    }

    private static void ShowIcon()
    {
        if (Resources.Load<Texture>("Textures/Icon") is not { } picture) return;
        var icon = Raylib.LoadImageFromMemory(".png", picture.EncodePng());         // the library reads fewer kinds than we do
        Raylib.SetWindowIcon(icon);
        Raylib.UnloadImage(icon);
    }

    public void Dispose()
    {
        FrameLoop.Draw = null;
        Engine.Painter.Current = new();
        Gpu.EndWindow();
        Raylib.CloseWindow();
    }
}
