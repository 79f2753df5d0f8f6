namespace Kestry.AssetDelivery;

/// <summary>Gets asset packs, and opens the bundles in them.</summary>
public interface IAssetDeliveryService
{
    IEnumerator DownloadAssetPacks();
    void GetAssetBundleAsync(string packName, string bundleName, Action<Bundle?> onLoaded);
    void GetAssetBundleAsync(string bundleName, Action<Bundle?> onLoaded);
    /// <summary>True if the bundle is in an asset pack, and not a file of its own.</summary>
    bool IsAssetPack(AssetDeliveryLocation location);
}
