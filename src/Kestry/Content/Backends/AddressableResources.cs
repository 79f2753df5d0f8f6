namespace Kestry.Assets;

/// <summary>
/// Loads assets by their keys in the catalogue. Each handle releases its own reference to the asset, so
/// <see cref="Unload"/> does nothing.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AddressableResources : AssetResources
{
    protected override IAssetHandle<T> CreateHandle<T>(string key) => new AddressableAssetHandle<T>(this, key);
    protected override IAssetHandle CreateHandle(string key, Type? type) =>
        new AddressableAssetHandle<EngineObject>(this, key, type);
    protected override void Unload(EngineObject? asset) { }
}

public sealed class AddressableResourcesAsset : AssetResourcesAsset
{
    protected override AssetResources Create() => new AddressableResources();
}

/// <summary>Lists labels of the content catalogue. Each label is a key that stands for several assets.</summary>
public sealed class AddressableSettingsAsset : SettingsAsset
{
    [Authored] private List<string> _labels = [];

    public IReadOnlyList<string> Labels => _labels;
}

/// <summary>
/// Loads an asset. Can also create copies of the asset while it is not loaded: see <see cref="InstantiateAsync"/>.
/// </summary>
/// <remarks>Each copy exists until it is destroyed or the handle is disposed.</remarks>
public sealed class AddressableAssetHandle<T>(AddressableResources resources, string key, Type? type = null)
    : AssetHandle<T, AddressableResources>(resources, key, type) where T : EngineObject
{
    private readonly List<Handle<SceneObject>> _instantiateOperations = [];
    private Handle<T>? _loadOperation;
    private bool _unloadCalled;

    private bool LoadOperationInProgress => _loadOperation is { IsDone: false };
    public bool AsyncProcessInProgress => LoadOperationInProgress || _instantiateOperations.Count > 0;
    protected override bool DestroyAllOnUnload => false;

    public override void Load()
    {
        if (!CheckUsable()) return;
        // True if Unload() was called, but is still waiting until all copies have finished loading.
        bool isStillLoaded = _unloadCalled && IsLoaded;
        _unloadCalled = false;
        if (LoadOperationInProgress || isStillLoaded) return;
        if (IsLoaded)
        {
            Log.Warning($"Handle is already loaded (Key=\"{Key}\").");
            return;
        }
        _loadOperation = Engine.Content.Load<T>(Key);
        _loadOperation.Completed += OnLoadCompleted;
    }

    /// <summary>Unloads the asset as soon as the asset and all its copies have finished loading.</summary>
    public override void Unload()
    {
        if (!CheckUsable()) return;
        if (AsyncProcessInProgress) _unloadCalled = true;
        else UnloadNow();
    }

    /// <summary>Always null: this handle only supports <see cref="InstantiateAsync"/>.</summary>
    public override T? Instantiate() => null;

    /// <summary>
    /// Creates a copy of the asset, and passes it to the callback. If the handle has already been disposed, the
    /// callback receives null, and the method returns null.
    /// </summary>
    public Handle<SceneObject>? InstantiateAsync(Action<SceneObject?>? instantiateComplete = null)
    {
        if (IsDisposed)
        {
            Log.Warning($"A disposed handle can't create copies (Key=\"{Key}\")");
            Guard.Raise(instantiateComplete, null);
            return null;
        }
        var operation = Engine.Content.Instantiate(Key);
        _instantiateOperations.Add(operation);
        operation.Completed += done =>
        {
            OnInstantiated(done);
            Guard.Raise(instantiateComplete, done.Result);
        };
        return operation;
    }

    public void Destroy(SceneObject? target)
    {
        if (target != null && Instances.Remove(target)) Engine.Content.ReleaseInstance(target);
    }

    public void DestroyAll() => DestroyAll(Instances);

    protected override void DestroyAll(List<EngineObject> instances)
    {
        foreach (var instance in instances) Engine.Content.ReleaseInstance((SceneObject)instance);
        instances.Clear();
    }

    protected override void OnDisposed()
    {
        // Unload() would wait for copies that are still loading, but UnloadNow() doesn't.
        if (IsLoaded) UnloadNow();
        Release();
        base.OnDisposed();
        DestroyAll();
    }

    protected override string AssetPathToKey(string path) => path;

    private void OnLoadCompleted(Handle<T> done)
    {
        if (_unloadCalled)
        {
            Release();
            FinishUnload();
            return;
        }
        if (done.Result is { } asset)
        {
            Asset = asset;
            OnLoaded();
            return;
        }
        Release();
        Dispose();
        AssetExceptions.Handle(new IndexOutOfRangeException($"The content does not contain the requested key (\"{Key}\")."));
    }

    private void OnInstantiated(Handle<SceneObject> done)
    {
        _instantiateOperations.Remove(done);
        if (done.Error is { } error) Log.Exception(error);
        if (done.Result is { } instance)
        {
            // If the handle was disposed while this copy was loading, nothing else would destroy the copy.
            if (IsDisposed) Engine.Content.ReleaseInstance(instance);
            else Instances.Add(instance);
        }
        FinishUnload();
    }

    private void FinishUnload()
    {
        if (_unloadCalled && !IsDisposed && !AsyncProcessInProgress) UnloadNow();
    }

    private void UnloadNow()
    {
        Release();
        Asset = null;
        _unloadCalled = false;
        OnUnloaded();
    }

    private void Release()
    {
        _loadOperation?.Release();
        _loadOperation = null;
    }
}
