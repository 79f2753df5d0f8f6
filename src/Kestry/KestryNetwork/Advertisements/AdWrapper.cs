using Kestry.Analytics;
using Kestry.Configurations;
using Kestry.KestryNetwork;
using Kestry.Networking;
using Kestry.Saving;

namespace Kestry.Advertisements;

/// <summary>Reasons not to show an ad, combined as flags. <see cref="SUCCESS"/> means that it may be shown.</summary>
[Flags]
public enum eShowInterstitialResult
{
    SUCCESS = 0,
    ADVERTISEMENT_DISABLED = 1,
    INTERNET_UNREACHABLE = 2,
    FIRST_LAUNCH_CHECK_FAILED = 4,
    SHOW_MINUTES_BEFORE_FIRST_AD_FAILED = 8,
    NO_ADS_IN_LOCATION_ENABLED = 16,
    LOCATION_PREFIX_UNDEFINED = 32,
    PROMO_TOGGLE_DISABLED = 64,
    GLOBAL_TIMER_FAILED = 128,
    FREQUENCY_CHECK_FAILED = 256,
    AD_TIMER_FAILED = 512,
    REQUIRED_KEY_CHECK_FAILED = 1024,
    CONDITIONAL_LOCATION_SHOWN = 2048,
    MAX_ADS_SHOWN_TODAY = 4096,
    SESSION_PLAY_TIME_BEFORE_FIRST_AD_FAILED = 8192
}

/// <summary>Whether an ad was loaded at the last cache refresh.</summary>
public enum eCacheStatus { UNKNOWN = 0, SUCCESS = 1, FAILED = 2 }
/// <summary>Whether an ad service promotes the publisher's own apps or shows paid ads of third parties.</summary>
/// <remarks>Only used for telemetry.</remarks>
public enum eSDKType { CrossPromo = 0, ThirdParty = 1 }

/// <summary>
/// Base class of ad services. Decides which ads may be shown, and when. Each service creates an
/// <see cref="AdHandler"/>, which loads and shows the ads.
/// </summary>
public abstract class AdWrapper
{
    private const string ShownTodayKey = "AdsShownTodayCount", FirstShownKey = "FirstShownDailyAd";
    private const int HoursPerDay = 24;

    private readonly Dictionary<string, double> _lastRequestTimes = [];    // by location
    private readonly Dictionary<AdConfig.AdEntry, eCacheStatus> _cache = [];
    private double _initializationTime;
    private bool _isFirstLaunch = true, _isUpdatedFromServer;

    public string ModuleKey { get; private set; } = nameof(AdWrapper);
    public AdWrapperConfiguration? Configuration { get; private set; }
    public bool Initialized { get; private set; }
    /// <summary>
    /// True once the service's remote configuration was received or could not be loaded.
    /// <see cref="AdvertisementHelper.AdvertisementsReady"/> is raised when this is true for all services.
    /// </summary>
    public virtual bool HasFinishedLoading => Configuration is { DidReceiveDataServerCallback: true };
    /// <summary>The ad that was preloaded last, or an empty entry.</summary>
    public AdConfig.AdEntry CachedAd { get; private set; } = AdConfig.AdEntry.Empty;
    public AdRewardInfo? AdRewardInfo { get; private set; }
    public bool IsSdkKeyValid => IsValidSDKKey();
    protected string FIRST_LAUNCH_KEY => ModuleKey + "_FirstLaunch";
    /// <summary>Save key for services that show a promotional popup. Not used by this app.</summary>
    protected string PROMO_POPUP_KEY => ModuleKey + "_PromoPopup";
    protected AdHandler? CurrentAdHandler { get; set; }
    /// <summary>IDs for a third-party ad service, from a file that is packaged with the app.</summary>
    /// <remarks>Null until <see cref="LoadMasterKey"/> is called.</remarks>
    protected MasterKey? MasterKey { get; private set; }
    /// <summary>True if <see cref="Initialize"/> has already run the part that a derived class adds to it.</summary>
    /// <remarks>That part must only run once.</remarks>
    public bool m_IsAdFeaturesIntialized { get; set; }

    // ---- Initialization ----

