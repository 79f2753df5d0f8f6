using Kestry.Advertisements;
using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.KestryNetwork;

/// <summary>Remote configuration that defines where and when the hub is shown.</summary>
/// <remarks>The campaigns define what it contains.</remarks>
public sealed class KestryNetworkHubConfiguration : AdWrapperConfiguration
{
    public override string Key => "KestryNetworkHub";
}

/// <summary>Defines which app is promoted next.</summary>
public static class KestryNetworkHubCycle
{
    /// <summary>
    /// NoCycle always promotes the first app. SessionCycle starts with the first app in each session, ResumeCycle
    /// continues where the last session ended.
    /// </summary>
    public enum eType { NoCycle = 0, SessionCycle = 1, ResumeCycle = 2 }

    /// <summary>Returns <see cref="eType.NoCycle"/> if the name is unknown.</summary>
    public static eType CycleType(string? type) =>
        Enum.TryParse<eType>(type, ignoreCase: true, out var cycle) && Enum.IsDefined(cycle) ? cycle : eType.NoCycle;
}

/// <summary>A campaign.</summary>
/// <remarks>At certain locations in the game, it promotes the apps in its list one after the other.</remarks>
public sealed class LocationEntry(string type)
{
    private KestryNetworkHubCycle.eType _cycle;

    /// <summary>Name of the campaign.</summary>
    /// <remarks>If this is the code of an app, the campaign is skipped in countries where the app is blocked.</remarks>
    public string Type { get; } = type;
    public IReadOnlyList<string> Locations { get; private init; } = [];
    public List<string> Apps { get; private init; } = [];
    public int MaxNbIconToShow { get; private init; }
    /// <summary>If true, the age gate only has to be passed once until the hub closes.</summary>
    /// <remarks>
    /// Use this with care: the hub stays open while a store page is shown, so a child can open further store pages
    /// without a gate.
    /// </remarks>
    public bool SuppressExitGate { get; private init; }
    public int AppIndex { get; set; }

    private string Key => Type + "_KESTRY_NETWORK_CAMPAIGN_INDEX";

    internal static LocationEntry FromHashtable(
        string type, Hashtable table, KestryNetworkHubCampaignConfiguration config)
    {
        int maxIcons = table.GetValue("MaxNbIconToShow", 0);
        List<string> apps = !table.ContainsKey("Apps") ? [] : table["Apps"] is ArrayList list ? [.. list.OfType<string>()] : ["Default"];
        config.FilterApps(apps);
        var entry = new LocationEntry(type)
        {
            Locations = [.. (table["Locations"] as ArrayList)?.OfType<string>() ?? []], MaxNbIconToShow = maxIcons, Apps = maxIcons == 0 ? apps : [.. apps.Take(maxIcons)],
            SuppressExitGate = table.GetValue("SuppressExitGateOnSuccess", false), _cycle = KestryNetworkHubCycle.CycleType(table.GetValue("CycleType", nameof(KestryNetworkHubCycle.eType.ResumeCycle)))
        };
        entry.LoadAppCyclePosition();
        return entry;
    }

    public string GetApp()
    {
        if (AppIndex >= Apps.Count) AppIndex = 0;
        return Apps[AppIndex];
    }

    public void SetNextIndex() => AppIndex = Apps.Count == 0 ? AppIndex + 1 : (AppIndex + 1) % Apps.Count;

    public void LoadAppCyclePosition()
    {
        int saved = _cycle == KestryNetworkHubCycle.eType.ResumeCycle ? SaveManager.Instance.Load(Key, AppIndex) : 0;
        AppIndex = saved >= 0 && saved < Apps.Count ? saved : 0;
    }

    /// <summary>
    /// Selects the app that is promoted next. If the cycle type is ResumeCycle, also saves the position in the list, so
    /// that the next session continues there.
    /// </summary>
    public void SaveAppCyclePosition()
    {
        if (_cycle == KestryNetworkHubCycle.eType.NoCycle) AppIndex = 0;
        else SetNextIndex();
        if (_cycle == KestryNetworkHubCycle.eType.ResumeCycle) SaveManager.Instance.Save(Key, AppIndex);
    }
}

public sealed class KestryNetworkHubCampaignConfiguration : FilterableConfiguration
{
    /// <summary>
    /// Code of an app that is always the fifth one in a list of promoted apps, or the last one if the list is shorter.
    /// </summary>
    private const string DesignatedApp = "BBA";
    private const int DesignatedIndex = 4;

    private bool _reprioritizeInstalledApps = true, _showInstalledApps;

    public override string Key => "KestryNetworkHubCampaign";

    /// <summary>The campaigns. Each of them has its own list of locations.</summary>
    public List<LocationEntry> Locations { get; private set; } = [];

    /// <summary>Finds a campaign by its name.</summary>
    public LocationEntry? GetLocationByType(string? locationType) =>
        Locations.FindLast(entry => entry.Type == locationType);

    public static AppMetadata? GetAppMetadata(string appName) =>
        KestryNetworkCreativesConfiguration.GetAppMetadata(appName);

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null || document.Values.Count == 0) return;
        _reprioritizeInstalledApps = document.Read("ReprioritizeInstalledApps", true);
        _showInstalledApps = document.Read("ShowInstalledApps", false);
        Locations = [];
        if (document.GetObjectValue("Campaigns", null) is not Hashtable campaigns) return;
        foreach (DictionaryEntry campaign in campaigns)
        {
            if (campaign is not { Key: string type, Value: Hashtable table }) continue;
            if (!KestryNetworkDistributionUtility.IsAppAvailable(type)) continue;
            Locations.Add(LocationEntry.FromHashtable(type, table, this));
        }
    }

    /// <summary>
    /// Removes apps that must not be promoted in this country. Depending on remote configuration, installed apps are
    /// also removed, or moved to the end.
    /// </summary>
    public List<string> FilterApps(List<string> apps)
    {
        ArgumentNullException.ThrowIfNull(apps);
        foreach (var app in apps.ToArray())
        {
            if (AppFilter.IsAppInstalled(app))
            {
                if (_reprioritizeInstalledApps && apps.Remove(app)) apps.Add(app);
                if (!_showInstalledApps) apps.Remove(app);
            }
            if (!KestryNetworkDistributionUtility.IsAppAvailable(app)) apps.Remove(app);
        }
        PlaceDesignatedApp(apps);
        return apps;
    }

    internal static void PlaceDesignatedApp(List<string> apps)
    {
        if (apps.Remove(DesignatedApp)) apps.Insert(Math.Min(DesignatedIndex, apps.Count), DesignatedApp);
    }
}
