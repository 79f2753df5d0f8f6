using Kestry.Networking;
using Kestry.Saving;
using Kestry.Utilities;

namespace Kestry.Advertisements;

// The way of a request. One at a time: it goes from service to service until one of them has something.
public static partial class AdvertisementHelper
{
    /// <summary>What is ready is shown in the same frame, or the game would go on in between. Who asks again at each no waits, or it would have no end.</summary>
    private const int MostAnswersAtOnce = 20;

    private static readonly HashSet<string> s_countedLocations = [];
    private static readonly Queue<AdService> s_servicesToTry = [];
    private static AdConfig.AdEntry s_lastCachedRewardAd = AdConfig.AdEntry.Empty;
    private static AdRequest? s_request;
    private static bool s_isProcessing;

    /// <summary>Whether anything is shown at all. Set is whether a parent wants that; what a tap opens is shown in any case.</summary>
    public static bool AreAdvertisementsEnabled { get => Configuration.Enabled; set => AreWantedByParent = value; }
    internal static bool AreWantedByParent { get; private set; } = true;

    /// <summary>Asked before anything is shown.</summary>
    public static Func<bool> CanShowAdvertisements { get; set; } = static () => true;

    public static AdService? CurrentProcessingAdService { get; private set; }
    public static AdConfig.AdType CurrentAdType { get; set; }
    public static string LocationBeingShown { get; private set; } = "";
    public static string LastServedService { get; private set; } = "";
    /// <summary>In Unix seconds.</summary>
    public static double LastShownTime { get; private set; }
    /// <summary>Somebody has asked for one, and has no answer yet.</summary>
    public static bool IsAttemptingToShowAd { get; private set; }
    public static bool RewardedAdFailedToShow { get; set; }
    public static bool IsAdBeingDisplayed() => CurrentProcessingAdService?.Listener.Status == AdvertisementServiceStatus.AdDisplayed;

    // ---- Requests ----

    public static void PreLoadInterstitial(string location) => PreloadAdvertisement(location, false);

    public static void PreloadAdvertisement(string location, bool ignorePlaytimeTimer) => Add(new(location, ignoreTimers: ignorePlaytimeTimer), AdRequest.eType.PRELOAD_AD);
    public static void PreloadRewardAdvertisement(string location, bool ignorePlaytimeTimer) => Add(new(location, ignoreTimers: ignorePlaytimeTimer), AdRequest.eType.PRELOAD_REWARD_AD);
    public static void ShowInterstitial(string location, float reward, string locationPrefix) => ShowAdvertisement(location, reward, locationPrefix, false);
    public static void ShowAdvertisement(string location, float reward = 0, string locationPrefix = "", bool ignoreTimers = false) => Add(new(location, locationPrefix, reward, ignoreTimers), AdRequest.eType.SHOW_AD);
    public static void ShowRewardAdvertisement(string location, bool ignoreTimers) => Add(new(location, ignoreTimers: ignoreTimers), AdRequest.eType.SHOW_REWARD_AD);

    /// <summary>Some events are a place, too, if the document says so.</summary>
    public static void ShowTelemetryInterstitial(string eventName, string locationPrefix)
    {
        if (AreAdvertisementsEnabled && eventName != "ADIMPRESSION" && Configuration.ListOfEnabledTelemetryLocations.Contains(eventName)) ShowAdvertisement(eventName, 0, locationPrefix);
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
        for (int answers = 0; answers < MostAnswersAtOnce && s_request is null && AdRequestQueue.Get() is { } request; answers++)
        {
            s_request = request;
            if (request.IsPreload) BeginPreload(request);
            else BeginDisplay(request);
        }
        s_isProcessing = false;
        if (s_request is null && AdRequestQueue.Count > 0) DelayCall.ByOneFrame(ProcessQueue);
    }