    /// <summary>Creates and registers a service, unless there is one with this key already.</summary>
    /// <remarks>Keys are case-insensitive.</remarks>
    public static void RegisterService<T>(string moduleKey) where T : AdWrapper, new()
    {
        if (!AdvertisementHelper.CanRegisterService(moduleKey)) return;
        var service = new T { ModuleKey = moduleKey.ToUpperInvariant() };
        AdvertisementHelper.RegisterAdvertisement(service, service.ModuleKey);
        service.OnWrapperLoaded();
        service.CreateConfiguration();
    }

    public virtual void OnWrapperLoaded()
    {
        int installations = KestryNetworkService.User?.UserTelemetry.TotalNbInstall ?? 0;
        _isFirstLaunch = SaveManager.Instance.Load(FIRST_LAUNCH_KEY, true) && installations < 2;
        SaveManager.Instance.Save(FIRST_LAUNCH_KEY, false);
    }

    public virtual void CreateConfiguration()
    {
        if (Configuration is not null) return;
        Configuration = GetWrapperConfiguration();
        Configuration.ServerResponseReceived += OnResponseReceivedFromServer;
        // After an error, this service counts as loaded. If it was the last one to load, InitializeServices() raises
        // AdvertisementsReady.
        Configuration.ErrorReceived += static _ => AdvertisementHelper.InitializeServices();
        Configuration.Load();
    }

    public abstract AdWrapperConfiguration GetWrapperConfiguration();

    public virtual void OnResponseReceivedFromServer(DynamicConfiguration configuration)
    {
        _isUpdatedFromServer = true;
        AdvertisementHelper.InitializeServices();
    }

    /// <summary>Starts the ad service. Does nothing if its remote configuration has not been received yet.</summary>
    public virtual void Initialize()
    {
        if (Initialized || !_isUpdatedFromServer) return;
        KestryInternetReachability.ReachabilityChanged += OnInternetStatusChanged;
        Initialized = true;
    }

    public void OnInternetStatusChanged(bool isReachable)
    {
        if (isReachable) CreateConfiguration();
    }

    /// <summary>Called by the service when it is ready to load ads.</summary>
    public void SetInitComplete()
    {
        if (Configuration is not { Enabled: true }) return;
        LoadAdIdsForCache();
        if (Configuration.PreloadOnInitialize) PreloadService(null);
        _initializationTime = AdUtils.GetUnixTimestamp();
    }

    public static bool IsInitialized<T>() => AdvertisementHelper.GetAdWrapper<T>()?.Initialized == true;

    // ---- Overridden by ad services ----

    /// <summary>True if the service shows paid ads of third parties.</summary>
    public virtual bool IsAdsSDK() => true;
    public virtual eSDKType GetSDKType() => IsAdsSDK() ? eSDKType.ThirdParty : eSDKType.CrossPromo;
    public virtual bool IsValidSDKKey() => false;

    // Null means that the service can't tell whether the ad is loaded.
    public virtual bool? IsRewardAdLoaded(AdConfig.AdEntry entry) => false;
    public virtual bool? IsInterstitialLoaded(AdConfig.AdEntry entry) => false;
    public virtual bool? IsVideoAdLoaded(AdConfig.AdEntry entry) => false;
    public virtual bool? IsHubButtonAdLoaded(AdConfig.AdEntry entry) => false;
    public virtual bool? IsRewardAdLoaded(string adUnit) => null;
    public virtual bool? IsInterstitialLoaded(string adUnit) => null;

    /// <summary>Has to set <see cref="CurrentAdHandler"/> to a handler for the next request.</summary>
    public abstract void CreateInstance();

    /// <summary>The handler of the current request. Creates one if there is none.</summary>
    public AdHandler? CurrentInstance
    {
        get
        {
            CreateInstance();
            return CurrentAdHandler;
        }
    }

    protected T GetHandlerInstance<T>() where T : AdHandler, new()
    {
        if (CurrentAdHandler is not T || CurrentAdHandler == null)
        {
            CurrentAdHandler = Objects.New(ModuleKey + AdHandler.ObjectNameSuffix).Add<T>();
            // The current scene may be unloaded while an ad for the next scene is loading.
            CurrentAdHandler.Object.KeepAcrossScenes();
        }
        return (T)CurrentAdHandler;
    }

