using System.Runtime.InteropServices;
using Desktop.Drawing;
using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>The native window. Usually, the image of the game fills it completely.</summary>
/// <remarks>
/// If the window is narrower than 4:3 or wider than 21:9, the image keeps that aspect ratio, and a border that looks
/// like felt fills the rest of the window.
/// </remarks>
internal sealed unsafe class Window : IDisposable
{
    private const float MaxFrameTime = 0.1f;                // seconds by which one frame can advance the game
    private const int MinimizedInterval = 100;              // milliseconds between two checks of a minimised window
    private const float MinAspectRatio = 4 / 3f, MaxAspectRatio = 21 / 9f;

    private const int UsualFrameRate = 60;
    private const float BackgroundFrameRate = 30;           // images per second while other windows are in front

    private readonly SDL_Window* _window;
    private readonly SDL_GLContextState* _context;
    private readonly bool _isSizeSaved, _isHidden;
    private long _lastFrame = System.Diagnostics.Stopwatch.GetTimestamp();
    private readonly DrawSchedule _schedule = new();
    private double _lastDraw;
    private long _frameStart;                               // nanoseconds; when the current frame should have begun
    private bool _wasFocused;
    private SDL_WindowFlags _state;                         // maximised or full screen in the last frame
    private SceneObject? _textField;                        // the one for which the input method was opened

