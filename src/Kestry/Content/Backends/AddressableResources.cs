namespace Kestry.Assets;

/// <summary>Assets by the keys of the catalogue. Each handle's own hold keeps the asset, so nothing else is unloaded.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class AddressableResources : AssetResources
{
    protected override IAssetHandle<T> CreateHandle<T>(string key) => new AddressableAssetHandle<T>(this, key);
    protected override IAssetHandle CreateHandle(string key, Type? type) => new AddressableAssetHandle<EngineObject>(this, key, type);
    protected override void Unload(EngineObject? asset) { }
}

public sealed class AddressableResourcesAsset : AssetResourcesAsset
{
    protected override AssetResources Create() => new AddressableResources();
}

/// <summary>Labels that the catalogue is to know.</summary>
public sealed class AddressableSettingsAsset : SettingsAsset
{
    [Authored] private List<string> _labels = [];

    public IReadOnlyList<string> Labels => _labels;
}

/// <summary>
/// Makes copies without being loaded itself. An unloading asked for while something is under way happens when all of that has come; the copies stay
/// until the handle is disposed.
/// </summary>
public sealed class AddressableAssetHandle<T>(AddressableResources resources, string key, Type? type = null) : AssetHandle<T, AddressableResources>(resources, key, type) where T : EngineObject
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
        bool isStillHere = _unloadCalled && IsLoaded;        // it was to go as soon as its copies have come
        _unloadCalled = false;
        if (LoadOperationInProgress || isStillHere) return;
        if (IsLoaded)
        {
            Log.Warning($"Handle is already loaded (Key=\"{Key}\").");
            return;
        }
        _loadOperation = Engine.Content.Load<T>(Key);
        _loadOperation.Completed += OnLoadCompleted;
    }

    public override void Unload()
    {
        if (!CheckUsable()) return;
        if (AsyncProcessInProgress) _unloadCalled = true;
        else UnloadNow();
    }

    /// <summary>Copies come by <see cref="InstantiateAsync"/> only.</summary>
    public override T? Instantiate() => null;

    /// <summary>Null, and a callback with null at once, when it is disposed.</summary>
    public Handle<SceneObject>? InstantiateAsync(Action<SceneObject?>? instantiateComplete = null)
    {
        if (IsDisposed)
        {
            Log.Warning($"A copy was asked of a disposed handle (Key=\"{Key}\"): none will come");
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
        if (IsLoaded) UnloadNow();                          // copies under way do not hold that up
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
            // Nobody would end a copy that comes after the end.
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
