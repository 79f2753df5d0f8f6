using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.AssetDelivery;

/// <summary>When a pack comes onto the device.</summary>
public enum BundleMode { DoNotPackage = 0, InstallTime = 1, FastFollow = 2, OnDemand = 3 }

/// <summary>Which packs of content there are, in the order in which they are fetched. Both files may be missing: then all content lies with the program.</summary>
public sealed class AssetDeliveryConfiguration
{
    private const string PacksPath = "Configs/PlayAssetPackConfig", GroupsPath = "Configs/PlayAddressableAssets";

    public OrderedDictionary<string, BundleMode> AssetPacks { get; } = [];

    /// <summary>Groups of content whose bundles lie in the one pack for them all; in small letters.</summary>
    public List<string> AddressableGroupPacks { get; } = [];

    public AssetDeliveryConfiguration()
    {
        var packs = Decode(PacksPath) as Hashtable;
        Read(packs?["assetBundles"]);
        Read(packs?["assetPacks"]);
        AddressableGroupPacks.AddRange((Decode(GroupsPath) as ArrayList ?? []).OfType<string>().Select(static name => name.ToLowerInvariant()));
    }

    public AssetDeliveryWorker CreateWorker() => new GooglePlayWorker(this);

    public List<string> GetPacksOfDeliveryMode(BundleMode mode) => [.. AssetPacks.Where(pack => pack.Value == mode).Select(static pack => pack.Key)];
    public bool IsAddressableGroup(string groupName) => AddressableGroupPacks.Contains(groupName);

    private static object? Decode(string path) => KestryJson.JSONDecode(Resources.Load<TextAsset>(path)?.Text);

    private void Read(object? entries)
    {
        foreach (var entry in (entries as ArrayList ?? []).OfType<Hashtable>())
        {
            var mode = entry["deliveryMode"]?.ToString() ?? "";
            if (entry["name"] is not string { Length: > 0 } name || !mode.TryParse<BundleMode>(ignoreCase: false, out var known) || !Enum.IsDefined(known) || !AssetPacks.TryAdd(name, known))
                Log.Error($"{PacksPath}: pack \"{entry["name"]}\" has no name of its own or no known mode; it is left out");
        }
    }
}
