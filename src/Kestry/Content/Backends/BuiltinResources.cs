namespace Kestry.Assets;

/// <summary>Loads assets from the app's own content, by their paths below a folder.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class BuiltinResources(string path) : AssetResources
{
    private readonly Dictionary<string, ResourceRequest> _loadOperations = [];

    public string Path { get; } = path;
    /// <summary>The load operations by key. All handles with the same key share one.</summary>
    public IDictionary<string, ResourceRequest> LoadOperations => _loadOperations;

    protected override IAssetHandle<T> CreateHandle<T>(string key) => new BuiltinAssetHandle<T>(this, key);
    protected override IAssetHandle CreateHandle(string key, Type? type) =>
        new BuiltinAssetHandle<EngineObject>(this, key, type);
    protected override void Forget(string key) => _loadOperations.Remove(key);
}

public sealed class BuiltinResourcesAsset : AssetResourcesAsset
{
    [Authored] private string _path = "";

    protected override AssetResources Create() => new BuiltinResources(_path);
}

public sealed class BuiltinAssetHandle<T>(BuiltinResources resources, string key, Type? type = null)
    : AssetHandle<T, BuiltinResources>(resources, key, type) where T : EngineObject
{
    private ResourceRequest? _loadOperation;

    private string ResourcePath => Path.Combine(Resources.Path, Path.ChangeExtension(Key, null));

    public override void Load()
    {
        if (!CheckUsable() || _loadOperation is not null) return;
        if (IsLoaded)
        {
            Log.Warning($"Handle is already loaded (Key=\"{Key}\").");
            return;
        }
        if (!Resources.LoadOperations.TryGetValue(Key, out var operation))
            Resources.LoadOperations[Key] = operation = Engine.Resources.LoadAsync(ResourcePath, typeof(T));
        _loadOperation = operation;
        operation.Completed += OnCompleted;
    }

    public override void Unload()
    {
        if (!CheckUsable()) return;
        if (!IsLoaded && _loadOperation is null)
        {
            Log.Warning($"Handle is already unloaded (Key=\"{Key}\").");
            return;
        }
        StopLoading();
        Asset = null;
        if (IsLoaded) OnUnloaded();
    }

    protected override string AssetPathToKey(string path)
    {
        if (Resources.Path.Length == 0) return path;
        int position = path.IndexOf(Resources.Path, StringComparison.Ordinal);
        int start = position + Resources.Path.Length + 1;
        return position >= 0 && start < path.Length ? path[start..] : "";
    }

    protected override void StopLoading()
    {
        _loadOperation?.Completed -= OnCompleted;
        _loadOperation = null;
    }

    private void OnCompleted()
    {
        // Other assets complete in the same frame, and one of their event handlers may have cancelled this load.
        if (_loadOperation is null) return;
        var loaded = _loadOperation.Asset;
        _loadOperation = null;
        if (ConvertAsset(loaded) is { } asset)
        {
            Asset = asset;
            OnLoaded();
            return;
        }
        Dispose();
        AssetExceptions.Handle(loaded is null
            ? new IndexOutOfRangeException($"Resources does not contain the requested key (\"{ResourcePath}\").")
            : new InvalidCastException($"Loaded asset type mismatch (Expected: \"{typeof(T).Name}\")."));
    }
}
