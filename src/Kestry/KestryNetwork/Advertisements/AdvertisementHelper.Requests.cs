using Kestry.Networking;
using Kestry.Saving;
using Kestry.Utilities;

namespace Kestry.Advertisements;

// Processes the requests to preload or show an ad, one at a time. For each request, the ad services are tried in order
// until one of them has an ad.
public static partial class AdvertisementHelper
{
    /// <summary>Maximum number of requests that are processed in one frame.</summary>
    /// <remarks>Prevents an endless loop if an event handler repeats its request after each failure.</remarks>
    private const int MaxRequestsPerCall = 20;

    private static readonly HashSet<string> s_countedLocations = [];
    private static readonly Queue<AdService> s_servicesToTry = [];
    private static AdConfig.AdEntry s_lastCachedRewardAd = AdConfig.AdEntry.Empty;
    private static AdRequest? s_request;
    private static bool s_isProcessing;

    /// <summary>
    /// The getter returns whether remote configuration enables ads. The setter stores whether parents allow
    /// interstitials and videos.
    /// </summary>
    /// <remarks>Ads other than interstitials and videos do not need the parents' permission.</remarks>
    public static bool AreAdvertisementsEnabled { get => Configuration.Enabled; set => AreAllowedByParents = value; }
    internal static bool AreAllowedByParents { get; private set; } = true;

    /// <summary>Called before each ad. The ad is not shown if it returns false.</summary>
    public static Func<bool> CanShowAdvertisements { get; set; } = static () => true;

    public static AdService? CurrentProcessingAdService { get; private set; }
    public static AdConfig.AdType CurrentAdType { get; set; }
    public static string LocationBeingShown { get; private set; } = "";
    public static string LastServedService { get; private set; } = "";
    /// <summary>In Unix seconds.</summary>
    public static double LastShownTime { get; private set; }
    /// <summary>True from the request to show an ad until its result is known.</summary>
    public static bool IsAttemptingToShowAd { get; private set; }
    /// <remarks>Not used by this app.</remarks>
    public static bool RewardedAdFailedToShow { get; set; }
    public static bool IsAdBeingDisplayed() =>
        CurrentProcessingAdService?.Listener.Status == AdvertisementServiceStatus.AdDisplayed;

    // ---- Requests ----

    public static void PreLoadInterstitial(string location) => PreloadAdvertisement(location, false);

    public static void PreloadAdvertisement(string location, bool ignorePlaytimeTimer) =>
        Add(new(location, ignoreTimers: ignorePlaytimeTimer), AdRequest.eType.PRELOAD_AD);

    public static void PreloadRewardAdvertisement(string location, bool ignorePlaytimeTimer) =>
        Add(new(location, ignoreTimers: ignorePlaytimeTimer), AdRequest.eType.PRELOAD_REWARD_AD);

    public static void ShowInterstitial(string location, float reward, string locationPrefix) =>
        ShowAdvertisement(location, reward, locationPrefix, false);

    public static void ShowAdvertisement(
        string location, float reward = 0, string locationPrefix = "", bool ignoreTimers = false) =>
        Add(new(location, locationPrefix, reward, ignoreTimers), AdRequest.eType.SHOW_AD);

    public static void ShowRewardAdvertisement(string location, bool ignoreTimers) =>
        Add(new(location, ignoreTimers: ignoreTimers), AdRequest.eType.SHOW_REWARD_AD);

    /// <summary>
    /// Shows an ad after a telemetry event if remote configuration lists the event. The name of the event then
    /// identifies the place where the ad is shown.
    /// </summary>
    public static void ShowTelemetryInterstitial(string eventName, string locationPrefix)
    {
        if (!AreAdvertisementsEnabled || eventName == "ADIMPRESSION") return;
        if (!Configuration.ListOfEnabledTelemetryLocations.Contains(eventName)) return;
        ShowAdvertisement(eventName, 0, locationPrefix);
    }

    private static void Add(Advertisement advertisement, AdRequest.eType type)
    {
        AdRequestQueue.Add(new(advertisement, type));
        ProcessQueue();
    }

    private static void ProcessQueue()
    {
        if (s_isProcessing || App.IsQuitting) return;
        s_isProcessing = true;
        try
        {
            // If a request ends immediately, process the next one in the same frame, so that an ad that is ready
            // appears before the game continues.
            for (int processed = 0; processed < MaxRequestsPerCall && s_request is null; processed++)
            {
                if (AdRequestQueue.Get() is not { } request) break;
                s_request = request;
                if (request.IsPreload) BeginPreload(request);
                else BeginDisplay(request);
            }
        }
        finally
        {
            // Also after an exception. Otherwise, no request would be processed any more, not even after ResetAll().
            s_isProcessing = false;
        }
        if (s_request is null && AdRequestQueue.Count > 0) DelayCall.ByOneFrame(ProcessQueue);
    }

