using Kestry.Advertisements;
using Kestry.AgeGates;
using Kestry.Flow;
using Kestry.UI;
using Kestry.UI.Components;

namespace Kestry.Settings;

/// <summary>Opens the settings, with an age gate before them if the configuration requires one.</summary>
public sealed class KUISettingsButton : KUIButton
{
    [Authored] private AgeGateChallengeType _ageGateChallengeType = AgeGateChallengeType.Default;
    /// <summary>Whether the age gate says that the player is about to leave the game.</summary>
    [Authored] private bool _showLeavingAgeGate = true;
    private bool _isMoreAppsClosed = true;

    protected override void OnWake()
    {
        base.OnWake();
        Released += OnReleased;
    }

    /// <summary>Disables the button while the view with other apps is open.</summary>
    /// <remarks><see cref="OnMoreAppsClosed"/> enables it again.</remarks>
    public void OnMoreAppsTapped() => _isMoreAppsClosed = false;
    public void OnMoreAppsClosed() => _isMoreAppsClosed = true;

    private void OnReleased(IKUIButton button)
    {
        if (_isMoreAppsClosed) SettingsEntry.Open("GO_TO_SETTINGS", _ageGateChallengeType, _showLeavingAgeGate);
    }
}

/// <summary>
/// A button that is placed in the scene instead of on a canvas. Opens the settings, with an age gate before them if the
/// configuration requires one.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class InfoMenuButton : UIButton
{
    [Authored] public string ActionKey = "GO_TO_SETTINGS";
    [Authored] private AgeGateChallengeType _ageGateChallengeType = AgeGateChallengeType.Default;
    [Authored] private bool _showLeavingAgeGate = true;
    private bool _isMoreAppsClosed = true;

    public void OnMoreAppsTapped() => _isMoreAppsClosed = false;
    public void OnMoreAppsClosed() => _isMoreAppsClosed = true;

    public override void OnButtonFire()
    {
        base.OnButtonFire();
        if (!_isMoreAppsClosed) return;
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPoint, AgeGateTelemetry.Values.Settings);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.AppName, AgeGateTelemetry.Values.Settings);
        SettingsEntry.Open(ActionKey, _ageGateChallengeType, _showLeavingAgeGate);
    }
}

internal static class SettingsEntry
{
    public static void Open(string action, AgeGateChallengeType type, bool showsLeaving)
    {
        if (AdvertisementHelper.IsAttemptingToShowAd) return;
        if (SettingsInitializer.Configuration is { ShouldUseAgeGate: false })
        {
            Go();
            return;
        }
        var gate = new AgeGateBuilder { ChallengeType = type, ShowLeavingAgeGate = showsLeaving };
        gate.Succeeded += Go;
        gate.ShowAgeGate();

        void Go()
        {
            if (!FlowManager.IsInstanceNull) FlowManager.Instance.TriggerAction(action);
        }
    }
}