    public void CleanHandlerInstance()
    {
        if (CurrentAdHandler.OrNull() is { } handler) handler.CleanUpHandler();
        CurrentAdHandler = null;
    }

    public void TriggerTimedCleanUp()
    {
        if (CurrentAdHandler.OrNull() is { } handler) handler.StartTimedCleanUp();
    }

    /// <summary>
    /// Creates a handler. Destroys the previous one first, because all handlers share the service's status listener and
    /// its timeout.
    /// </summary>
    private AdHandler NewHandler()
    {
        CleanHandlerInstance();
        return CurrentInstance!;
    }

    // ---- Eligibility ----

    public virtual eShowInterstitialResult CanShowInterstitial(
        string location, string locationPrefix, int attempt, bool ignoreTimers)
    {
        var entries = new List<AdConfig.AdEntry>();
        return CanShowInterstitial(location, locationPrefix, ref entries, attempt, ignoreTimers);
    }

    /// <param name="entries">Receives the ads that may be shown. Its previous content is ignored.</param>
    public virtual eShowInterstitialResult CanShowInterstitial(
        string location, string locationPrefix, ref List<AdConfig.AdEntry> entries, int attempt, bool ignoreTimers)
    {
        entries = EntriesOf(location);
        var result = ServiceRules(eShowInterstitialResult.SUCCESS, location, ignoreTimers);
        result = LocationRules(result, location, locationPrefix, ref entries, attempt);
        if (entries is [var first, ..] && first.AdType() == AdConfig.AdType.Reward)
            RewardAdsTelemetry.UpdateRewardedAdsEligibility(result == eShowInterstitialResult.SUCCESS);
        return result;
    }

    protected virtual eShowInterstitialResult ServiceRules(
        eShowInterstitialResult previousResult, string location, bool ignoreTimer)
    {
        var result = previousResult;
        if (Configuration is not { Enabled: true }) result |= eShowInterstitialResult.ADVERTISEMENT_DISABLED;
        if (!KestryInternetReachability.IsInternetReachable) result |= eShowInterstitialResult.INTERNET_UNREACHABLE;
        bool isHubButton = location.Contains("HubButton", StringComparison.Ordinal);
        if (_isFirstLaunch && Configuration?.InterstitialsFirstRun != true && !isHubButton)
            result |= eShowInterstitialResult.FIRST_LAUNCH_CHECK_FAILED;
        if (ignoreTimer || Configuration is null) return result;

        double playtime = PlayTimeTrackerEvents.PlayTimeTracking?.TotalPlaytime ?? 0;
        if (playtime < Configuration.MinutesBeforeFirstAd)
            result |= eShowInterstitialResult.SHOW_MINUTES_BEFORE_FIRST_AD_FAILED;
        double sessionSeconds = AdUtils.GetSecondsSinceInitialization(_initializationTime);
        if (sessionSeconds < Configuration.SecondsBeforeFirstAdForSession)
            result |= eShowInterstitialResult.SESSION_PLAY_TIME_BEFORE_FIRST_AD_FAILED;
        if (!Configuration.IgnoreTimeLocations.Contains(location) && IsTooSoonAfterLastAd())
            result |= eShowInterstitialResult.GLOBAL_TIMER_FAILED;
        return result;
    }

    private static bool IsTooSoonAfterLastAd()
    {
        double seconds = AdUtils.GetSecondsSinceDisplayed(AdvertisementHelper.LastShownTime);
        return seconds < AdvertisementHelper.Configuration.SecondsBetweenInterstitials;
    }

