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
    private readonly Action<IBundleResource?, Exception?> _complete;

    internal BundleFetch(Location location, Action<IBundleResource?, Exception?> complete) =>
        (Location, _complete) = (location, complete);

    /// <summary>The location of the bundle.</summary>
    /// <remarks>The primary key is the bundle's file name. The internal ID is the path of that file.</remarks>
    public Location Location { get; }

    public void Complete(IBundleResource? resource, bool succeeded, Exception? error = null) =>
        _complete(succeeded ? resource : null, succeeded ? null : error ?? new IOException($"bundle {Location.PrimaryKey} could not be loaded"));
}

/// <summary>A bundle that stays open as long as one of its assets is in use.</summary>
internal sealed class OpenBundle
{
    private static readonly Dictionary<string, IBundleProvider> s_providers = [];
    private static readonly Dictionary<Location, OpenBundle> s_open = [];

    private readonly Location _location;
    private readonly IBundleProvider _provider;
    private readonly Operation _fetched = new();
    private IBundleResource? _resource;
    private Exception? _error;
    private int _userCount;
    private bool _hasStartedFetching;

    static OpenBundle() => Statics.Resetting += () =>
    {
        s_providers.Clear();
        s_open.Clear();
    };

    private OpenBundle(Location location)
    {
        _location = location;
        _provider = s_providers.GetValueOrDefault(location.Provider) ?? new FileProvider();
    }

    public static void Register(string name, IBundleProvider provider) => s_providers[name] = provider;

    public static Handle<T> Load<T>(Location asset) where T : class
    {
        if (!s_open.TryGetValue(asset.Bundle!, out var bundle))
            s_open[asset.Bundle!] = bundle = new OpenBundle(asset.Bundle!);
        if (bundle._userCount++ == 0 && !bundle._hasStartedFetching) bundle.Fetch();
        var handle = new Handle<T>();
        handle.OnReleased(bundle.RemoveUser);
        if (bundle._fetched.IsDone) FrameLoop.Post(Take);
        else bundle._fetched.Completed += () => FrameLoop.Post(Take);
        return handle;

        void Take()
        {
            if (bundle._error is { } failed) handle.Fail(failed);
            else if (bundle._resource?.GetAssetBundle()?.Load<T>(asset.InternalId) is { } found) handle.Finish(found);
            else handle.Fail(Content.Missing(asset.PrimaryKey, typeof(T)));
        }
    }

    private void Fetch()
    {
        _hasStartedFetching = true;
        _provider.Provide(new BundleFetch(_location, (given, failure) =>
        {
            (_resource, _error) = (given, failure);
            if (_error is not null) Forget();               // so that the next load fetches the bundle again
            _fetched.Finish();
            // All handles were released while the bundle was being fetched.
            if (_userCount == 0) Close();
        }));
    }

    private void RemoveUser()
    {
        if (--_userCount == 0 && _fetched.IsDone) Close();
    }

    private void Close()
    {
        Forget();
        _provider.Release(_location, _resource);
    }

    private void Forget()
    {
        if (s_open.GetValueOrDefault(_location) == this) s_open.Remove(_location);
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
