using System.Text;
using Kestry.Platforms;
using Kestry.TouchInput;

namespace Kestry.Analytics;

/// <summary>A developer window that lists all telemetry.</summary>
/// <remarks>Visible while "ShowConsoleWindow" is true in the remote configuration "Telemetry".</remarks>
public sealed class TelemetryConsole : Component,
    IEventHandler, ISavedEventHandler, ITimedEventHandler, IUserPropertyHandler
{
    private sealed record Entry(string Text, Color Color, bool IsUserProperty, Dictionary<string, string>? Parameters);

    private const float Width = 900, Height = 600, CollapsedHeight = 120, ButtonWidth = 100, ReferenceHeight = 768;
    private const string ShowParametersKey = "TelemetryConsole.ShowParameters", ShowUserPropertiesKey = "TelemetryConsole.ShowUserProperties";
    private const string PlatformName = "GooglePlay";        // in the subject of the email, also on other platforms

    private readonly List<Entry> _entries = [];
    private readonly HashSet<string> _names = [];
    private Rect _window = new(62, 84, Width, Height);
    private Vector2 _scroll;
    // The saved choice is not read: user properties are visible again after each start of the app.
    private bool _isCollapsed, _showUserProperties = true;

    protected override void OnWake()
    {
        Object.KeepAcrossScenes();
        KestryTelemetry.AddEventHandler(this);
        KestryTelemetry.AddSavedEventHandler(this);
        KestryTelemetry.AddTimedEventHandler(this);
        KestryTelemetry.AddUserPropertyHandler(this);
    }

    protected override void OnEnabled() => Gui.Drawing += Draw;
    protected override void OnDisabled() => Gui.Drawing -= Draw;

    // ---- Handlers ----

    public void OnEventLogged(string name, Dictionary<string, string>? parameters, bool isWhitelisted)
    {
        _names.Add(name);
        OnEventLoaded(name, parameters, isWhitelisted);
    }

    /// <summary>
    /// Called for each event name of earlier sessions, but only if the console exists before the telemetry is
    /// initialized.
    /// </summary>
    public void OnEventLoaded(string name, Dictionary<string, string>? parameters, bool isWhitelisted) =>
        Add(new(name, isWhitelisted ? Color.White : new Color(1, 0.3f, 0.3f), false, parameters));
    public void OnTimedEventStarted(string name, Dictionary<string, string>? parameters, bool isWhitelisted) =>
        OnEventLogged(name, parameters, isWhitelisted);
    public void OnTimedEventEnded(string name, Dictionary<string, string>? parameters, bool isWhitelisted) =>
        OnEventLogged(name, parameters, isWhitelisted);
    public void OnUserPropertyUpdated(string name, string? value) =>
        Add(new(string.IsNullOrEmpty(value) ? name : $"{name}={value}", new Color(0, 1, 1), true, null));
    public void OnUserPropertyUpdated(string name, Dictionary<string, string>? parameters) =>
        Add(new(name, new Color(0, 1, 1), true, parameters));

    private void Add(Entry entry)
    {
        _entries.Add(entry);
        _scroll.Y = float.PositiveInfinity;
    }

    // ---- Drawing ----

    private void Draw()
    {
        if (!KestryTelemetry.IsConsoleEnabled) return;
        Gui.Matrix = Matrix4x4.CreateScale(Display.Main.RenderingSize.Y / ReferenceHeight);
        // Both numbers in the title count the names of events: an event that is logged several times counts once.
        var title = $"Telemetry Events  Total No Events: {KestryTelemetry.GetTotalEventCounts()}  Event count for Current Session: {_names.Count}";
        var area = _window with { Height = _isCollapsed ? CollapsedHeight : Height };
        _window = Gui.Window(0, area, DrawContent, title);
    }

    private void DrawContent(int id)
    {
        bool showParameters = Preferences.GetInt(ShowParametersKey) == 1;
        Gui.BeginHorizontal(size: new(ExpandWidth: true, ExpandHeight: true));
        _scroll = Gui.BeginScroll(_scroll, Gui.Skin.Box);
        foreach (var entry in _entries)
        {
            if (entry.IsUserProperty && !_showUserProperties) continue;
            Gui.Color = entry.Color;
            Gui.Label(entry.Text);
            if (showParameters)
                foreach (var (key, value) in entry.Parameters ?? []) Gui.Label($"   {key}={value}");
        }
        Gui.EndScroll();

        Gui.Color = Color.White;
        Gui.BeginVertical(size: new(Width: ButtonWidth, ExpandHeight: true));
        if (IsPressed("Collapse")) _isCollapsed = !_isCollapsed;
        if (IsPressed("E-Mail")) SendEmail(isQaEmail: false);
        if (IsPressed($"Parameters: {showParameters}")) Preferences.Set(ShowParametersKey, showParameters ? 0 : 1);
        if (IsPressed($"User Properties: {_showUserProperties}"))
            Preferences.Set(ShowUserPropertiesKey, (_showUserProperties = !_showUserProperties) ? 1 : 0);
        if (IsPressed("E-Mail QA")) SendEmail(isQaEmail: true);
        Gui.EndVertical();
        Gui.EndHorizontal();
        Gui.DragWindow(new(0, 0, Width, Height));
    }

    /// <summary>
    /// Draws a button. When it is pressed, returns true and cancels all touches, so that objects behind the window do
    /// not receive them.
    /// </summary>
    private static bool IsPressed(string text)
    {
        var style = new GuiStyle(Gui.Skin.Button) { FontSize = 14, WordWrap = true };
        if (!Gui.Button(text, style, new(Width: ButtonWidth, ExpandHeight: true))) return false;
        TouchManager.Instance.CancelAllTouches();
        return true;
    }

    /// <summary>Sends the names of all collected events by email.</summary>
    /// <param name="isQaEmail">
    /// If true, each name is followed by "(1)" if the event was logged with "ignoreWhitelist", otherwise by "(0)".
    /// </param>
    public static void SendEmail(bool isQaEmail)
    {
        var body = new StringBuilder();
        foreach (DictionaryEntry entry in KestryTelemetry.TelemetryEventNames)
            body.AppendLine(isQaEmail ? $"{entry.Key}({entry.Value})" : (string)entry.Key);
        var subject = $"Telemetry Event Names - {KestryTelemetry.AppName} - {PlatformName}";
        EmailManager.SendEmail(KestryTelemetry.EmailRecipient, subject, body.ToString(),
            hasAttachment: false, attachmentPath: null, attachmentName: null, attachmentMimeType: null, isHtml: false);
    }
}
