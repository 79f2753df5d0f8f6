using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>
/// The size in which the window opens: two thirds of the screen at first, later the size that it had when it was last
/// closed.
/// </summary>
internal static unsafe class WindowSize
{
    private const string Width = "Window_Width", Height = "Window_Height", Maximized = "Window_IsMaximized", Full = "Window_IsFull";
    // As fractions of the screen's size; MaxPart leaves space for the title bar and the system's bars.
    private const float InitialPart = 2 / 3f, MaxPart = 0.9f;
    private static readonly Vector2 s_minInitialSize = new(1280, 720), s_minSize = new(640, 360);

    /// <summary>Whether the window was maximised when it was last closed.</summary>
    public static bool IsMaximized => Preferences.GetInt(Maximized) != 0;
    /// <summary>Whether the window filled the whole screen when it was last closed.</summary>
    public static bool IsFull => Preferences.GetInt(Full) != 0;

    /// <summary>
    /// Returns the size in points that the window had when it was last closed, neither maximised nor full screen.
    /// </summary>
    public static Vector2 Restore()
    {
        Vector2 screen = Screen, size = new(Preferences.GetInt(Width), Preferences.GetInt(Height));
        return size == Vector2.Clamp(size, s_minSize, screen) ? size : InitialSizeOn(screen);
    }

    /// <summary>Size of the main screen in points.</summary>
    public static Vector2 Screen
    {
        get
        {
            SDL_Rect bounds;
            bool hasScreen = SDL_GetDisplayBounds(SDL_GetPrimaryDisplay(), &bounds);
            // There is no main screen while all monitors are off.
            return hasScreen ? new(bounds.w, bounds.h) : s_minInitialSize / MaxPart;
        }
    }

    public static Vector2 InitialSizeOn(Vector2 screen) =>
        Vector2.Min(Vector2.Max(screen * InitialPart, s_minInitialSize), screen * MaxPart);

    /// <param name="size">In points, while the window is neither maximised nor full screen.</param>
    public static void Save(Vector2 size)
    {
        Preferences.Set(Width, (int)size.X);
        Preferences.Set(Height, (int)size.Y);
    }

    public static void SaveState(bool isMaximized, bool isFull)
    {
        Preferences.Set(Full, isFull ? 1 : 0);
        // A window that is full screen can return to being maximised.
        if (!isFull) Preferences.Set(Maximized, isMaximized ? 1 : 0);
    }
}
