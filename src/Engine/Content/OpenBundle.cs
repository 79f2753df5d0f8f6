namespace Engine;

/// <summary>Fetches bundles.</summary>
/// <remarks>An entry of the catalogue can contain the name of the provider that fetches its bundle.</remarks>
public interface IBundleProvider
{
    /// <summary>Completes the request, immediately or later.</summary>
    void Provide(BundleFetch request);

    /// <summary>Called when the bundle is no longer used.</summary>
    void Release(Location location, object? resource);
}

/// <summary>
/// A bundle that a provider has fetched. When the bundle is no longer used, this object is passed to
/// <see cref="IBundleProvider.Release"/>.
/// </summary>
public interface IBundleResource
{
    Bundle? GetAssetBundle();
}

/// <summary>A request to fetch a bundle.</summary>
/// <remarks>The provider has to call <see cref="Complete"/>, even if it could not fetch the bundle.</remarks>
public sealed class BundleFetch
{
    private readonly Action<IBundleResource?, Exception?> complete;

    /// <summary>The location of the bundle.</summary>
    /// <remarks>The primary key is the bundle's file name. The internal ID is the path of that file.</remarks>
    public Location Location { get; }

    internal BundleFetch(Location location, Action<IBundleResource?, Exception?> complete) =>
        (Location, this.complete) = (location, complete);

    public void Complete(IBundleResource? resource, bool succeeded, Exception? error = null) =>
        complete(succeeded ? resource : null, succeeded ? null : error ?? new IOException($"bundle {Location.PrimaryKey} could not be loaded"));
}

/// <summary>A bundle that stays open as long as one of its assets is in use.</summary>
internal sealed class OpenBundle
{
    private static readonly Dictionary<string, IBundleProvider> providers = [];
    private static readonly Dictionary<Location, OpenBundle> open = [];

    private readonly Location location;
    private readonly IBundleProvider provider;
    private readonly Operation fetched = new();
    private IBundleResource? resource;
    private Exception? error;
    private int userCount;
    private bool hasStartedFetching;

    static OpenBundle() => Statics.Resetting += () =>
    {
        providers.Clear();
        open.Clear();
    };

    private OpenBundle(Location location)
    {
        this.location = location;
        provider = providers.GetValueOrDefault(location.Provider) ?? new FileProvider();
    }

    public static void Register(string name, IBundleProvider provider) => providers[name] = provider;

    public static Handle<T> Load<T>(Location asset) where T : class
    {
        if (!open.TryGetValue(asset.Bundle!, out var bundle))
            open[asset.Bundle!] = bundle = new OpenBundle(asset.Bundle!);
        if (bundle.userCount++ == 0 && !bundle.hasStartedFetching) bundle.Fetch();
        var handle = new Handle<T>();
        handle.OnReleased(bundle.RemoveUser);
        if (bundle.fetched.IsDone) FrameLoop.Post(Take);
        else bundle.fetched.Completed += () => FrameLoop.Post(Take);
        return handle;

        void Take()
        {
            if (bundle.error is { } failed) handle.Fail(failed);
            else if (bundle.resource?.GetAssetBundle()?.Load<T>(asset.InternalId) is { } found) handle.Finish(found);
            else handle.Fail(Content.Missing(asset.PrimaryKey, typeof(T)));
        }
    }

    private void Fetch()
    {
        hasStartedFetching = true;
        provider.Provide(new BundleFetch(location, (given, failure) =>
        {
            (resource, error) = (given, failure);
            if (error is not null) Forget();                // so that the next load fetches the bundle again
            fetched.Finish();
            // All handles were released while the bundle was being fetched.
            if (userCount == 0) Close();
        }));
    }

    private void RemoveUser()
    {
        if (--userCount == 0 && fetched.IsDone) Close();
    }

    private void Close()
    {
        Forget();
        provider.Release(location, resource);
    }

    private void Forget()
    {
        if (open.GetValueOrDefault(location) == this) open.Remove(location);
    }

    /// <summary>Opens the file of a bundle directly.</summary>
    /// <remarks>Used for bundles whose entries in the catalogue contain no provider.</remarks>
    private sealed class FileProvider : IBundleProvider
    {
        private sealed record Opened(Bundle? Bundle) : IBundleResource
        {
            public Bundle? GetAssetBundle() => Bundle;
        }

        public void Provide(BundleFetch request)
        {
            var opening = Bundle.LoadAsync(request.Location.InternalId);
            opening.Completed += () => request.Complete(new Opened(opening.Bundle), opening.Bundle is not null);
        }

        public void Release(Location location, object? resource) =>
            (resource as IBundleResource)?.GetAssetBundle()?.UnloadAsync(true);
    }
}
