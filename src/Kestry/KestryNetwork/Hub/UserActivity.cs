using System.Globalization;
using Kestry.Analytics;
using Kestry.Downloads;

namespace Kestry.KestryNetwork;

/// <summary>Gathers what happens while the shelf is open, and reports it when it opens, closes, or something is tapped.</summary>
public static class UserActivity
{
    public const string Unknown = "Unknown", NoTap = "NoTap";

    private static readonly Dictionary<string, string> s_telemetry = [];
    private static readonly List<string> s_campaignTokens = [], s_tappedPositions = [];
    private static readonly Dictionary<string, string> s_tapped = [], s_displayed = [];      // creatives by toys
    private static int s_interstitials;

    static UserActivity() => Statics.Resetting += static () =>
    {
        Forget();
        s_interstitials = 0;
    };

    // ---- What happens ----

    public static void AddToHubTelemery(string key, string value) => s_telemetry[key] = value;
    public static string GetValueForKey(string key) => s_telemetry.GetValueOrDefault(key, "");
    public static void PromptStore(string campaignToken) => s_campaignTokens.Add(campaignToken);
    public static void AddHubButtonAppTappedPosition(string appPosition) => s_tappedPositions.Add(appPosition);

    public static void CreativesTapped(string iconName, string assetName)
    {
        s_tapped.Clear();
        s_tapped[iconName] = assetName;
    }

    public static void CreativesDisplayed(string creativeName, string assetName, bool clearCreativesList)
    {
        if (clearCreativesList) s_displayed.Clear();
        s_displayed[creativeName] = assetName;
    }

    /// <summary>How the picture or film came; null when it was here already.</summary>
    public static void SetCDNAnalytics(CachedDownloadRequest? request)
    {
        s_telemetry["KB_size"] = Text(request?.KBsDownloaded ?? 0);
        s_telemetry["KB_speed"] = Text(request?.DataTransferSpeed ?? 0);
        s_telemetry["download_time"] = Text(request?.DownloadTime ?? 0);
        s_telemetry["response_time"] = Text(request?.ResponseTime ?? 0);
        s_telemetry["serving_info"] = request?.SeverInfo ?? "Local";
        s_telemetry["loaded_from_cache"] = (request?.LoadedFromCache ?? true).ToString();
    }

    public static string ListOfInstalledApps() => KestryNetworkService.User?.UserTelemetry.ListOfInstalledApps ?? "";
    public static string GetCurrentSessionInterstitialCount() => Text(s_interstitials);

    // ---- What is told of it ----

    public static void OpenHub()
    {
        Count();
        Log("OpenHub", "open_reason", "icon_button_tapped", "button_animation", "nb_icons_displayed", "entry_point", "entry_point_details", "hub_type");
    }

    public static void OpenInterstitial()
    {
        s_interstitials++;
        Count();
        Log("OpenInterstitial", "open_reason", "icon_button_tapped", "nb_icons_displayed", "entry_point", "entry_point_details", "hub_type");
    }

    public static void CloseInterstitial()
    {
        SumUp(isStripped: true);
        s_telemetry["position_number_session"] = GetCurrentSessionInterstitialCount();
        Log("CloseInterstitial", "nb_icons_tapped_owned", "creative_format", "entry_point", "entry_point_details", "hub_type", "close_reason", "total_duration", "nb_download_tapped",
            "list_games_displayed", "list_creatives_displayed", "list_download_tapped", "list_creatives_tapped", "campaign_name", "connection_status", "connection_type", "position_number_session",
            "loaded_from_cache", "response_time", "download_time", "KB_size", "KB_speed", "serving_info");
        Forget();
    }

    public static void CloseHub()
    {
        SumUp(isStripped: false);
        s_telemetry["position_game_tapped"] = Join(s_tappedPositions, NoTap);
        Log("CloseHub", "nb_icons_tapped_owned", "icon_button_tapped", "button_animation", "entry_point", "entry_point_details", "hub_type", "close_reason", "total_duration", "nb_icons_displayed",
            "nb_download_tapped", "list_games_displayed", "list_creatives_displayed", "list_download_tapped", "list_creatives_tapped", "campaign_name", "position_game_tapped", "connection_status", "connection_type");
        Forget();
    }

    public static void TapCTAKQHub()
    {
        Count();
        Log("TapCTAKQHub", "open_reason", "icon_button_tapped", "entry_point", "hub_type", "app_name", "app_postion", "list_download_tapped", "list_creatives_displayed", "list_creatives_tapped",
            "list_games_displayed", "nb_icons_displayed", "nb_icons_tapped_owned", "button_animation");
    }

    private static void SumUp(bool isStripped)
    {
        Count();
        s_telemetry["campaign_name"] = Join(s_campaignTokens, NoTap);
        s_telemetry.TryAdd("early_concept_response", "N/A");
        s_telemetry.TryAdd("close_reason", "Play");
        if (!isStripped) return;
        s_telemetry["list_creatives_displayed"] = Join(Strip(s_displayed.Values), Unknown);
        s_telemetry["list_creatives_tapped"] = Join(Strip(s_tapped.Values), NoTap);
    }

    private static void Count()
    {
        s_telemetry["list_download_tapped"] = Join(s_tapped.Keys, NoTap);
        s_telemetry["list_creatives_tapped"] = Join(s_tapped.Values, NoTap);
        s_telemetry["list_games_displayed"] = Join(s_displayed.Keys, Unknown);
        s_telemetry["list_creatives_displayed"] = Join(s_displayed.Values, Unknown);
        s_telemetry["nb_icons_displayed"] = Text(s_displayed.Count);
        s_telemetry["nb_icons_tapped_owned"] = Text(ListOfInstalledApps().Split(',').Count(s_tapped.ContainsKey));
    }

    /// <summary>Of "toy_kind_language_size.ending" the first three; the others are the creative's format.</summary>
    private static List<string> Strip(IEnumerable<string> names)
    {
        var bare = new List<string>();
        foreach (var name in names)
            if (name.Split('_', '.') is [.. { Length: >= 2 } parts, { Length: > 0 } size, { Length: > 0 } ending])
            {
                bare.Add(string.Join('_', parts));
                s_telemetry["creative_format"] = $"{size}.{ending}";
            }
        return bare;
    }

    private static void Log(string name, params string[] keys) => KestryTelemetry.LogEvent(name, keys.ToDictionary(static key => key, static key => s_telemetry.GetValueOrDefault(key, Unknown)));

    private static void Forget()
    {
        s_telemetry.Clear();
        s_campaignTokens.Clear();
        s_tappedPositions.Clear();
        s_tapped.Clear();
        s_displayed.Clear();
    }

    private static string Join(IEnumerable<string> texts, string otherwise) => string.Join(',', texts) is { Length: > 0 } joined ? joined : otherwise;
    private static string Text(IFormattable number) => number.ToString(null, CultureInfo.InvariantCulture);
}
