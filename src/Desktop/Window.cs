using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Desktop.Drawing;
using Raylib_cs;

namespace Desktop;

/// <summary>The native window. Usually, the image of the game fills it completely.</summary>
/// <remarks>
/// If the window is narrower than 4:3 or wider than 21:9, the image keeps that aspect ratio, and a border that looks like felt fills the rest of the window.
/// </remarks>
internal sealed class Window : IDisposable
{
    private const float MaxFrameTime = 0.1f;                // seconds; after a longer frame, the game only advances by this time, so an interruption doesn't make it skip ahead
    private const int MinimizedInterval = 100;              // milliseconds between two checks whether the window is still minimised
    private const float MinAspectRatio = 4 / 3f, MaxAspectRatio = 21 / 9f;

    private const int UsualFrameRate = 60;
    private const float BackgroundFrameRate = 30;           // images per second while other windows are in front

    private readonly bool isSizeSaved, isHidden;
    private Vector2 size;
    private long lastFrame = System.Diagnostics.Stopwatch.GetTimestamp();
    private readonly DrawSchedule schedule = new();
    private double lastDraw;
    private bool wasFocused;

    public ScreenPainter Painter { get; }

    /// <summary>Maximum number of drawn frames per second. The game is still updated as often as before.</summary>
    public float MaxFrameRate { get; set; } = float.PositiveInfinity;

    /// <summary>The area of the window that the image fills, in pixels from the lower left corner.</summary>
    public Rect Area { get; private set; }

    /// <summary>Raised when the user's session ends or the display is disconnected. The program may be terminated as soon as the handlers return.</summary>
    public static event Action? SessionEnding;

    /// <summary>Opens the window. With a width of 0 it gets the size that it had when it was last closed.</summary>
    /// <param name="isHidden">For tests: the window stays invisible, and every frame is drawn, whatever the refresh rate of the display.</param>
    public Window(int width, int height, string title, bool isHidden = false)
    {
        SystemMemory.Keep();
        // Check whether there is a display, because without one the library would end the program without a message.
        nint display = OperatingSystem.IsLinux() && NativeLibrary.TryLoad("libX11.so.6", out _) ? XOpenDisplay(0) : 0;
        if (OperatingSystem.IsLinux() && display == 0) throw new NotSupportedException("no window can be opened: is there a display?");
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
        isSizeSaved = width == 0;
        this.isHidden = isHidden;
        // Without AlwaysRunWindow, a minimised window would only react to its own events, not to a second start of the program or to signals.
        Raylib.SetConfigFlags(ConfigFlags.ResizableWindow | ConfigFlags.AlwaysRunWindow | (isHidden ? 0 : ConfigFlags.VSyncHint) | (isHidden || isSizeSaved ? ConfigFlags.HiddenWindow : 0));
        Open(isSizeSaved ? 1280 : width, isSizeSaved ? 720 : height, title);
        if (display != 0) XCloseDisplay(display);           // closed only after the window has opened its own connection, because some X servers restart when their last program disconnects
        if (!Raylib.IsWindowReady()) throw new NotSupportedException("no window can be opened: is there a display?");
        Raylib.SetWindowMinSize(640, 360);
        Raylib.SetExitKey(KeyboardKey.Null);                 // Escape must not close the window, because it is the back button
        SetIcon();
        Listen();
        Display.Main.Resizing = Resize;
        if (isSizeSaved)
        {
            WindowSize.Restore();
            Raylib.SwapScreenBuffer();                      // some drivers only apply the new size here; without this, the first frame would be drawn too far down in the window
        }
        if (!isHidden) Raylib.ClearWindowState(ConfigFlags.HiddenWindow);
        Gpu.BeginWindow();
        Engine.Painter.Current = Painter = new ScreenPainter();
        UpdateSize();
        FrameLoop.Draw = Draw;
    }

    public static void ToggleFullScreen() =>
        Display.Main.Resize(Display.Main.RenderingSize, Display.Main.FullScreen ? FullScreenMode.Windowed : FullScreenMode.FullScreenWindow);

    public static void BringToFront()
    {
        if (Raylib.IsWindowMinimized()) Raylib.RestoreWindow();
        Raylib.SetWindowFocused();
    }

    /// <summary>Waits until the next frame is due, processes the window's events, and returns the duration of the last frame in seconds.</summary>
    public float WaitForFrame()
    {
        bool isMinimized = Raylib.IsWindowMinimized();
        ScreenSleep.Prevent(Display.Main.NeverSleeps && !isMinimized);
        if (isMinimized) SleepWhileMinimized();
        else LimitFrameRate();
        Raylib.PollInputEvents();
        UpdateSize();                                       // must be called before the frame is laid out; otherwise, the image would not fit the window
        float seconds = (float)System.Diagnostics.Stopwatch.GetElapsedTime(lastFrame).TotalSeconds;
        lastFrame = System.Diagnostics.Stopwatch.GetTimestamp();
        return Math.Min(seconds, MaxFrameTime);
    }

