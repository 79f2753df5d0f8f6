using System.Globalization;

namespace Kestry.Debugging.Dashboard;

/// <summary>Base class of tabs that show a list of messages.</summary>
/// <remarks>
/// Recording starts when the tab is first shown, and ends when the dashboard is closed. The user can also let it run
/// from launch until the app quits.
/// </remarks>
public abstract class ConsoleTab<TEvent, TLayout> : ContentTab, IDisposable
    where TEvent : ConsoleTabEvent
    where TLayout : ConsoleTabLayout
{
    public const int DefaultMessageLimit = 200;
    /// <summary>The highest number of messages that the user can choose.</summary>
    /// <remarks>Creating the rows for more messages would take longer than a frame.</remarks>
    private const int MaxMessageLimit = 2000;

    private static int s_currentConsoleLimit = DefaultMessageLimit;
    private static bool s_hasNewMessages, s_isShowingMessages;

    static ConsoleTab() => Statics.Resetting += static () =>
    {
        ConsoleEvents.Clear();
        ConsoleLayout = null;
        s_currentConsoleLimit = DefaultMessageLimit;
        ConsoleIsListening = s_hasNewMessages = s_isShowingMessages = false;
    };

    /// <summary>The recorded messages, the oldest first.</summary>
    /// <remarks>The list is static, so that a new tab of the same type shows the earlier messages again.</remarks>
    protected static List<TEvent> ConsoleEvents { get; } = [];
    /// <summary>Null while the tab is not shown.</summary>
    protected static TLayout? ConsoleLayout { get; private set; }
    /// <summary>Whether messages are being recorded.</summary>
    public static bool ConsoleIsListening { get; private set; }

    public virtual void ActivateConsoleListening() => ConsoleIsListening = true;
    public virtual void DeactivateConsoleListening() => ConsoleIsListening = false;

    // ---- Lifecycle ----

    public override void Load()
    {
        base.Load();
        if (GetPrewarmState()) ActivateConsoleListening();
        else DeactivateConsoleListening();
    }

    protected override void ContentInstantiated(SceneObject createdObject)
    {
        base.ContentInstantiated(createdObject);
        ConsoleLayout = createdObject.Get<TLayout>();
        if (ConsoleLayout is { } layout) ConsoleSetup(layout);
        if (!ConsoleIsListening) ActivateConsoleListening();
    }

    protected virtual void ConsoleSetup(TLayout layout)
    {
        if (layout.ReceivesInputOnLaunchToggle is { } onLaunch)
        {
            onLaunch.Value = GetPrewarmState();
            onLaunch.Changed.Add(UpdatePrewarmState);
        }
        layout.ClearButton?.Click.Add(OnClearConsoleButtonFired);
        layout.ConsoleContentLimit?.SetWithoutNotice(s_currentConsoleLimit.ToString(CultureInfo.InvariantCulture));
        layout.ConsoleContentLimit?.EndEdit.Add(OnConsoleContentLimitEndEdit);
        layout.Updating += ShowMessages;
        s_hasNewMessages = true;
    }

    public override void UnloadElements()
    {
        base.UnloadElements();
        ConsoleLayout = null;
    }

    public void Dispose()
    {
        if (!GetPrewarmState()) DeactivateConsoleListening();
        GC.SuppressFinalize(this);
    }

    // ---- Messages ----

    /// <summary>Records a message, which is shown in the next frame.</summary>
    protected static void Add(TEvent message)
    {
        // Showing a message could log another one, and so on without end.
        if (s_isShowingMessages) return;
        ConsoleEvents.Add(message);
        s_hasNewMessages = true;
        DestroyExtraEvents();
    }

    private static void DestroyExtraEvents()
    {
        int extra = ConsoleEvents.Count - Math.Max(0, s_currentConsoleLimit);
        if (extra > 0) RemoveOldest(extra);
    }

    /// <summary>Removes the oldest messages. Their rows are reused for new messages.</summary>
    private static void RemoveOldest(int count)
    {
        for (int i = 0; i < count; i++) ConsoleLayout?.ReturnRow(ConsoleEvents[i].Text);
        ConsoleEvents.RemoveRange(0, count);
        s_hasNewMessages = true;
    }

    /// <summary>Creates the rows for all new messages.</summary>
    /// <remarks>Called once per frame, no matter how many messages there are.</remarks>
    private static void ShowMessages()
    {
        if (!s_hasNewMessages || ConsoleLayout is not { } layout) return;
        s_hasNewMessages = false;
        s_isShowingMessages = true;
        foreach (var message in ConsoleEvents)
            if (message.Text == null) message.Text = layout.AddRow();
        layout.DestroySpareRows();
        s_isShowingMessages = false;
    }

    // ---- Controls ----

    private static void OnClearConsoleButtonFired() => RemoveOldest(ConsoleEvents.Count);

    private static void OnConsoleContentLimitEndEdit(string text)
    {
        bool isNumber = int.TryParse(text, NumberStyles.Any, CultureInfo.InvariantCulture, out int limit);
        if (isNumber && limit <= MaxMessageLimit)
        {
            s_currentConsoleLimit = limit;
            DestroyExtraEvents();
            return;
        }
        Log.Info($"The console still keeps {s_currentConsoleLimit} messages: \"{text}\" is not a number up to {MaxMessageLimit}");
        var currentLimit = s_currentConsoleLimit.ToString(CultureInfo.InvariantCulture);
        ConsoleLayout?.ConsoleContentLimit?.SetWithoutNotice(currentLimit);
    }
}

