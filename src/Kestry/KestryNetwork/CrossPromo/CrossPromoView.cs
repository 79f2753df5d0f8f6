using Kestry.AgeGates;
using Kestry.Analytics;
using Kestry.Audio;
using Kestry.Flow;
using Kestry.Initialization;
using Kestry.KestryNetwork;
using Kestry.Saving;
using Kestry.UI;

namespace Kestry.CrossPromo;

/// <summary>The landing page with the cross-promotion tray.</summary>
/// <remarks>Fades in from white, or opens the next view immediately if the page is to be skipped.</remarks>
public class CrossPromoView : View
{
    private const string Location = "LandingPage", NextAction = "NEXT_ACTION";
    private const string TimeSpent = "CrossPromo.CrossPromoScene.TimeSpent";

    [Authored] private KUIImage? _whiteScreen = null;
    private float _fadeTime, _fadeTimePassed;

    public bool ShouldSkipLandingPage
    {
        get
        {
            if (CrossPromoDrawer.IsInstanceNull) return false;
            var drawer = CrossPromoDrawer.Instance;
            return drawer.Configuration?.SkipLandingPage == true || drawer.ShouldSkipLocation(Location);
        }
    }

    protected override void OnWake()
    {
        base.OnWake();
        var configuration = CrossPromoDrawer.IsInstanceNull ? null : CrossPromoDrawer.Instance.Configuration;
        _fadeTime = configuration?.CrossPromoSceneFadeInTime ?? 0;
        _whiteScreen?.Object.SetActive(_fadeTime > 0);
        DrawerUserActivity.AddTelemetry("entry_point", Location);
        if (SaveManager.IsInstanceNull) return;
        int launches = SaveManager.Instance.Load(CrossPromoDrawer.LaunchCountKey, 0);
        if (CrossPromoDrawer.IsInstanceNull) launches++;     // CrossPromoDrawer has not counted this launch yet
        if (launches == 2) KestryTelemetry.LogEvent("LandingPageSession2");
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        if (ShouldSkipLandingPage) return;
        KestryTelemetry.StartTimedEvent(TimeSpent);
        KestryTelemetry.LogEvent("CrossPromo.CrossPromoScene.Impressions");
        bool isReady = !CrossPromoDrawer.IsInstanceNull
            && CrossPromoDrawer.Instance.Configuration is not { DidReceiveDataFromServer: false };
        if (isReady) CrossPromoDrawer.Instance.Enable(Location, this);
        else CrossPromoDrawer.ConfigurationUpdated += OnConfigurationUpdated;
        PlayCrossPromoMusic();
    }

    private void OnConfigurationUpdated(CrossPromoConfiguration configuration)
    {
        CrossPromoDrawer.ConfigurationUpdated -= OnConfigurationUpdated;
        if (!ShouldSkipLandingPage) CrossPromoDrawer.Instance.Enable(Location, this);
        // A view that is still opening makes this call in OnViewOpened().
        else if (State == ViewStateId.Opened) TriggerLandingPageNextAction();
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        if (ShouldSkipLandingPage) TriggerLandingPageNextAction();
    }

    /// <summary>Called when the view that covered this one has closed.</summary>
    /// <remarks>If it has used the tray, enables the tray for this view again.</remarks>
    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        if (ShouldSkipLandingPage || CrossPromoDrawer.IsInstanceNull) return;
        if (CrossPromoDrawer.Instance.HostView != this) CrossPromoDrawer.Instance.Enable(Location, this);
    }

    protected override void Update()
    {
        if (_fadeTimePassed >= _fadeTime || _whiteScreen == null) return;
        _fadeTimePassed += Clock.Delta;
        _whiteScreen.Alpha = Math.Max(0, 1 - _fadeTimePassed / _fadeTime);
        if (_fadeTimePassed >= _fadeTime) _whiteScreen.Object.SetActive(false);
    }

    /// <summary>Closes the view, so that it reports what the player has done in it.</summary>
    protected override void OnQuit()
    {
        bool isStoreOpen = KestryNetworkService.Distributer?.StoreViewActive == true;
        DrawerUserActivity.AddTelemetry("close_reason", isStoreOpen ? "PromptOpen" : "CloseApp");
        CloseView(Parameters);
    }

    protected override void OnRemoved()
    {
        KestryTelemetry.EndTimedEvent(TimeSpent);
        DrawerUserActivity.CloseKQLandingPage();
        AgeGateTelemetry.ClearAgeGateTelemetry();
        CrossPromoDrawer.ConfigurationUpdated -= OnConfigurationUpdated;
        if (CrossPromoDrawer.IsInstanceNull) return;
        var host = CrossPromoDrawer.Instance.HostView;
        if (host == null || host == this) CrossPromoDrawer.Instance.Disable();
    }

    public virtual void TriggerLandingPageNextAction() => FlowManager.Instance.TriggerAction(NextAction);

    public static void PlayCrossPromoMusic()
    {
        string? music = FrameworkSettings.Instance?.Get<CrossPromoSettings>()?.CrossPromoSceneMusic;
        if (string.IsNullOrEmpty(music) || AudioManager.IsInstanceNull) return;
        AudioManager.Instance.PlayMusic(music, true, 1);
        AudioManager.Instance.SetMusicAsLooping(true);
    }
}
