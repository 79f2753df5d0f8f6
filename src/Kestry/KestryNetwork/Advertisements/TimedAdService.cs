using Kestry.Utilities;

namespace Kestry.Advertisements;

/// <summary>
/// Preloads the next ad some time after the last one was closed, and raises <see cref="TimedAdReady"/>. A handler of
/// this event has to show the ad, but this app has none.
/// </summary>
public static class TimedAdService
{
    private const string Location = AdvertisementLocationName.TimedAd;

    private static Timer? s_timer;

    static TimedAdService() => Statics.Resetting += static () =>
    {
        s_timer = null;
        TimedAdReady = null;
    };

    public static event Action<string>? TimedAdReady;

    public static void Init() => AdvertisementStatusHandler.RegisterAdvertisementCallbacks(OnAdStatusReceived);

    private static void OnAdStatusReceived(AdStatusListener listener)
    {
        bool isClosed =
            listener.Status is AdvertisementServiceStatus.AdClosedByUser or AdvertisementServiceStatus.AdDismissed;
        if (listener.Status == AdvertisementServiceStatus.AdDisplayed) CleanUpTimedAd();
        // An ad that the player closes is reported with both statuses, one after the other. Only the first one starts
        // the timer.
        else if (isClosed && s_timer is null) RequestTimedAd();
    }

    public static void RequestTimedAd()
    {
        // The timer would be useless if no service has an ad for this location.
        if (!AdvertisementHelper.RegisteredServices.Any(HasTimedAd)) return;
        if (AdvertisementHelper.Configuration.TimedAdInterval < 1)
        {
            LogToConsole(AdvertisementConsole.eLevel.WARNING, $"Timed ad requested with TimedAdInterval as 0, Location: {Location}");
            return;
        }
        CleanUpTimedAd();
        LogToConsole(AdvertisementConsole.eLevel.INFO, $"Timed ad requested for Location : {Location}");
        s_timer = new(AdvertisementHelper.Configuration.TimedAdInterval) { OnDone = Preload };
        UpdateRunner.UpdateCallback += s_timer.Update;
        s_timer.Start();
        LogToConsole(AdvertisementConsole.eLevel.INFO, $"Timed ad in : {s_timer.TimeLeft}");
    }

    private static bool HasTimedAd(AdService service)
    {
        var locations = service.Advertisement.Configuration?.Locations;
        return locations?.Any(static entry => entry.Enabled && entry.Location == Location) == true;
    }

    public static void CleanUpTimedAd()
    {
        if (s_timer is not null)
        {
            UpdateRunner.UpdateCallback -= s_timer.Update;
            s_timer = null;
        }
        LogToConsole(AdvertisementConsole.eLevel.SUCCESS, $"Removed old timed ad : {Location}");
    }

    // Preloads the ad and restarts the timer, so that preloading is repeated until an ad has been shown.
    private static void Preload()
    {
        s_timer!.Start();
        PreloadAdvertisement(Location);
    }

    public static void PreloadAdvertisement(string location)
    {
        AdvertisementHelper.OnPreloadResult += OnPreloadComplete;
        AdvertisementHelper.PreloadAdvertisement(location, false);
    }

    private static void OnPreloadComplete(bool result, string location)
    {
        if (location != Location) return;
        AdvertisementHelper.OnPreloadResult -= OnPreloadComplete;
        if (!result) return;
        Guard.Raise(TimedAdReady, Location);
        LogToConsole(AdvertisementConsole.eLevel.SUCCESS, $"Timed ad ready to display for Location : {Location}");
        RequestTimedAd();
    }

    private static void LogToConsole(AdvertisementConsole.eLevel level, string text) =>
        AdvertisementConsole.LogMessage(level, text);
}
