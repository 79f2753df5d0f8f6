namespace Kestry.Debugging.Dashboard;

/// <summary>Shows the app's log, optionally with the stack traces of errors.</summary>
public sealed class EngineConsoleTab : ConsoleTab<EngineConsoleTabEvent, EngineConsoleTabLayout>
{
    private static bool s_handleMessageRegistered, s_stackTraceActive;

    static EngineConsoleTab() => Statics.Resetting += static () =>
    {
        Log.Line -= HandleLog;
        s_handleMessageRegistered = s_stackTraceActive = false;
    };

    public override string ContentName => "Console";
    protected override string ContentTemplateUri => "com.kestry.debugging.dashboard/Console/ConsoleTab.prefab";

    public override void ActivateConsoleListening()
    {
        base.ActivateConsoleListening();
        if (!s_handleMessageRegistered) Log.Line += HandleLog;
        s_handleMessageRegistered = true;
    }

    public override void DeactivateConsoleListening()
    {
        base.DeactivateConsoleListening();
        Log.Line -= HandleLog;
        s_handleMessageRegistered = false;
    }

    protected override void ConsoleSetup(EngineConsoleTabLayout layout)
    {
        base.ConsoleSetup(layout);
        if (layout.StackTraceToggle is not { } traces) return;
        traces.Value = s_stackTraceActive;
        traces.Changed.Add(OnStackTraceToggle);
    }

    private static void HandleLog(string text, string stackTrace, LogKind type) =>
        Add(new(text, stackTrace, type, s_stackTraceActive));

    private static void OnStackTraceToggle(bool on)
    {
        s_stackTraceActive = on;
        foreach (var message in ConsoleEvents) message.ShowStackTrace(on);
    }
}

public sealed class EngineConsoleTabEvent : ConsoleTabEvent
{
    private readonly string _logString, _stackTrace;

    public EngineConsoleTabEvent(string text, string stackTrace, LogKind type, bool showsStackTrace) : base("")
    {
        _logString = type switch
        {
            LogKind.Error or LogKind.Exception => $"<color=red>{text}</color>",
            LogKind.Warning => $"<color=yellow>{text}</color>",
            _ => text
        };
        _stackTrace = stackTrace;
        ShowStackTrace(showsStackTrace);
    }

    public void ShowStackTrace(bool on) =>
        Message = on && _stackTrace.Length > 0 ? $"{_logString}\n{_stackTrace}" : _logString;
}

public sealed class EngineConsoleTabLayout : ConsoleTabLayout
{
    [Authored] private Toggle? _stackTraceToggle = null;

    public Toggle? StackTraceToggle => _stackTraceToggle;
}
