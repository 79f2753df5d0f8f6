using Kestry.Extensions;
using Kestry.Ntp;
using Kestry.Utilities;

namespace Kestry.Advertisements;

/// <summary>Status that an ad service reports while it loads or shows an ad.</summary>
public enum AdvertisementServiceStatus
{
    Unknown = 0,
    AdCacheRequested = 1,
    AdDisplayRequested = 2,
    AdDisplayTimedOut = 3,
    AdDisplayed = 4,
    AdClosedByUser = 5,
    AdDisplayFailed = 6,
    AdDismissed = 7,
    AdCacheSucess = 8,
    AdCacheFailed = 9,
    AdCacheTimedOut = 10,
    AdClickedByUser = 11,
    AdPaused = 12,
    AdPlaying = 13,
    AdStopped = 14,
    AdRewardRecieved = 15,
    AdStatusCheck = 16
}

/// <summary>A registered source of ads. Remote configuration refers to it by its name.</summary>
public sealed class AdService(string serviceName, AdWrapper advertisement, AdStatusListener listener, int priority = 0)
{
    /// <summary>
    /// The locations at which a service has shown ads, most recent first, and details of its last ad.
    /// </summary>
    public record struct Info(
        LinkedList<string> LocationsServed, string LastShownLocation, double LastShownTime, string ServiceName)
    {
        private const string Default = "DEFAULT";

        /// <summary>Creates a new instance on each call, because the list in it is mutable.</summary>
        public static Info Empty => new(new LinkedList<string>([Default]), "", 0, "");
    }

    public string ServiceName { get; } = serviceName;
    /// <summary>The implementation of the service, not a single ad.</summary>
    public AdWrapper Advertisement { get; } = advertisement;
    public AdStatusListener Listener { get; } = listener;
    /// <remarks>Not used by this app.</remarks>
    public int Priority { get; } = priority;
}

/// <summary>Publishes the status of a service's ads, and reports a timeout if the service does not respond.</summary>
public sealed class AdStatusListener(string serviceName)
{
    private Action<AdStatusListener>? _onAdStatusReceived;
    private AdvertisementTimerTracker? _timer;
    private AdService.Info _info = AdService.Info.Empty with { ServiceName = serviceName };

    /// <summary>Subscribing the same event handler again has no effect.</summary>
    public event Action<AdStatusListener> OnAdStatusReceived
    {
        add => _onAdStatusReceived = _onAdStatusReceived - value + value;
        remove => _onAdStatusReceived -= value;
    }

    public AdvertisementServiceStatus Status { get; private set; }
    public AdService.Info AdInfo => _info;
    /// <summary>True during a cache refresh, while the service checks whether its ads are still loaded.</summary>
    public bool RefreshRequested { get; set; }
    /// <summary>True if the most recent ad was shown by this service, and not by another one.</summary>
    public bool DidSucceedLastAttempt { get; set; }

    public void SendServiceStatus(AdvertisementServiceStatus status)
    {
        Status = status;
        if (status == AdvertisementServiceStatus.AdDisplayed)
        {
            var location = AdvertisementHelper.LocationBeingShown;
            _info.LocationsServed.Remove(location);
            _info.LocationsServed.AddFirst(location);
            (_info.LastShownLocation, _info.LastShownTime) = (location, AdUtils.GetUnixTimestamp());
            StopAdvertisementTimer();
        }
        Guard.Raise(_onAdStatusReceived, this);
    }

    // ---- Timeout ----

    /// <summary>Reports a timeout after the given number of seconds, unless the timer is stopped first.</summary>
    public void StartAdvertisementTimer(AdvertisementTimerTracker.eTimerType kind, float seconds)
    {
        StopAdvertisementTimer();
        _timer = new(this, seconds);
        _timer.StartTimer(kind);
    }

    public void StopAdvertisementTimer()
    {
        _timer?.StopTimer();
        _timer = null;
    }

    /// <summary>Has to be called when the app regains focus.</summary>
    /// <remarks>The time in the background then does not count towards the timeout.</remarks>
    public void ResumeTimer() => _timer?.Resume();
}

