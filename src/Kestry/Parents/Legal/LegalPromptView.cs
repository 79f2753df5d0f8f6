using Kestry.UI;

namespace Kestry.Legal;

/// <summary>The dialog about the legal terms, with links to the web pages that contain them.</summary>
public sealed class LegalPromptView : DialogPromptView
{
    public const string LegalConfig = "LEGAL_CONFIG", CloseAction = "CLOSE_LEGAL_PROMPT";

    /// <summary>Hidden if there are no links.</summary>
    [Authored] private SceneObject? _linksParent = null;
    [Authored] private Transform? _linksAnchor = null;
    [Authored] private SceneObject? _linkTemplate = null;
    [Authored] private SceneObject? _esrbLogo = null;

    // Restored when the dialog closes, because the age gate and the web page behind a link disable multi-touch.
    private bool _multiTouch;

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        if (parameters?.GetValueOrDefault(LegalConfig) is LegalPopupConfiguration popup)
        {
            SetupElements(popup.Links, _linksParent, _linksAnchor, _linkTemplate);
            if (_esrbLogo != null) _esrbLogo.SetActive(popup.ESRB.Show);
        }
        // Create the links before this call, because it measures how much space they leave for the message.
        base.OnViewLoaded(parameters);
        _multiTouch = Input.MultiTouch;
    }

    public override void CloseView(Dictionary<string, object?>? parameters)
    {
        base.CloseView(parameters);
        Input.MultiTouch = _multiTouch;
    }

    protected override void OnCloseButtonReleased(IKUIButton button) =>
        DialogBuilder.TriggerFlowAction(CloseAction, null);

    private static void SetupElements(
        IReadOnlyList<PopupItem> items, SceneObject? parent, Transform? anchor, SceneObject? template)
    {
        if (items.Count == 0 && parent != null) parent.SetActive(false);
        if (anchor == null || template == null) return;
        foreach (var item in items)
        {
            var row = Objects.Copy(template, anchor);
            row.SetActive(true);
            row.Get<ILegalPopupUIElement>()?.Setup(item);
        }
    }
}