    /// <summary>Refresh rate of the monitor that shows the window, in Hz.</summary>
    private static int RefreshRate => Raylib.GetMonitorRefreshRate(Raylib.GetCurrentMonitor()) is > 0 and var rate ? rate : UsualFrameRate;       // virtual displays report 0

    private void LimitFrameRate()
    {
        // By default, the limit is a little above the monitor's refresh rate, so that it has no effect if vertical synchronisation works.
        float limit = FrameLoop.TargetFrameRate > 0 ? FrameLoop.TargetFrameRate : Math.Max(UsualFrameRate, RefreshRate) * 1.1f;
        double remaining = 1 / limit - System.Diagnostics.Stopwatch.GetElapsedTime(lastFrame).TotalSeconds;
        if (remaining > 0) Raylib.WaitTime(remaining);
    }

#pragma warning disable RS0030 // this method delays the frame loop itself, so it can't wait in a coroutine; Raylib.WaitTime would keep the processor busy for part of the time
    private static void SleepWhileMinimized() => System.Threading.Thread.Sleep(MinimizedInterval);
#pragma warning restore RS0030

    private void Draw()
    {
        double now = Clock.RealTime;
        bool isFocused = Raylib.IsWindowFocused();
        int refreshRate = RefreshRate;
        float frameRate = Math.Min(MaxFrameRate, isFocused ? UsualFrameRate : BackgroundFrameRate);
        if (!isHidden && !schedule.Begin(now, refreshRate, frameRate))
        {
            // No new image is due yet, so show the last one again. Present waits for the next refresh of the display, so the next image is drawn in time for
            // the refresh after that.
            if (frameRate == UsualFrameRate && Painter.HasWholeImage) Present();        // not necessary at a lower frame rate, which is used in the background and for testing
            return;
        }
        // Slow frames lower the resolution. In the background, frames are slow on purpose, so they are not counted.
        // They are not counted in a hidden window either, because its images must not depend on the speed of the machine.
        if (isFocused && wasFocused && !isHidden) Painter.AddFrameTime((float)(now - lastDraw), Math.Max(DrawSchedule.IntervalFor(refreshRate, frameRate), 1f / UsualFrameRate));
        (lastDraw, wasFocused) = (now, isFocused);
        Painter.Draw();
        Present();
    }

    private void Present()
    {
        Painter.Show(Area, size);
        Raylib.SwapScreenBuffer();
    }

    private void UpdateSize()
    {
        var newSize = new Vector2(Raylib.GetRenderWidth(), Raylib.GetRenderHeight());
        if (newSize.X == 0 || newSize.Y == 0) return;       // on Windows, a minimised window has no size
        if (isSizeSaved && newSize != size) WindowSize.Save();
        size = newSize;
        var imageSize = Vector2.Min(size, new(MathF.Round(size.Y * MaxAspectRatio), MathF.Round(size.X / MinAspectRatio)));
        var corner = (size - imageSize) / 2;
        Area = new((int)corner.X, (int)corner.Y, imageSize.X, imageSize.Y);
        if (Display.Main.RenderingSize == imageSize) return;
        Display.Main.RenderingSize = imageSize;
        App.ChangeDisplays();
    }

    private static void Resize(Vector2 size, FullScreenMode mode)
    {
        bool isFull = Raylib.IsWindowState(ConfigFlags.BorderlessWindowMode);
        if (isFull != (mode != FullScreenMode.Windowed)) Raylib.ToggleBorderlessWindowed();     // leaving full screen also restores the previous size of the window
        else if (mode == FullScreenMode.Windowed) Raylib.SetWindowSize((int)size.X, (int)size.Y);
    }

    [DllImport("libX11.so.6")]
    private static extern nint XOpenDisplay(nint name);

    [DllImport("libX11.so.6")]
    private static extern int XCloseDisplay(nint display);

    /// <summary>
    /// Opens the window. If the graphics driver is too old, the library only logs a warning and then crashes, so this method watches its warnings.
    /// </summary>
    private static unsafe void Open(int width, int height, string title)
    {
        Raylib.SetTraceLogCallback(&OnLibraryWarning);
        Raylib.InitWindow(width, height, title);
        Raylib.SetTraceLogCallback(null);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static unsafe void OnLibraryWarning(int level, sbyte* text, sbyte* values)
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

    private static void SetIcon()
    {
        if (Resources.Load<Texture>("Textures/Icon") is not { } texture) return;
        var icon = Raylib.LoadImageFromMemory(".png", texture.EncodePng());     // encoded as PNG, because the library reads fewer formats than the engine
        Raylib.SetWindowIcon(icon);
        Raylib.UnloadImage(icon);
    }

    public void Dispose()
    {
        FrameLoop.Draw = null;
        Engine.Painter.Current = new();
        Device.GraphicsCard = null;
        Gpu.EndWindow();
        Raylib.CloseWindow();
    }
}
