namespace Kestry.AssetDelivery;

/// <summary>Gets asset packs from the app store, and opens the bundles in them.</summary>
public abstract class AssetDeliveryWorker(AssetDeliveryConfiguration config)
{
    /// <summary>Name of the common asset pack, which contains bundles that are loaded through the catalogue.</summary>
    public const string AddressablePackName = "AddressableAssets";

    protected AssetDeliveryConfiguration Config { get; } = config;

    public abstract Bundle? GetAssetBundle(string packName, string bundleName);
    public Bundle? GetAddressableBundle(string bundleName) => GetAssetBundle(AddressablePackName, bundleName);
    public abstract IEnumerator GetAssetBundleAsync(
        string packName, string bundleRelativePath, Action<Bundle?> onLoaded);

    /// <summary>Gets all packs that the app needs to start.</summary>
    public abstract IEnumerator DownloadAssetPacks();
}

/// <summary>
/// Gets the packs one after another: first those that are installed with the app, then fast-follow packs, then
/// on-demand packs that are already on the device.
/// </summary>
public sealed class GooglePlayWorker(AssetDeliveryConfiguration config) : AssetDeliveryWorker(config)
{
    private readonly Dictionary<string, AssetPackRequest> _packs = [];

    public override IEnumerator DownloadAssetPacks()
    {
        yield return null;
        DownloadRequiredPacks(
        [
            .. Config.GetPacksOfDeliveryMode(BundleMode.InstallTime), .. Config.GetPacksOfDeliveryMode(BundleMode.FastFollow),
            .. Config.GetPacksOfDeliveryMode(BundleMode.OnDemand).Where(AssetPacks.IsDownloaded)
        ]);
    }

    // If a pack is missing, only logs an error, so that the app starts anyway.
    private void DownloadRequiredPacks(IReadOnlyList<string> packs)
    {
        Log.Debug("Checking and Downloading Required AssetPacks.");
        foreach (var pack in packs)
        {
            Log.Debug("Retrieving Pack - " + pack);
            var request = AssetPacks.Retrieve(pack);
            if (request.Error != AssetPackError.NoError)
                Log.Error($"Error Downloading Pack \"{pack}\".\nError: {request.Error}");
            Log.Debug("Caching AssetPack location for " + pack);
            _packs[pack] = request;
        }
    }

    public override IEnumerator GetAssetBundleAsync(
        string packName, string bundleRelativePath, Action<Bundle?> onLoaded)
    {
        yield return null;
        var request = AssetPacks.Retrieve(packName);
        if (request.Error != AssetPackError.NoError)
            Log.Error($"Error Retrieving Pack \"{packName}\".\nError: {request.Error}");
        var operation = request.LoadAssetBundleAsync(bundleRelativePath);
        if (operation is not null) yield return operation;
        onLoaded(operation?.Bundle);
    }

    public override Bundle? GetAssetBundle(string packName, string bundleName)
    {
        if (_packs.TryGetValue(packName, out var request))
            return request.GetAssetLocation(bundleName) is { } file ? Bundle.Load(file.Path, file.Offset) : null;
        Log.Error("Error Getting Asset Location for Pack: " + packName);
        return null;
    }
}

/// <summary>For platforms without asset delivery: each pack is a folder that was installed with the app.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class DefaultWorker(AssetDeliveryConfiguration config) : AssetDeliveryWorker(config)
{
    public override IEnumerator DownloadAssetPacks()
    {
        yield return null;
    }

    public override Bundle? GetAssetBundle(string packName, string bundleName)
    {
        var location = AssetPacks.Retrieve(packName).GetAssetLocation(bundleName);
        return location is { } file ? Bundle.Load(file.Path, file.Offset) : null;
    }

    public override IEnumerator GetAssetBundleAsync(
        string packName, string bundleRelativePath, Action<Bundle?> onLoaded)
    {
        yield return null;
        var operation = AssetPacks.Retrieve(packName).LoadAssetBundleAsync(bundleRelativePath);
        if (operation is not null) yield return operation;
        onLoaded(operation?.Bundle);
    }
}
