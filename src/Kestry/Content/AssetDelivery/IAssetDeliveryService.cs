namespace Kestry.AssetDelivery;

/// <summary>Gets asset packs, and opens the bundles in them.</summary>
public interface IAssetDeliveryService
{
    IEnumerator DownloadAssetPacks();
    void GetAssetBundleAsync(string packName, string bundleName, Action<Bundle?> onLoaded);
    void GetAssetBundleAsync(string bundleName, Action<Bundle?> onLoaded);
    /// <summary>Whether the bundle is part of an asset pack.</summary>
    bool IsAssetPack(AssetDeliveryLocation location);
}
