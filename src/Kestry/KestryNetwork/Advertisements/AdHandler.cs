using System.Globalization;
using Kestry.Analytics;
using Kestry.Audio;
using Kestry.KestryNetwork;
using Kestry.Utilities;

namespace Kestry.Advertisements;

/// <summary>
/// Processes one request for an ad: loads or shows the ads that are configured for a place in the app, one by one until
/// one succeeds.
/// </summary>
/// <remarks>
/// Each ad service has its own subclass. The request's callback is called when the handler is destroyed, even if no ad
/// was loaded or shown.
/// </remarks>
public class AdHandler : Component
{
    internal const string ObjectNameSuffix = "AdHandler";

    private List<AdConfig.AdEntry> _entries = [];
    private Action<bool>? _callback;
    private Action<AdConfig.AdEntry>? _onCacheSuccess;
    private Action<AdConfig.AdEntry, eCacheStatus>? _refreshCacheCallback;
    private int _nextEntry;
    private bool _isPreload, _isProcessing = true, _hasPreloaded, _hasPreloadFailed, _wasShown, _isRewardGiven;
    private Timer? _cleanUpTimer;
    private double _displayTime, _duration;

    /// <summary>Raised with the status of each ad during a cache refresh.</summary>
    /// <remarks>An event handler that subscribes twice is only called once.</remarks>
    public event Action<AdConfig.AdEntry, eCacheStatus> RefreshCacheCallback
    {
        add => _refreshCacheCallback = _refreshCacheCallback - value + value;
        remove => _refreshCacheCallback -= value;
    }

    public AdConfig.AdType AdType { get; private set; } = AdConfig.AdType.Interstitial;
    public bool IsDestroyed { get; private set; }
    protected AdConfig.AdEntry AdBeingProcessed { get; private set; }
    protected AdService? Service { get; private set; }
    private AdStatusListener? Listener => Service?.Listener;
    private int WaitTime => Service?.Advertisement.Configuration?.AdHandlerWaitTime ?? 10;

    // ---- Initialization ----

    protected override void OnWake()
    {
        string serviceName = Object.Name.Replace(ObjectNameSuffix, "", StringComparison.Ordinal);
        Service = AdvertisementHelper.GetAdServiceFromName(serviceName);
        if (Listener is null) return;
        Listener.OnAdStatusReceived += OnCallbackReceived;
        string message = $"{Object.Name} : Service processing Ad: {Service!.ServiceName}";
        AdvertisementConsole.LogMessage(AdvertisementConsole.eLevel.INFO, message);
    }

    /// <param name="testMode">For ad services that have a test mode. This base class ignores it.</param>
    public virtual void ManageAd(List<AdConfig.AdEntry> entries, Action<bool>? callback, bool testMode) =>
        InitHandler(entries, callback, false, null);

    public virtual void ManagePreloadAd(
        List<AdConfig.AdEntry> entries, Action<bool>? callback, Action<AdConfig.AdEntry>? onCacheSuccess) =>
        InitHandler(entries, callback, true, onCacheSuccess);

    protected virtual void InitHandler(
        List<AdConfig.AdEntry> entries,
        Action<bool>? callback,
        bool isPreloading,
        Action<AdConfig.AdEntry>? onCacheSuccess)
    {
        _entries = entries;
        _callback = callback;
        _isPreload = isPreloading;
        _onCacheSuccess = isPreloading ? onCacheSuccess : null;
        _isProcessing = false;
    }

    protected override void Update()
    {
        if (!_isProcessing && !IsDestroyed) ProcessNext();
        _cleanUpTimer?.Update();
    }

    private void ProcessNext()
    {
        _isProcessing = true;
        if (_nextEntry >= _entries.Count)
        {
            CleanUpHandler();
            return;
        }
        AdBeingProcessed = _entries[_nextEntry++];
        AdvertisementHelper.CurrentAdType = AdType = AdBeingProcessed.AdType();
        if (Guard.Run(RequestEntry, this)) return;
        if (_isPreload) CacheFailed("");
        else AdShowFailed(AdRewardInfo.RewardResult.None);
    }

    private void RequestEntry()
    {
        if (_isPreload) PreLoadAdService(AdBeingProcessed.Id ?? "");
        else CallService();
    }

    // ---- Overridden by ad services ----

    protected virtual void PreLoadAdService(string id)
    {
        Listener?.SendServiceStatus(AdvertisementServiceStatus.AdCacheRequested);
        Listener?.StartAdvertisementTimer(AdvertisementTimerTracker.eTimerType.AD_CACHING, WaitTime);
        switch (AdType)
        {
            case AdConfig.AdType.Interstitial: LoadInterstitialAd(id); break;
            case AdConfig.AdType.Video: LoadVideoAd(id); break;
            case AdConfig.AdType.Reward: LoadRewardedAd(id); break;
            case AdConfig.AdType.HubButton: LoadHubButtonAd(id); break;
        }
    }

    protected virtual void LoadInterstitialAd(string id) { }
    protected virtual void LoadVideoAd(string id) { }
    protected virtual void LoadRewardedAd(string id) { }
    protected virtual void LoadHubButtonAd(string id) { }

