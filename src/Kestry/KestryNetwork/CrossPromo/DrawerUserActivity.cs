using System.Globalization;
using Kestry.Analytics;

namespace Kestry.CrossPromo;

/// <summary>
/// Collects what the player does with the cross-promotion tray while the landing page is open, and reports it.
/// </summary>
public static class DrawerUserActivity
{
    private const string NoTap = "NoTap", NoApps = "NoApps";

    private static readonly Dictionary<string, string> s_telemetry = [], s_icons = [];
    private static readonly List<string> s_campaignTokens = [], s_positions = [];
    private static Dictionary<string, string> s_properties = [];

    static DrawerUserActivity() => Statics.Resetting += Reset;

    public static void AddTelemetry(string key, string value) => s_telemetry[key] = value;
    public static void IconTapped(string code, string path) => s_icons[code] = path;
    public static void PromptStore(string campaignToken) => s_campaignTokens.Add(campaignToken);
    public static void AddDrawerAppTappedPosition(string position) => s_positions.Add(position);

    public static string ListOfInstalledApps() => KestryNetwork.UserActivity.ListOfInstalledApps();
    public static string[] ListOfAppsOwned(string text) => text.Split(',', StringSplitOptions.RemoveEmptyEntries);

    /// <summary>
    /// Adds the value that <see cref="AddTelemetry"/> has stored under this key to the next analytics event. Does
    /// nothing if there is no such value.
    /// </summary>
    public static void AddProperty(string key)
    {
        if (s_telemetry.TryGetValue(key, out var value)) s_properties[key] = value;
    }

    public static void AddConnectionInfo()
    {
        KestryNetwork.KestryNetworkTelemetry.SetConnectionStatus(s_telemetry);
        AddProperties("connection_status", "connection_type");
    }

    /// <summary>Reports that the tray was opened.</summary>
    public static void OpenKQDrawer()
    {
        if (!s_telemetry.ContainsKey("list_icons_displayed"))
            (s_telemetry["list_icons_displayed"], s_telemetry["nb_icons_displayed"]) = (NoApps, "0");
        SetOwnedApps();
        AddProperties("entry_point", "list_icons_displayed", "nb_icons_displayed", "list_apps_owned", "nb_apps_owned");
        Log("OpenKQDrawer");
    }

    /// <summary>Reports that a store page was opened from the tray.</summary>
    public static void OpenKQPromptDrawer()
    {
        bool isInstalled = s_telemetry.TryGetValue("app_name", out var name)
            && ListOfAppsOwned(ListOfInstalledApps()).Contains(name);
        s_telemetry["app_currently_installed"] = isInstalled ? "true" : "false";
        AddProperties("entry_point", "app_name", "app_name_details", "app_position", "list_icons_displayed", "nb_icons_displayed", "app_currently_installed");
        Log("OpenKQPromptDrawer");
    }

    /// <summary>
    /// Reports what the player did while the landing page was open, and then clears the data that was collected for
    /// this report.
    /// </summary>
    public static void CloseKQLandingPage()
    {
        SetDrawerAppsTappedPosition();
        s_telemetry["nb_icons_tapped"] = Format(s_icons.Count);
        s_telemetry["list_icons_tapped"] = Join(s_icons.Keys, NoTap);
        s_telemetry["list_icons_tapped_details"] = Join(s_icons.Values, NoTap);
        s_telemetry["campaign_name"] = Join(s_campaignTokens, NoTap);
        s_telemetry["nb_icons_tapped_owned"] = Format(ListOfAppsOwned(ListOfInstalledApps()).Count(s_icons.ContainsKey));
        SetOwnedApps();
        s_telemetry.TryAdd("close_reason", "Play");
        s_telemetry.TryAdd("early_concept_response", "N/A");
        s_telemetry.TryAdd("duration", "0");
        s_telemetry.TryAdd("drawer_displayed", "false");
        if (!s_telemetry.ContainsKey("list_icons_displayed") || s_telemetry["drawer_displayed"] == "false")
            (s_telemetry["list_icons_displayed"], s_telemetry["nb_icons_displayed"]) = (NoApps, "0");
        AddProperties("entry_point", "nb_icons_tapped", "list_icons_displayed", "nb_icons_displayed", "list_apps_owned", "nb_apps_owned", "list_icons_tapped", "list_icons_tapped_details", "campaign_name",
            "nb_icons_tapped_owned", "duration", "drawer_displayed", "close_reason", "early_concept_response", "position_game_tapped");
        AddConnectionInfo();
        Log("CloseLandingPage");
        Reset();
    }

    public static void SetDrawerAppsTappedPosition() => s_telemetry["position_game_tapped"] = Join(s_positions, NoTap);

    private static void SetOwnedApps()
    {
        var owned = ListOfAppsOwned(ListOfInstalledApps());
        (s_telemetry["nb_apps_owned"], s_telemetry["list_apps_owned"]) = (Format(owned.Length), Join(owned, NoApps));
    }

    private static void AddProperties(params ReadOnlySpan<string> keys)
    {
        foreach (var key in keys) AddProperty(key);
    }

    // Telemetry services may keep the dictionary of an event, so the next event needs a new one.
    private static void Log(string name)
    {
        KestryTelemetry.LogEvent(name, s_properties);
        s_properties = [];
    }

    private static void Reset()
    {
        s_telemetry.Clear();
        s_icons.Clear();
        s_campaignTokens.Clear();
        s_positions.Clear();
        s_properties = [];
    }

    private static string Join(IEnumerable<string> texts, string fallback) =>
        string.Join(',', texts) is { Length: > 0 } joined ? joined : fallback;
    private static string Format(int number) => number.ToString(CultureInfo.InvariantCulture);
}
