namespace Kestry.Assets;

/// <summary>Loads assets from one bundle, which is opened when the first asset is needed.</summary>
public class BundleResources : AssetResources
{
    private readonly string _path = "";
    private readonly Dictionary<string, AssetRequest> _loadOperations = [];
    private Bundle? _assetBundle;
    private BundleRequest? _createOperation;

    public BundleResources(string path)
    {
        if (string.IsNullOrEmpty(path)) AssetExceptions.Handle(new ArgumentException("path is empty/null."));
        else _path = path;
    }

    /// <summary>Called for each asset that has been loaded from a bundle.</summary>
    public static IReadOnlyList<IAssetProcessor> AssetProcessors { get; set; } = [];

    /// <summary>Raised when the bundle has been opened, or with null if that failed.</summary>
    public event Action<Bundle?>? AssetBundleLoaded;

    public Bundle? AssetBundle => _assetBundle;
    public bool IsLoading => _createOperation is { IsDone: false };
    public IDictionary<string, AssetRequest> LoadOperations => _loadOperations;
    /// <summary>
    /// If false, assets that were loaded from the bundle can still be used after it has been unloaded.
    /// </summary>
    public bool DestroyAssetsOnUnload { private get; set; }

    protected override IAssetHandle<T> CreateHandle<T>(string key) => new BundleAssetHandle<T>(this, key);
    protected override IAssetHandle CreateHandle(string key, Type? type) =>
        new BundleAssetHandle<EngineObject>(this, key, type);

    public void Load()
    {
        if (_assetBundle is not null || IsLoading) return;
        if (AssetBundleUtility.GetLoadedByPath(_path) is { } open) OnBundleLoaded(open.Share());
        else CreateAssetBundle(_path);
    }

    public void Unload()
    {
        if (_assetBundle is not null) OnCleared();
    }

    protected virtual void CreateAssetBundle(string path)
    {
        var operation = _createOperation = AssetBundleUtility.LoadFromFileAsync(path);
        operation?.Completed += () =>
        {
            // No longer needed: Unload() was called while the bundle was being opened.
            if (_createOperation != operation) operation.Bundle?.Unload(objects: true);
            else OnCreated(operation.Bundle);
        };
    }

    protected override void Forget(string key) => _loadOperations.Remove(key);

    protected override void OnLoaded(IAssetHandle handle)
    {
        base.OnLoaded(handle);
        foreach (var processor in AssetProcessors) processor.Process(handle.Asset, _assetBundle);
    }

    protected override void OnCleared()
    {
        _assetBundle?.Unload(DestroyAssetsOnUnload);
        _loadOperations.Clear();
        _assetBundle = null;
        _createOperation = null;
        AssetBundleLoaded = null;
        base.OnCleared();
    }

    private void OnCreated(Bundle? bundle)
    {
        if (bundle is null) _createOperation = null;        // allows the next asset handle to open the bundle again
        OnBundleLoaded(bundle);
    }

    private void OnBundleLoaded(Bundle? bundle)
    {
        _assetBundle = bundle;
        Guard.Raise(AssetBundleLoaded, bundle);
    }
}

/// <remarks>Not used by this app.</remarks>
public sealed class BundleResourcesAsset : AssetResourcesAsset
{
    [Authored] private string _path = "";
    [Authored] private bool _destroyAssetsOnUnload = false;

    private BundleResources? _resources;

    public void Load() => _resources?.Load();
    public void Unload() => _resources?.Unload();

    protected override AssetResources Create()
    {
        var path = _path.Replace("[PersistentData]", App.PersistentFolder).Replace("[StreamingAssets]", App.PackagedFolder);
        return _resources = new BundleResources(path) { DestroyAssetsOnUnload = _destroyAssetsOnUnload };
    }
}

public sealed class BundleAssetHandle<T>(BundleResources resources, string key, Type? type = null)
    : AssetHandle<T, BundleResources>(resources, key, type) where T : EngineObject
{
    private AssetRequest? _loadOperation;
    private bool _isAwaitingBundle;

    public override void Load()
    {
        if (!CheckUsable()) return;
        if (IsLoaded) Log.Warning($"Handle is already loaded (Key=\"{Key}\").");
        else if (Resources.AssetBundle is not { } bundle) AwaitBundle();
        else if (_loadOperation is null) LoadFrom(bundle);
    }

    public override void Unload()
    {
        if (!CheckUsable()) return;
        if (!IsLoaded && _loadOperation is null && !_isAwaitingBundle)
        {
            Log.Warning($"Handle is already unloaded (Key=\"{Key}\").");
            return;
        }
        StopLoading();
        Asset = null;
        if (IsLoaded) OnUnloaded();
    }

    protected override string AssetPathToKey(string path) => path;

    private void AwaitBundle()
    {
        if (_isAwaitingBundle) return;
        _isAwaitingBundle = true;
        Resources.AssetBundleLoaded += OnBundleLoaded;
        if (!Resources.IsLoading) Resources.Load();
    }

    protected override void StopLoading()
    {
        StopAwaitingBundle();
        _loadOperation?.Completed -= OnCompleted;
        _loadOperation = null;
    }

    private void StopAwaitingBundle()
    {
        _isAwaitingBundle = false;
        Resources.AssetBundleLoaded -= OnBundleLoaded;
    }

    // If the bundle could not be opened, the asset stays unloaded. The log contains the reason.
    private void OnBundleLoaded(Bundle? bundle)
    {
        // This load was cancelled by an event handler of another asset handle.
        if (!_isAwaitingBundle) return;
        StopAwaitingBundle();
        if (bundle is not null) Load();
    }

    private void LoadFrom(Bundle bundle)
    {
        if (!bundle.Contains(Key))
        {
            Dispose();
            AssetExceptions.Handle(new IndexOutOfRangeException($"AssetBundle (\"{bundle.Name}\") does not contain key \"{Key}\"."));
            return;
        }
        if (!Resources.LoadOperations.TryGetValue(Key, out var operation))
            Resources.LoadOperations[Key] = operation = bundle.LoadWithSubAssets(Key, typeof(T));
        _loadOperation = operation;
        operation.Completed += OnCompleted;
    }

    private void OnCompleted()
    {
        if (_loadOperation is null) return;
        Asset = ConvertAsset(_loadOperation.Asset);
        _loadOperation = null;
        OnLoaded();
    }
}