    /// <summary>Removes the ads that may not be shown.</summary>
    /// <remarks>If a rule leaves no ad, adds the reason to the result and skips the remaining rules.</remarks>
    protected virtual eShowInterstitialResult LocationRules(
        eShowInterstitialResult previousResult,
        string location,
        string locationPrefix,
        ref List<AdConfig.AdEntry> entries,
        int attempt)
    {
        if (entries.Count == 0) return previousResult | eShowInterstitialResult.NO_ADS_IN_LOCATION_ENABLED;
        if (!AdvertisementHelper.AreAllowedByParents && !TryFilter(ref entries, IsAllowedWithoutParents))
            return previousResult | eShowInterstitialResult.PROMO_TOGGLE_DISABLED;
        if (MaxAdsPerDayShown(entries)) return previousResult | eShowInterstitialResult.MAX_ADS_SHOWN_TODAY;
        if (locationPrefix.Length > 0 && !TryFilter(ref entries, entry => MatchesPrefix(entry, locationPrefix)))
            return previousResult | eShowInterstitialResult.LOCATION_PREFIX_UNDEFINED;
        var conditions = AdvertisementHelper.Configuration.ConditionalLocations;
        bool isConditional = conditions.Any(rule => Applies(rule, location));
        if (isConditional && !TryFilter(ref entries, static entry => entry.IsWhiteListed))
            return previousResult | eShowInterstitialResult.CONDITIONAL_LOCATION_SHOWN;
        if (!TryFilter(ref entries, entry => FrequencyCheck(entry, attempt, location)))
            return previousResult | eShowInterstitialResult.FREQUENCY_CHECK_FAILED;
        if (!TryFilter(ref entries, TimerCheck)) return previousResult | eShowInterstitialResult.AD_TIMER_FAILED;
        if (!TryFilter(ref entries, static entry => entry.CheckRequiredKeys()))
            return previousResult | eShowInterstitialResult.REQUIRED_KEY_CHECK_FAILED;
        return previousResult;
    }

    private static bool IsAllowedWithoutParents(AdConfig.AdEntry entry) =>
        entry.AdType() is not (AdConfig.AdType.Interstitial or AdConfig.AdType.Video);

    private static bool MatchesPrefix(AdConfig.AdEntry entry, string prefix) =>
        string.IsNullOrEmpty(entry.LocationPrefix) || entry.LocationPrefix == prefix;

    private static bool TryFilter(ref List<AdConfig.AdEntry> entries, Func<AdConfig.AdEntry, bool> passes)
    {
        entries = [.. entries.Where(passes)];
        return entries.Count > 0;
    }

    private bool Applies(AdvertisementAdConfig.ConditionalRule rule, string location)
    {
        var services = rule.ServicesToCheck;
        if (services.Count > 0 && !services.Contains(ModuleKey)) return false;
        if (!rule.SkipDisplayForTheseLocations.Contains(location)) return false;
        var locations = rule.LocationsCheckedForCondition;
        return locations.Any(other => AdvertisementStatusHandler.DidShowAdAtLocation(other, services));
    }

    /// <summary>Returns whether the ad is due on this visit to its location.</summary>
    /// <param name="attempt">
    /// The number of the visit. It is 0 for preloading: then every ad is due unless its frequency is 0.
    /// </param>
    public virtual bool FrequencyCheck(AdConfig.AdEntry entry, int attempt, string location) =>
        entry.PaidFrequency != 0 && attempt % entry.PaidFrequency == 0;

    public virtual bool TimerCheck(AdConfig.AdEntry entry)
    {
        string location = entry.Location ?? "";
        if (Configuration!.IgnoreTimeLocations.Contains(location)) return true;
        if (!_lastRequestTimes.TryGetValue(location, out double lastTime)) return true;
        return AdUtils.GetSecondsSinceDisplayed(lastTime) >= entry.SecondsBetweenInterstitials;
    }

    private List<AdConfig.AdEntry> EntriesOf(string location) =>
        [.. (Configuration?.Locations ?? []).Where(entry => entry.Enabled && entry.Location == location)];

    // ---- Daily limit of reward ads ----

    public bool MaxAdsPerDayShown(IEnumerable<AdConfig.AdEntry> entries)
    {
        if (!entries.Any(IsLimitReached)) return false;
        UpdateMaxAdsTimeStamp(AdConfig.AdType.Reward);       // may reset the count
        return entries.Any(IsLimitReached);

        static bool IsLimitReached(AdConfig.AdEntry entry)
        {
            bool isLimited = entry.MaxAdsPerDay != 0 && entry.AdType() == AdConfig.AdType.Reward;
            return isLimited && SaveManager.Instance.Load(ShownTodayKey, 0) >= entry.MaxAdsPerDay;
        }
    }