    /// <summary>The documents' order. With turns, whoever has shown something last comes last.</summary>
    private static void ListServicesToTry()
    {
        s_servicesToTry.Clear();
        foreach (var name in Configuration.AdServices)
            if (GetAdServiceFromName(name) is { } service) s_servicesToTry.Enqueue(service);
        if (Configuration.AdPriorityType != AdvertisementHelperConfiguration.PriorityType.CYCLE || s_servicesToTry.Count < 2) return;
        for (int i = 0; i < s_serviceIndex % s_servicesToTry.Count; i++) s_servicesToTry.Enqueue(s_servicesToTry.Dequeue());
        if (s_servicesToTry.Peek().Listener.DidSucceedLastAttempt) s_servicesToTry.Enqueue(s_servicesToTry.Dequeue());
    }

    // ---- To have something ready ----

    private static void BeginPreload(AdRequest request)
    {
        if (AreAdvertisementsEnabled)
        {
            var refusal = Judge(request.Ad.Location, request.Ad.LocationPrefix, request.Ad.IgnoreTimersValue);
            if (refusal == eShowInterstitialResult.SUCCESS)
            {
                ListServicesToTry();
                TryNextPreload(request);
                return;
            }
            // It would have been shown at this visit if it were its turn: the visit counts all the same.
            if (refusal.HasFlag(eShowInterstitialResult.FREQUENCY_CHECK_FAILED)) IncreaseAttempt(request.Ad.Location);
        }
        EndPreload(request, false);
    }

    private static void TryNextPreload(AdRequest request)
    {
        while (!App.IsQuitting && s_servicesToTry.TryDequeue(out var service))
            if (request.Type != AdRequest.eType.PRELOAD_REWARD_AD || service.Advertisement.IsAdsSDK())
            {
                Preload(request, service);
                return;
            }
        EndPreload(request, false);
    }

