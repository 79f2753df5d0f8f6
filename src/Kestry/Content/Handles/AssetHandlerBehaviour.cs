namespace Kestry.Assets;

/// <remarks>Not used by this app.</remarks>
public abstract class AssetHandlerBehaviour : Component
{
    [Authored] protected AssetResourcesAsset? _resources = null;
    [Authored] protected string _key = "";
    [Authored] protected bool _loadOnEnable = true;
    [Authored] protected bool _unloadOnDisable = true;

    /// <summary>Has to be called after <see cref="_key"/> has changed.</summary>
    /// <remarks>If the previous asset was loaded, the new one is loaded, too.</remarks>
    public abstract void RefreshHandle();
}

/// <summary>
/// Base class for components that need an asset. By default, the asset is loaded when the component is enabled, and
/// unloaded when it is disabled.
/// </summary>
public abstract class AssetHandlerBehaviour<T> : AssetHandlerBehaviour, IAssetHandler where T : EngineObject
{
    private IAssetHandle<T>? _assetHandle;

    public IAssetHandle<T>? AssetHandle
    {
        get => _assetHandle;
        set => SetHandle(value);
    }

    /// <summary>Called with the asset when it has been loaded, and with null when it has been unloaded.</summary>
    protected abstract void HandleAsset(T? asset);

    public void Load() => _assetHandle?.Load();
    public void Unload() => _assetHandle?.Unload();

    public override void RefreshHandle()
    {
        if (_resources == null || string.IsNullOrEmpty(_key) || _resources.GetHandle<T>(_key) is not { } newHandle)
            return;
        bool shouldLoad = _assetHandle is { IsLoaded: true } || IsActiveAndEnabled && _loadOnEnable;
        SetHandle(newHandle);
        if (shouldLoad) newHandle.Load();
    }

    public virtual void Handle(IAssetHandle handle)
    {
        if (handle is not null) HandleAsset(_assetHandle?.Asset);
    }

    public virtual void Handle(IAssetHandle<T> handle)
    {
        if (handle is not null) HandleAsset(handle.Asset);
    }

    protected override void OnWake() => RefreshHandle();

    protected override void OnEnabled()
    {
        if (_loadOnEnable && _assetHandle is { IsLoaded: false }) Load();
    }

    protected override void OnDisabled()
    {
        if (_unloadOnDisable) Unload();
    }

    protected override void OnDestroyed() => SetHandle(null);

    private void SetHandle(IAssetHandle<T>? handle)
    {
        if (ReferenceEquals(handle, _assetHandle)) return;
        if (_assetHandle is { } old)
        {
            old.Loaded -= Handle;
            old.Unloaded -= Handle;
            old.Dispose();
        }
        _assetHandle = handle;
        if (handle is null) return;
        handle.Loaded += Handle;
        handle.Unloaded += Handle;
        handle.Disposed += _ => _assetHandle = null;         // a handle whose asset is missing disposes itself
        Handle(handle);
    }
}