    /// <summary>Reports that an ad was requested, and starts its timeout.</summary>
    /// <remarks>Overrides call this first and then show the ad.</remarks>
    protected virtual void CallService()
    {
        LogEvent("ADDISPLAYREQUEST", withMediation: false);
        LogEvent("ADDISPLAYREQUEST", withMediation: true, errorCode: "NONE");
        _displayTime = AdUtils.GetUnixTimestamp();
        Listener?.SendServiceStatus(AdvertisementServiceStatus.AdDisplayRequested);
        Listener?.StartAdvertisementTimer(AdvertisementTimerTracker.eTimerType.AD_DISPLAY, WaitTime);
        LogTelemetry("StartAd", false);
    }

    /// <summary>Returns the seconds since the service was asked to show the ad.</summary>
    public double GetAdDuration() => AdUtils.GetUnixTimestamp() - _displayTime;

    // ---- Results from the ad service ----

    public virtual void CacheSuccess(string info)
    {
        if (IsDestroyed) return;
        if (AdType == AdConfig.AdType.Reward)
        {
            RewardAdsTelemetry.CacheRewardedAd("success", SdkType);
            RewardAdsTelemetry.UpdateTotalRewardedAdsCached();
        }
        if (!_isPreload) return;
        _hasPreloaded = true;
        Guard.Raise(_onCacheSuccess, AdBeingProcessed);
        FinishAdCycle();
    }

    public virtual void CacheFailed(string error)
    {
        if (IsDestroyed) return;
        _hasPreloadFailed = true;
        Listener?.SendServiceStatus(AdvertisementServiceStatus.AdCacheFailed);
    }

    /// <summary>Like <see cref="CacheFailed"/>, but also reports the failure of a reward ad to telemetry.</summary>
    public virtual void ThirdPartyCacheFailed(string error)
    {
        if (IsDestroyed) return;
        if (AdType == AdConfig.AdType.Reward) RewardAdsTelemetry.CacheRewardedAd("failure", SdkType);
        CacheFailed(error);
    }

    /// <summary>Called when an ad that was shown has been closed, not when it opens.</summary>
    public virtual void AdShowSuccess(AdRewardInfo.RewardResult rewardResult)
    {
        if (IsDestroyed) return;
        HandleRewardResult(rewardResult);
        _wasShown = true;
        Listener?.SendServiceStatus(AdvertisementServiceStatus.AdDismissed);
    }

    public virtual void AdShowFailed(AdRewardInfo.RewardResult rewardResult)
    {
        if (IsDestroyed) return;
        HandleRewardResult(rewardResult);
        _wasShown = false;
        Listener?.SendServiceStatus(AdvertisementServiceStatus.AdDisplayFailed);
    }

    private string SdkType => (Service?.Advertisement.GetSDKType() ?? eSDKType.CrossPromo).ToString();

    // ---- Status changes ----

    protected virtual void OnCallbackReceived(AdStatusListener listener)
    {
        ArgumentNullException.ThrowIfNull(listener);
        if (IsDestroyed) return;
        if (_isPreload) LogPreloadStatus(listener.Status);
        if (listener.Status is AdvertisementServiceStatus.AdCacheRequested) return;
        if (listener.Status is AdvertisementServiceStatus.AdDisplayRequested) return;
        listener.StopAdvertisementTimer();
        switch (listener.Status)
        {
            case AdvertisementServiceStatus.AdDisplayed:
                _duration = 0;
                AdvertisementTelemetry.SaveAdCount(AdType);
                LogTelemetry("ADIMPRESSION", true);
                break;
            case AdvertisementServiceStatus.AdDisplayTimedOut:
            case AdvertisementServiceStatus.AdDisplayFailed:
                LogEvent("ADFAILED", withMediation: true, errorCode: listener.Status.ToString());
                bool hasFailed = listener.Status == AdvertisementServiceStatus.AdDisplayFailed;
                if (AdType == AdConfig.AdType.Reward && hasFailed) CleanUpHandler();
                else AttemptNextAdEntry();
                break;
            case AdvertisementServiceStatus.AdDismissed:
                // Some services report only this status. Others also report it after a failure, which has set
                // _isProcessing to false.
                _wasShown |= _isProcessing;
                _duration = GetAdDuration();
                LogTelemetry("CompleteAd", false);
                FinishAdCycle();
                break;
            case AdvertisementServiceStatus.AdCacheSucess:
                _hasPreloaded |= _isPreload;
                Guard.Raise(_onCacheSuccess, AdBeingProcessed);
                FinishAdCycle();
                break;
            case AdvertisementServiceStatus.AdCacheFailed:
            case AdvertisementServiceStatus.AdCacheTimedOut:
                _hasPreloadFailed = true;
                LogEvent("ADCACHEREQUEST", withMediation: true, errorCode: listener.Status.ToString());
                AttemptNextAdEntry();
                break;
        }
    }

    private void FinishAdCycle()
    {
        if (Listener?.RefreshRequested == true) AttemptNextAdEntry();
        else CleanUpHandler();
    }

