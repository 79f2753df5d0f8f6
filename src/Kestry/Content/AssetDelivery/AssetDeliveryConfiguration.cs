using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.AssetDelivery;

/// <summary>
/// Defines when an asset pack is installed on the device: never, together with the app, right after the app, or on
/// request.
/// </summary>
public enum BundleMode { DoNotPackage = 0, InstallTime = 1, FastFollow = 2, OnDemand = 3 }

/// <summary>
/// Lists the asset packs in the order in which they are downloaded, and the asset groups that are in the common pack.
/// </summary>
/// <remarks>
/// The packs and the groups are read from two optional files. Without these files, all content is part of the app.
/// </remarks>
public sealed class AssetDeliveryConfiguration
{
    private const string PacksPath = "Configs/PlayAssetPackConfig", GroupsPath = "Configs/PlayAddressableAssets";

    public AssetDeliveryConfiguration()
    {
        var packs = Decode(PacksPath) as Hashtable;
        Read(packs?["assetBundles"]);
        Read(packs?["assetPacks"]);
        var groups = (Decode(GroupsPath) as ArrayList ?? []).OfType<string>();
        AddressableGroupPacks.AddRange(groups.Select(static name => name.ToLowerInvariant()));
    }

    public OrderedDictionary<string, BundleMode> AssetPacks { get; } = [];

    /// <summary>
    /// Names of the asset groups whose bundles are in the common pack,
    /// <see cref="AssetDeliveryWorker.AddressablePackName"/>. The names are in lower case.
    /// </summary>
    public List<string> AddressableGroupPacks { get; } = [];

    public AssetDeliveryWorker CreateWorker() => new GooglePlayWorker(this);

    public List<string> GetPacksOfDeliveryMode(BundleMode mode) =>
        [.. AssetPacks.Where(pack => pack.Value == mode).Select(static pack => pack.Key)];
    public bool IsAddressableGroup(string groupName) => AddressableGroupPacks.Contains(groupName);

    private static object? Decode(string path) => KestryJson.JSONDecode(Resources.Load<TextAsset>(path)?.Text);

    private void Read(object? entries)
    {
        foreach (var entry in (entries as ArrayList ?? []).OfType<Hashtable>())
        {
            var modeName = entry["deliveryMode"]?.ToString() ?? "";
            bool isMode = modeName.TryParse<BundleMode>(ignoreCase: false, out var mode) && Enum.IsDefined(mode);
            if (entry["name"] is not string { Length: > 0 } name || !isMode || !AssetPacks.TryAdd(name, mode))
                Log.Error($"{PacksPath}: pack \"{entry["name"]}\" skipped. It needs a unique \"name\" and a valid \"deliveryMode\"");
        }
    }
}
