using Kestry.Audio;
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
/// The map, on which the child chooses where to go. The place beneath holds its breath meanwhile. Whoever chooses the place where they are is
/// taken to its entry.
/// </summary>
public sealed class WorldMapView : View
{
    private const string HubButtonLocation = "Worldmap";
    private const float MuffledCutoff = 1500, MuffledResonance = 1;

    [Authored] private KUIButton? _backButton = null;
    [Authored] private WorldMapButton?[] _worldMapButtons = [];
    /// <summary>Where back leads when the child was nowhere yet.</summary>
    [Authored] private WorldMapButton? _defaultWorldMapButton = null;

    private readonly WorldMapTelemetry _telemetry = new();
    private string _selectedAction = "";

    // ---- The choice ----

    private void OnWorldMapButtonPressed(ELocationID location, Tag? stageEntryTag)
    {
        if (_selectedAction.Length > 0) return;
        _selectedAction = LocationFlowActions.GetFlowAction(location);
        if (!Journey.Begin(_selectedAction, stageEntryTag))
        {
            _selectedAction = "";                            // another way or back still is open
            foreach (var button in _worldMapButtons) button?.Unlock();
            return;
        }
        Get<Narration>()?.Finish();
    }

    /// <summary>Once a place is chosen, the choice stands.</summary>
    private void OnBackButtonPressed(IKUIButton button)
    {
        if (_selectedAction.Length > 0) return;
        if (CoreServices.Get<ITheatreService>()?.ActiveStage is not null) FlowManager.Instance.TriggerAction("CLOSE");
        else if (_defaultWorldMapButton != null) _defaultWorldMapButton.OnButtonPressed();
    }

    // ---- The place beneath ----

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
        if (!AudioManager.IsInstanceNull) AudioManager.Instance.EnableMusicLowPassFilter(MuffledCutoff, MuffledResonance);
        (CoreServices.Get<IActivitiesService>()?.GetActivity(TansySkillActivityManager.ActivityID) as TansySkillActivityManager)?.CompletePayoffVisuals();
        CoreServices.Get<IShimmerPayoffService>()?.CompletePayoff();
        base.OnViewOpened();
    }

    protected override void OnViewClosed()
    {
        HideKestryNetworkHubButton();                        // first: the place beneath shows its own when it hears
        base.OnViewClosed();
        CoreServices.Get<IAudioService>()?.ResumeAmbienceAudio();
        if (!AudioManager.IsInstanceNull) AudioManager.Instance.DisableMusicLowPassFilter();
        if (CoreServices.Get<IUIService>() is { } elements)
        {
            elements.ShowAll();
            if (ShouldShimmerBarBeHidden()) CoreServices.Get<IShimmerService>()?.SetShimmerBarVisibility(false);
        }
    }

    private static bool ShouldShimmerBarBeHidden() => CoreServices.Get<IActivitiesService>() is { IsMissionActive: true, ActiveMission: not BubbleMakerMachine };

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

    private static void HideKestryNetworkHubButton() => KestryNetworkHubButtonManager.Instance.RemoveKestryNetworkHubButton(true);

    // ---- Listening ----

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
