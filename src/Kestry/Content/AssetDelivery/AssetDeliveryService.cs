namespace Kestry.AssetDelivery;

/// <summary>Gives access to the asset packs. Part of the first scene, and never unloaded.</summary>
public sealed class AssetDeliveryService : Component, IAssetDeliveryService
{
    private static readonly string[] s_groupSuffixes = ["_assets", "_scenes"];

    private AssetDeliveryConfiguration? _config;
    private AssetDeliveryWorker? _worker;

    protected override void OnWake()
    {
        _config = new AssetDeliveryConfiguration();
        _worker = _config.CreateWorker();
    }

    public IEnumerator DownloadAssetPacks() => _worker!.DownloadAssetPacks();

    public void GetAssetBundleAsync(string bundleName, Action<Bundle?> onLoaded) =>
        GetAssetBundleAsync(bundleName, bundleName, onLoaded);
    public void GetAssetBundleAsync(string packName, string bundleName, Action<Bundle?> onLoaded) =>
        StartTask(_worker!.GetAssetBundleAsync(packName, bundleName, onLoaded));
    public void GetAddressableBundleAsync(string bundleRelativePath, Action<Bundle?> onLoaded) =>
        GetAssetBundleAsync(AssetDeliveryWorker.AddressablePackName, bundleRelativePath, onLoaded);

    public Bundle? GetAssetBundle(string packName, string bundleName) => _worker!.GetAssetBundle(packName, bundleName);
    public Bundle? GetAddressableBundle(string bundleName) => _worker!.GetAddressableBundle(bundleName);

    public bool IsAssetPack(AssetDeliveryLocation location) => IsAddressableAssetPack(location.AddressableGroupName);
    /// <summary>Whether the bundles of an asset group are in the common asset pack.</summary>
    public bool IsAddressableAssetPack(string groupName) => _config?.IsAddressableGroup(groupName) == true;
    /// <summary>Whether an asset pack has the same name as this file, without the extension.</summary>
    public bool IsNamedAssetPack(string path) =>
        _config?.AssetPacks.ContainsKey(Path.GetFileNameWithoutExtension(path)) == true;

    /// <summary>The asset group of a bundle, such as "cylinder" for "cylinder_assets_all.bundle".</summary>
    /// <remarks>Empty if there is none.</remarks>
    public static string GetGroupName(string path)
    {
        foreach (var suffix in s_groupSuffixes)
            if (path.IndexOf(suffix, StringComparison.OrdinalIgnoreCase) is > 0 and var end) return path[..end];
        return "";
    }
}
