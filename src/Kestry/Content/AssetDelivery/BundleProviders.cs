using Kestry.Core;

namespace Kestry.AssetDelivery;

/// <summary>Loads the asset bundles that the content catalogue lists.</summary>
/// <remarks>
/// If the common asset pack contains the asset group of a bundle, the bundle is loaded from this pack, otherwise from
/// its path in the catalogue.
/// </remarks>
public abstract class KestryAssetBundleProvider(bool isAsync) : IBundleProvider
{
    /// <summary>
    /// Registers the synchronous and the asynchronous loader of asset bundles, under the names that content catalogues
    /// use for them.
    /// </summary>
    public static void Register()
    {
        Engine.Content.RegisterProvider(
            KestryAsyncAssetBundleProvider.DisplayName, new KestryAsyncAssetBundleProvider());
        Engine.Content.RegisterProvider(
            KestrySyncAssetBundleProvider.DisplayName, new KestrySyncAssetBundleProvider());
    }

    public void Provide(BundleFetch request) => new KestryAssetBundleResource(isAsync).Start(request);

    public void Release(Location location, object? resource)
    {
        ArgumentNullException.ThrowIfNull(location);
        if (resource is null)
            Log.Warning($"Releasing null asset bundle from location {location}.  This is an indication that the bundle failed to load.");
        else
            (resource as KestryAssetBundleResource)?.Unload();
    }
}

public sealed class KestryAsyncAssetBundleProvider() : KestryAssetBundleProvider(isAsync: true)
{
    public const string DisplayName = "Kestry/Asset Delivery/Async Bundle Provider";
}

public sealed class KestrySyncAssetBundleProvider() : KestryAssetBundleProvider(isAsync: false)
{
    public const string DisplayName = "Kestry/Asset Delivery/Sync Bundle Provider";
}

/// <summary>A bundle that a provider has loaded. The same provider unloads it.</summary>
public sealed class KestryAssetBundleResource(bool isAsync) : IBundleResource
{
    private Bundle? _assetBundle;

    public Bundle? GetAssetBundle() => _assetBundle;

    public void Start(BundleFetch request)
    {
        var location = new AssetDeliveryLocation(request.Location);
        var delivery = CoreServices.Get<IAssetDeliveryService>() as AssetDeliveryService;
        bool isInPack = delivery != null && delivery.IsAssetPack(location);
        if (isInPack && isAsync) delivery!.GetAddressableBundleAsync(location.BundleLocationInAssetPack, Complete);
        else if (isInPack) Complete(delivery!.GetAddressableBundle(location.BundleLocationInAssetPack));
        else if (!isAsync) Complete(Bundle.Load(location.InternalId));
        else
        {
            var operation = Bundle.LoadAsync(location.InternalId);
            operation.Completed += () => Complete(operation.Bundle);
        }

        void Complete(Bundle? bundle)
        {
            _assetBundle = bundle;
            request.Complete(this, bundle is not null);
        }
    }

    public void Unload()
    {
        if (isAsync) _assetBundle?.UnloadAsync(true);
        else _assetBundle?.Unload(true);
        _assetBundle = null;
    }
}
