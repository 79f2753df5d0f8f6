using Kestry.Configurations;
using Kestry.KestryNetwork;
using Kestry.Saving;
using Kestry.Utilities;

namespace Kestry.Advertisements;

/// <summary>Entry point for ads. Ad services register here, and the game requests ads for its locations.</summary>
/// <remarks>
/// A location is an occasion on which ads can be shown, such as "MainMenu". It is not one of the game's locations that
/// the player can travel to. Requests for ads are processed one after the other. If no ad may be shown, the result can
/// be reported before the requesting method returns.
/// </remarks>
public static partial class AdvertisementHelper
{
    private const string IndexKey = "ADVERTISEMENT_INDEX", LastServiceKey = "LAST_SUCCESSFUL_SERVICE";
    private const string LastCountryKey = "_LastCountryInitialized";

    private static readonly Dictionary<string, AdService> s_services = new(StringComparer.OrdinalIgnoreCase);
    private static AdvertisementHelperConfiguration? s_configuration;
    private static PlayTimeTracker? s_playTimeTracker;
    private static bool s_isStarted;
    private static int s_serviceIndex;
    private static string s_lastCountry = "";

    private static Action? s_onAdSuccess, s_onAdFailure, s_onAdResult;
    private static Action? s_advertisementsReady, s_onServerResponseReceivedCallback;
    private static Action<bool, string>? s_onPreloadResult, s_onRewardPreloadResult;
    private static Action<AdRewardInfo.RewardResult, AdRewardInfo?>? s_onAdRewardResult;

    static AdvertisementHelper() => Statics.Resetting += static () =>
    {
        s_services.Clear();
        s_countedLocations.Clear();
        s_playTimeTracker = null;
        s_isProcessing = false;
        s_serviceIndex = 0;
        s_lastCountry = "";
        s_lastCachedRewardAd = AdConfig.AdEntry.Empty;
        AreAllowedByParents = true;
        RewardedAdFailedToShow = false;
        LastServedService = "";
        LastShownTime = 0;
        CanShowAdvertisements = static () => true;
        s_onAdSuccess = s_onAdFailure = s_onAdResult = s_onServerResponseReceivedCallback = null;
        s_onPreloadResult = s_onRewardPreloadResult = null;
        s_onAdRewardResult = null;
        ResetState();
    };

    // ---- Events. A handler that subscribes twice is called once ----

    /// <summary>Raised when an ad was shown and has been closed.</summary>
    public static event Action OnAdSuccess
    {
        add => s_onAdSuccess = s_onAdSuccess - value + value;
        remove => s_onAdSuccess -= value;
    }

    /// <summary>Raised when a request to show an ad has ended, but no ad was shown.</summary>
    public static event Action OnAdFailure
    {
        add => s_onAdFailure = s_onAdFailure - value + value;
        remove => s_onAdFailure -= value;
    }

    /// <summary>
    /// Raised at the end of each request to show an ad, after <see cref="OnAdSuccess"/> or <see cref="OnAdFailure"/>.
    /// </summary>
    public static event Action OnAdResult
    {
        add => s_onAdResult = s_onAdResult - value + value;
        remove => s_onAdResult -= value;
    }

    /// <summary>
    /// Raised with the result of a preload request: whether an ad is ready, and the name of the place in the app for
    /// which it was requested.
    /// </summary>
    public static event Action<bool, string> OnPreloadResult
    {
        add => s_onPreloadResult = s_onPreloadResult - value + value;
        remove => s_onPreloadResult -= value;
    }

    public static event Action<bool, string> OnRewardPreloadResult
    {
        add => s_onRewardPreloadResult = s_onRewardPreloadResult - value + value;
        remove => s_onRewardPreloadResult -= value;
    }

    public static event Action<AdRewardInfo.RewardResult, AdRewardInfo?> OnAdRewardResult
    {
        add => s_onAdRewardResult = s_onAdRewardResult - value + value;
        remove => s_onAdRewardResult -= value;
    }

