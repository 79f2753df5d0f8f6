namespace Engine;

/// <summary>Fetches the bundles that the catalogue gives to it.</summary>
public interface IBundleProvider
{
    /// <summary>Completes the request now or later.</summary>
    void Provide(BundleFetch request);

    /// <summary>Nobody uses the bundle any more.</summary>
    void Release(Location location, object? resource);
}

/// <summary>What a provider gives back.</summary>
public interface IBundleResource
{
    Bundle? GetAssetBundle();
}

/// <summary>Somebody needs a bundle.</summary>
public sealed class BundleFetch
{
    private readonly Action<IBundleResource?, Exception?> complete;

    /// <summary>Its file name is the primary key, its place the internal id.</summary>
    public Location Location { get; }

    internal BundleFetch(Location location, Action<IBundleResource?, Exception?> complete) => (Location, this.complete) = (location, complete);

    public void Complete(IBundleResource? resource, bool succeeded, Exception? error = null) =>
        complete(succeeded ? resource : null, succeeded ? null : error ?? new IOException($"bundle {Location.PrimaryKey} could not be loaded"));
}

/// <summary>A bundle that stays open as long as somebody holds an asset of it.</summary>
internal sealed class OpenBundle
{
    private static readonly Dictionary<string, IBundleProvider> providers = [];
    private static readonly Dictionary<Location, OpenBundle> open = [];

    private readonly Location location;
    private readonly IBundleProvider provider;
    private readonly Operation fetched = new();
    private IBundleResource? resource;
    private Exception? error;
    private int users;
    private bool isFetching;

    static OpenBundle() => Statics.Resetting += () =>
    {
        providers.Clear();
        open.Clear();
    };

    private OpenBundle(Location location)
    {
        this.location = location;
        provider = providers.GetValueOrDefault(location.Provider) ?? new FromFile();
    }

    public static void Register(string name, IBundleProvider provider) => providers[name] = provider;

    public static Handle<T> Load<T>(Location asset) where T : class
    {
        if (!open.TryGetValue(asset.Bundle!, out var bundle)) open[asset.Bundle!] = bundle = new OpenBundle(asset.Bundle!);
        if (bundle.users++ == 0 && !bundle.isFetching) bundle.Fetch();
        var handle = new Handle<T>();
        handle.OnReleased(bundle.Leave);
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
        isFetching = true;
        provider.Provide(new BundleFetch(location, (given, failure) =>
        {
            (resource, error) = (given, failure);
            if (error is not null) Forget();                // the next who wants it has it fetched again
            fetched.Finish();
            if (users == 0) Close();                        // all had left before it came
        }));
    }

    private void Leave()
    {
        if (--users == 0 && fetched.IsDone) Close();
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

    /// <summary>Opens the file where it lies.</summary>
    private sealed class FromFile : IBundleProvider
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

        public void Release(Location location, object? resource) => (resource as IBundleResource)?.GetAssetBundle()?.UnloadAsync(true);
    }
}
