using System.Globalization;
using Kestry.Advertisements;
using Kestry.AgeGates;
using Kestry.Configurations;

namespace Kestry.KestryNetwork;

/// <summary>What has opened the hub.</summary>
public enum eHubTrigger { NONE = 0, AUTOMATIC = 1, HUB_BUTTON_TAPPED = 2 }

/// <summary>The ad service for the hub, which promotes the publisher's other apps.</summary>
public sealed class KestryNetworkHubWrapper : AdWrapper
{
    public const string MODULE_KEY = "CROSSPROMO";

    private bool _isWaitingForIcons;

    static KestryNetworkHubWrapper() => Statics.Resetting += static () => HubTrigger = eHubTrigger.NONE;

    public static eHubTrigger HubTrigger { get; set; }

    public static void Load() => RegisterService<KestryNetworkHubWrapper>(MODULE_KEY);

    /// <summary>
    /// True when the server has responded to the request for remote configuration, except while the service waits for
    /// the first icon.
    /// </summary>
    /// <remarks>
    /// The cross-promotion tray is created after the first icon has been downloaded, and only shows icons that are
    /// available by then.
    /// </remarks>
    public override bool HasFinishedLoading => base.HasFinishedLoading && !_isWaitingForIcons;

    public override AdWrapperConfiguration GetWrapperConfiguration() =>
        DynamicConfiguration.Create<KestryNetworkHubConfiguration>();
    public override void CreateInstance() => GetHandlerInstance<KestryNetworkHubAdHandler>();

    public override void Initialize()
    {
        base.Initialize();
        if (m_IsAdFeaturesIntialized || !Initialized || Configuration is not { Enabled: true }) return;
        m_IsAdFeaturesIntialized = _isWaitingForIcons = true;
        KestryNetworkHubAdService.OnIntialized += OnSDKInitializeComplete;
        _ = new KestryNetworkHubAdService();
    }

    /// <summary>Called when the download of the first icon has ended, or if there are no icons to download.</summary>
    public void OnSDKInitializeComplete()
    {
        KestryNetworkHubAdService.OnIntialized -= OnSDKInitializeComplete;
        _isWaitingForIcons = false;
        SetInitComplete();
        AdvertisementHelper.UpdateReadyStatus();
    }

    public override bool IsAdsSDK()
    {
        var enabled = Configuration?.Locations.Where(static entry => entry.Enabled);
        return enabled?.Any(static entry => entry.AdType() == AdConfig.AdType.Reward) == true;
    }

    public override bool? IsInterstitialLoaded(AdConfig.AdEntry entry) =>
        KestryNetworkHubAdService.IsInterstitialAdCached(entry);

    public override bool? IsVideoAdLoaded(AdConfig.AdEntry entry) =>
        KestryNetworkHubAdService.IsInterstitialAdCached(entry);

    public override bool? IsHubButtonAdLoaded(AdConfig.AdEntry entry) =>
        KestryNetworkHubAdService.IsHubButtonAdCached(entry);
}

/// <summary>Loads or shows the hub for a single ad request, and reports the status of this request.</summary>
public sealed class KestryNetworkHubAdHandler : AdHandler
{
    protected override void OnEnabled() => KestryNetworkHubAdService.HubAdStatusUpdated += OnHubStatus;
    protected override void OnDisabled() => KestryNetworkHubAdService.HubAdStatusUpdated -= OnHubStatus;

    protected override void LoadInterstitialAd(string id) =>
        KestryNetworkHubAdService.CacheInterstitialAd(AdBeingProcessed);
    protected override void LoadVideoAd(string id) => KestryNetworkHubAdService.CacheInterstitialAd(AdBeingProcessed);
    protected override void LoadHubButtonAd(string id) => KestryNetworkHubAdService.CacheHubButtonAd(AdBeingProcessed);

    protected override void CallService()
    {
        base.CallService();
        bool isOpenedByPlayer = AdType == AdConfig.AdType.HubButton;
        UserActivity.AddToHubTelemery("open_reason", isOpenedByPlayer ? "Player" : "Automatic");
        if (isOpenedByPlayer)
        {
            KestryNetworkHubAdService.PlayHubButtonAd();
            return;
        }
        KestryNetworkHubWrapper.HubTrigger = eHubTrigger.AUTOMATIC;
        UserActivity.AddToHubTelemery("icon_button_tapped", "Automatic");
        KestryNetworkHubAdService.PlayInterstitialAd();
    }

    protected override void OnCallbackReceived(AdStatusListener listener)
    {
        base.OnCallbackReceived(listener);
        if (listener.Status != AdvertisementServiceStatus.AdCacheTimedOut || IsDestroyed) return;
        if (AdType == AdConfig.AdType.HubButton) KestryNetworkHubAdService.ClearHubButtonAdCache();
        else KestryNetworkHubAdService.ClearInterstitialAdCache();
    }

    private void OnHubStatus(AdvertisementServiceStatus status)
    {
        if (IsDestroyed) return;
        switch (status)
        {
            case AdvertisementServiceStatus.AdCacheSucess: CacheSuccess(""); break;
            case AdvertisementServiceStatus.AdCacheFailed: CacheFailed(""); break;
            case AdvertisementServiceStatus.AdClickedByUser: Service!.Listener.SendServiceStatus(status); break;
            case AdvertisementServiceStatus.AdDisplayed: OnDisplayed(); break;
            case AdvertisementServiceStatus.AdDismissed: OnDismissed(); break;
            case AdvertisementServiceStatus.AdDisplayFailed: AdShowFailed(AdRewardInfo.RewardResult.None); break;
        }
    }

    private void OnDisplayed()
    {
        string location = AdBeingProcessed.Location ?? "";
        location = location.Replace(KestryNetworkHubAdService.HubButton, "", StringComparison.Ordinal);
        UserActivity.AddToHubTelemery("entry_point", AdBeingProcessed.EntryPoint);
        UserActivity.AddToHubTelemery("entry_point_details", location);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPoint, AdBeingProcessed.EntryPoint);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPointDetails, location);
        PauseAudio();
        Service!.Listener.SendServiceStatus(AdvertisementServiceStatus.AdDisplayed);
        if (AdType == AdConfig.AdType.HubButton) UserActivity.OpenHub();
        else
        {
            UserActivity.OpenInterstitial();
            var count = UserActivity.GetCurrentSessionInterstitialCount();
            AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.ParentPositionNumber, count);
        }
    }

    private void OnDismissed()
    {
        UnPauseAudio();
        bool isOnline = App.Reachability != Reachability.None;
        bool isLocal = App.Reachability == Reachability.LocalNetwork;
        UserActivity.AddToHubTelemery("connection_status", isOnline ? "online" : "offline");
        UserActivity.AddToHubTelemery("connection_type", isLocal ? "wifi" : "cellular");
        UserActivity.AddToHubTelemery("total_duration", GetAdDuration().ToString(CultureInfo.InvariantCulture));
        if (AdType == AdConfig.AdType.HubButton) UserActivity.CloseHub();
        else UserActivity.CloseInterstitial();
        AgeGateTelemetry.ClearAgeGateTelemetry();
        AdShowSuccess(AdRewardInfo.RewardResult.None);
    }
}
