using System.Diagnostics;
using SDL;

namespace Desktop.Tests;

/// <summary>Needs a display, as "./test" provides.</summary>
public sealed class WindowTests : IDisposable
{
    private readonly Play _play = new();
    private Process? _windowManager;

    public void Dispose()
    {
        _windowManager?.Kill();
        _windowManager?.WaitForExit();
        _play.Dispose();
    }

    /// <summary>Makes full screen mode possible. The virtual display has no window manager of its own.</summary>
    /// <remarks>
    /// Openbox may print warnings before it is ready. If a window were shown that early, openbox could leave it hidden
    /// until the next event, and the test would never end.
    /// </remarks>
    private void StartWindowManager()
    {
        _windowManager = Process.Start(new ProcessStartInfo("openbox", ["--startup", "echo running"]) { RedirectStandardOutput = true })!;
        string? line;
        do line = _windowManager.StandardOutput.ReadLine(); while (line is not (null or "running"));
    }

    [Theory]
    [InlineData(1920, 1080, 1280, 720)]
    [InlineData(3840, 2160, 2560, 1440)]                    // a 4K screen
    [InlineData(1600, 900, 1280, 720)]
    [InlineData(1280, 800, 1152, 720)]                      // the minimum width of 1280 would fill this screen, so the window gets 90% of it
    public void Window_initially_fills_two_thirds_of_the_screen(
        int screenWidth, int screenHeight, int width, int height) =>
        Assert.Equal(new(width, height), WindowSize.InitialSizeOn(new(screenWidth, screenHeight)));

    [Fact]
    public void GenericGpu_returns_the_name_of_the_graphics_card()
    {
        using var window = new Window(640, 360, "Test", isHidden: true);
        Assert.NotEqual("", new Kestry.Hardware.GenericGpu().Name);
    }

    [Fact]
    public void Window_restores_its_size_and_full_screen_mode()
    {
        StartWindowManager();
        using (var window = new Window(0, 0, "Test"))
        {
            Display.Main.Resize(new(800, 500), FullScreenMode.Windowed);
            StepUntil(window, () => window.Size.X == 800);
            window.ToggleFullScreen();
            StepUntil(window, () => window.Size.X > 800);
        }
        using (var window = new Window(0, 0, "Test"))
        {
            StepUntil(window, () => window.Size.X > 800);
            window.ToggleFullScreen();
            StepUntil(window, () => window.Size == new Vector2(800, 500));
        }
    }

    /// <summary>Most desktops have a key for this.</summary>
    /// <remarks>Uses a window that is as large as the screen, so its size stays the same.</remarks>
    [Fact]
    public unsafe void Window_notices_when_the_desktop_makes_it_full_screen()
    {
        StartWindowManager();
        using var window = new Window(0, 0, "Test");
        Display.Main.Resize(WindowSize.Screen, FullScreenMode.Windowed);
        StepUntil(window, () => window.Size == WindowSize.Screen);
        SDL3.SDL_SetWindowFullscreen(SDL3.SDL_GL_GetCurrentWindow(), true);
        StepUntil(window, () => WindowSize.IsFull);
        window.ToggleFullScreen();
        StepUntil(window, () => !WindowSize.IsFull);
    }

    [Fact]
    public unsafe void Window_returns_to_the_screen_when_its_monitor_is_removed()
    {
        using var window = new Window(640, 360, "Test");
        SDL3.SDL_SetWindowPosition(SDL3.SDL_GL_GetCurrentWindow(), 5000, 100);
        StepUntil(window, () => window.Position.X == 5000);
        var removal = new SDL_Event { type = (uint)SDL_EventType.SDL_EVENT_DISPLAY_REMOVED };
        SDL3.SDL_PushEvent(&removal);
        StepUntil(window, () => window.Position == (WindowSize.Screen - window.Size) / 2);
    }

    /// <summary>The window library goes on listing such a monitor.</summary>
    /// <param name="left">The left edge of the monitor that stays on. It has half the width of the screen.</param>
    [Theory, InlineData(0), InlineData(640)]
    public unsafe void Window_returns_from_a_monitor_that_is_switched_off_but_still_plugged_in(int left)
    {
        using var window = new Window(640, 360, "Test");
        SDL3.SDL_SetWindowPosition(SDL3.SDL_GL_GetCurrentWindow(), 640 - left, 0);
        StepUntil(window, () => window.Position == new Vector2(640 - left, 0));
        // The size in millimetres follows each slash.
        RunXrandr("--setmonitor", "Half", $"640/170x720/190+{left}+0", "screen");
        try
        {
            var change = new SDL_Event { type = (uint)SDL_EventType.SDL_EVENT_DISPLAY_MOVED };
            SDL3.SDL_PushEvent(&change);
            StepUntil(window, () => window.Position == new Vector2(left, 180));
        }
        finally
        {
            RunXrandr("--delmonitor", "Half");
        }
    }

    /// <summary>The system also reports changes that do not concern the window.</summary>
    [Theory, InlineData("--auto"), InlineData("--off")]
    public unsafe void Window_keeps_its_position_while_its_monitor_is_on_or_all_monitors_are_off(string state)
    {
        using var window = new Window(640, 360, "Test");
        var self = SDL3.SDL_GL_GetCurrentWindow();
        SDL3.SDL_SetWindowPosition(self, 100, 50);
        StepUntil(window, () => window.Position == new Vector2(100, 50));
        RunXrandr("--output", "screen", state);
        try
        {
            var change = new SDL_Event { type = (uint)SDL_EventType.SDL_EVENT_DISPLAY_MOVED };
            SDL3.SDL_PushEvent(&change);
            window.WaitForFrame();
            SDL3.SDL_SyncWindow(self);                       // until the window has moved, if it does
            Assert.Equal(new(100, 50), window.Position);
        }
        finally
        {
            RunXrandr("--output", "screen", "--auto");
        }
    }