    /// <summary>Queues the ad services in the order of the remote configuration.</summary>
    /// <remarks>With the priority type CYCLE, they take turns at being the first.</remarks>
    private static void ListServicesToTry()
    {
        s_servicesToTry.Clear();
        foreach (var name in Configuration.AdServices)
            if (GetAdServiceFromName(name) is { } service) s_servicesToTry.Enqueue(service);
        if (Configuration.AdPriorityType != AdvertisementHelperConfiguration.PriorityType.CYCLE) return;
        if (s_servicesToTry.Count < 2) return;
        for (int i = 0; i < s_serviceIndex % s_servicesToTry.Count; i++)
            s_servicesToTry.Enqueue(s_servicesToTry.Dequeue());
        // If the first service has also shown the last ad, move it to the end.
        if (s_servicesToTry.Peek().Listener.DidSucceedLastAttempt) s_servicesToTry.Enqueue(s_servicesToTry.Dequeue());
    }

    // ---- Preloading ----

    private static void BeginPreload(AdRequest request)
    {
        if (AreAdvertisementsEnabled)
        {
            var refusal = CheckRules(request.Ad.Location, request.Ad.LocationPrefix, request.Ad.IgnoreTimersValue);
            if (refusal == eShowInterstitialResult.SUCCESS)
            {
                ListServicesToTry();
                TryNextPreload(request);
                return;
            }
            // No ad is due on this visit. Count the visit here, because the game does not request to show an ad after a
            // failed preload.
            if (refusal.HasFlag(eShowInterstitialResult.FREQUENCY_CHECK_FAILED)) IncreaseAttempt(request.Ad.Location);
        }
        EndPreload(request, false);
    }

    private static void TryNextPreload(AdRequest request)
    {
        bool isReward = request.Type == AdRequest.eType.PRELOAD_REWARD_AD;
        while (!App.IsQuitting && s_servicesToTry.TryDequeue(out var service))
        {
            if (isReward && !service.Advertisement.IsAdsSDK()) continue;
            Preload(request, service);
            return;
        }
        EndPreload(request, false);
    }

    /// <summary>Treats an exception in the service as "no ad", so that the request still ends.</summary>
    private static void Preload(AdRequest request, AdService service)
    {
        CurrentProcessingAdService = service;
        service.Listener.SendServiceStatus(AdvertisementServiceStatus.AdCacheRequested);
        if (!Guard.Run(Request)) OnReady(false);

        void Request() =>
            service.Advertisement.PreloadAdvertisement(request.Ad.Location, request.Ad.LocationPrefix, 0, OnReady);

        void OnReady(bool isReady)
        {
            if (s_request != request || CurrentProcessingAdService != service) return;
            if (isReady) EndPreload(request, true);
            else TryNextPreload(request);
        }
    }

    private static void EndPreload(AdRequest request, bool isReady)
    {
        bool isReward = request.Type == AdRequest.eType.PRELOAD_REWARD_AD;
        if (isReward)
        {
            if (isReady) s_lastCachedRewardAd = CurrentProcessingAdService!.Advertisement.CachedAd;
            KestryNetwork.RewardAdsTelemetry.UpdateRewardedAdsEligibility(isReady);
        }
        ClearRequest();
        Guard.Raise(isReward ? s_onRewardPreloadResult : s_onPreloadResult, isReady, request.Ad.Location);
        ProcessQueue();
    }

    // ---- Showing ads ----

    private static void BeginDisplay(AdRequest request)
    {
        var location = request.Ad.Location;
        bool isEnabled = AreAdvertisementsEnabled && !Configuration.ListOfDisabledLocations.Contains(location);
        if (isEnabled && KestryInternetReachability.IsInternetReachable)
        {
            ListServicesToTry();
            if (s_servicesToTry.Count > 0 && request.IsStillWanted)
            {
                LocationBeingShown = location;
                IsAttemptingToShowAd = true;
                IncreaseAttempt(location);
            }
        }
        TryNextDisplay(request);
    }

    private static void TryNextDisplay(AdRequest request)
    {
        bool isWanted = !App.IsQuitting && request.IsStillWanted;
        if (!isWanted || !s_servicesToTry.TryDequeue(out var service) || !IsAllowed())
        {
            EndDisplay(s_onAdFailure);
            return;
        }
        CurrentProcessingAdService = service;
        service.Listener.SendServiceStatus(AdvertisementServiceStatus.AdDisplayRequested);
        if (!Guard.Run(Show)) OnShown(false);

        void Show()
        {
            var ad = request.Ad;
            if (ad.IgnoreTimersValue)
            {
                service.Advertisement.ShowAd(ad.Location, ad.RewardValue, OnShown);
                return;
            }
            int attempt = LoadAttempt(ad.Location);
            service.Advertisement.ShowInterstitial(
                ad.Location, ad.LocationPrefix, ad.RewardValue, attempt, OnShown, ignoreTimers: false);
        }

        void OnShown(bool wasShown)
        {
            if (s_request != request || CurrentProcessingAdService != service) return;
            if (wasShown) SaveSuccess(service);
            if (wasShown) EndDisplay(s_onAdSuccess);
            else TryNextDisplay(request);
        }
    }