    /// <summary>Resets the daily count of reward ads 24 hours after the first of them.</summary>
    public void UpdateMaxAdsTimeStamp(AdConfig.AdType adType)
    {
        if (adType != AdConfig.AdType.Reward) return;
        var saved = SaveManager.Instance;
        var now = AdUtils.GetValidatedUnixTimestamp();
        if (saved.Load(ShownTodayKey, 0) == 0) saved.Save(FirstShownKey, now);
        // Keep the daily count until 24 hours after the first ad. Reset it if the saved time of that ad is in the
        // future, because the clock was wrong then.
        if ((now - saved.Load(FirstShownKey, now)) / 3600 is > -1 and < HoursPerDay) return;
        saved.Save(FirstShownKey, now);
        saved.Save(ShownTodayKey, 0);
    }

    internal static void UpdateAdsShownToday()
    {
        int count = SaveManager.Instance.Load(ShownTodayKey, 0);
        SaveManager.Instance.Save(ShownTodayKey, count + 1);
    }

    // ---- Showing ads ----

    /// <summary>Shows an ad if the rules allow it. Otherwise the callback receives false.</summary>
    public virtual void ShowInterstitial(
        string location, string locationPrefix, float reward, int attempt, Action<bool>? callback, bool ignoreTimers)
    {
        const eShowInterstitialResult ineligible =
            eShowInterstitialResult.FIRST_LAUNCH_CHECK_FAILED
            | eShowInterstitialResult.SHOW_MINUTES_BEFORE_FIRST_AD_FAILED
            | eShowInterstitialResult.FREQUENCY_CHECK_FAILED;
        var entries = new List<AdConfig.AdEntry>();
        var result = CanShowInterstitial(location, locationPrefix, ref entries, attempt, ignoreTimers);
        TelemetryServiceManager.SetUserProperty("AD_INTERSTITIAL_ELIGIBLE", ((result & ineligible) == 0).ToString());
        if (result == eShowInterstitialResult.SUCCESS) Show(Sorted(entries), reward, callback);
        else Guard.Raise(callback, false);
    }

    /// <summary>Shows an ad without checking the rules that limit when and how often ads are shown.</summary>
    public virtual void ShowAd(string location, float reward, Action<bool>? callback) =>
        Show(Sorted(EntriesOf(location)), reward, callback);

    private void Show(List<AdConfig.AdEntry> entries, float reward, Action<bool>? callback)
    {
        AdRewardInfo ??= new();
        AdRewardInfo.Amount = reward;
        AdvertisementHelper.MoveToNextService();
        if (!Configuration!.PreloadRequired || CheckAdLoadStatus(entries) != false)
        {
            HandleAd(entries, callback);
            return;
        }
        foreach (var entry in entries) ReportMissing(entry);
        Guard.Raise(callback, false);
    }

    private void ReportMissing(AdConfig.AdEntry entry)
    {
        var telemetryEvent = AdvertisementTelemetry.GetTelemetryEvent(
            new("ADDISPLAYREQUEST", entry, ModuleKey, includeMediationData: true));
        telemetryEvent.AddParameter("error_code", "NO_AD_CACHED");
        AdvertisementTelemetry.LogEvent(telemetryEvent);
    }

    protected virtual void HandleAd(List<AdConfig.AdEntry> sortedAds, Action<bool>? callback)
    {
        if (Configuration!.PreloadRequired) Display();
        else
            NewHandler().ManagePreloadAd(sortedAds, isReady =>
            {
                if (!isReady || !Guard.Run(Display)) Guard.Raise(callback, false);
            }, null);
        // The minimum time between two ads starts with the request, even if no ad appears. So a service without ads is
        // not asked again on each visit.
        foreach (var entry in sortedAds)
        {
            string location = entry.Location ?? "";
            if (Configuration.IgnoreTimeLocations.Contains(location)) continue;
            _lastRequestTimes[location] = AdUtils.GetUnixTimestamp();
        }

        void Display() => NewHandler().ManageAd(sortedAds, callback, Configuration.TestModeEnabled);
    }

    // ---- Preloading ----

    public void PreLoadAdvertisement(string location, string locationPrefix, int attempt, Action<bool>? callback) =>
        PreloadAdvertisement(location, locationPrefix, attempt, callback);

