using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.KestryNetwork;

/// <summary>An image or video that advertises an app. If an app has several, one of them is chosen at random.</summary>
public sealed class CreativeInfo
{
    public string URI { get; set; } = "";
    public float Weight { get; set; } = 100;
}

/// <summary>Alternative images or videos, one of which is chosen at random.</summary>
/// <remarks>Those with a higher weight are chosen more often.</remarks>
public sealed class ConfigURIs
{
    public CreativeInfo[] Creatives { get; private init; } = [];
    /// <summary>The image or video that was chosen by <see cref="CalculateWeightedCreative"/>.</summary>
    /// <remarks>Null before the first call.</remarks>
    public string? WeightSelectedURI { get; private set; }

    public static ConfigURIs FromArrayList(ArrayList entries) =>
        new() { Creatives = [.. entries.OfType<Hashtable>().Select(FromHashtable)] };

    public static CreativeInfo FromHashtable(Hashtable entry) =>
        new() { URI = entry.GetValue("URI", "") ?? "", Weight = entry.GetValue("Weight", 100) };

    /// <summary>Chooses one of the <see cref="Creatives"/> at random.</summary>
    /// <remarks>If all weights are 0, chooses the first.</remarks>
    public void CalculateWeightedCreative()
    {
        if (Creatives.Length == 0) return;
        float remaining = Dice.Value * Creatives.Sum(static creative => creative.Weight);
        var chosen = Array.Find(Creatives, creative => (remaining -= creative.Weight) <= 0);
        WeightSelectedURI = (chosen ?? Creatives[^1]).URI;
    }
}

/// <summary>Countries that get videos in a lower resolution.</summary>
public sealed class Tier
{
    public string Resolution { get; init; } = "";
    public List<string>? Countries { get; init; }
}

/// <summary>An app that can be promoted, with its images, videos, texts and links.</summary>
public sealed class AppMetadata
{
    /// <summary>Code of the app, such as "BBA".</summary>
    public string Name { get; init; } = "";
    public string? Brand { get; init; }
    public ConfigURIs? VideoURIInfo { get; init; }
    public ConfigURIs? IconURIInfo { get; init; }
    public ConfigURIs? ImageURIInfo { get; init; }
    /// <summary>Not used by this app.</summary>
    public bool CheckUserInterest { get; init; }
    /// <summary>ID of the app in the app store.</summary>
    public string? StoreKey { get; init; }
    /// <summary>Full name of the app, which is shown in the age gate.</summary>
    public string? EndCardText { get; init; }
    /// <summary>If true, a popup for this app hides the title of the hub view.</summary>
    public bool HideKestryBranding { get; init; }
    public string AppNameLine1 { get; init; } = "";
    public string AppNameLine2 { get; init; } = "";
    /// <summary>
    /// Web page of the app. The hub view opens it instead of the store page. The cross-promotion tray only opens it if
    /// there is no store page.
    /// </summary>
    public string Url { get; init; } = "";
    /// <summary>Not used by this app.</summary>
    public string? LegacyVideoURI { get; set; }

    public string? VideoURI => VideoURIInfo?.WeightSelectedURI;
    public string? IconURI => IconURIInfo?.WeightSelectedURI;
    public string? ImageURI => ImageURIInfo?.WeightSelectedURI;

    /// <summary>Chooses an image or video at random, and returns its URI.</summary>
    public static string? SetWeightSelectedURI(ConfigURIs configURI)
    {
        ArgumentNullException.ThrowIfNull(configURI);
        configURI.CalculateWeightedCreative();
        return configURI.WeightSelectedURI;
    }
}

/// <summary>Remote configuration with the images, videos and texts of the publisher's apps.</summary>
/// <remarks>All instances share the same data.</remarks>
public sealed class KestryNetworkCreativesConfiguration : FilterableConfiguration
{
    private static readonly Dictionary<string, AppMetadata> s_apps = [];
    private static readonly Dictionary<string, Tier> s_tiers = [];