    private static void SaveSuccess(AdService service)
    {
        LastServedService = service.ServiceName;
        SaveManager.Instance.Save(LastServiceKey, LastServedService);
        foreach (var other in s_services.Values) other.Listener.DidSucceedLastAttempt = other == service;
        if (CurrentAdType != AdConfig.AdType.HubButton) LastShownTime = AdUtils.GetUnixTimestamp();
        service.Advertisement.UpdateMaxAdsTimeStamp(CurrentAdType);
        if (CurrentAdType == AdConfig.AdType.Reward) AdWrapper.UpdateAdsShownToday();
    }

    private static bool IsAllowed()
    {
        bool isAllowed = false;
        Guard.Run(() => isAllowed = CanShowAdvertisements());
        return isAllowed;
    }

    private static void EndDisplay(Action? handlers)
    {
        // Event handlers may preload the next ad, which PreloadService() refuses while CurrentProcessingAdService is
        // set.
        CurrentProcessingAdService = null;
        Guard.Raise(handlers);
        IsAttemptingToShowAd = false;
        LocationBeingShown = "";
        CurrentAdType = AdConfig.AdType.None;
        ClearRequest();
        Guard.Raise(s_onAdResult);
        ProcessQueue();
    }

    private static void ClearRequest()
    {
        s_servicesToTry.Clear();
        CurrentProcessingAdService = null;
        s_request = null;
    }

    /// <summary>
    /// Raises <see cref="OnAdRewardResult"/> with the result of a reward ad: whether the player has earned the reward.
    /// </summary>
    public static void AdRewardResult(AdRewardInfo.RewardResult result)
    {
        if (CurrentProcessingAdService is { } service)
            Guard.Raise(s_onAdRewardResult, result, service.Advertisement.AdRewardInfo);
    }

    // ---- Eligibility ----

    /// <summary>Whether an ad may be shown on the next visit to a location.</summary>
    public static bool CanShowAdvertisement(string location, bool ignoreTimer) =>
        AreAdvertisementsEnabled
        && s_request is null
        && CheckRules(location, "", ignoreTimer) == eShowInterstitialResult.SUCCESS;

    /// <summary>Checks for each ad service whether its rules allow an ad.</summary>
    /// <remarks>If none allows it, returns the result with the fewest reasons against it.</remarks>
    private static eShowInterstitialResult CheckRules(string location, string prefix, bool ignoreTimer)
    {
        const eShowInterstitialResult noAds = eShowInterstitialResult.NO_ADS_IN_LOCATION_ENABLED;
        if (Configuration.ListOfDisabledLocations.Contains(location)) return noAds;
        int attempt = LoadAttempt(location) + 1;
        var results = ListedServices.Select(Check).DefaultIfEmpty(noAds);
        return results.MinBy(static result => System.Numerics.BitOperations.PopCount((uint)result));

        eShowInterstitialResult Check(AdService service)
        {
            var result = eShowInterstitialResult.ADVERTISEMENT_DISABLED;
            Guard.Run(() => result = service.Advertisement.CanShowInterstitial(location, prefix, attempt, ignoreTimer));
            return result;
        }
    }

    // ---- Visits ----

    /// <summary>Counts a visit to a location, here called an attempt.</summary>
    /// <remarks>The number decides whether an ad is due.</remarks>
    private static int IncreaseAttempt(string location)
    {
        if (location.Length == 0) return 0;
        s_countedLocations.Add(location);
        int attempt = LoadAttempt(location) + 1;
        SaveManager.Instance.Save(location, attempt);
        return attempt;
    }

    private static int LoadAttempt(string location) =>
        location.Length == 0 ? 0 : SaveManager.Instance.Load(location, 0);

    public static void ResetAttemptCount()
    {
        foreach (var location in s_countedLocations) SaveManager.Instance.Remove(location);
        s_countedLocations.Clear();
    }

    // ---- Rewards ----

    public static int GetRewardCurrencyValue(string location)
    {
        var cached = s_lastCachedRewardAd;
        if (cached.CurrencyValue > 0 && cached.Location == location) return cached.CurrencyValue;
        return FindEntry(location)?.CurrencyValue ?? 0;
    }

    public static string GetRewardCurrencyType(string location)
    {
        var cached = s_lastCachedRewardAd;
        if (cached.CurrencyType is not (null or "None") && cached.Location == location) return cached.CurrencyType;
        return FindEntry(location)?.CurrencyType ?? "None";
    }

    private static AdConfig.AdEntry? FindEntry(string location)
    {
        foreach (var service in s_services.Values)
            foreach (var entry in service.Advertisement.Configuration?.Locations ?? [])
                if (entry.Location == location) return entry;
        return null;
    }
}
