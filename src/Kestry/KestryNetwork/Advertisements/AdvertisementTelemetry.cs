using Kestry.Analytics;
using Kestry.KestryNetwork;
using Kestry.Saving;

namespace Kestry.Advertisements;

/// <summary>
/// Describes an ad for <see cref="AdvertisementTelemetry.GetTelemetryEvent"/>, which creates the telemetry event.
/// </summary>
public sealed class AdTelemetryData(
    string eventName,
    AdConfig.AdEntry adEntry,
    string serviceName,
    bool includeMediationData,
    string adDuration = "")
{
    private const string Unknown = "UNKNOWN";

    public string EventName { get; } = eventName.Length > 0 ? eventName : Unknown;
    public AdConfig.AdEntry AdEntry { get; } = adEntry;
    public string ServiceName { get; } = serviceName.Length > 0 ? serviceName : Unknown;
    /// <summary>If true, the event contains the ad service as a parameter.</summary>
    /// <remarks>If false, the service is a part of the event's name.</remarks>
    public bool IncludeMediationData { get; } = includeMediationData;
    /// <summary>In seconds.</summary>
    public string AdDuration { get; } = adDuration;
}

/// <summary>Sends telemetry events about ads, and counts the ads that were watched on this device.</summary>
public static class AdvertisementTelemetry
{
    private static readonly Dictionary<AdConfig.AdType, string> s_counters = new()
    {
        [AdConfig.AdType.Reward] = "REWARD_WATCHED_COUNT", [AdConfig.AdType.Interstitial] = "INTERSTITIAL_WATCHED_COUNT", [AdConfig.AdType.Video] = "VIDEO_WATCHED_COUNT",
        [AdConfig.AdType.HubButton] = "HUB_BUTTON_WATCHED_COUNT"
    };

    private static readonly Dictionary<AdConfig.AdType, int> s_watched = [];

    static AdvertisementTelemetry() => Statics.Resetting += s_watched.Clear;

    public static void LogEvent(TelemetryEvent? telemetryEvent)
    {
        if (telemetryEvent is not null) KestryTelemetry.LogEvent(telemetryEvent, false);
    }

    public static TelemetryEvent GetTelemetryEvent(AdTelemetryData data)
    {
        ArgumentNullException.ThrowIfNull(data);
        var (entry, service, secondary) = (data.AdEntry, data.ServiceName, AdvertisementHelper.SecondaryAdService);
        var type = entry.Type?.ToUpperInvariant() ?? "";
        if (data.EventName == "ADPROMPT" && AdvertisementHelper.LastSuccessfullAdService is { } last)
            service = last.ServiceName;
        if (!data.IncludeMediationData)
        {
            var suffix = secondary.Length > 0 ? "." + secondary : "";
            var name = $"{data.EventName}.{type}.{entry.Location?.ToUpperInvariant()}.{service}{suffix}";
            return With(new(name), ("view", AdRequest.CurrentView), ("custom", "True"));
        }

        // If the service has shown an ad of another network, SecondaryAdService is the name of that network. It only
        // applies to one event, so clear it.
        AdvertisementHelper.SecondaryAdService = "";
        return With(
            new(data.EventName),
            ("view", AdRequest.CurrentView),
            ("custom", "True"),
            ("mediationService", secondary.Length > 0 ? service : ""),
            ("ad_type", type),
            ("provider", secondary.Length > 0 ? secondary : service),
            ("location_name", entry.Location ?? ""),
            ("duration", data.AdDuration));
    }

    private static TelemetryEvent With(
        TelemetryEvent telemetryEvent, params ReadOnlySpan<(string Key, string Value)> parameters)
    {
        foreach (var (key, value) in parameters)
            if (value.Length > 0 || key is not ("mediationService" or "duration"))
                telemetryEvent.AddParameter(key, value);
        return telemetryEvent;
    }

    public static void LoadAdWatchedCount()
    {
        foreach (var (type, key) in s_counters)
            s_watched[type] = SaveManager.Instance.Load(key, s_watched.GetValueOrDefault(type));
    }

    public static void SaveAdCount(AdConfig.AdType type)
    {
        if (s_counters.TryGetValue(type, out var key))
        {
            int count = s_watched[type] = s_watched.GetValueOrDefault(type) + 1;
            SaveManager.Instance.Save(key, count);
            KestryTelemetry.SetUserProperty(key, KestryNetworkUser.FormatNumber(count));
        }
        else KestryTelemetry.UpdateUserProperties();
    }
}
