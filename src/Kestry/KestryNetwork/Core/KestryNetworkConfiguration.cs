using System.Globalization;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Serialization.Json;
using Kestry.UserData;

namespace Kestry.KestryNetwork;

/// <summary>General remote configuration for promoting the publisher's apps.</summary>
/// <remarks>All values are empty until it has been read.</remarks>
public sealed class KestryNetworkConfiguration : FilterableConfiguration
{
    public const string ConfigurationKey = "KestryNetwork";

    static KestryNetworkConfiguration() => Statics.Resetting += static () => PackageIdMap = [];

    public override string Key => ConfigurationKey;

    /// <summary>Not used by this app.</summary>
    public bool Enabled { get; private set; }
    /// <summary>Identifies the publisher in the <see cref="AppleAppStore"/>.</summary>
    public string? ProviderToken { get; private set; }
    /// <summary>URL of images and videos, with the placeholder "{0}" for the file name.</summary>
    public string? BaseUri { get; private set; }
    /// <summary>Returning to the app after this many seconds in the background is reported as a new launch.</summary>
    public double ResumeLaunchInterval { get; private set; }

    /// <summary>The publisher's apps: a short code for each package name.</summary>
    public static Dictionary<string, string> PackageIdMap { get; private set; } = [];

    /// <summary>Start of the tokens that tell the publisher where the player has tapped on a promoted app.</summary>
    public static string CampaignTokenPrefix => "KQ_" + KestryNetworkInitializer.ProjectId;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null || document.Values.Count == 0) return;
        Enabled = document.Read("Enabled", true);
        ProviderToken = document.Read("ProviderToken", "915063");
        var folder = OnlineServices.Instance?.CreativesURL;
        var defaultUri = folder is { Length: > 0 } ? folder.TrimEnd('/') + "/prod/{0}" : "";
        BaseUri = document.Read("BaseURI", defaultUri);
        ResumeLaunchInterval = document.Read("ResumeLaunchInterval", 3600.0);
        PackageIdMap = new(KestryAndroidPackageIds.All);
        if (document.GetObjectValue("PackageIdMap", null) is not Hashtable packages) return;
        foreach (DictionaryEntry entry in packages)
            if (entry is { Key: string { Length: > 0 } package, Value: string { Length: > 0 } code })
                PackageIdMap[package] = code;
    }
}

/// <summary>
/// Adds the player's private ID to each request to the data server, as soon as data about the player may be sent.
/// </summary>
public sealed class KestryNetworkParameterProvider : IParameterProvider
{
    public string Key => "uuid";
    public string? Value => DataSharing.IsOnHold() ? null : KestryUserData.Instance.PrivateId;
}

/// <summary>Builds the URLs of images and videos on the publisher's servers.</summary>
public static class UriExtensions
{
    private static string? BaseUri =>
        CoreServices.Get<IKestryNetworkService>() is null ? null : KestryNetworkService.Configuration?.BaseUri;

    /// <summary>Returns an empty string while the base URL is unknown.</summary>
    public static string BuildAssetUri(string assetName) =>
        BaseUri is { Length: > 0 } format ? string.Format(CultureInfo.InvariantCulture, format, assetName) : "";

    /// <summary>Adds the URL of one asset to the list.</summary>
    /// <remarks>Does nothing if the name is empty or the base URL is unknown.</remarks>
    public static void BuildAssetUri(string assetName, List<string> uris)
    {
        ArgumentNullException.ThrowIfNull(uris);
        if (!string.IsNullOrEmpty(assetName) && BuildAssetUri(assetName) is { Length: > 0 } uri) uris.Add(uri);
    }

    /// <summary>Adds the URLs of all images or videos in <paramref name="config"/> to the list.</summary>
    public static void BuildAssetUri(ConfigURIs? config, List<string> uris)
    {
        ArgumentNullException.ThrowIfNull(uris);
        if (BaseUri is { Length: > 0 } && config is not null)
            uris.AddRange(config.Creatives.Select(static creative => BuildAssetUri(creative.URI)));
    }
}
