namespace Kestry.AssetDelivery;

/// <summary>Gets packs of content from wherever the program was bought, and opens the bundles in them.</summary>
public abstract class AssetDeliveryWorker(AssetDeliveryConfiguration config)
{
    /// <summary>The pack of all bundles that the catalogue leads to.</summary>
    public const string AddressablePackName = "AddressableAssets";

    protected AssetDeliveryConfiguration Config { get; } = config;

    public abstract Bundle? GetAssetBundle(string packName, string bundleName);
    public Bundle? GetAddressableBundle(string bundleName) => GetAssetBundle(AddressablePackName, bundleName);
    public abstract IEnumerator GetAssetBundleAsync(string packName, string bundleRelativePath, Action<Bundle?> onLoaded);

    /// <summary>Before the program starts: all that it cannot do without.</summary>
    public abstract IEnumerator DownloadAssetPacks();
}

/// <summary>One after the other, in the order of the configuration; those on demand only when they are here already.</summary>
public sealed class GooglePlayWorker(AssetDeliveryConfiguration config) : AssetDeliveryWorker(config)
{
    private readonly Dictionary<string, AssetPackRequest> m_AssetLocations = [];

    public override IEnumerator DownloadAssetPacks()
    {
        yield return null;
        DownloadRequiredPacks(
        [
            .. Config.GetPacksOfDeliveryMode(BundleMode.InstallTime), .. Config.GetPacksOfDeliveryMode(BundleMode.FastFollow),
            .. Config.GetPacksOfDeliveryMode(BundleMode.OnDemand).Where(AssetPacks.IsDownloaded)
        ]);
    }

    // A pack that fails is no reason not to start.
    private void DownloadRequiredPacks(IReadOnlyList<string> packs)
    {
        Log.Debug("Checking and Downloading Required AssetPacks.");
        foreach (var pack in packs)
        {
            Log.Debug("Retrieving Pack - " + pack);
            var request = AssetPacks.Retrieve(pack);
            if (request.Error != AssetPackError.NoError) Log.Error($"Error Downloading Pack \"{pack}\".\nError: {request.Error}");
            Log.Debug("Caching AssetPack location for " + pack);
            m_AssetLocations[pack] = request;
        }
    }

    public override IEnumerator GetAssetBundleAsync(string packName, string bundleRelativePath, Action<Bundle?> onLoaded)
    {
        yield return null;
        var request = AssetPacks.Retrieve(packName);
        if (request.Error != AssetPackError.NoError) Log.Error($"Error Retrieving Pack \"{packName}\".\nError: {request.Error}");
        var opening = request.LoadAssetBundleAsync(bundleRelativePath);
        if (opening is not null) yield return opening;
        onLoaded(opening?.Bundle);
    }

    public override Bundle? GetAssetBundle(string packName, string bundleName)
    {
        if (m_AssetLocations.TryGetValue(packName, out var request)) return request.GetAssetLocation(bundleName) is { } file ? Bundle.Load(file.Path, file.Offset) : null;
        Log.Error("Error Getting Asset Location for Pack: " + packName);
        return null;
    }
}

/// <summary>Where no store delivers anything: each pack is a folder that came with the program.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class DefaultWorker(AssetDeliveryConfiguration config) : AssetDeliveryWorker(config)
{
    public override IEnumerator DownloadAssetPacks()
    {
        yield return null;
    }

    public override Bundle? GetAssetBundle(string packName, string bundleName) =>
        AssetPacks.Retrieve(packName).GetAssetLocation(bundleName) is { } file ? Bundle.Load(file.Path, file.Offset) : null;

    public override IEnumerator GetAssetBundleAsync(string packName, string bundleRelativePath, Action<Bundle?> onLoaded)
    {
        yield return null;
        var opening = AssetPacks.Retrieve(packName).LoadAssetBundleAsync(bundleRelativePath);
        if (opening is not null) yield return opening;
        onLoaded(opening?.Bundle);
    }
}