    static KestryNetworkCreativesConfiguration() => Statics.Resetting += static () =>
    {
        s_apps.Clear();
        s_tiers.Clear();
        HubUIAssetPath = "";
    };

    public override string Key => "KestryNetworkCreatives";

    /// <summary>URL of the folder with images that do not belong to a single app.</summary>
    public static string HubUIAssetPath { get; private set; } = "";

    /// <summary>Finds an app by its code, such as "BBA". Returns null if there is no such app.</summary>
    public static AppMetadata? GetAppMetadata(string? appName) =>
        appName is null ? null : s_apps.GetValueOrDefault(appName);
    /// <summary>Returns the data of all apps, not only their names.</summary>
    public static IReadOnlyCollection<AppMetadata> AppNames() => s_apps.Values;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null || document.Values.Count == 0) return;
        string? folder = OnlineServices.Instance?.CreativesURL;
        string defaultPath = string.IsNullOrEmpty(folder) ? "" : folder.TrimEnd('/') + "/KestryNetworkHub/";
        HubUIAssetPath = document.Read("HubUIAssetPath", defaultPath)!;
        s_apps.Clear();
        foreach (var (name, entry) in Entries(document, "Tiers"))
        {
            s_tiers[name] = new()
            {
                Resolution = entry.GetValue("Resolution", "") ?? "",
                Countries = (entry["Countries"] as ArrayList)?.OfType<string>().ToList()
            };
        }
        foreach (var (name, entry) in Entries(document, "Creatives")) s_apps[name] = Read(name, entry);
    }

    private static IEnumerable<(string Name, Hashtable Entry)> Entries(JsonFile document, string key)
    {
        if (document.GetObjectValue(key, null) is Hashtable table)
            foreach (DictionaryEntry entry in table)
                if (entry is { Key: string name, Value: Hashtable members }) yield return (name, members);
    }

    private static AppMetadata Read(string name, Hashtable entry)
    {
        var videos = Creatives(entry, "VideoURI");
        if (videos is not null && FindResolution() is { Length: > 0 } resolution)
            foreach (var video in videos.Creatives) video.URI = Resized(video.URI, resolution);
        return new()
        {
            Name = name,
            Brand = entry["Brand"] as string,
            VideoURIInfo = videos,
            IconURIInfo = Creatives(entry, "IconURI"),
            ImageURIInfo = Creatives(entry, "ImageURI"),
            CheckUserInterest = entry.GetValue("CheckUserInterest", false),
            StoreKey = entry["StoreKey"] as string,
            EndCardText = entry["EndCardText"] as string,
            HideKestryBranding = entry.GetValue("HideKestryBranding", false),
            AppNameLine1 = entry.GetValue("AppNameLine1", "") ?? "",
            AppNameLine2 = entry.GetValue("AppNameLine2", "") ?? "",
            Url = entry.GetValue("Url", "") ?? ""
        };
    }

    /// <summary>Returns the resolution of videos in the player's country. Null if it is the normal one.</summary>
    private static string? FindResolution()
    {
        var country = DataServerClient.ClientCountryCode;
        return s_tiers.Values.FirstOrDefault(tier => tier.Countries?.Contains(country) == true)?.Resolution;
    }

    private static ConfigURIs? Creatives(Hashtable entry, string key) =>
        entry[key] is ArrayList list ? ConfigURIs.FromArrayList(list) : null;

    /// <summary>Replaces the resolution in the file name of a video.</summary>
    /// <remarks>In "apps/ABC_run_1080.avi", it is "1080".</remarks>
    private static string Resized(string uri, string resolution)
    {
        if (uri.Split('_', '.') is not [.., { Length: > 0 } oldResolution, _]) return uri;
        return uri.Replace(oldResolution, resolution, StringComparison.Ordinal);
    }
}
