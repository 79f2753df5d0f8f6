using System.Globalization;
using Kestry.Advertisements;
using Kestry.AgeGates;
using Kestry.Configurations;

namespace Kestry.KestryNetwork;

/// <summary>Why the shelf of the maker's other toys opens.</summary>
public enum eHubTrigger { NONE = 0, AUTOMATIC = 1, HUB_BUTTON_TAPPED = 2 }

/// <summary>The shelf as a source of advertisements. Nobody pays for it.</summary>
public sealed class KestryNetworkHubWrapper : AdWrapper
{
    public const string MODULE_KEY = "CROSSPROMO";

    private bool _isAwaitingPictures;

    static KestryNetworkHubWrapper() => Statics.Resetting += static () => HubTrigger = eHubTrigger.NONE;

    public static eHubTrigger HubTrigger { get; set; }

    public static void Load() => RegisterService<KestryNetworkHubWrapper>(MODULE_KEY);

    /// <summary>The tray shows the same toys, and those whose pictures come after it only the next time.</summary>
    public override bool IsSettled => base.IsSettled && !_isAwaitingPictures;

    public override AdWrapperConfiguration GetWrapperConfiguration() => DynamicConfiguration.Create<KestryNetworkHubConfiguration>();
    public override void CreateInstance() => GetHandlerInstance<KestryNetworkHubAdHandler>();

    public override void Initialize()
    {
        base.Initialize();
        if (m_IsAdFeaturesIntialized || !Initialized || Configuration is not { Enabled: true }) return;
        m_IsAdFeaturesIntialized = _isAwaitingPictures = true;
        KestryNetworkHubAdService.OnIntialized += OnSDKInitializeComplete;
        _ = new KestryNetworkHubAdService();
    }

    /// <summary>The first picture is here, or none will come.</summary>
    public void OnSDKInitializeComplete()
    {
        KestryNetworkHubAdService.OnIntialized -= OnSDKInitializeComplete;
        _isAwaitingPictures = false;
        SetInitComplete();
        AdvertisementHelper.UpdateReadyStatus();
    }

    public override bool IsAdsSDK() => Configuration?.Locations.Any(static entry => entry.Enabled && entry.AdType() == AdConfig.AdType.Reward) == true;
    public override bool? IsInterstitialLoaded(AdConfig.AdEntry entry) => KestryNetworkHubAdService.IsInterstitialAdCached(entry);
    public override bool? IsVideoAdLoaded(AdConfig.AdEntry entry) => KestryNetworkHubAdService.IsInterstitialAdCached(entry);
    public override bool? IsHubButtonAdLoaded(AdConfig.AdEntry entry) => KestryNetworkHubAdService.IsHubButtonAdCached(entry);
}

/// <summary>Carries one request for the shelf, and reports what happens on it.</summary>
public sealed class KestryNetworkHubAdHandler : AdHandler
{
    protected override void OnEnabled() => KestryNetworkHubAdService.HubAdStatusUpdated += OnHubStatus;
    protected override void OnDisabled() => KestryNetworkHubAdService.HubAdStatusUpdated -= OnHubStatus;

    protected override void LoadInterstitialAd(string id) => KestryNetworkHubAdService.CacheInterstitialAd(AdBeingProcessed);
    protected override void LoadVideoAd(string id) => KestryNetworkHubAdService.CacheInterstitialAd(AdBeingProcessed);
    protected override void LoadHubButtonAd(string id) => KestryNetworkHubAdService.CacheHubButtonAd(AdBeingProcessed);

    protected override void CallService()
    {
        base.CallService();
        bool isPlayer = AdType == AdConfig.AdType.HubButton;
        UserActivity.AddToHubTelemery("open_reason", isPlayer ? "Player" : "Automatic");
        if (isPlayer)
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
        var place = (AdBeingProcessed.Location ?? "").Replace(KestryNetworkHubAdService.HubButton, "", StringComparison.Ordinal);
        UserActivity.AddToHubTelemery("entry_point", AdBeingProcessed.EntryPoint);
        UserActivity.AddToHubTelemery("entry_point_details", place);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPoint, AdBeingProcessed.EntryPoint);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.EntryPointDetails, place);
        PauseAudio();
        Service!.Listener.SendServiceStatus(AdvertisementServiceStatus.AdDisplayed);
        if (AdType == AdConfig.AdType.HubButton) UserActivity.OpenHub();
        else
        {
            UserActivity.OpenInterstitial();
            AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.ParentPositionNumber, UserActivity.GetCurrentSessionInterstitialCount());
        }
    }

    private void OnDismissed()
    {
        UnPauseAudio();
        UserActivity.AddToHubTelemery("connection_status", App.Reachability == Reachability.None ? "offline" : "online");
        UserActivity.AddToHubTelemery("connection_type", App.Reachability == Reachability.LocalNetwork ? "wifi" : "cellular");
        UserActivity.AddToHubTelemery("total_duration", GetAdDuration().ToString(CultureInfo.InvariantCulture));
        if (AdType == AdConfig.AdType.HubButton) UserActivity.CloseHub();
        else UserActivity.CloseInterstitial();
        AgeGateTelemetry.ClearAgeGateTelemetry();
        AdShowSuccess(AdRewardInfo.RewardResult.None);
    }
}
