using Kestry.Audio;
using Kestry.Cameras;
using Kestry.Core;
using Kestry.Flow;
using Kestry.KestryNetwork;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.UI;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.WorldMap;

/// <summary>
/// The map, on which the player chooses a location. While the map is open, the stage beneath it is paused and not
/// drawn.
/// </summary>
/// <remarks>If the player chooses the current location, the character moves to its entrance.</remarks>
public sealed class WorldMapView : View
{
    /// <summary>Name of the map for the hub button, which opens the promotion of the publisher's other apps.</summary>
    private const string HubButtonLocation = "Worldmap";
    private const string CloseAction = "CLOSE";
    private const float MuffledCutoff = 1500, MuffledResonance = 1;  // for the music; the cutoff is in Hz

    [Authored] private KUIButton? _backButton = null;
    [Authored] private WorldMapButton?[] _worldMapButtons = [];
    /// <summary>The location to which the back button leads if no stage is loaded.</summary>
    [Authored] private WorldMapButton? _defaultWorldMapButton = null;

    private readonly WorldMapTelemetry _telemetry = new();
    private readonly CoveredCameras _coveredCameras = new();
    private string _selectedAction = "";

    // ---- Selection ----

    private void OnWorldMapButtonPressed(ELocationID location, Tag? stageEntryTag)
    {
        if (_selectedAction.Length > 0) return;
        _selectedAction = LocationFlowActions.GetFlowAction(location);
        if (IsCovered || !Journey.Begin(_selectedAction, stageEntryTag))
        {
            _selectedAction = "";                            // allows the player to choose again, or to go back
            foreach (var button in _worldMapButtons) button?.Unlock();
            return;
        }
        Get<Narration>()?.Finish();
        Objects.FindFirst<StageNarration>()?.Announce(location);
    }

    /// <summary>
    /// When the player has chosen a location, another finger can't open anything else, such as the settings.
    /// </summary>
    public override bool OnTriggerAction(string? action, Dictionary<string, object?>? parameters)
    {
        bool isExpected = _selectedAction.Length == 0 || action == _selectedAction || action == CloseAction;
        return isExpected && base.OnTriggerAction(action, parameters);
    }

    /// <summary>Closes the map. Does nothing if the player has already chosen a place to travel to.</summary>
    private void OnBackButtonPressed(IKUIButton button)
    {
        if (_selectedAction.Length > 0) return;
        if (CoreServices.Get<ITheatreService>()?.ActiveStage is not null)
            FlowManager.Instance.TriggerAction(CloseAction);
        else if (_defaultWorldMapButton != null)
            _defaultWorldMapButton.OnButtonPressed();
    }

    // ---- The stage beneath the map ----

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        CoreServices.Get<IUIService>()?.HideAll();
    }

    protected override void OnViewOpened()
    {
        _telemetry.OnViewOpened();
        ShowKestryNetworkHubButton();
        CoreServices.Get<IAudioService>()?.PauseAmbienceAudio();
        if (!AudioManager.IsInstanceNull)
            AudioManager.Instance.EnableMusicLowPassFilter(MuffledCutoff, MuffledResonance);
        var tansySkill = CoreServices.Get<IActivitiesService>()?.GetActivity(TansySkillActivityManager.ActivityID);
        (tansySkill as TansySkillActivityManager)?.CompletePayoffVisuals();
        CoreServices.Get<IShimmerPayoffService>()?.CompletePayoff();
        _coveredCameras.Disable();
        base.OnViewOpened();
    }

    protected override void OnViewClosed()
    {
        // Has to run before base.OnViewClosed, which makes the stage beneath the map show its own button.
        HideKestryNetworkHubButton();
        base.OnViewClosed();
        CoreServices.Get<IAudioService>()?.ResumeAmbienceAudio();
        if (!AudioManager.IsInstanceNull) AudioManager.Instance.DisableMusicLowPassFilter();
        if (CoreServices.Get<IUIService>() is { } ui)
        {
            ui.ShowAll();
            if (ShouldShimmerBarBeHidden()) CoreServices.Get<IShimmerService>()?.SetShimmerBarVisibility(false);
        }
    }

    protected override void OnRemoved() => _coveredCameras.Restore();

    private static bool ShouldShimmerBarBeHidden() =>
        CoreServices.Get<IActivitiesService>() is { IsMissionActive: true, ActiveMission: not BubbleMakerMachine };

    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        ShowKestryNetworkHubButton();
    }

    protected override void OnFocusLost()
    {
        base.OnFocusLost();
        HideKestryNetworkHubButton();
    }

    private static void ShowKestryNetworkHubButton()
    {
        HideKestryNetworkHubButton();
        KestryNetworkHubButtonManager.Instance.ShowHubButton(HubButtonLocation);
    }

    private static void HideKestryNetworkHubButton() =>
        KestryNetworkHubButtonManager.Instance.RemoveKestryNetworkHubButton(true);

    // ---- Subscriptions ----

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (_backButton != null) _backButton.Pressed += OnBackButtonPressed;
        foreach (var button in _worldMapButtons)
            if (button != null) button.Pressed += OnWorldMapButtonPressed;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        if (_backButton != null) _backButton.Pressed -= OnBackButtonPressed;
        foreach (var button in _worldMapButtons)
            if (button != null) button.Pressed -= OnWorldMapButtonPressed;
    }
}
