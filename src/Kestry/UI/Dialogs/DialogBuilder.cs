using Kestry.Flow;

namespace Kestry.UI;

/// <summary>Configures a dialog and shows it.</summary>
/// <remarks>Every button closes the dialog, unless <see cref="StaysOpen"/> is set.</remarks>
/// <example><code>
/// var question = new DialogBuilder { MessageText = "Tidy up?", ConfirmButtonText = "Yes" };
/// question.Confirmed += TidyUp;
/// question.ShowDialog();
/// </code></example>
public sealed class DialogBuilder
{
    public static class FlowActionKeys
    {
        public const string Close = "CLOSE";
    }

    private readonly Dictionary<string, Action> _dynamicButtons = [];
    private readonly List<LayoutRect> _dynamicContent = [];

    public event Action? Cancelled;
    /// <summary>Raised in every case, no matter how the dialog was closed.</summary>
    public event Action? Closed;
    public event Action? Confirmed;
    public event Action? Opened;

    public KUIStyleResource? Style { get; set; }
    /// <summary>Whether a tap beside the dialog closes it.</summary>
    public bool IsBackgroundButtonEnabled { get; set; } = true;
    /// <summary>Whether everything behind the dialog is dimmed.</summary>
    public bool IsOverlayEnabled { get; set; } = true;
    /// <summary>If true, the texts are keys of the string tables.</summary>
    public bool IsLocalized { get; set; }
    public bool IsCloseButtonActive { get; set; } = true;
    /// <summary>If true, no button closes the dialog automatically, except for the close button.</summary>
    /// <remarks>Event handlers can still close it.</remarks>
    public bool StaysOpen { get; set; }
    /// <summary>
    /// If true, the dialog reports a missing internet connection, and its confirm button is disabled until the
    /// connection is back.
    /// </summary>
    public bool IsInternetEnabled { get; set; }
    public string? CancelButtonText { get; set; }
    public string? ConfirmButtonText { get; set; }
    public string? MessageText { get; set; }
    /// <summary>A long text that can be scrolled. Shown below <see cref="MessageText"/>.</summary>
    public string? ScrollMessageText { get; set; }
    public string? TitleText { get; set; }
    /// <summary>Maximum text size on phones. -1 uses the default.</summary>
    public int TextSizeOverride { get; set; } = -1;
    /// <summary>Key of the <see cref="FlowManager"/> action that opens the dialog.</summary>
    public string? FlowAction { get; set; } = "GO_TO_DIALOG_PROMPT";
    /// <summary>Additional parameters for the dialog's view.</summary>
    /// <remarks>They override the parameters that the builder sets.</remarks>
    public Dictionary<string, object?> FlowParameters { get; } = [];

    public void AddButton(string? text, Action? action)
    {
        if (!string.IsNullOrEmpty(text) && action is not null) _dynamicButtons.TryAdd(text, action);
    }

    public void AddContent(LayoutRect? content)
    {
        if (content != null) _dynamicContent.Add(content);
    }

    public void ShowDialog() => TriggerFlowAction(FlowAction, CreateFlowParameters());

    /// <summary>Returns the parameters that <see cref="FlowManager"/> passes to the dialog's view.</summary>
    /// <remarks>
    /// The parameters contain callbacks that raise the events of this builder, so handlers can still be added while the
    /// dialog is open.
    /// </remarks>
    public Dictionary<string, object?> CreateFlowParameters()
    {
        var parameters = new Dictionary<string, object?>
        {
            [KUIView.FlowParameterKeys.Style] = Style,
            [DialogPromptView.FlowParameterKeys.DynamicButtons] = _dynamicButtons,
            [DialogPromptView.FlowParameterKeys.DynamicContent] = _dynamicContent,
            [DialogPromptView.FlowParameterKeys.IsBackgroundButtonEnabled] = IsBackgroundButtonEnabled,
            [DialogPromptView.FlowParameterKeys.IsOverlayEnabled] = IsOverlayEnabled,
            [DialogPromptView.FlowParameterKeys.IsLocalized] = IsLocalized,
            [DialogPromptView.FlowParameterKeys.IsCloseButtonActive] = IsCloseButtonActive,
            [DialogPromptView.FlowParameterKeys.StaysOpen] = StaysOpen,
            [DialogPromptView.FlowParameterKeys.IsInternetEnabled] = IsInternetEnabled,
            [DialogPromptView.FlowParameterKeys.IsConfirmButtonEnabled] = Confirmed is not null || !string.IsNullOrEmpty(ConfirmButtonText),
            [DialogPromptView.FlowParameterKeys.IsCancelButtonEnabled] = Cancelled is not null || !string.IsNullOrEmpty(CancelButtonText),
            [DialogPromptView.FlowParameterKeys.Actions.Cancelled] = () => Guard.Raise(Cancelled),
            [DialogPromptView.FlowParameterKeys.Actions.Closed] = () => Guard.Raise(Closed),
            [DialogPromptView.FlowParameterKeys.Actions.Confirmed] = () => Guard.Raise(Confirmed),
            [DialogPromptView.FlowParameterKeys.Actions.Opened] = () => Guard.Raise(Opened),
            [DialogPromptView.FlowParameterKeys.Text.NoButton] = CancelButtonText,
            [DialogPromptView.FlowParameterKeys.Text.YesButton] = ConfirmButtonText,
            [DialogPromptView.FlowParameterKeys.Text.Message] = MessageText,
            [DialogPromptView.FlowParameterKeys.Text.ScrollableMessage] = ScrollMessageText,
            [DialogPromptView.FlowParameterKeys.Text.Title] = TitleText,
            [DialogPromptView.FlowParameterKeys.Text.SizeOverride] = TextSizeOverride
        };
        foreach (var (key, value) in FlowParameters) parameters[key] = value;
        return parameters;
    }

    public static void TriggerFlowAction(string? action, Dictionary<string, object?>? parameters)
    {
        if (!string.IsNullOrEmpty(action) && !FlowManager.IsInstanceNull)
            FlowManager.Instance.TriggerAction(action, parameters);
    }
}
