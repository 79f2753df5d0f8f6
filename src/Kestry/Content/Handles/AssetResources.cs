namespace Kestry.Assets;

/// <summary>Creates asset handles, and counts how many of them use the asset of each key.</summary>
/// <remarks>The asset is unloaded together with the last handle.</remarks>
public abstract class AssetResources : IAssetResources
{
    private readonly Dictionary<string, AssetHandleCollection> _handleCollections = [];
    private readonly Dictionary<string, EngineObject?> _assetsMap = [];
    private readonly Dictionary<string, int> _referenceCounts = [];

    public virtual IAssetHandle<T>? GetHandle<T>(string key) where T : EngineObject =>
        (IAssetHandle<T>?)Register(CreateHandle<T>(key));
    public virtual IAssetHandle? GetHandle(string key, Type? type) => Register(CreateHandle(key, type));

    protected abstract IAssetHandle<T>? CreateHandle<T>(string key) where T : EngineObject;
    protected abstract IAssetHandle? CreateHandle(string key, Type? type);

    private IAssetHandle? Register(IAssetHandle? handle)
    {
        if (handle is null)
        {
            AssetExceptions.Handle(new ArgumentNullException(null, "handle is null."));
            return null;
        }
        // Subscribe before any other code, so that these handlers are called first.
        handle.Disposed += OnDisposed;
        handle.Loaded += OnLoaded;
        handle.Unloaded += OnUnloaded;
        if (!_handleCollections.TryGetValue(handle.Key, out var others)) _handleCollections[handle.Key] = others = [];
        others.Add(handle);
        return handle;
    }

    protected virtual void OnLoaded(IAssetHandle handle)
    {
        if (_referenceCounts.TryGetValue(handle.Key, out int count)) _referenceCounts[handle.Key] = count + 1;
        else (_assetsMap[handle.Key], _referenceCounts[handle.Key]) = (handle.Asset, 1);
    }

    protected virtual void OnUnloaded(IAssetHandle handle)
    {
        if (!_referenceCounts.TryGetValue(handle.Key, out int count)) return;
        if (count > 1)
        {
            _referenceCounts[handle.Key] = count - 1;
            return;
        }
        _assetsMap.Remove(handle.Key, out var asset);
        _referenceCounts.Remove(handle.Key);
        Forget(handle.Key);
        Unload(asset is Component component ? component.Object : asset);
    }

    protected virtual void OnDisposed(IAssetHandle handle)
    {
        if (!_handleCollections.TryGetValue(handle.Key, out var others)) return;
        others.Remove(handle);
        if (others.Count == 0) _handleCollections.Remove(handle.Key);
        if (_handleCollections.Count == 0) OnCleared();
    }

    /// <summary>
    /// Called when the last handle with this key has unloaded its asset. Overrides remove the old load operation, so
    /// that the next handle starts a new one.
    /// </summary>
    protected virtual void Forget(string key) { }

    // Templates are not unloaded: scenes may still contain copies of them.
    protected virtual void Unload(EngineObject? asset)
    {
        if (asset != null && asset is not SceneObject) Resources.Unload(asset);
    }

    /// <summary>Called when all handles have been disposed.</summary>
    protected virtual void OnCleared()
    {
        Resources.UnloadUnused();
        GC.Collect();
    }
}

/// <summary>An <see cref="AssetResources"/> to which objects in scenes can refer.</summary>
public abstract class AssetResourcesAsset : SettingsAsset, IAssetResources
{
    private AssetResources? _resources;

    public IAssetHandle<T>? GetHandle<T>(string key) where T : EngineObject => _resources?.GetHandle<T>(key);
    public IAssetHandle? GetHandle(string key, Type? type) => _resources?.GetHandle(key, type);

    protected abstract AssetResources Create();

    protected override void OnEnabled() => _resources = Create();
    protected override void OnDisabled() => _resources = null;
}
