using System.Globalization;
using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.KestryNetwork;

public static class KestryNetworkHubButtonConfig
{
    /// <summary>Settings of the button that opens the hub, for one location in the app, such as "MainMenu".</summary>
    public sealed record LocationEntry
    {
        public static LocationEntry Empty { get; } = new();

        /// <summary>How long each icon is shown. If it is 0, the icon does not change.</summary>
        public int AppCycleTimeInSecs { get; private init; } = 5;
        /// <summary>Additional time for which the first icon is shown.</summary>
        public int CycleStartDelayInSecs { get; private init; } = 10;
        /// <summary>
        /// Has no effect: <see cref="EnabledForPaidUser"/> decides for all players whether the button is shown.
        /// </summary>
        public bool EnabledForFreeUser { get; private init; }
        public bool EnabledForPaidUser { get; private init; }
        /// <summary>
        /// Moves the button towards the origin of its parent, horizontally and vertically. 0 keeps its position in the
        /// template, 100 moves it to the origin.
        /// </summary>
        public Vector2 ButtonOffsetPercentage { get; private init; }
        /// <summary>Kinds of animations: "Simple" or "Complex".</summary>
        /// <remarks>Each new button uses the next kind in the list.</remarks>
        public IReadOnlyList<string> ButtonTypes { get; private init; } = ["Complex"];

        public static LocationEntry FromHashtable(Hashtable table)
        {
            ArgumentNullException.ThrowIfNull(table);
            var buttonTypes = (table["ButtonTypes"] as ArrayList)?.OfType<string>();
            return new()
            {
                AppCycleTimeInSecs = table.GetValue("AppCycleTimeInSecs", 5),
                CycleStartDelayInSecs = table.GetValue("CycleStartDelayInSecs", 10),
                EnabledForFreeUser = table.GetValue("EnabledForFreeUser", false),
                EnabledForPaidUser = table.GetValue("EnabledForPaidUser", false),
                ButtonOffsetPercentage = Parse(table["ButtonOffsetPercentage"] as string),
                ButtonTypes = [.. buttonTypes ?? Empty.ButtonTypes]
            };
        }

        private static Vector2 Parse(string? text)
        {
            if (text?.Split(',') is not [var x, var y]) return default;
            if (!float.TryParse(x, CultureInfo.InvariantCulture, out float right)) return default;
            return float.TryParse(y, CultureInfo.InvariantCulture, out float up) ? new(right, up) : default;
        }
    }
}

/// <summary>Remote configuration of the hub button: the apps it shows, its locations and its animations.</summary>
public sealed class KestryNetworkHubButtonConfiguration : FilterableConfiguration
{
    /// <summary>An animation of the button. The template of the button has the same name.</summary>
    public sealed class ButtonType(string name)
    {
        public string Name { get; } = name;
        public bool IsUsed { get; set; }
    }

    private string _cycleType = nameof(KestryNetworkHubCycle.eType.NoCycle);

    // Used if remote configuration does not define any locations. No new button appears, but a visible one stays: an
    // empty table would remove it.
    private static Hashtable DefaultLocations => new()
    {
        ["MainMenu"] = KestryNetworkHubButtonConfig.LocationEntry.Empty,
        ["InGame"] = KestryNetworkHubButtonConfig.LocationEntry.Empty
    };

    public override string Key => "KestryNetworkHubButton";

    /// <summary>Whether an age gate is shown before the store page of an app.</summary>
    public bool ShowExitGate { get; private set; } = true;
    /// <summary>Whether an age gate is shown before the hub opens.</summary>
    public bool UseButtonAgeGate { get; private set; }
    public int StandardImageResolution { get; private set; } = 128;
    /// <summary>Not used by this app.</summary>
    public int FetchFromServerInHours { get; private set; } = 24;
    public bool ReprioritizeInstalledApps { get; private set; } = true;
    /// <summary>
    /// If <see cref="ReprioritizeInstalledApps"/> is true, installed apps are only shown if there are fewer other apps
    /// than this.
    /// </summary>
    public int IconCountToReprioritizeInstalledApps { get; private set; } = 5;
    public int MaxNbIconToShow { get; private set; }
    public KestryNetworkHubCycle.eType CycleType => KestryNetworkHubCycle.CycleType(_cycleType);
    /// <summary>Name of the image that gives all icons the same shape.</summary>
    public string Mask { get; private set; } = "";
    /// <summary>Name of the image that gives all icons the same outline.</summary>
    public string Outline { get; private set; } = "";
    /// <summary>Names of apps in <see cref="KestryNetworkCreativesConfiguration"/>.</summary>
    /// <remarks>Each begins with the code of the app, as in "BBA_summer".</remarks>
    public IReadOnlyList<string> Apps { get; private set; } = [];
    public IReadOnlyList<ButtonType> SimpleAnimations { get; private set; } = [new("Icon_Sparkle")];
    public IReadOnlyList<ButtonType> ComplexAnimations { get; private set; } = [new("Blurb_Wave")];
    /// <summary>The settings of the hub button for each location in the game.</summary>
    /// <remarks>Values that are not tables are ignored.</remarks>
    public Hashtable Locations { get; private set; } = DefaultLocations;
    /// <summary>URLs of all images that the button needs.</summary>
    public IReadOnlyList<string> TextureUris { get; private set; } = [];

