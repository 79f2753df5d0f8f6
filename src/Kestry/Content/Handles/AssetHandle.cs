namespace Kestry.Assets;

/// <summary>Base class of asset handles. Derived classes load and unload the asset.</summary>
public abstract class AssetHandle<TAsset, TResources> : IAssetHandle<TAsset>
    where TAsset : EngineObject
    where TResources : AssetResources
{
    private readonly string _key = "";
    private Action<IAssetHandle>? _loaded, _unloaded, _disposed;
    private Action<IAssetHandle<TAsset>>? _loadedGeneric, _unloadedGeneric;
    private AssetHandleCollection? _dependencies;

    protected AssetHandle(TResources resources, string key, Type? type = null)
    {
        Resources = resources;
        Type = type ?? typeof(TAsset);
        if (resources is null || key is null)
            AssetExceptions.Handle(new ArgumentNullException(resources is null ? nameof(resources) : nameof(key)));
        else
            _key = key;
    }

    public event Action<IAssetHandle<TAsset>>? Loaded
    {
        add => _loadedGeneric += value;
        remove => _loadedGeneric -= value;
    }

    public event Action<IAssetHandle<TAsset>>? Unloaded
    {
        add => _unloadedGeneric += value;
        remove => _unloadedGeneric -= value;
    }

    public event Action<IAssetHandle>? Disposed { add => _disposed += value; remove => _disposed -= value; }
    event Action<IAssetHandle>? IAssetHandle.Loaded { add => _loaded += value; remove => _loaded -= value; }
    event Action<IAssetHandle>? IAssetHandle.Unloaded { add => _unloaded += value; remove => _unloaded -= value; }

    protected TResources Resources { get; }
    /// <summary>The copies that this handle has created.</summary>
    protected List<EngineObject> Instances { get; } = [];

    public string Key => _key;
    public Type Type { get; }
    public TAsset? Asset { get; protected set; }
    EngineObject? IAssetHandle.Asset => Asset;
    public bool IsLoaded { get; private set; }
    public bool IsDisposed { get; private set; }

    /// <summary>Whether unloading the asset destroys its copies.</summary>
    protected virtual bool DestroyAllOnUnload => true;

    // ---- Loading ----

    public abstract void Load();
    public abstract void Unload();
    /// <summary>Cancels a load operation that is still running.</summary>
    protected virtual void StopLoading() { }
    /// <summary>Converts the path of a dependency to the key with which this dependency is loaded.</summary>
    protected abstract string AssetPathToKey(string path);

    /// <summary>Derived classes call this after setting <see cref="Asset"/>.</summary>
    protected virtual void OnLoaded()
    {
        IsLoaded = true;
        // The old dependencies still exist if the asset was loaded again without being unloaded.
        _dependencies?.Dispose();
        _dependencies = GetDependencies(Asset, Resources, AssetPathToKey);
        _dependencies?.Load();
        Guard.Raise(_loaded, this);
        Guard.Raise(_loadedGeneric, this);
    }

    /// <summary>Derived classes call this after setting <see cref="Asset"/> to null.</summary>
    protected virtual void OnUnloaded()
    {
        IsLoaded = false;
        if (DestroyAllOnUnload) DestroyAll(Instances);
        // OnLoaded() creates new dependencies if the asset is loaded again.
        _dependencies?.Dispose();
        _dependencies = null;
        Guard.Raise(_unloaded, this);
        Guard.Raise(_unloadedGeneric, this);
    }

    /// <summary>Reports an error and returns false if the handle is disposed.</summary>
    protected bool CheckUsable()
    {
        if (IsDisposed) AssetExceptions.Handle(new ObjectDisposedException(null, $"Handle has already been disposed (Key=\"{Key}\")."));
        return !IsDisposed;
    }

    /// <summary>
    /// Converts a loaded asset to the type of this handle: a template to one of its components, or a component to its
    /// template.
    /// </summary>
    protected static TAsset? ConvertAsset(object? loaded) =>
        loaded as TAsset ?? (loaded as SceneObject)?.Get<TAsset>() ?? (loaded as Component)?.Object as TAsset;

    // ---- Copies ----

    public virtual TAsset? Instantiate()
    {
        if (Asset == null)
        {
            AssetExceptions.Handle(new ArgumentNullException(null, "Instantiation failed (asset is null)."));
            return null;
        }
        var instance = Objects.Copy(Asset);
        Instances.Add(instance);
        return instance;
    }

    protected virtual void DestroyAll(List<EngineObject> instances)
    {
        foreach (var instance in instances)
            if (instance != null) Objects.Destroy(instance is Component component ? component.Object : instance);
        instances.Clear();
    }

    // ---- Disposal ----

    public void Dispose()
    {
        if (!CheckUsable()) return;
        if (IsLoaded) Unload();
        OnDisposed();
        GC.SuppressFinalize(this);
    }

    protected virtual void OnDisposed()
    {
        IsDisposed = true;
        StopLoading();
        Guard.Raise(_disposed, this);
        _disposed = _loaded = _unloaded = null;
        _loadedGeneric = _unloadedGeneric = null;
    }

    // ---- Dependencies ----

    private static AssetHandleCollection? GetDependencies(
        TAsset? asset, IAssetResources resources, Func<string, string> getAssetKey)
    {
        if (asset == null) AssetExceptions.Handle(new ArgumentNullException(null, "asset is null."));
        return (asset as SceneObject)?.Get<AssetDependencies>()?.GetAssetHandles(resources, getAssetKey);
    }
}
