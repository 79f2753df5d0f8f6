using System.Globalization;
using Kestry.Advertisements;
using Kestry.AgeGates;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Downloads;

namespace Kestry.KestryNetwork;

/// <summary>Preloads and shows the hub, which promotes the publisher's other apps.</summary>
/// <remarks>
/// The hub is a popup that appears by itself (an interstitial ad), or a list that opens with the hub button. One of
/// each can be preloaded, but only one can be open.
/// </remarks>
public sealed partial class KestryNetworkHubAdService
{
    /// <summary>
    /// The names of all ad locations where a button opens the hub end with this suffix. In the configuration of
    /// campaigns, the suffix alone stands for all of these locations.
    /// </summary>
    public const string HubButton = "HubButton";

    private static CachedAd? s_interstitial, s_hubButton, s_shown;

    static KestryNetworkHubAdService() => Statics.Resetting += static () =>
    {
        (s_interstitial, s_hubButton, s_shown, s_gatedAd, s_gate) = (null, null, null, null, null);
        (Configuration, MoreKestryAdService) = (null, null);
        OnIntialized = OnAgeGateSuccess = OnAgeGateClosed = null;
        HubAdStatusUpdated = null;
        SuppressExitGate = false;
    };

    public KestryNetworkHubAdService()
    {
        // MoreKestryAdService must exist before Load is called, because the campaigns may be received before Load
        // returns.
        MoreKestryAdService = new();
        MoreKestryAdService.ButtonTapped += OnInterstitialAdTapped;
        MoreKestryAdService.ButtonTapped += OnHubButtonAdTapped;
        MoreKestryAdService.AdDismissed += OnDismissed;
        CoreServices.Set(this);
        Media?.RequiresCachedAssetCleanup();
        if (Configuration is not null) return;
        Configuration = DynamicConfiguration.Create<KestryNetworkHubCampaignConfiguration>();
        Configuration.ServerResponseReceived += static _ => Prefetch();
        Configuration.ErrorReceived += static _ => Guard.Raise(OnIntialized);
        Configuration.Load();
    }

    public static KestryNetworkHubCampaignConfiguration? Configuration { get; private set; }
    public static KestryNetworkHubMoreKestryAdService? MoreKestryAdService { get; private set; }

    /// <summary>Raised after each download of an app icon, even a failed one.</summary>
    /// <remarks>Also raised if there are no icons to download.</remarks>
    public static event Action? OnIntialized;
    public static event Action<AdvertisementServiceStatus>? HubAdStatusUpdated;

    internal static ContentProvider? Media => CoreServices.Get<ICrossPromotionService>()?.MediaProvider;

    /// <summary>Downloads all app icons. Images and videos are only downloaded when they are needed.</summary>
    private static void Prefetch()
    {
        var codes = Configuration!.Locations.SelectMany(static campaign => campaign.Apps);
        var promoted = codes.Select(KestryNetworkHubCampaignConfiguration.GetAppMetadata).OfType<AppMetadata>();
        var apps = promoted.Distinct().ToArray();
        var (icons, kept) = (new List<string>(), new List<string>());
        foreach (var app in apps)
        {
            UriExtensions.BuildAssetUri(app.IconURIInfo, icons);
            UriExtensions.BuildAssetUri(app.IconURIInfo, kept);
            UriExtensions.BuildAssetUri(app.VideoURIInfo, kept);
            UriExtensions.BuildAssetUri(app.ImageURIInfo, kept);
        }
        var folder = UriExtensions.BuildAssetUri("");
        // Register all of these files, so that they are not deleted when the folder is cleaned up.
        foreach (var uri in kept) Media?.QueueCachedAssetsCleanup(new(folder) { Uri = uri });
        foreach (var uri in icons) Media?.Download(uri, static () => Guard.Raise(OnIntialized));
        if (icons.Count == 0) Guard.Raise(OnIntialized);
    }

    private static void Report(AdvertisementServiceStatus status) => Guard.Raise(HubAdStatusUpdated, status);

    // ---- Preloading ----

    public static void CacheInterstitialAd(AdConfig.AdEntry ad) => Cache(ad, ref s_interstitial);
    public static void CacheHubButtonAd(AdConfig.AdEntry ad) => Cache(ad, ref s_hubButton);