    private void AttemptNextAdEntry()
    {
        var status = _hasPreloadFailed ? eCacheStatus.FAILED : eCacheStatus.SUCCESS;
        if (Listener?.RefreshRequested == true) Guard.Raise(_refreshCacheCallback, AdBeingProcessed, status);
        _isProcessing = _hasPreloaded = _hasPreloadFailed = _wasShown = false;
    }

    /// <summary>Starts a timeout after which the ad counts as watched.</summary>
    /// <remarks>Needed for ads that never report their end.</remarks>
    public void StartTimedCleanUp()
    {
        if (_cleanUpTimer is not null) return;
        _cleanUpTimer = new(Service?.Advertisement.Configuration?.AdHandlerCleanupTimer ?? 30, useUnscaledTime: true);
        _cleanUpTimer.OnDone = () =>
        {
            _isRewardGiven = true;
            AdShowSuccess(AdRewardInfo.RewardResult.None);
        };
        _cleanUpTimer.Start();
    }

    protected virtual void HandleRewardResult(AdRewardInfo.RewardResult result)
    {
        if (AdType != AdConfig.AdType.Reward) return;
        if (result == AdRewardInfo.RewardResult.None)
        {
            result = _isRewardGiven
                ? AdRewardInfo.RewardResult.RewardSucces
                : AdRewardInfo.RewardResult.RewardFailed;
        }
        if (result == AdRewardInfo.RewardResult.RewardSucces)
        {
            RewardAdsTelemetry.UpdateTotalRewardedAdsViewed();
            RewardAdsTelemetry.UpdateTotalCurrencyFromRewardedAds(AdBeingProcessed.CurrencyValue);
        }
        RewardAdsTelemetry.CloseRewardedAd(result, GetAdDuration(), AdBeingProcessed.ShowCloseButton);
        AdvertisementHelper.AdRewardResult(result);
    }

    // ---- Clean-up ----

    /// <summary>Destroys this handler. If its request is still running, the callback receives false.</summary>
    protected internal virtual void CleanUpHandler()
    {
        if (IsDestroyed || this == null) return;
        Detach();
        Objects.Destroy(Object);
    }

    private void Detach()
    {
        IsDestroyed = true;
        _cleanUpTimer = null;
        if (Listener is null) return;
        Listener.StopAdvertisementTimer();
        Listener.OnAdStatusReceived -= OnCallbackReceived;
        Listener.RefreshRequested = false;
    }

    protected override void OnDestroyed()
    {
        if (!IsDestroyed) Detach();
        UnPauseAudio();
        var callback = _callback;
        _callback = null;
        _onCacheSuccess = null;
        _refreshCacheCallback = null;
        Guard.Raise(callback, _isPreload ? _hasPreloaded : _wasShown);
    }

    protected override void OnFocused(bool hasFocus)
    {
        if (hasFocus) Listener?.ResumeTimer();
    }

    // ---- Audio ----

    /// <summary>
    /// Pauses all sounds except effects and buttons. For an interstitial, only pauses the narrator: the code that
    /// requests the ad takes care of the music.
    /// </summary>
    public void PauseAudio()
    {
        const Sounds allButEffects =
            Sounds.Music | Sounds.UIMusic | Sounds.Loops | Sounds.Voices | Sounds.Narrator | Sounds.Others;
        AudioPause.Request(this, AdType == AdConfig.AdType.Interstitial ? Sounds.Narrator : allButEffects);
    }

    public void UnPauseAudio() => AudioPause.Release(this);

    // ---- Telemetry ----

    private void LogPreloadStatus(AdvertisementServiceStatus status)
    {
        string location = AdBeingProcessed.Location is { Length: > 0 } name ? name.ToUpperInvariant() : "UNKNOWN";
        KestryTelemetry.LogEvent($"ADCACHERESULT.{location}.{Service!.ServiceName}.{status}");
    }

    private void LogTelemetry(string eventName, bool trackPreviousService)
    {
        var duration = _duration.ToString(CultureInfo.InvariantCulture);
        var previous = "";
        if (trackPreviousService)
            previous = AdvertisementHelper.LastServedService is { Length: > 0 } last ? last : "FIRST_IMPRESSION";
        LogEvent(eventName, withMediation: false);
        LogEvent($"{eventName}.{Service?.ServiceName}", withMediation: true, duration: duration);
        LogEvent(eventName, withMediation: true, duration: duration, previousNetwork: previous);
    }

    private void LogEvent(
        string name, bool withMediation, string errorCode = "", string duration = "", string previousNetwork = "")
    {
        var telemetryEvent = AdvertisementTelemetry.GetTelemetryEvent(
            new(name, AdBeingProcessed, Service?.ServiceName ?? "", withMediation, duration));
        if (errorCode.Length > 0) telemetryEvent.AddParameter("error_code", errorCode);
        if (previousNetwork.Length > 0) telemetryEvent.AddParameter("previous_network", previousNetwork);
        AdvertisementTelemetry.LogEvent(telemetryEvent);
    }
}