    /// <summary>
    /// Raised when all ad services have started or failed to start, apart from services that are not listed in remote
    /// configuration.
    /// </summary>
    public static event Action AdvertisementsReady
    {
        add => s_advertisementsReady = s_advertisementsReady - value + value;
        remove => s_advertisementsReady -= value;
    }

    /// <summary>Raised when the server has sent the remote configuration for ads.</summary>
    public static event Action OnServerResponseReceivedCallback
    {
        add => s_onServerResponseReceivedCallback = s_onServerResponseReceivedCallback - value + value;
        remove => s_onServerResponseReceivedCallback -= value;
    }

    // ---- Initialization ----

    public static bool Initialized { get; private set; }

    public static AdvertisementHelperConfiguration Configuration
    {
        get
        {
            if (s_configuration is null) InitConfiguration();
            return s_configuration!;
        }
    }

    public static void Initialize()
    {
        if (s_isStarted) return;
        s_isStarted = true;
        var saved = SaveManager.Instance;
        s_lastCountry = saved.Load(LastCountryKey, DataServerClient.ClientCountryCode)!;
        s_serviceIndex = saved.Load(IndexKey, 0);
        LastServedService = saved.Load(LastServiceKey, "")!;
        AdvertisementTelemetry.LoadAdWatchedCount();
        UpdateConfiguration();
    }

    public static void UpdateConfiguration()
    {
        if (s_configuration is null) InitConfiguration();
        else s_configuration.Load();
    }

    public static void InitConfiguration()
    {
        s_configuration = DynamicConfiguration.Create<AdvertisementHelperConfiguration>();
        s_configuration.ServerResponseReceived += OnResponseReceivedFromServer;
        s_configuration.Load();
    }

    private static void OnResponseReceivedFromServer(DynamicConfiguration configuration)
    {
        CheckCountryChange(DataServerClient.ClientCountryCode);
        Initialized |= s_isStarted;
        Analytics.KestryTelemetry.SetUserProperty("AD_PRIORITY_TYPE", Configuration.AdPriorityType.ToString());
        UpdateUnderageStatus();
        Guard.Raise(s_onServerResponseReceivedCallback);
        // Services whose own configuration was received earlier had to wait for this one.
        InitializeServices();
    }

    /// <summary>
    /// Initializes all ad services that are listed in remote configuration. Skips services that have not received their
    /// own configuration yet.
    /// </summary>
    public static void InitializeServices()
    {
        if (!Initialized) return;
        foreach (var service in ListedServices.ToArray())
            if (!service.Advertisement.Initialized) Guard.Run(service.Advertisement.Initialize);
        UpdateReadyStatus();
    }

    public static void UpdateReadyStatus()
    {
        if (!ListedServices.All(static service => service.Advertisement.HasFinishedLoading)) return;
        Guard.Raise(s_advertisementsReady);
        TimedAdService.Init();
    }

    public static void ResetAll()
    {
        ResetState();
        Guard.Raise(s_onAdResult);
        // Waits for the next frame, because an event handler of a request that is just ending may have called this.
        if (!s_isProcessing) DelayCall.ByOneFrame(ProcessQueue);
    }

    private static void ResetState()
    {
        s_isStarted = Initialized = false;
        IsAttemptingToShowAd = false;
        LocationBeingShown = SecondaryAdService = "";
        CurrentAdType = AdConfig.AdType.None;
        s_request = null;
        CurrentProcessingAdService = null;
        s_servicesToTry.Clear();
        s_advertisementsReady = null;
        s_configuration = null;
    }

    // ---- Services ----

    public static IReadOnlyList<AdService> RegisteredServices => [.. s_services.Values];
    /// <summary>The name of another network whose ad a service has shown, for the next telemetry event.</summary>
    public static string SecondaryAdService { get; set; } = "";

    private static IEnumerable<AdService> ListedServices =>
        s_services.Values.Where(static service => Configuration.AdServices.Contains(service.ServiceName));

