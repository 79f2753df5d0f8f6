using Kestry.TouchInput;

namespace Kestry.Advertisements;

/// <summary>A debug window. The game receives no touches while the pointer is over it.</summary>
public abstract class GUIWindow : Component
{
    private const float ScreenToWindowRatio = 1.3f, TopMargin = 100, ScreenToFontRatio = 40;

    private Rect _window;
    private EventSystem? _disabledEventSystem;
    private bool _areTouchesBlocked;

    protected abstract bool IsShown { get; }
    // The font size of both styles depends on the screen size.
    protected GuiStyle Labels { get; } = new(Gui.Skin.Label);
    protected GuiStyle Buttons { get; } = new(Gui.Skin.Button);

    protected override void OnWake()
    {
        var size = Display.Main.RenderingSize;
        float width = size.X / ScreenToWindowRatio, height = size.Y / ScreenToWindowRatio;
        _window = new((size.X - width) / 2, TopMargin, width, height);
        Labels.FontSize = Buttons.FontSize = (int)(MathF.Min(size.X, size.Y) / ScreenToFontRatio);
    }

    protected override void OnEnabled() => Gui.Drawing += Draw;

    protected override void OnDisabled()
    {
        Gui.Drawing -= Draw;
        EnableTouches();
    }

    private void Draw()
    {
        if (IsShown && _window.Contains(Gui.PointerPosition)) DisableTouches();
        else EnableTouches();
        if (IsShown) _window = Gui.Window(1, _window, DrawConsoleWindow);
    }

    protected abstract void DrawConsoleWindow(int id);

    protected virtual void DisableTouches()
    {
        if (_areTouchesBlocked) return;
        _areTouchesBlocked = true;
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.Block(this);
        if ((_disabledEventSystem = EventSystem.Current) is { } eventSystem) eventSystem.Enabled = false;
    }

    protected virtual void EnableTouches()
    {
        if (!_areTouchesBlocked) return;
        _areTouchesBlocked = false;
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.Unblock(this);
        if (_disabledEventSystem.OrNull() is { } eventSystem) eventSystem.Enabled = true;
    }
}

/// <summary>
/// Debug window that lists the status changes of ads. It opens at launch if the remote configuration "Telemetry" sets
/// "ShowConsoleWindow".
/// </summary>
public sealed class AdvertisementConsole : GUIWindow
{
    public enum eLevel { SUCCESS = 0, INFO = 1, WARNING = 2, ERROR = 3 }

    private const int MaxRows = 200;

    private static readonly List<(eLevel Level, string Text)> s_rows = [];
    private static readonly Color[] s_colors =
        [new(0, 1, 0), Color.White, new(1, 0.92156863f, 0.015686275f), new(1, 0, 0)];

    private static eLevel? s_filter;
    private static Vector2 s_scroll;

    static AdvertisementConsole() => Statics.Resetting += static () =>
    {
        s_rows.Clear();
        (s_filter, s_scroll, ShowGUIConsole) = (null, default, false);
    };

    public static bool ShowGUIConsole { get; private set; }
    protected override bool IsShown => ShowGUIConsole;

    /// <summary>Shows or hides the window. Messages are only recorded while it is visible.</summary>
    public static void ToggleGUIConsole(bool show)
    {
        ShowGUIConsole = show;
        if (show && Objects.FindFirst<AdvertisementConsole>() is null)
            Objects.New(nameof(AdvertisementConsole)).Add<AdvertisementConsole>().Object.KeepAcrossScenes();
    }

    public static void LogMessage(eLevel level, string log)
    {
        if (!ShowGUIConsole) return;
        if (s_rows.Count == MaxRows) ClearConsole();
        else s_rows.Add((level, log));
        ScrollToBottom();
    }

    public static void LogServiceResponse(eLevel level, string message) =>
        LogMessage(level, "|-> SDK response: " + message);
    public static void ScrollToBottom() => s_scroll.Y = float.PositiveInfinity;
    public static void ClearConsole() => s_rows.Clear();

    protected override void DrawConsoleWindow(int id)
    {
        Gui.BeginHorizontal();
        if (Gui.Button("All", Buttons)) s_filter = null;
        foreach (var level in Enum.GetValues<eLevel>())
            if (Gui.Button(level.ToString(), Buttons)) s_filter = level;
        if (Gui.Button("Clear", Buttons)) ClearConsole();
        // Needed because the window covers the game and other debug windows.
        if (Gui.Button("Close", Buttons)) ToggleGUIConsole(false);
        Gui.EndHorizontal();
        s_scroll = Gui.BeginScroll(s_scroll, Gui.Skin.Box);
        foreach (var (level, text) in s_rows)
        {
            if (s_filter is { } wanted && level != wanted) continue;
            Gui.Color = s_colors[(int)level];
            Gui.Label(text, Labels);
        }
        Gui.Color = Color.White;
        Gui.EndScroll();
    }
}
