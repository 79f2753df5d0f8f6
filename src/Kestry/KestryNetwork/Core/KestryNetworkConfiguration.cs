using System.Globalization;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Serialization.Json;
using Kestry.UserData;

namespace Kestry.KestryNetwork;

/// <summary>What the maker's network can be tuned by. Until a document was read all of it is empty.</summary>
public sealed class KestryNetworkConfiguration : FilterableConfiguration
{
    public const string ConfigurationKey = "KestryNetwork";

    static KestryNetworkConfiguration() => Statics.Resetting += static () => PackageIdMap = [];

    public override string Key => ConfigurationKey;

    public bool Enabled { get; private set; }
    public string? ProviderToken { get; private set; }
    /// <summary>Of pictures and films, with "{0}" for the name.</summary>
    public string? BaseUri { get; private set; }
    /// <summary>Seconds. Who comes back after as many begins anew.</summary>
    public double ResumeLaunchInterval { get; private set; }

    /// <summary>The maker's programs: a code for each package.</summary>
    public static Dictionary<string, string> PackageIdMap { get; private set; } = [];

    public static string CampaignTokenPrefix => "KQ_" + KestryNetworkInitializer.ProjectId;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null || document.Values.Count == 0) return;
        Enabled = document.Read("Enabled", true);
        ProviderToken = document.Read("ProviderToken", "915063");
        BaseUri = document.Read("BaseURI", OnlineServices.Instance?.CreativesURL is { Length: > 0 } folder ? folder.TrimEnd('/') + "/prod/{0}" : "");
        ResumeLaunchInterval = document.Read("ResumeLaunchInterval", 3600.0);
        PackageIdMap = new(KestryAndroidPackageIds.All);
        if (document.GetObjectValue("PackageIdMap", null) is not Hashtable packages) return;
        foreach (DictionaryEntry entry in packages)
            if (entry is { Key: string { Length: > 0 } package, Value: string { Length: > 0 } code }) PackageIdMap[package] = code;
    }
}

/// <summary>Goes along with each question to the data server.</summary>
public sealed class KestryNetworkParameterProvider : IParameterProvider
{
    public string Key => "uuid";
    public string Value => KestryUserData.Instance.PrivateId;
}

/// <summary>Addresses of pictures and films on the maker's servers.</summary>
public static class UriExtensions
{
    private static string? BaseUri => CoreServices.Get<IKestryNetworkService>() is null ? null : KestryNetworkService.Configuration?.BaseUri;

    /// <summary>Empty while nobody knows where they lie.</summary>
    public static string BuildAssetUri(string assetName) => BaseUri is { Length: > 0 } address ? string.Format(CultureInfo.InvariantCulture, address, assetName) : "";

    /// <summary>Adds a single one, if there is one.</summary>
    public static void BuildAssetUri(string assetName, List<string> uris)
    {
        ArgumentNullException.ThrowIfNull(uris);
        if (!string.IsNullOrEmpty(assetName) && BuildAssetUri(assetName) is { Length: > 0 } uri) uris.Add(uri);
    }

    /// <summary>Adds all that the list has.</summary>
    public static void BuildAssetUri(ConfigURIs? config, List<string> uris)
    {
        ArgumentNullException.ThrowIfNull(uris);
        if (BaseUri is { Length: > 0 } && config is not null) uris.AddRange(config.Creatives.Select(static creative => BuildAssetUri(creative.URI)));
    }
}
