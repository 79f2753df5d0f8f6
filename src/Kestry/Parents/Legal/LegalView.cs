using Kestry.Flow;
using Kestry.UI;

namespace Kestry.Legal;

/// <summary>
/// A place on the way into the game, without a picture of its own: shows what is new in the legal terms, if anything is, and leads on.
/// </summary>
public sealed class LegalView : View
{
    private string? _nextAction;
    private bool _hasLedOn;

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        var popup = LegalRequirementsManager.Configuration;
        popup?.Load();
        _nextAction = GetParameter("NEXT_ACTION") as string;
        if (LegalRequirementsManager.ShouldShowPopup()) Show(popup!);
        else OnClose();
    }

    /// <summary>However the dialog went, and also when none could come.</summary>
    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        OnClose();
    }

    private static void Show(LegalPopupConfiguration popup)
    {
        var dialog = new DialogBuilder
        {
            FlowAction = "GO_TO_LEGAL_PROMPT", IsLocalized = true, TitleText = popup.TitleKey, MessageText = popup.MessageKey, ConfirmButtonText = "CONFIRM_BUTTON_MSG",
            IsCloseButtonActive = popup.ShowCloseButton,
            FlowParameters = { [LegalPromptView.LegalConfig] = popup }
        };
        dialog.Confirmed += LegalRequirementsManager.SaveLastShown;
        LegalPopupTelemetry.LogEvent("LegalPopup.PopupShown");
        dialog.ShowDialog();
    }

    private void OnClose()
    {
        if (_hasLedOn || _nextAction is null) return;
        _hasLedOn = true;
        FlowManager.Instance.TriggerAction(_nextAction);
    }
}
