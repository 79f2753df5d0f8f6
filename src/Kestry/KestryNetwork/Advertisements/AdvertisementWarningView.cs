using Kestry.AgeGates;
using Kestry.Flow;
using Kestry.Saving;
using Kestry.UI;
using static Kestry.Advertisements.AdvertisementAdConfig;

namespace Kestry.Advertisements;

/// <summary>
/// Warns parents about ads, and shows an age gate if the country or remote configuration requires it. Then opens the
/// next view.
/// </summary>
public class AdvertisementWarningView : View
{
    private const string PassedKey = "PASSED_ADVERTISEMENT_AGEGATE";

    private static Action? s_onDidPassAdWarningView;

    [Authored] private string _nextSceneActionKey = "GO_TO_MAIN_MENU";
    [Authored] private LoadMode _sceneLoadingMode = LoadMode.Additive;
    [Authored] private string _dialogMessageKey = "AGEGATE_DISABLE_ADS";

    private bool _hasContinued;

    static AdvertisementWarningView() => Statics.Resetting += static () => s_onDidPassAdWarningView = null;

    /// <summary>Subscribing the same event handler again has no effect.</summary>
    public static event Action OnDidPassAdWarningView
    {
        add => s_onDidPassAdWarningView = s_onDidPassAdWarningView - value + value;
        remove => s_onDidPassAdWarningView -= value;
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        _hasContinued = false;
        var action = AdvertisementHelper.ShouldShowAdvertisementWarning()
            ? AdvertisementHelper.GetWarningViewAction()
            : eWarningViewAction.NONE;
        if (action is eWarningViewAction.MESSAGE_BOX or eWarningViewAction.MESSAGE_BOX_AGE_GATE)
            ShowAdvertisementMessageBox(action);
        else if (action == eWarningViewAction.NONE)
            TriggerNextSceneFlowAction();
        else if (IsAgeUnknown)
            ShowAdvertisementAgeGate();
        else if (AdvertisementHelper.IsUnderage())
            ShowAdvertisementMessageBox(eWarningViewAction.MESSAGE_BOX);
        else
            TriggerNextSceneFlowAction();
    }

    private static bool IsAgeUnknown =>
        AdvertisementHelper.IsAdvertisementMixedAudienceGateEnabledByCountry() && !AdvertisementHelper.HasBirthYear;

    protected virtual void ShowAdvertisementMessageBox(eWarningViewAction action)
    {
        var dialog = new DialogBuilder
        {
            IsLocalized = true,
            MessageText = _dialogMessageKey,
            ConfirmButtonText = "CONFIRM_BUTTON_MSG",
            TextSizeOverride = 32
        };
        dialog.Closed += () =>
        {
            bool hasAgeGate = action == eWarningViewAction.MESSAGE_BOX_AGE_GATE;
            if (hasAgeGate && !AdvertisementHelper.HasBirthYear) ShowAdvertisementAgeGate();
            else TriggerNextSceneFlowAction();
        };
        dialog.ShowDialog();
    }

    private void ShowAdvertisementAgeGate()
    {
        var challenge = AdvertisementHelper.GetChallengeType();
        bool hasMessageBox = AdvertisementHelper.GetWarningViewAction()
            is eWarningViewAction.MESSAGE_BOX
            or eWarningViewAction.MESSAGE_BOX_AGE_GATE
            or eWarningViewAction.AGE_GATE_MESSAGE_BOX;
        var gate = new AgeGateBuilder
        {
            ChallengeType = challenge,
            FlowAction = AdvertisementHelper.GetFlowAction(),
            FullScreenCloseButtonEnabled = AdvertisementHelper.FullScreenCloseButtonEnabled(),
            MaxAttempts = 1,
            SaveBirthYear = true,
            ShowResultMessage = false,
            ShowLeavingAgeGate = false,
            ShowTitle = challenge != AgeGateChallengeType.Age || !hasMessageBox
        };
        gate.Closed += OnAgeGateClosed;
        if (!gate.ShowAgeGate()) TriggerNextSceneFlowAction();          // no gate, so its Closed event is never raised
    }

    private void OnAgeGateClosed(AgeGateChallengeResult result)
    {
        bool hasPassed = result == AgeGateChallengeResult.Success;
        bool needsMessage = hasPassed && AdvertisementHelper.ShouldShowMessageBoxAfterAgeGate();
        if (result != AgeGateChallengeResult.Cancelled) SaveManager.Instance.Save(PassedKey, hasPassed);
        if (!hasPassed && AdvertisementHelper.ShouldExitOnAgeGateFailure())
            App.Quit();
        else if (needsMessage && AdvertisementHelper.IsUnderage())
            ShowAdvertisementMessageBox(eWarningViewAction.MESSAGE_BOX);
        else
            TriggerNextSceneFlowAction();
    }

    protected virtual void TriggerNextSceneFlowAction()
    {
        if (_hasContinued) return;
        _hasContinued = true;
        Guard.Raise(s_onDidPassAdWarningView);
        FlowManager.Instance.TriggerAction(_nextSceneActionKey, loadingMode: _sceneLoadingMode);
    }
}

/// <summary>An age gate that asks no question. Saves that the gate was passed, and opens the main menu.</summary>
/// <remarks>
/// Not used by this app. The values "UseMessageBox" and "ExitOnAdvertisementAgeGateFail" of the configuration
/// "Configurations" belong to this view. They have no effect, because the view shows no message and can't be failed.
/// The configuration of the ads has a value with the second name, which <see cref="AdvertisementWarningView"/> uses.
/// </remarks>
public sealed class AdvertisementAgeGate : Views.BirthYearAgeGateView
{
    private const string PassedKey = "PASSED_ADVERTISEMENT_AGEGATE", NextViewKey = "GO_TO_MAIN_MENU";

    [Authored] private SceneObject? _ageGateObject = null;
    [Authored] private SceneObject? _messageBox = null;

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        foreach (var part in (SceneObject?[])[_ageGateObject, _messageBox])
            if (part != null) part.SetActive(false);
        AdvertisementHelper.ShouldShowAdvertisementWarning();           // counts how often this view was opened
        SaveManager.Instance.Save(PassedKey, true);
        FlowManager.Instance.TriggerAction(NextViewKey);
    }
}
