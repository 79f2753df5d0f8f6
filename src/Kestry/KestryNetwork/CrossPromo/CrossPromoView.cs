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
    private const string Location = "LandingPage", NextAction = "NEXT_ACTION", TimeSpent = "CrossPromo.CrossPromoScene.TimeSpent";

    [Authored] private KUIImage? _whiteScreen = null;
    private float _fadeTime, _fadeTimePassed;

    public bool ShouldSkipLandingPage => !CrossPromoDrawer.IsInstanceNull && (CrossPromoDrawer.Instance.Configuration?.SkipLandingPage == true || CrossPromoDrawer.Instance.ShouldSkipLocation(Location));

    protected override void OnWake()
    {
        base.OnWake();
        _fadeTime = CrossPromoDrawer.IsInstanceNull ? 0 : CrossPromoDrawer.Instance.Configuration?.CrossPromoSceneFadeInTime ?? 0;
        _whiteScreen?.Object.SetActive(_fadeTime > 0);
        DrawerUserActivity.AddTelemetry("entry_point", Location);
        int uncounted = CrossPromoDrawer.IsInstanceNull ? 1 : 0;                   // CrossPromoDrawer counts the launches; before it exists, the saved count does not include this launch
        if (!SaveManager.IsInstanceNull && SaveManager.Instance.Load(CrossPromoDrawer.LaunchCountKey, 0) + uncounted == 2) KestryTelemetry.LogEvent("LandingPageSession2");
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        if (ShouldSkipLandingPage) return;
        KestryTelemetry.StartTimedEvent(TimeSpent);
        KestryTelemetry.LogEvent("CrossPromo.CrossPromoScene.Impressions");
        if (CrossPromoDrawer.IsInstanceNull || CrossPromoDrawer.Instance.Configuration is { DidReceiveDataFromServer: false }) CrossPromoDrawer.ConfigurationUpdated += OnConfigurationUpdated;
        else CrossPromoDrawer.Instance.Enable(Location, this);
        PlayCrossPromoMusic();
    }

    private void OnConfigurationUpdated(CrossPromoConfiguration configuration)
    {
        CrossPromoDrawer.ConfigurationUpdated -= OnConfigurationUpdated;
        if (!ShouldSkipLandingPage) CrossPromoDrawer.Instance.Enable(Location, this);
        else if (State == ViewStateId.Opened) TriggerLandingPageNextAction();   // a view that is still opening makes this call in OnViewOpened()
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
        if (!ShouldSkipLandingPage && !CrossPromoDrawer.IsInstanceNull && CrossPromoDrawer.Instance.HostView != this) CrossPromoDrawer.Instance.Enable(Location, this);
    }

    protected override void Update()
    {
        if (_fadeTimePassed >= _fadeTime || _whiteScreen == null) return;
        _fadeTimePassed += Clock.Delta;
        _whiteScreen.Alpha = Math.Max(0, 1 - _fadeTimePassed / _fadeTime);
        if (_fadeTimePassed >= _fadeTime) _whiteScreen.Object.SetActive(false);
    }

    /// <summary>Closes the view when the app quits. Has no effect when the app only goes to the background.</summary>
    protected override void OnPaused(bool isPaused)
    {
        if (!isPaused || !App.IsQuitting || State != ViewStateId.Opened) return;
        DrawerUserActivity.AddTelemetry("close_reason", KestryNetworkService.Distributer?.StoreViewActive == true ? "PromptOpen" : "CloseApp");
        CloseView(Parameters);
    }

    protected override void OnRemoved()
    {
        KestryTelemetry.EndTimedEvent(TimeSpent);
        DrawerUserActivity.CloseKQLandingPage();
        AgeGateTelemetry.ClearAgeGateTelemetry();
        CrossPromoDrawer.ConfigurationUpdated -= OnConfigurationUpdated;
        if (!CrossPromoDrawer.IsInstanceNull && (CrossPromoDrawer.Instance.HostView == null || CrossPromoDrawer.Instance.HostView == this)) CrossPromoDrawer.Instance.Disable();
    }

    public virtual void TriggerLandingPageNextAction() => FlowManager.Instance.TriggerAction(NextAction);

    public static void PlayCrossPromoMusic()
    {
        if (FrameworkSettings.Instance?.Get<CrossPromoSettings>()?.CrossPromoSceneMusic is not { Length: > 0 } music || AudioManager.IsInstanceNull) return;
        AudioManager.Instance.PlayMusic(music, true, 1);
        AudioManager.Instance.SetMusicAsLooping(true);
    }
}