    /// <summary>Opens the window. With a width of 0 it gets the size that it had when it was last closed.</summary>
    /// <param name="isHidden">
    /// For tests: the window stays invisible, and every frame is drawn, whatever the refresh rate of the display.
    /// </param>
    public Window(int width, int height, string title, bool isHidden = false)
    {
        SystemMemory.Keep();
        _isSizeSaved = width == 0;
        _isHidden = isHidden;
        Begin();
        var size = _isSizeSaved ? WindowSize.Restore() : new(width, height);
        // Without a connection, the library could hang or crash.
        if (!WaylandConnection.BeginCall()) SessionEnd.SaveAndExit(exitCode: 0);
        const SDL_WindowFlags flags =
            SDL_WindowFlags.SDL_WINDOW_OPENGL
            | SDL_WindowFlags.SDL_WINDOW_HIDDEN
            | SDL_WindowFlags.SDL_WINDOW_RESIZABLE
            | SDL_WindowFlags.SDL_WINDOW_HIGH_PIXEL_DENSITY;
        _window = SDL_CreateWindow(title, (int)size.X, (int)size.Y, flags);
        _context = _window == null ? null : SDL_GL_CreateContext(_window);
        if (_context == null && _window != null && OperatingSystem.IsLinux())
        {
            // The drivers of many ARM tablets only have OpenGL 3.1, because these GPUs have no geometry shaders, but
            // support everything that the renderer uses.
            SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 1);
            _context = SDL_GL_CreateContext(_window);
            ProgramSource.Header = ProgramSource.HeaderForOpenGL31;
        }
        WaylandConnection.EndCall();
        if (WaylandConnection.IsLost) SessionEnd.SaveAndExit(exitCode: 0);
        if (_context == null || !HasOpenGL31) EndWithOldDriver();
        SDL_GL_SetSwapInterval(isHidden || !HasVerticalSync ? 0 : 1);
        if (!isHidden) SDL_SetWindowMinimumSize(_window, 640, 360);
        SetIcon();
        Listen();
        Display.Main.Resizing = Resize;
        if (_isSizeSaved && WindowSize.IsMaximized) SDL_MaximizeWindow(_window);
        if (_isSizeSaved && WindowSize.IsFull) Display.Main.Resize(size, FullScreenMode.FullScreenWindow);
        if (!isHidden) WaylandConnection.ShowWindow(_window);
        if (WaylandConnection.BeginCall())
        {
            SDL_SyncWindow(_window);                        // so that the first frame already has the right size
            WaylandConnection.EndCall();
        }
        Gpu.BeginWindow();
        Engine.Painter.Current = Painter = new ScreenPainter();
        UpdateSize();
        FrameLoop.Draw = Draw;
    }

    public ScreenPainter Painter { get; }

    /// <summary>Maximum number of drawn frames per second. The game is still updated as often as before.</summary>
    public float MaxFrameRate { get; set; } = float.PositiveInfinity;

    /// <summary>Size of the window in pixels.</summary>
    public Vector2 Size { get; private set; }

    public float PixelsPerPoint => SDL_GetWindowPixelDensity(_window);

    /// <summary>The area of the window that the image fills, in pixels from the lower left corner.</summary>
    public Rect Area { get; private set; }

    /// <summary>The upper left corner of the window on the screen, in points.</summary>
    /// <remarks>On Wayland, which doesn't tell it to programs, that of the monitor.</remarks>
    public Vector2 Position
    {
        get
        {
            int x, y;
            SDL_GetWindowPosition(_window, &x, &y);
            return new(x, y);
        }
    }

    /// <remarks>
    /// On Wayland, also true while other windows cover this one completely. Compositors only report that nothing of it
    /// can be seen.
    /// </remarks>
    public bool IsMinimized
    {
        get
        {
            var flags = SDL_WindowFlags.SDL_WINDOW_MINIMIZED;
            if (OperatingSystem.IsLinux()) flags |= SDL_WindowFlags.SDL_WINDOW_OCCLUDED;
            return Has(flags);
        }
    }
    public bool IsFocused => Has(SDL_WindowFlags.SDL_WINDOW_INPUT_FOCUS);
    /// <summary>The user can also change this with the desktop's own keys and buttons.</summary>
    private bool IsFullScreen => Has(SDL_WindowFlags.SDL_WINDOW_FULLSCREEN);

    /// <summary>Whether the program has to quit, for example because the user has pressed Alt+F4 or logs out.</summary>
    public bool IsClosing { get; private set; }

    /// <summary>Raised when the close button of the window is clicked.</summary>
    public event Action? CloseButtonClicked;

    /// <summary>Raised for each event of the input devices, in order.</summary>
    public event Action<SDL_Event>? InputReceived;

    private static void Begin()
    {
        WindowLibrary.Load();
        if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO))
            throw new NotSupportedException($"no window can be opened: is there a display? ({SDL_GetError()})");
        // Even opening the window hangs if the connection is lost.
        if (SDL_GetCurrentVideoDriver() == "wayland") WaylandConnection.Watch();
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_PROFILE_MASK, (int)SDL_GLProfile.SDL_GL_CONTEXT_PROFILE_CORE);
        // The window only shows a copy of the image, so it needs neither depth nor transparency.
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_DEPTH_SIZE, 0);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_ALPHA_SIZE, 0);
    }

    /// <summary>
    /// Whether the driver is new enough. If it is very old, the library opens a window with an older version of OpenGL,
    /// and reports no error.
    /// </summary>
    private static bool HasOpenGL31
    {
        get
        {
            var text = Marshal.PtrToStringUTF8(Gl.GetString(Gl.Version))?.Split(' ')[0];
            return Version.TryParse(text, out var version) && version >= new Version(3, 1);
        }
    }

    private static void EndWithOldDriver()
    {
        Log.Warning($"OpenGL is missing or too old: {SDL_GetError()}");
        StartupError.ShowAndExit(StartupError.OldDriver);
    }

    public void ToggleFullScreen()
    {
        var mode = IsFullScreen ? FullScreenMode.Windowed : FullScreenMode.FullScreenWindow;
        Display.Main.Resize(Display.Main.RenderingSize, mode);
    }

    public void BringToFront()
    {
        // On Wayland, restoring would make a maximised window smaller.
        if (Has(SDL_WindowFlags.SDL_WINDOW_MINIMIZED)) SDL_RestoreWindow(_window);
        SDL_RaiseWindow(_window);
    }

    /// <summary>
    /// Waits until the next frame is due, processes the window's events, and returns the duration of the last frame in
    /// seconds.
    /// </summary>
    public float WaitForFrame()
    {
        AllowSleep(!Display.Main.NeverSleeps || IsMinimized);
        if (!IsMinimized) LimitFrameRate();
        else if (WaylandConnection.BeginCall())
        {
            SDL_WaitEventTimeout(null, MinimizedInterval);
            WaylandConnection.EndCall();
        }
        SDL_Event next;
        while (Poll(&next)) Process(next);
        IsClosing |= WaylandConnection.IsLost;
        UpdateSize();                                       // before the layout, so that the image fits the window
        if (!ReferenceEquals(Input.Devices.TextField, _textField)) UpdateTextInput();
        float seconds = (float)System.Diagnostics.Stopwatch.GetElapsedTime(_lastFrame).TotalSeconds;
        _lastFrame = System.Diagnostics.Stopwatch.GetTimestamp();
        return Math.Min(seconds, MaxFrameTime);
    }

    /// <summary>
    /// Whether a request to close the window can come from its close button. Alt+F4 causes the same request, and so do
    /// some desktops when the user logs out. Then the mouse usually points at the image.
    /// </summary>
    /// <remarks>
    /// The cursor is hidden after a touch, because a touch screen doesn't tell where the next finger is.
    /// </remarks>
    private bool CanBeCloseButton
    {
        get
        {
            if ((SDL_GetModState() & SDL_Keymod.SDL_KMOD_ALT) != 0) return false;
            return SDL_GetMouseFocus() != _window || !SDL_CursorVisible();
        }
    }

    private void Process(SDL_Event received)
    {
        switch (received.Type)
        {
            case SDL_EventType.SDL_EVENT_WINDOW_CLOSE_REQUESTED when CanBeCloseButton:
                Guard.Raise(CloseButtonClicked);
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_CLOSE_REQUESTED or SDL_EventType.SDL_EVENT_QUIT:
                IsClosing = true;
                break;
            case >= SDL_EventType.SDL_EVENT_DISPLAY_FIRST and <= SDL_EventType.SDL_EVENT_DISPLAY_LAST:
                FitMonitor();
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_RESIZED:
                ReturnToMonitor();
                break;
            default:
                Guard.Raise(InputReceived, received);
                break;
        }
    }

    /// <summary>Returns false if there is no further event.</summary>
    private static bool Poll(SDL_Event* next)
    {
        if (!WaylandConnection.BeginCall()) return false;
        bool hasEvent = SDL_PollEvent(next);
        WaylandConnection.EndCall();
        return hasEvent;
    }

    /// <summary>
    /// Keeps the screen on while the player watches without any input, or lets the system turn it off again.
    /// </summary>
    private static void AllowSleep(bool isAllowed)
    {
        if (SDL_ScreenSaverEnabled() == isAllowed) return;
        if (isAllowed) SDL_EnableScreenSaver();
        else SDL_DisableScreenSaver();
    }

    /// <summary>Opens or closes the input method. It shows its suggestions below the text field.</summary>
    private void UpdateTextInput()
    {
        _textField = Input.Devices.TextField;
        if (_textField is null)
        {
            SDL_StopTextInput(_window);
            return;
        }
        var bounds = ScreenBounds.Of(_textField) ?? default;
        var corner = (bounds.Middle + Area.Position - new Vector2(bounds.Size / 2, 0)) / PixelsPerPoint;
        var area = new SDL_Rect
        {
            x = (int)corner.X,
            y = (int)(Size.Y / PixelsPerPoint - corner.Y),
            w = (int)(bounds.Size / PixelsPerPoint),
            h = 1
        };
        SDL_SetTextInputArea(_window, &area, 0);
        SDL_StartTextInput(_window);
    }

    /// <summary>Refresh rate of the monitor that shows the window, in Hz.</summary>
    private int RefreshRate
    {
        get
        {
            var mode = SDL_GetCurrentDisplayMode(SDL_GetDisplayForWindow(_window));
            bool isKnown = mode != null && mode->refresh_rate >= 1;     // null while all monitors are off, 0 if virtual
            return isKnown ? (int)mode->refresh_rate : UsualFrameRate;
        }
    }

    /// <remarks>
    /// False on macOS, because SDL waits there until the display reports its next refresh, without a time limit. This
    /// may never happen once the display has slept or was removed. The image doesn't tear nevertheless, because macOS
    /// only shows complete images.
    /// </remarks>
    private static bool HasVerticalSync => !OperatingSystem.IsMacOS();

    private void LimitFrameRate()
    {
        // By default, the limit is the monitor's refresh rate. With vertical synchronisation, it is a little higher, so
        // that it has no effect if that works.
        float limit = FrameLoop.TargetFrameRate;
        if (limit <= 0) limit = Math.Max(UsualFrameRate, RefreshRate) * (HasVerticalSync ? 1.1f : 1);
        // In the background, the game is only updated as often as it is drawn. Benchmarks set a frame rate of their
        // own, which applies there, too.
        bool isInBackground = !_isHidden && !IsFocused && FrameLoop.TargetFrameRate <= 0;
        if (isInBackground) limit = BackgroundFrameRate;
        // If a frame begins a little late, the next one is on time again. If these delays added up, the monitor would
        // show an image twice every few seconds.
        long now = (long)SDL_GetTicksNS(), interval = (long)(1e9 / limit);
        _frameStart = Math.Max(_frameStart + interval, now - interval / 4);
        if (_frameStart <= now) return;
        if (isInBackground) SDL_DelayNS((ulong)(_frameStart - now));
        else SDL_DelayPrecise((ulong)(_frameStart - now));  // wakes the processor every millisecond
    }

    private void Draw()
    {
        double now = Clock.RealTime;
        bool isFocused = IsFocused;
        int refreshRate = RefreshRate;
        float frameRate = Math.Min(MaxFrameRate, isFocused ? UsualFrameRate : BackgroundFrameRate);
        if (!_isHidden && !_schedule.Begin(now, refreshRate, frameRate))
        {
            // No new image is due yet, so show the last one again. Present waits for the next refresh of the display,
            // so the next image is drawn in time for the refresh after that. This is not necessary at a lower frame
            // rate, which is used in the background and for testing.
            if (frameRate == UsualFrameRate && Painter.HasWholeImage) Present();
            return;
        }
        // Slow frames lower the resolution. In the background, frames are slow on purpose, so they are not counted.
        // They are not counted in a hidden window either, because its images must not depend on the speed of the
        // machine.
        if (isFocused && _wasFocused && !_isHidden)
        {
            float interval = Math.Max(DrawSchedule.IntervalFor(refreshRate, frameRate), 1f / UsualFrameRate);
            Painter.AddFrameTime((float)(now - _lastDraw), interval);
        }
        _lastDraw = now;
        _wasFocused = isFocused;
        Painter.Draw();
        Present();
    }

    private void Present()
    {
        Painter.Show(Area, Size);
        if (!WaylandConnection.BeginCall()) return;
        if (!SDL_GL_SwapWindow(_window)) Log.WarnOnce($"The window can't show new images: {SDL_GetError()}");
        WaylandConnection.EndCall();
    }

    private void UpdateSize()
    {
        int width, height;
        SDL_GetWindowSizeInPixels(_window, &width, &height);
        if (width == 0 || height == 0) return;              // on Windows, a minimised window has no size
        var newSize = new Vector2(width, height);
        if (_isSizeSaved) SaveChanges(isResized: newSize != Size);
        Size = newSize;
        var maxSize = new Vector2(MathF.Round(Size.Y * MaxAspectRatio), MathF.Round(Size.X / MinAspectRatio));
        var imageSize = Vector2.Min(Size, maxSize);
        var corner = (Size - imageSize) / 2;
        Area = new((int)corner.X, (int)corner.Y, imageSize.X, imageSize.Y);
        if (Display.Main.RenderingSize == imageSize) return;
        Display.Main.RenderingSize = imageSize;
        App.ChangeDisplays();
    }

    /// <summary>Saves the size and the state of the window for the next start, if they have changed.</summary>
    private void SaveChanges(bool isResized)
    {
        const SDL_WindowFlags saved = SDL_WindowFlags.SDL_WINDOW_MAXIMIZED | SDL_WindowFlags.SDL_WINDOW_FULLSCREEN;
        var newState = SDL_GetWindowFlags(_window) & saved;
        if (IsMinimized) return;                            // a minimised window doesn't tell whether it was maximised
        if (newState != _state) WindowSize.SaveState(Has(SDL_WindowFlags.SDL_WINDOW_MAXIMIZED), IsFullScreen);
        _state = newState;
        if (!isResized || _state != 0) return;
        int width, height;
        SDL_GetWindowSize(_window, &width, &height);
        WindowSize.Save(new(width, height));
    }

    private void Resize(Vector2 size, FullScreenMode mode)
    {
        bool isFull = mode != FullScreenMode.Windowed;
        // Leaving full screen also restores the previous size of the window.
        if (IsFullScreen != isFull) SDL_SetWindowFullscreen(_window, isFull);
        else if (!isFull) SDL_SetWindowSize(_window, (int)(size.X / PixelsPerPoint), (int)(size.Y / PixelsPerPoint));
    }

    /// <summary>
    /// Maximises the window if it has become larger than its monitor, for example because a tablet was turned upright.
    /// </summary>
    private void FitMonitor()
    {
        ReturnToMonitor();
        int width, height;
        SDL_GetWindowSize(_window, &width, &height);
        SDL_Rect monitor;
        if (IsFullScreen || !SDL_GetDisplayBounds(SDL_GetDisplayForWindow(_window), &monitor)) return;
        if (width > monitor.w || height > monitor.h) SDL_MaximizeWindow(_window);
    }

    /// <summary>
    /// Moves the window to the middle of the nearest monitor if the one that showed it was removed or switched off.
    /// Some desktops leave the window outside of all monitors, or put it there when it leaves full screen mode.
    /// </summary>
    private void ReturnToMonitor()
    {
        int width, height;
        SDL_GetWindowSize(_window, &width, &height);
        var size = new Vector2(width, height);
        var middle = Position + size / 2;
        var monitors = FindMonitors();
        if (monitors.Count == 0) return;                    // all are off
        var nearest = monitors.MinBy(monitor => Vector2.Distance(middle, ClosestPoint(monitor)));
        if (ClosestPoint(nearest) == middle) return;
        var corner = new Vector2(nearest.x, nearest.y) + (new Vector2(nearest.w, nearest.h) - size) / 2;
        SDL_SetWindowPosition(_window, (int)corner.X, (int)corner.Y);

        Vector2 ClosestPoint(SDL_Rect monitor) => new(
            Math.Clamp(middle.X, monitor.x, monitor.x + monitor.w),
            Math.Clamp(middle.Y, monitor.y, monitor.y + monitor.h));
    }

    /// <summary>Returns the bounds of all monitors that are switched on.</summary>
    private List<SDL_Rect> FindMonitors()
    {
        if (SDL_GetCurrentVideoDriver() == "x11" && XMonitors.IsAvailable) return XMonitors.Find(_window);
        var found = new List<SDL_Rect>();
        using var monitors = SDL_GetDisplays();
        for (int i = 0; i < monitors?.Count; i++)
        {
            SDL_Rect bounds;
            if (SDL_GetDisplayBounds(monitors[i], &bounds)) found.Add(bounds);
        }
        return found;
    }

    private bool Has(SDL_WindowFlags flag) => (SDL_GetWindowFlags(_window) & flag) != 0;

    private void Listen()
    {
        if (OperatingSystem.IsWindows()) WindowsMessages.Listen(_window);
        else if (SDL_GetCurrentVideoDriver() == "x11") XConnection.Watch();
    }

    private void SetIcon()
    {
        if (OperatingSystem.IsMacOS()) return;              // the icon belongs to the app
        if (Resources.Load<Texture>("Textures/Icon") is not { } texture) return;
        fixed (Color32* pixels = texture.ReadOnlyPixels)
        {
            int rowLength = texture.Width * sizeof(Color32);
            var icon = SDL_CreateSurfaceFrom(
                texture.Width, texture.Height, SDL_PIXELFORMAT_RGBA32, (nint)pixels, rowLength);
            var upright = SDL_DuplicateSurface(icon);       // the first row of a texture is the lowest one
            SDL_FlipSurface(upright, SDL_FlipMode.SDL_FLIP_VERTICAL);
            SDL_SetWindowIcon(_window, upright);
            SDL_DestroySurface(upright);
            SDL_DestroySurface(icon);
        }
    }

    public void Dispose()
    {
        FrameLoop.Draw = null;
        Engine.Painter.Current = new();
        Device.GraphicsCard = null;
        Gpu.EndWindow();
        SDL_GL_DestroyContext(_context);
        SDL_DestroyWindow(_window);
    }
}
