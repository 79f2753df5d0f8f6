using Kestry.AgeGates;
using Kestry.UI;

namespace Kestry.Ratings;

/// <summary>Opens a dialog that asks the player to rate the app, for stores that don't provide such a dialog.</summary>
public sealed class RateThisAppDialogBuilder
{
    public event Action? Closed;

    public bool UseAgeGate { get; set; } = true;
    public int MaxAgeGateAttempts { get; set; } = 2;

    public void Show()
    {
        var dialog = new DialogBuilder
        {
            IsLocalized = true, IsInternetEnabled = true,
            TitleText = "RATE_APP_BTN", MessageText = "RATE_THIS_APP_MSG", ConfirmButtonText = "RATE_THIS_APP_YES"
        };
        dialog.Confirmed += OnConfirmed;
        dialog.Closed += Closed;
        dialog.ShowDialog();
    }

    private void OnConfirmed()
    {
        // Call CloseView before the age gate opens. After the gate, the dialog has already closed itself, so CloseView
        // would close another view.
        DialogPromptView.CloseView();
        if (!UseAgeGate)
        {
            Rate();
            return;
        }
        var gate = new AgeGateBuilder { MaxAttempts = MaxAgeGateAttempts };
        gate.Succeeded += Rate;
        gate.ShowAgeGate();
    }

    private static void Rate()
    {
        if (!RateThisAppManager.IsInstanceNull) RateThisAppManager.Instance.HandleRateItPressed();
    }
}
