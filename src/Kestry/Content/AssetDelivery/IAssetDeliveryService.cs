namespace Kestry.AssetDelivery;

/// <summary>Brings packs of content onto the device, and opens the bundles in them.</summary>
public interface IAssetDeliveryService
{
    IEnumerator DownloadAssetPacks();
    void GetAssetBundleAsync(string packName, string bundleName, Action<Bundle?> onLoaded);
    void GetAssetBundleAsync(string bundleName, Action<Bundle?> onLoaded);
    /// <summary>Whether a bundle lies in a pack.</summary>
    bool IsAssetPack(AssetDeliveryLocation location);
}
