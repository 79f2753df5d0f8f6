namespace Kestry.UI;

/// <summary>Describes a dialog and shows it. Its buttons do not close it: whoever hears of them does that.</summary>
public sealed class DialogBuilder
{
    public const string LogTag = "KestryUI";

    public static class FlowActionKeys
    {
        public const string Close = "CLOSE";
    }

    private readonly Dictionary<string, Action> _dynamicButtons = [];
    private readonly List<LayoutRect> _dynamicContent = [];

    public event Action? Cancelled;
    public event Action? Closed;
    public event Action? Confirmed;
    public event Action? Opened;

    public KUIStyleResource? Style { get; set; }
    public bool IsBackgroundButtonEnabled { get; set; } = true;
    public bool IsOverlayEnabled { get; set; } = true;
    /// <summary>Its texts are keys of the string tables.</summary>
    public bool IsLocalized { get; set; }
    public bool IsCloseButtonActive { get; set; } = true;
    /// <summary>Says when the internet is gone, and lets nobody confirm until it is back.</summary>
    public bool IsInternetEnabled { get; set; }
    public string? CancelButtonText { get; set; }
    public string? ConfirmButtonText { get; set; }
    public string? MessageText { get; set; }
    public string? ScrollMessageText { get; set; }
    public string? TitleText { get; set; }
    /// <summary>The largest letters on a phone; -1 for the usual ones.</summary>
    public int TextSizeOverride { get; set; } = -1;
    /// <summary>The action of the flow graph that leads to the dialog.</summary>
    public string? FlowAction { get; set; } = "GO_TO_DIALOG_PROMPT";
    /// <summary>What else the screen is told; it goes before what the builder says.</summary>
    public Dictionary<string, object?> FlowParameters { get; } = [];

    public void AddButton(string? text, Action? action)
    {
        if (!string.IsNullOrEmpty(text) && action is not null) _dynamicButtons.TryAdd(text, action);
    }

    public void AddContent(LayoutRect? content)
    {
        if (content != null) _dynamicContent.Add(content!);
    }

    public void ShowDialog() => throw new NotImplementedException("on its way" + Cancelled + Closed + Confirmed + Opened);
}
