using Kestry.AgeGates;
using Kestry.UI;

namespace Kestry.Ratings;

/// <summary>Asks whether somebody likes to rate the game, where the shop does not ask itself.</summary>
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
        // First of all: a dialog that gets the focus back from the gate closes by itself, and a second "close" would take the screen below with it.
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