    private static IEnumerable<AdService> EnabledServices =>
        ListedServices.Where(static service => service.Advertisement.Configuration?.Enabled == true);

    public static void RegisterAdvertisement(AdWrapper advertisement, string serviceName) =>
        s_services[serviceName] = new(serviceName, advertisement, new AdStatusListener(serviceName));

    public static bool CanRegisterService(string serviceName) => !s_services.ContainsKey(serviceName);
    public static AdService? GetAdServiceFromName(string serviceName) => s_services.GetValueOrDefault(serviceName);
    public static AdWrapper? GetAdWrapper<T>() =>
        s_services.Values.FirstOrDefault(static service => service.Advertisement is T)?.Advertisement;

    public static bool HasAdServicesInRegistry() => s_services.Count > 0;
    public static bool IsUsing3rdPartySDK() =>
        s_services.Values.Any(static service => service.Advertisement.IsAdsSDK());

    public static bool IsUsingAdsSDKs(bool includeEnabled) => IsUsing3rdPartySDK();
    public static AdService? LastSuccessfullAdService =>
        s_services.Values.FirstOrDefault(static service => service.Listener.DidSucceedLastAttempt);

    public static int GetAdServiceIndex() => s_serviceIndex;

    public static void PreloadService(AdService? service, Action<bool>? callback) =>
        service?.Advertisement.PreloadService(callback);

    public static void PreloadService(string? serviceName, Action<bool>? callback) =>
        PreloadService(GetAdServiceFromName(serviceName ?? ""), callback);

    public static void PreloadAllServices() =>
        Guard.CallEach(RegisteredServices, static service => PreloadService(service, null));

    /// <summary>Checks whether preloaded ads are still available.</summary>
    public static void RefreshCache()
    {
        if (s_request is not null) return;
        // RefreshCache() destroys the service's old handler, which sets RefreshRequested to false. So RefreshRequested
        // is only set afterwards.
        var idleServices = EnabledServices.Where(static service => !service.Listener.RefreshRequested);
        foreach (var service in idleServices.ToArray())
            service.Listener.RefreshRequested = Guard.Run(service.Advertisement.RefreshCache);
    }

    public static bool IsCacheRefreshing() => EnabledServices.Any(static service => service.Listener.RefreshRequested);

    /// <summary>
    /// If the ad services take turns (priority type CYCLE), the next request starts with the next service in the list.
    /// </summary>
    public static void MoveToNextService()
    {
        if (Configuration.AdPriorityType != AdvertisementHelperConfiguration.PriorityType.CYCLE) return;
        if (++s_serviceIndex >= Configuration.AdServices.Count) s_serviceIndex = 0;
        SaveManager.Instance.Save(IndexKey, s_serviceIndex);
    }

    // ---- Play time, prompts and country ----

    /// <summary>
    /// Starts counting the minutes of play time, for telemetry and for the minimum play time before the first ad.
    /// </summary>
    public static void StartPlaytimeTracker()
    {
        s_playTimeTracker ??= new PlayTimeTracker(60);
        s_playTimeTracker.StartTimer();
    }

    public static void OnAdPromptShown(string? location)
    {
        if (string.IsNullOrEmpty(location)) return;
        var entry = new AdConfig.AdEntry { Location = location.ToUpperInvariant(), Type = "" };
        AdvertisementTelemetry.LogEvent(
            AdvertisementTelemetry.GetTelemetryEvent(new("ADPROMPT", entry, "", includeMediationData: false)));
    }

    private static void CheckCountryChange(string country)
    {
        if (IsUnknownCountryCode(country)) return;
        var saved = SaveManager.Instance;
        if (country != s_lastCountry && !IsUnknownCountryCode(s_lastCountry))
        {
            ResetAttemptCount();
            foreach (var key in (string[])[BirthYearKey, UnderageKey, WarningsKey]) saved.Remove(key);
        }
        s_lastCountry = country;
        saved.Save(LastCountryKey, country);
    }

    public static bool IsUnknownCountryCode(string? code) => code is null or "" or "XX";
}