    /// <summary>A service that fails has nothing: nobody may wait for it for ever.</summary>
    private static void Preload(AdRequest request, AdService service)
    {
        CurrentProcessingAdService = service;
        service.Listener.SendServiceStatus(AdvertisementServiceStatus.AdCacheRequested);
        if (!Guard.Run(() => service.Advertisement.PreloadAdvertisement(request.Ad.Location, request.Ad.LocationPrefix, 0, OnReady))) OnReady(false);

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
            if (CurrentProcessingAdService is { } service) s_lastCachedRewardAd = service.Advertisement.CachedAd;
            KestryNetwork.RewardAdsTelemetry.UpdateRewardedAdsEligibility(isReady);
        }
        End();
        Guard.Raise(isReward ? s_onRewardPreloadResult : s_onPreloadResult, isReady, request.Ad.Location);
        ProcessQueue();
    }

    // ---- To show something ----

    private static void BeginDisplay(AdRequest request)
    {
        var location = request.Ad.Location;
        if (AreAdvertisementsEnabled && !Configuration.ListOfDisabledLocations.Contains(location) && KestryInternetReachability.IsInternetReachable)
        {
            ListServicesToTry();
            if (s_servicesToTry.Count > 0 && request.IsStillWanted)
            {
                (LocationBeingShown, IsAttemptingToShowAd) = (location, true);
                IncreaseAttempt(location);
            }
        }
        TryNextDisplay(request);
    }

    private static void TryNextDisplay(AdRequest request)
    {
        if (App.IsQuitting || !request.IsStillWanted || !s_servicesToTry.TryDequeue(out var service) || !IsAllowed())
        {
            EndDisplay(s_onAdFailure);
            return;
        }
        CurrentProcessingAdService = service;
        service.Listener.SendServiceStatus(AdvertisementServiceStatus.AdDisplayRequested);
        if (!Guard.Run(Show)) OnShown(false);

        void Show()
        {
            if (request.Ad.IgnoreTimersValue) service.Advertisement.ShowAd(request.Ad.Location, request.Ad.RewardValue, OnShown);
            else service.Advertisement.ShowInterstitial(request.Ad.Location, request.Ad.LocationPrefix, request.Ad.RewardValue, LoadAttempt(request.Ad.Location), OnShown, false);
        }

        void OnShown(bool wasShown)
        {
            if (s_request != request || CurrentProcessingAdService != service) return;
            if (wasShown) Remember(service);
            if (wasShown) EndDisplay(s_onAdSuccess);
            else TryNextDisplay(request);
        }
    }

    private static void Remember(AdService service)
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

    private static void EndDisplay(Action? listeners)
    {
        CurrentProcessingAdService = null;                   // who hears of it may have it get the next one ready
        Guard.Raise(listeners);
        (IsAttemptingToShowAd, LocationBeingShown, CurrentAdType) = (false, "", AdConfig.AdType.None);
        End();
        Guard.Raise(s_onAdResult);
        ProcessQueue();
    }

    private static void End()
    {
        s_servicesToTry.Clear();
        CurrentProcessingAdService = null;
        s_request = null;
    }

    /// <summary>Somebody has watched to the end, or not.</summary>
    public static void AdRewardResult(AdRewardInfo.RewardResult result)
    {
        if (CurrentProcessingAdService is { } service) Guard.Raise(s_onAdRewardResult, result, service.Advertisement.AdRewardInfo);
    }

    // ---- May it? ----

    /// <summary>At the coming visit of a place.</summary>
    public static bool CanShowAdvertisement(string location, bool ignoreTimer) =>
        AreAdvertisementsEnabled && s_request is null && Judge(location, "", ignoreTimer) == eShowInterstitialResult.SUCCESS;

    /// <summary>Why not; of several services the one that comes nearest to a yes.</summary>
    private static eShowInterstitialResult Judge(string location, string prefix, bool ignoreTimer)
    {
        if (Configuration.ListOfDisabledLocations.Contains(location)) return eShowInterstitialResult.NO_ADS_IN_LOCATION_ENABLED;
        int attempt = LoadAttempt(location) + 1;
        return ListedServices.Select(Ask).DefaultIfEmpty(eShowInterstitialResult.NO_ADS_IN_LOCATION_ENABLED).MinBy(static result => System.Numerics.BitOperations.PopCount((uint)result));

        eShowInterstitialResult Ask(AdService service)
        {
            var result = eShowInterstitialResult.ADVERTISEMENT_DISABLED;
            Guard.Run(() => result = service.Advertisement.CanShowInterstitial(location, prefix, attempt, ignoreTimer));
            return result;
        }
    }

    // ---- Visits ----

    private static int IncreaseAttempt(string location)
    {
        if (location.Length == 0) return 0;
        s_countedLocations.Add(location);
        int attempt = LoadAttempt(location) + 1;
        SaveManager.Instance.Save(location, attempt);
        return attempt;
    }

    private static int LoadAttempt(string location) => location.Length == 0 ? 0 : SaveManager.Instance.Load(location, 0);

    public static void ResetAttemptCount()
    {
        foreach (var location in s_countedLocations) SaveManager.Instance.Remove(location);
        s_countedLocations.Clear();
    }

    // ---- Rewards ----

    public static int GetRewardCurrencyValue(string location) =>
        s_lastCachedRewardAd is { CurrencyValue: > 0 } cached && cached.Location == location ? cached.CurrencyValue : FindEntry(location)?.CurrencyValue ?? 0;

    public static string GetRewardCurrencyType(string location) =>
        s_lastCachedRewardAd is { CurrencyType: not (null or "None") } cached && cached.Location == location ? cached.CurrencyType : FindEntry(location)?.CurrencyType ?? "None";

    private static AdConfig.AdEntry? FindEntry(string location)
    {
        foreach (var service in s_services.Values)
            foreach (var entry in service.Advertisement.Configuration?.Locations ?? [])
                if (entry.Location == location) return entry;
        return null;
    }
}