/// <summary>Reports a timeout if an ad service takes too long to load or show an ad.</summary>
public sealed class AdvertisementTimerTracker(AdStatusListener listener, float seconds)
{
    public enum eTimerType { NONE = 0, AD_CACHING = 1, AD_DISPLAY = 2 }

    private readonly Timer _timer = new(seconds, useUnscaledTime: true);
    private eTimerType _kind;
    private bool _skipsFrame;

    public void StartTimer(eTimerType kind)
    {
        if (_timer.IsStarted) return;
        _kind = kind;
        UpdateRunner.UpdateCallback += Update;
        _timer.OnDone = OnDone;
        _timer.Start();
    }

    public void StopTimer()
    {
        UpdateRunner.UpdateCallback -= Update;
        _timer.OnDone = null;
        _timer.Stop();
    }

    public void Resume() => _skipsFrame = true;

    private void Update()
    {
        if (!_skipsFrame) _timer.Update();
        _skipsFrame = false;
    }

    private void OnDone()
    {
        StopTimer();
        listener.SendServiceStatus(_kind switch
        {
            eTimerType.AD_CACHING => AdvertisementServiceStatus.AdCacheTimedOut,
            eTimerType.AD_DISPLAY => AdvertisementServiceStatus.AdDisplayTimedOut,
            _ => AdvertisementServiceStatus.Unknown
        });
    }
}

/// <summary>The reward for watching an ad to the end.</summary>
public sealed class AdRewardInfo(string currencyType = "", float amount = 0, string advertisementID = "")
{
    public enum RewardResult { None = 0, RewardSucces = 1, RewardFailed = 2 }

    public string CurrencyType { get; } = currencyType;
    public float Amount { get; set; } = amount;
    public string AdvertisementID { get; } = advertisementID;
}

/// <summary>
/// Subscribes event handlers to all registered ad services, and checks at which locations these services have shown
/// ads.
/// </summary>
public static class AdvertisementStatusHandler
{
    public static void RegisterAdvertisementCallbacks(Action<AdStatusListener> callback)
    {
        foreach (var service in AdvertisementHelper.RegisteredServices) service.Listener.OnAdStatusReceived += callback;
    }

    public static void UnRegisterAdvertisementCallbacks(Action<AdStatusListener> callback)
    {
        foreach (var service in AdvertisementHelper.RegisteredServices) service.Listener.OnAdStatusReceived -= callback;
    }

    public static bool CheckIfLocationWasServed(string location, AdService service)
    {
        ArgumentNullException.ThrowIfNull(service);
        return service.Listener.AdInfo.LocationsServed.Contains(location);
    }

    /// <param name="servicesToCheck">Names of the services to check. Null or empty checks all of them.</param>
    public static bool DidShowAdAtLocation(string location, IReadOnlyCollection<string>? servicesToCheck)
    {
        IEnumerable<AdService> services = AdvertisementHelper.RegisteredServices;
        if (servicesToCheck is { Count: > 0 })
            services = services.Where(service => servicesToCheck.Contains(service.ServiceName));
        return services.Any(service => CheckIfLocationWasServed(location, service));
    }

    public static void StopAdvertisementTimerForAllServices()
    {
        foreach (var service in AdvertisementHelper.RegisteredServices) service.Listener.StopAdvertisementTimer();
    }
}

/// <summary>Calculates timestamps and durations for ads, in whole seconds.</summary>
public static class AdUtils
{
    public static double GetUnixTimestamp() => Clock.UtcNow.ToUnixTime();
    /// <summary>Returns the time in Unix seconds, as confirmed by a time server.</summary>
    /// <remarks>A float can only store such a large number to the nearest 128.</remarks>
    public static float GetValidatedUnixTimestamp() => ValidatedTime.UtcTime.ToUnixTime();
    public static DateTime FromUnixTimeStamp(double seconds) => DateTime.UnixEpoch.AddSeconds(seconds);
    public static double GetSecondsSinceDisplayed(double timestamp) => GetUnixTimestamp() - timestamp;
    public static double GetSecondsSinceInitialization(double timestamp) => GetUnixTimestamp() - timestamp;
    public static double GetValidatedSecondsSinceDisplayed(double timestamp) => GetValidatedUnixTimestamp() - timestamp;
}