public abstract class ConsoleTabEvent(string message)
{
    private string _message = message;

    public string Message
    {
        get => _message;
        set
        {
            _message = value;
            SetTextContent(value);
        }
    }

    /// <summary>The UI element that displays <see cref="Message"/> in the console, or null if there is none.</summary>
    public Text? Text
    {
        get;
        set
        {
            field = value;
            SetTextContent(_message);
        }
    }

    protected virtual void SetTextContent(string message)
    {
        if (Text != null) Text.Value = message;
    }
}

/// <summary>The UI of a console tab: its controls, and a row for each message.</summary>
/// <remarks>Rows of removed messages are reused.</remarks>
public abstract class ConsoleTabLayout : Component
{
    [Authored] private Button? _clearButton = null;
    [Authored] private InputField? _consoleContentLimit = null;
    [Authored] private Toggle? _receivesInputOnLaunchToggle = null;
    [Authored] private LayoutRect? _textParent = null;
    /// <summary>The template of a row. It is copied for each message.</summary>
    [Authored] private Text? _textTemplate = null;

    private readonly Stack<Text> _spareRows = [];

    public event Action? Updating;

    public Button? ClearButton => _clearButton;
    /// <summary>The input field for the maximum number of messages.</summary>
    public InputField? ConsoleContentLimit => _consoleContentLimit;
    /// <summary>Determines whether messages are recorded from launch, or only after the tab has been shown.</summary>
    public Toggle? ReceivesInputOnLaunchToggle => _receivesInputOnLaunchToggle;

    protected override void Update() => Guard.Raise(Updating);

    /// <summary>Returns a row at the end of the list: a row that is no longer used, or a new one.</summary>
    internal Text AddRow()
    {
        if (!_spareRows.TryPop(out var row)) return Objects.Copy(_textTemplate!, _textParent);
        row.Transform.SiblingIndex = _textParent!.ChildCount - 1;
        return row;
    }

    internal void ReturnRow(Text? row)
    {
        if (row != null) _spareRows.Push(row);
    }

    internal void DestroySpareRows()
    {
        foreach (var row in _spareRows)
        {
            row.Object.SetActive(false);
            Objects.Destroy(row.Object);
        }
        _spareRows.Clear();
    }
}