    public void PreloadAdvertisement(string location, string locationPrefix, int attempt, Action<bool>? callback)
    {
        var entries = Sorted(EntriesOf(location));
        bool isAnyDue = entries.Exists(entry => FrequencyCheck(entry, attempt, location));
        if (!CanLoad || !isAnyDue) Guard.Raise(callback, false);
        else if (CheckAdLoadStatus(entries) == true) Guard.Raise(callback, true);
        else if (MaxAdsPerDayShown(entries)) Guard.Raise(callback, false);
        else HandlePreloadAdvertisement(entries, callback);
    }

    /// <summary>Preloads all ads of the service, unless it is processing a request from the game.</summary>
    public void PreloadService(Action<bool>? callback)
    {
        var enabled = (Configuration?.Locations ?? []).Where(static entry => entry.Enabled);
        var entries = Sorted(enabled.DistinctBy(static entry => (entry.Id, entry.Type)));
        if (!CanLoad || entries.Count == 0) Guard.Raise(callback, false);
        else if (CheckAdLoadStatus(entries) == true) Guard.Raise(callback, true);
        else if (AdvertisementHelper.CurrentProcessingAdService?.Advertisement == this) Guard.Raise(callback, false);
        else HandlePreloadAdvertisement(entries, callback);
    }

    protected virtual void HandlePreloadAdvertisement(List<AdConfig.AdEntry> sortedAds, Action<bool>? callback) =>
        NewHandler().ManagePreloadAd(sortedAds, callback, OnCacheSuccess);

    private bool CanLoad => Configuration is { Enabled: true } && KestryInternetReachability.IsInternetReachable;

    public void OnCacheSuccess(AdConfig.AdEntry entry) => CachedAd = entry;

    /// <summary>
    /// Returns true if any of the ads is loaded. Otherwise returns the result for the last ad: false, or null if the
    /// service can't tell whether it is loaded.
    /// </summary>
    public bool? CheckAdLoadStatus(IEnumerable<AdConfig.AdEntry> sortedAds)
    {
        ArgumentNullException.ThrowIfNull(sortedAds);
        bool? status = null;
        foreach (var entry in sortedAds)
        {
            status = entry.AdType() switch
            {
                AdConfig.AdType.Interstitial => IsInterstitialLoaded(entry),
                AdConfig.AdType.Video => IsVideoAdLoaded(entry),
                AdConfig.AdType.Reward => IsRewardAdLoaded(entry),
                AdConfig.AdType.HubButton => IsHubButtonAdLoaded(entry),
                _ => status
            };
            if (status == true) break;
        }
        return status;
    }

    // OrderBy is stable: ads with the same priority keep their order.
    private static List<AdConfig.AdEntry> Sorted(IEnumerable<AdConfig.AdEntry> entries) =>
        [.. entries.OrderBy(static entry => entry.Priority)];

    // ---- Cache refresh ----

    public virtual void LoadAdIdsForCache()
    {
        foreach (var entry in Configuration?.Locations ?? []) _cache.TryAdd(entry, eCacheStatus.UNKNOWN);
    }

    /// <summary>Checks which ads are still loaded.</summary>
    /// <remarks>An ad that is used at several locations is only checked once.</remarks>
    public virtual void RefreshCache()
    {
        var entries = Sorted(_cache.Keys.DistinctBy(static entry => (entry.Id, entry.Type)));
        foreach (var entry in _cache.Keys.Except(entries).ToArray()) _cache.Remove(entry);
        var handler = NewHandler();
        handler.RefreshCacheCallback += OnCacheRefreshCompleted;
        handler.ManagePreloadAd(entries, null, OnCacheSuccess);
    }

    public void OnCacheRefreshCompleted(AdConfig.AdEntry entry, eCacheStatus status) => _cache[entry] = status;
    public eCacheStatus GetCacheStatus(AdConfig.AdEntry entry) => _cache.GetValueOrDefault(entry);

    // ---- List of IDs ----

    /// <summary>Loads <see cref="MasterKey"/> from the app's resources.</summary>
    /// <remarks>Its list of IDs stays empty if there is no file.</remarks>
    public virtual void LoadMasterKey()
    {
        if (MasterKey is not null) return;
        MasterKey = new MasterKey("MasterKeys/" + ModuleKey.ToLowerInvariant());
        MasterKey.Load(OnlineServices.Instance?.MasterKeySalt ?? "");
    }
}