    /// <summary>Returns null if the button is not shown at this location.</summary>
    public KestryNetworkHubButtonConfig.LocationEntry? GetLocation(string? name)
    {
        if (name is null || Locations[name] is not Hashtable table) return null;
        return KestryNetworkHubButtonConfig.LocationEntry.FromHashtable(table);
    }

    public static List<KestryNetworkHubButtonConfig.LocationEntry> GetLocationEntries(Hashtable table)
    {
        ArgumentNullException.ThrowIfNull(table);
        return [.. table.Values.OfType<Hashtable>().Select(KestryNetworkHubButtonConfig.LocationEntry.FromHashtable)];
    }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null || document.Values.Count == 0) return;
        ShowExitGate = document.Read("ShowExitGate", true);
        UseButtonAgeGate = document.Read("UseButtonAgeGate", false);
        StandardImageResolution = document.Read("StandardImageResolution", 128);
        FetchFromServerInHours = Math.Max(1, document.Read("FetchFromServerInHours", 24));
        ReprioritizeInstalledApps = document.Read("ReprioritizeInstalledApps", true);
        IconCountToReprioritizeInstalledApps = document.Read("IconCountToReprioritizeInstalledApps", 5);
        MaxNbIconToShow = document.Read("MaxNbIconToShow", 0);
        _cycleType = document.Read("CycleType", nameof(KestryNetworkHubCycle.eType.NoCycle))!;
        Mask = document.Read("Mask", "")!;
        Outline = document.Read("Outline", "")!;
        if (document.GetObjectValue("Apps", null) is ArrayList apps) Apps = FilterApps([.. apps.OfType<string>()]);
        SimpleAnimations = ReadAnimations(document, "SimpleAnimations") ?? SimpleAnimations;
        ComplexAnimations = ReadAnimations(document, "ComplexAnimations") ?? ComplexAnimations;
        Locations = document.GetObjectValue("Locations", null) as Hashtable ?? DefaultLocations;
        TextureUris = GetRemoteTextureUris(Apps, Mask, Outline);
        if (Locations.Count == 0 && !KestryNetworkHubButtonManager.IsInstanceNull)
            KestryNetworkHubButtonManager.Instance.RemoveKestryNetworkHubButton(true);
    }

    private static List<ButtonType>? ReadAnimations(JsonFile document, string key)
    {
        if (document.GetObjectValue(key, null) is not ArrayList names) return null;
        return [.. names.OfType<string>().Select(static name => new ButtonType(name))];
    }

    /// <summary>Removes apps that must not be promoted in this country.</summary>
    /// <remarks>Moves installed apps to the end, or removes them if there are enough others.</remarks>
    private List<string> FilterApps(List<string> apps)
    {
        if (ReprioritizeInstalledApps)
        {
            var installed = apps.FindAll(static app => AppFilter.IsAppInstalled(CodeOf(app)));
            apps.RemoveAll(installed.Contains);
            if (apps.Count < IconCountToReprioritizeInstalledApps) apps.AddRange(installed);
        }
        apps.RemoveAll(static app => !KestryNetworkDistributionUtility.IsAppAvailable(CodeOf(app)));
        return MaxNbIconToShow == 0 ? apps : [.. apps.Take(MaxNbIconToShow)];
    }

    internal static string CodeOf(string app) => app.Split('_')[0];

    public static List<string> GetRemoteTextureUris(IEnumerable<string> apps, string maskPath, string outlinePath)
    {
        ArgumentNullException.ThrowIfNull(apps);
        var uris = new List<string>();
        foreach (var app in apps)
        {
            UriExtensions.BuildAssetUri(KestryNetworkCreativesConfiguration.GetAppMetadata(app)?.IconURIInfo, uris);
            UriExtensions.BuildAssetUri(maskPath, uris);
            UriExtensions.BuildAssetUri(outlinePath, uris);
        }
        return uris;
    }

    /// <summary>Chooses one of the app's icons at random. Returns an empty string if it has none.</summary>
    public static string ExpandIconName(string app)
    {
        if (KestryNetworkCreativesConfiguration.GetAppMetadata(app)?.IconURIInfo is not { } icons) return "";
        return AppMetadata.SetWeightSelectedURI(icons) ?? "";
    }
}
