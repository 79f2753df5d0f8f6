using Kestry.Flow;
using Kestry.UI;

namespace Kestry.Legal;

/// <summary>
/// Shows the message about the legal terms if there is a new one, and then continues the launch. The view itself is
/// invisible.
/// </summary>
/// <remarks>
/// To continue, the view triggers the <see cref="FlowManager"/> action that is set in the parameter "NEXT_ACTION".
/// </remarks>
public sealed class LegalView : View
{
    private string? _nextAction;
    private bool _hasContinued;

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        var popup = LegalRequirementsManager.Configuration;
        popup?.Load();
        _nextAction = GetParameter("NEXT_ACTION") as string;
        if (LegalRequirementsManager.ShouldShowPopup()) Show(popup!);
        else OnClose();
    }

    /// <summary>Called when the dialog has closed, or if it could not be opened.</summary>
    /// <remarks>Continues the launch, no matter what the player has chosen.</remarks>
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
        if (_hasContinued || _nextAction is null) return;
        _hasContinued = true;
        FlowManager.Instance.TriggerAction(_nextAction);
    }
}
