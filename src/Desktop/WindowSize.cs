using Raylib_cs;

namespace Desktop;

/// <summary>The size in which the window opens: two thirds of the screen at first, later the size that it had when it was last closed.</summary>
internal static class WindowSize
{
    private const string Width = "Window_Width", Height = "Window_Height", IsMaximized = "Window_IsMaximized", IsFull = "Window_IsFull";
    private const float InitialPart = 2 / 3f, MaxPart = 0.9f;       // as fractions of the screen's size; MaxPart leaves space for the title bar and the system's bars
    private static readonly Vector2 minInitialSize = new(1280, 720), minSize = new(640, 360);

    public static void Restore()
    {
        int monitor = Raylib.GetCurrentMonitor();
        var screen = new Vector2(Raylib.GetMonitorWidth(monitor), Raylib.GetMonitorHeight(monitor));
        var size = new Vector2(Preferences.GetInt(Width), Preferences.GetInt(Height));
        if (size != Vector2.Clamp(size, minSize, screen)) size = InitialSizeOn(screen);
        var corner = Raylib.GetMonitorPosition(monitor) + (screen - size) / 2;
        Raylib.SetWindowSize((int)size.X, (int)size.Y);
        Raylib.SetWindowPosition((int)corner.X, (int)corner.Y);
        if (Preferences.GetInt(IsMaximized) != 0) Raylib.MaximizeWindow();
        if (Preferences.GetInt(IsFull) != 0) Display.Main.Resize(size, FullScreenMode.FullScreenWindow);
    }

    public static Vector2 InitialSizeOn(Vector2 screen) => Vector2.Min(Vector2.Max(screen * InitialPart, minInitialSize), screen * MaxPart);

    public static void Save()
    {
        bool isFull = Raylib.IsWindowState(ConfigFlags.BorderlessWindowMode), isMaximized = Raylib.IsWindowMaximized();
        Preferences.Set(IsFull, isFull ? 1 : 0);
        if (isFull) return;
        Preferences.Set(IsMaximized, isMaximized ? 1 : 0);
        if (isMaximized) return;
        Preferences.Set(Width, Raylib.GetScreenWidth());
        Preferences.Set(Height, Raylib.GetScreenHeight());
    }
}
