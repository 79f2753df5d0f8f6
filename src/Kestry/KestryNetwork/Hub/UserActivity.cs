using System.Globalization;
using Kestry.Analytics;
using Kestry.Downloads;

namespace Kestry.KestryNetwork;

/// <summary>
/// Collects what the player does in the hub, the view that lists the publisher's other apps. Reports it when the hub
/// opens or closes, and when an app is tapped.
/// </summary>
public static class UserActivity
{
    public const string Unknown = "Unknown", NoTap = "NoTap";

    private static readonly Dictionary<string, string> s_telemetry = [];
    private static readonly List<string> s_campaignTokens = [], s_tappedPositions = [];
    // For each app, the names of its images or videos.
    private static readonly Dictionary<string, string> s_tapped = [], s_displayed = [];
    private static int s_interstitials;

    static UserActivity() => Statics.Resetting += static () =>
    {
        Reset();
        s_interstitials = 0;
    };

    // ---- Collecting data ----

    public static void AddToHubTelemery(string key, string value) => s_telemetry[key] = value;
    public static string GetValueForKey(string key) => s_telemetry.GetValueOrDefault(key, "");
    public static void PromptStore(string campaignToken) => s_campaignTokens.Add(campaignToken);
    public static void AddHubButtonAppTappedPosition(string appPosition) => s_tappedPositions.Add(appPosition);

    public static void CreativesTapped(string app, string assetName)
    {
        s_tapped.Clear();
        s_tapped[app] = assetName;
    }

    public static void CreativesDisplayed(string app, string assetName, bool clearCreativesList)
    {
        if (clearCreativesList) s_displayed.Clear();
        s_displayed[app] = assetName;
    }

    /// <summary>Adds telemetry values about the download of an image or a video.</summary>
    /// <remarks>The request is null if the file was already in the cache.</remarks>
    public static void SetCDNAnalytics(CachedDownloadRequest? request)
    {
        s_telemetry["KB_size"] = Format(request?.KBsDownloaded ?? 0);
        s_telemetry["KB_speed"] = Format(request?.DataTransferSpeed ?? 0);
        s_telemetry["download_time"] = Format(request?.DownloadTime ?? 0);
        s_telemetry["response_time"] = Format(request?.ResponseTime ?? 0);
        s_telemetry["serving_info"] = request?.SeverInfo ?? "Local";
        s_telemetry["loaded_from_cache"] = (request?.LoadedFromCache ?? true).ToString();
    }

    public static string ListOfInstalledApps() => KestryNetworkService.User?.UserTelemetry.ListOfInstalledApps ?? "";
    public static string GetCurrentSessionInterstitialCount() => Format(s_interstitials);

    // ---- Sending events ----

    public static void OpenHub()
    {
        AddCounts();
        Log("OpenHub", "open_reason", "icon_button_tapped", "button_animation", "nb_icons_displayed", "entry_point",
            "entry_point_details", "hub_type");
    }

    public static void OpenInterstitial()
    {
        s_interstitials++;
        AddCounts();
        Log("OpenInterstitial", "open_reason", "icon_button_tapped", "nb_icons_displayed", "entry_point",
            "entry_point_details", "hub_type");
    }

    public static void CloseInterstitial()
    {
        AddSummary(shortenNames: true);
        s_telemetry["position_number_session"] = GetCurrentSessionInterstitialCount();
        Log("CloseInterstitial", "nb_icons_tapped_owned", "creative_format", "entry_point", "entry_point_details",
            "hub_type", "close_reason", "total_duration", "nb_download_tapped", "list_games_displayed",
            "list_creatives_displayed", "list_download_tapped", "list_creatives_tapped", "campaign_name",
            "connection_status", "connection_type", "position_number_session", "loaded_from_cache", "response_time",
            "download_time", "KB_size", "KB_speed", "serving_info");
        Reset();
    }

    public static void CloseHub()
    {
        AddSummary(shortenNames: false);
        s_telemetry["position_game_tapped"] = Join(s_tappedPositions, NoTap);
        Log("CloseHub", "nb_icons_tapped_owned", "icon_button_tapped", "button_animation", "entry_point",
            "entry_point_details", "hub_type", "close_reason", "total_duration", "nb_icons_displayed",
            "nb_download_tapped", "list_games_displayed", "list_creatives_displayed", "list_download_tapped",
            "list_creatives_tapped", "campaign_name", "position_game_tapped", "connection_status", "connection_type");
        Reset();
    }

    /// <summary>Reports a tap on an app in the hub.</summary>
    public static void TapCTAKQHub()
    {
        AddCounts();
        Log("TapCTAKQHub", "open_reason", "icon_button_tapped", "entry_point", "hub_type", "app_name", "app_postion",
            "list_download_tapped", "list_creatives_displayed", "list_creatives_tapped", "list_games_displayed",
            "nb_icons_displayed", "nb_icons_tapped_owned", "button_animation");
    }

    private static void AddSummary(bool shortenNames)
    {
        AddCounts();
        s_telemetry["campaign_name"] = Join(s_campaignTokens, NoTap);
        s_telemetry.TryAdd("early_concept_response", "N/A");
        s_telemetry.TryAdd("close_reason", "Play");
        if (!shortenNames) return;
        s_telemetry["list_creatives_displayed"] = Join(ShortenNames(s_displayed.Values), Unknown);
        s_telemetry["list_creatives_tapped"] = Join(ShortenNames(s_tapped.Values), NoTap);
    }

    private static void AddCounts()
    {
        s_telemetry["list_download_tapped"] = Join(s_tapped.Keys, NoTap);
        s_telemetry["list_creatives_tapped"] = Join(s_tapped.Values, NoTap);
        s_telemetry["list_games_displayed"] = Join(s_displayed.Keys, Unknown);
        s_telemetry["list_creatives_displayed"] = Join(s_displayed.Values, Unknown);
        s_telemetry["nb_icons_displayed"] = Format(s_displayed.Count);
        s_telemetry["nb_icons_tapped_owned"] = Format(ListOfInstalledApps().Split(',').Count(s_tapped.ContainsKey));
    }

    /// <summary>Shortens "app_type_language_size.extension" to the first three parts.</summary>
    /// <remarks>The rest is reported as "creative_format".</remarks>
    private static List<string> ShortenNames(IEnumerable<string> names)
    {
        var shortNames = new List<string>();
        foreach (var name in names)
            if (name.Split('_', '.') is [.. { Length: >= 2 } parts, { Length: > 0 } size, { Length: > 0 } ending])
            {
                shortNames.Add(string.Join('_', parts));
                s_telemetry["creative_format"] = $"{size}.{ending}";
            }
        return shortNames;
    }

    private static void Log(string name, params string[] keys)
    {
        var values = keys.ToDictionary(static key => key, static key => s_telemetry.GetValueOrDefault(key, Unknown));
        KestryTelemetry.LogEvent(name, values);
    }

    private static void Reset()
    {
        s_telemetry.Clear();
        s_campaignTokens.Clear();
        s_tappedPositions.Clear();
        s_tapped.Clear();
        s_displayed.Clear();
    }

    private static string Join(IEnumerable<string> texts, string fallback) =>
        string.Join(',', texts) is { Length: > 0 } joined ? joined : fallback;
    private static string Format(IFormattable number) => number.ToString(null, CultureInfo.InvariantCulture);
}