    private static void RunXrandr(params string[] arguments)
    {
        using var process = Process.Start("xrandr", arguments);
        process.WaitForExit();
    }

    /// <summary>For example, a tablet was turned upright.</summary>
    [Fact]
    public unsafe void Window_that_has_become_too_large_for_its_monitor_is_maximised()
    {
        StartWindowManager();
        using var window = new Window(0, 0, "Test");
        Display.Main.Resize(WindowSize.Screen * 1.2f, FullScreenMode.Windowed);
        StepUntil(window, () => window.Size.X > WindowSize.Screen.X);
        var turn = new SDL_Event { type = (uint)SDL_EventType.SDL_EVENT_DISPLAY_ORIENTATION };
        SDL3.SDL_PushEvent(&turn);
        StepUntil(window, () => WindowSize.IsMaximized && window.Size.X <= WindowSize.Screen.X);
    }

    /// <summary>The window system sends the same request in all these cases.</summary>
    /// <param name="offset">
    /// Vertical distance of the mouse from the upper edge of the image, in points. Above the edge is the title bar.
    /// </param>
    [Theory]
    [InlineData(-5, SDL_Keymod.SDL_KMOD_NONE, true)]
    [InlineData(-5, SDL_Keymod.SDL_KMOD_LALT, false)]       // Alt+F4
    [InlineData(5, SDL_Keymod.SDL_KMOD_NONE, false)]        // the user logs out
    public unsafe void Window_tells_its_close_button_from_Alt_F4_and_the_end_of_the_session(
        int offset, SDL_Keymod keys, bool isButton)
    {
        using var window = new Window(640, 360, "Test");
        bool isClicked = false;
        window.CloseButtonClicked += () => isClicked = true;
        var self = SDL3.SDL_GL_GetCurrentWindow();
        MoveMouse(5, isInside: true);
        MoveMouse(offset, isInside: offset > 0);
        SDL3.SDL_SetModState(keys);
        var request = new SDL_Event { type = (uint)SDL_EventType.SDL_EVENT_WINDOW_CLOSE_REQUESTED };
        SDL3.SDL_PushEvent(&request);
        window.WaitForFrame();
        Assert.Equal((isButton, !isButton), (isClicked, window.IsClosing));

        void MoveMouse(int y, bool isInside)
        {
            SDL3.SDL_WarpMouseGlobal(window.Position.X + 600, window.Position.Y + y);
            StepUntil(window, () => SDL3.SDL_GetMouseFocus() == self == isInside);
        }
    }

    [Fact]
    public void Screen_stays_on_only_while_a_video_plays()
    {
        using var window = new Window(640, 360, "Test");
        foreach (var isPlaying in (bool[])[true, false])
        {
            Display.Main.NeverSleeps = isPlaying;
            window.WaitForFrame();
            Assert.Equal(isPlaying, !SDL3.SDL_ScreenSaverEnabled());
        }
    }

    /// <summary>
    /// Otherwise the computer would work at full power until all missed frames are made up for, for example after it
    /// has slept.
    /// </summary>
    [Fact]
    public void Frame_rate_is_also_limited_after_a_pause()
    {
        using var window = new Window(640, 360, "Test");
        FrameLoop.TargetFrameRate = 20;
        window.WaitForFrame();
        RealTimeWait.Until(static () => SDL3.SDL_GetTicks() > 1000);
        var watch = Stopwatch.StartNew();
        for (int i = 0; i < 5; i++) window.WaitForFrame();
        Assert.InRange(watch.Elapsed.TotalSeconds, 0.15, 60);
    }

    [Fact]
    public unsafe void Window_in_the_background_is_updated_30_times_a_second()
    {
        using var window = new Window(640, 360, "Test");
        StartWindowManager();
        var other = SDL3.SDL_CreateWindow("Other", 100, 100, 0);
        StepUntil(window, () => !window.IsFocused);
        var watch = Stopwatch.StartNew();
        for (int i = 0; i < 30; i++) window.WaitForFrame();
        Assert.InRange(watch.Elapsed.TotalSeconds, 0.9, 60);
        SDL3.SDL_DestroyWindow(other);
    }

    /// <summary>For example, a laptop that was connected to a large monitor.</summary>
    [Fact]
    public void Window_fits_on_a_screen_that_is_smaller_than_the_last_one()
    {
        using var window = new Window(640, 360, "Test");
        WindowSize.Save(WindowSize.Screen * 2);
        Assert.Equal(WindowSize.InitialSizeOn(WindowSize.Screen), WindowSize.Restore());
    }

    private void StepUntil(Window window, Func<bool> condition) => RealTimeWait.Until(() =>
    {
        window.WaitForFrame();
        _play.Step();
        return condition();
    });

    [Fact]
    public void Layout_uses_the_real_window_size_from_the_first_frame()
    {
        using var window = new Window(0, 0, "Test");
        window.WaitForFrame();
        Assert.InRange(Vector2.Distance(WindowSize.InitialSizeOn(WindowSize.Screen), Display.Main.RenderingSize), 0, 1);
        Display.Main.Resize(new(800, 600), FullScreenMode.Windowed);
        RealTimeWait.Until(() =>
        {
            window.WaitForFrame();
            return window.Size.X == 800;
        });
        Assert.Equal(new(800, 600), Display.Main.RenderingSize);
    }
}
