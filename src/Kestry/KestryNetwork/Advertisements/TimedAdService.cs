using Kestry.Utilities;

namespace Kestry.Advertisements;

/// <summary>Some time after an advertisement has ended, makes the next one ready, and says so. Nobody shows it by itself.</summary>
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
        if (listener.Status == AdvertisementServiceStatus.AdDisplayed) CleanUpTimedAd();
        // One that somebody closes also goes away, so the second report comes while the time runs already.
        else if (listener.Status is AdvertisementServiceStatus.AdClosedByUser or AdvertisementServiceStatus.AdDismissed && s_timer is null) RequestTimedAd();
    }

    public static void RequestTimedAd()
    {
        // Nobody waits for what no service has.
        if (!AdvertisementHelper.RegisteredServices.Any(static service => service.Advertisement.Configuration?.Locations.Any(static entry => entry.Enabled && entry.Location == Location) == true)) return;
        if (AdvertisementHelper.Configuration.TimedAdInterval < 1)
        {
            Tell(AdvertisementConsole.eLevel.WARNING, $"Timed ad requested with TimedAdInterval as 0, Location: {Location}");
            return;
        }
        CleanUpTimedAd();
        Tell(AdvertisementConsole.eLevel.INFO, $"Timed ad requested for Location : {Location}");
        s_timer = new(AdvertisementHelper.Configuration.TimedAdInterval) { OnDone = Preload };
        UpdateRunner.UpdateCallback += s_timer.Update;
        s_timer.Start();
        Tell(AdvertisementConsole.eLevel.INFO, $"Timed ad in : {s_timer.TimeLeft}");
    }

    public static void CleanUpTimedAd()
    {
        if (s_timer is not null)
        {
            UpdateRunner.UpdateCallback -= s_timer.Update;
            s_timer = null;
        }
        Tell(AdvertisementConsole.eLevel.SUCCESS, $"Removed old timed ad : {Location}");
    }

    // Again and again until one is shown.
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
        Tell(AdvertisementConsole.eLevel.SUCCESS, $"Timed ad ready to display for Location : {Location}");
        RequestTimedAd();
    }

    private static void Tell(AdvertisementConsole.eLevel level, string text) => AdvertisementConsole.LogMessage(level, text);
}