    private static void Cache(AdConfig.AdEntry entry, ref CachedAd? cached)
    {
        if (MoreKestryHubIsShowing()) return;                // never replace a hub that the player is using
        Clear(ref cached);
        if (FindCampaign(entry) is not { Apps.Count: > 0 } campaign)
        {
            Report(AdvertisementServiceStatus.AdCacheFailed);
            return;
        }
        var type = entry.AdType();
        if (type != AdConfig.AdType.HubButton && KestryNetworkHubWrapper.HubTrigger != eHubTrigger.HUB_BUTTON_TAPPED)
            UserActivity.AddToHubTelemery("button_animation", "Automatic");
        cached = new(entry, campaign)
        {
            App = KestryNetworkHubCampaignConfiguration.GetAppMetadata(campaign.GetApp()),
            Layout = MoreKestryAdService!.GetRandomLayout(entry, type)
        };
        MoreKestryAdService.Cache(Report, cached);
    }

    private static LocationEntry? FindCampaign(AdConfig.AdEntry entry)
    {
        var location = entry.Location ?? "";
        if (location.Contains(HubButton, StringComparison.Ordinal)) location = HubButton;
        return Configuration?.Locations.Find(campaign => campaign.Locations.Contains(location));
    }

    /// <summary>
    /// True if an ad is preloaded, and its layout suits the type of the requested ad. If the layout does not suit it,
    /// the ad stays preloaded for later requests.
    /// </summary>
    public static bool IsInterstitialAdCached(AdConfig.AdEntry entry) => IsCached(s_interstitial, entry);
    public static bool IsHubButtonAdCached(AdConfig.AdEntry entry) => IsCached(s_hubButton, entry);

    private static bool IsCached(CachedAd? cached, AdConfig.AdEntry entry)
    {
        if (cached is null || !KestryNetworkHubMoreKestryAdService.IsCached(cached)) return false;
        if (!KestryNetworkHubLayoutConfiguration.IsValidLayout(cached.Layout, entry.AdType())) return false;
        cached.AdEntry = entry;
        return true;
    }

    public static void ClearInterstitialAdCache() => Clear(ref s_interstitial);
    public static void ClearHubButtonAdCache() => Clear(ref s_hubButton);

    private static void Clear(ref CachedAd? cached)
    {
        Objects.Destroy(cached?.MoreAppsView?.Object);
        Objects.Destroy(cached?.Image);
        cached = null;
    }

    // ---- Showing ----

    public static void PlayInterstitialAd() => Play(s_interstitial);
    public static void PlayHubButtonAd() => Play(s_hubButton);
    public static bool MoreKestryHubIsShowing() => MoreKestryAdService?.MoreKestryIsShowing == true;
    public static void EnabledHubTouches() => MoreKestryAdService?.EnableTouches();
    public static void DisableTouches() => MoreKestryAdService?.DisableTouches();
    public static void OpenExternalURL(string url) => App.OpenUrl(url);

    private static void Play(CachedAd? cached)
    {
        if (cached is null)
        {
            Report(AdvertisementServiceStatus.AdDisplayFailed);
            return;
        }
        UserActivity.AddToHubTelemery("hub_type", cached.Layout.Name.ToString());
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.HubType, cached.Layout.Name.ToString());
        s_shown = cached;
        if (MoreKestryAdService!.Show(cached)) return;
        s_shown = null;
        Report(AdvertisementServiceStatus.AdDisplayFailed);
    }

    private static void OnDismissed()
    {
        if (s_shown is not { } shown) return;
        s_shown = null;
        SuppressExitGate = false;
        UserActivity.AddToHubTelemery("nb_download_tapped", shown.NbDownloadTapped.ToString(CultureInfo.InvariantCulture));
        if (shown.IsPopup) UserActivity.SetCDNAnalytics(MoreKestryView.LastDownloadRequest);
        CloseGate();
        Report(AdvertisementServiceStatus.AdDismissed);
        if (shown == s_interstitial) ClearInterstitialAdCache();
        else if (shown == s_hubButton) ClearHubButtonAdCache();
    }
}

public sealed class KestryNetworkHubInitializer : Initialization.ModuleInitializer
{
    internal const string LayerName = "KestryNetworkHub";
    private const int Layer = 31;

    public override bool IsModuleInitialized => AdWrapper.IsInitialized<KestryNetworkHubWrapper>();

    protected override void InitializeModule()
    {
        KestryNetworkHubWrapper.Load();
        if (Layers.Find(LayerName) != Layer)
            Log.Error($"\"{LayerName}\" can't be found at the correct position in your list of layers. Please add it at position {Layer}.");
        OnSuccess();
    }
}
