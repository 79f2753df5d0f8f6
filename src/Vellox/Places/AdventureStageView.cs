using Kestry.Core;
using Kestry.KestryNetwork;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Stages;

/// <summary>The view of an outdoor stage.</summary>
/// <remarks>Shows the button for cross-promotion only while the player is free to leave.</remarks>
public sealed class AdventureStageView : StageView
{
    private const string HubButtonLocation = "Adventure";

    private WorldMapPanel? _worldMapPanel;
    private bool _inFocus;

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        _inFocus = true;
        if (Stage is not { } stage) return;
        if (stage.IsLoaded) SetupCallbacks();
        else stage.Loaded += SetupCallbacks;
    }

    private void SetupCallbacks()
    {
        if (CoreServices.Get<IActivitiesService>() is { } activities)
        {
            activities.MissionStarted += HideKestryNetworkButton;
            activities.MissionCancelled += ShowKestryNetworkButton;
            activities.MissionEnded += ShowKestryNetworkButton;
        }
        // Don't ask the UI service: it doesn't know the panel while the first-visit tutorial is running.
        _worldMapPanel = Object.InChildren<WorldMapPanel>(inactive: true);
        if (_worldMapPanel != null) _worldMapPanel.PanelAnimationComplete += OnMapPanelAnimationComplete;
        ShowKestryNetworkButton();
    }

    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        _inFocus = true;
        ShowKestryNetworkButton();
    }

    protected override void OnFocusLost()
    {
        base.OnFocusLost();
        _inFocus = false;
    }

    protected override void OnRemoved()
    {
        base.OnRemoved();
        if (_worldMapPanel is not null) _worldMapPanel.PanelAnimationComplete -= OnMapPanelAnimationComplete;
        _worldMapPanel = null;
    }

    // ---- Cross-promotion ----

    private void OnMapPanelAnimationComplete(bool isHidden)
    {
        if (!_inFocus) return;
        if (isHidden) HideKestryNetworkButton();
        else ShowKestryNetworkButton();
    }

    private void ShowKestryNetworkButton()
    {
        HideKestryNetworkButton();
        if (CoreServices.Get<IFtuxService>() is not { IsAdventureFtuxCompleted: true }) return;
        if (CoreServices.Get<IActivitiesService>() is not { IsMissionActive: false }) return;
        if (_worldMapPanel is { IsHidden: false } panel && panel != null)
            KestryNetworkHubButtonManager.Instance.ShowHubButton(HubButtonLocation);
    }

    private static void HideKestryNetworkButton() =>
        KestryNetworkHubButtonManager.Instance.RemoveKestryNetworkHubButton(true);
}
