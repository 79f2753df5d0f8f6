using Kestry.Proxies.States;
using Kestry.States;
using Kestry.Tagging;

namespace Kestry.Proxies;

/// <summary>
/// A proxy that carries out one request at a time, such as loading its asset or saving its data. Further requests wait
/// in a queue.
/// </summary>
/// <remarks>
/// A repeated request is only queued once. Each request removes the opposite one: for example, <c>Activate</c> removes
/// <c>Deactivate</c>.
/// </remarks>
/// <typeparam name="T">Type of the saved data.</typeparam>
public abstract class ObjectProxy<T> : ObjectProxy where T : ObjectProxyData, new()
{
    // Seconds until the next attempt if an asset could not be loaded. The delay is doubled after each attempt.
    private const double MinRetryDelay = 10, MaxRetryDelay = 300;

    [Authored] private AssetReference? _assetReference = null;
    [Authored] private T _data = new();
    [Authored] private GameObjectTags? _tags = null;

    private readonly StateMachine _stateMachine = new();
    private readonly List<ObjectProxyState> _stateQueue = [];
    private ObjectProxyState? _idleState, _activatingState, _deactivatingState;
    private ObjectProxyState? _loadingAssetsState, _loadingDataState, _savingDataState, _unloadingAssetsState;
    private Vector3? _authoredScale;
    private bool _isInitialized, _isDataRead, _isDataLocked, _hasFailed;
    private double _retryDelay, _nextAttemptTime;

    public T Data { get => _data; set => _data = value; }
    public StateMachine StateMachine => _stateMachine;
    public override Type DataType => typeof(T);
    public override GameObjectTags? Tags { get => _tags.OrNull(); set => _tags = value; }
    public override Box Bounds => _data.Bounds;
    /// <summary>If false, the saved data of this object is ignored, and not loaded.</summary>
    /// <remarks>Derived classes can override this.</remarks>
    public virtual bool IsPresentable => true;

    public override bool HasFailed => _hasFailed;
    public override bool IsStored => _data.SerializeData;
    public override bool IsAwaitingData => !_isDataRead && (_isInitialized || _data.SerializeData && IsPresentable);
    public override bool IsLoading => _stateMachine.State is LoadingAssetsState;
    public override bool IsUnloading => _stateMachine.State is UnloadingAssetsState || IsQueued(_unloadingAssetsState);
    public override bool IsSaving => _stateMachine.State is SavingDataState || IsQueued(_savingDataState);
    /// <summary>False while the saved data is unknown: it has not been read yet, or its file is locked.</summary>
    /// <remarks>Writing would then overwrite it.</remarks>
    internal bool MayWriteData => !IsAwaitingData && !_isDataLocked;

    // Content can set the asset reference in _assetReference or in _data. Copy it, so that both contain it.
    protected override void OnFieldsRestored()
    {
        _assetReference = _data.AssetReference ?? _assetReference;
        _data.AssetReference = _assetReference;
    }

    protected override void OnDestroyed()
    {
        _stateQueue.Clear();
        _stateMachine.SetAutoUpdateEnabled(false);
    }

    // ---- The asset ----

    public override AssetReference? AssetReference
    {
        get => _assetReference;
        set
        {
            if (!string.IsNullOrEmpty(value?.AssetGUID)) SetAssetReference(value);
        }
    }

    public override void SetAssetReference(AssetReference reference)
    {
        ArgumentNullException.ThrowIfNull(reference);
        _assetReference = _data.AssetReference = reference;
        (_hasFailed, _retryDelay, _nextAttemptTime) = (false, 0, 0);
        foreach (var state in _stateMachine.States)
            if (state is ObjectProxyState proxyState) proxyState.AssetReference = reference;
    }

    /// <summary>Called when the asset has been loaded. Overrides have to call the base method first.</summary>
    protected virtual void OnInstanceCreated(object instance)
    {
        AssetInstance = instance;
        foreach (var state in (ObjectProxyState?[])[_activatingState, _deactivatingState, _unloadingAssetsState])
            if (state is not null) state.AssetInstance = instance;
    }

    // ---- Requests ----

    public override void LoadAssets()
    {
        Initialize();
        Enqueue(_loadingAssetsState!);
    }

    public override void Activate()
    {
        Initialize();
        Enqueue(_activatingState!);
    }

    // Before the first request has called Initialize, nothing is loaded, so there is nothing to hide or unload.
    public override void Deactivate()
    {
        if (_isInitialized) Enqueue(_deactivatingState!);
    }

    public override void UnloadAssets()
    {
        if (_isInitialized) Enqueue(_unloadingAssetsState!);
    }

    public override void LoadData(string path)
    {
        ArgumentNullException.ThrowIfNull(path);
        if (!IsPresentable || !_data.SerializeData) return;
        Initialize();
        Enqueue(_loadingDataState!);
    }

    public override void SaveData(string path)
    {
        ArgumentNullException.ThrowIfNull(path);
        if (!_data.SerializeData) return;
        Initialize();
        SetSaveData();
        Enqueue(_savingDataState!);
        // Write the data now, in case the app quits while the request to save is still queued.
        if (IsQueued(_savingDataState) && MayWriteData) RecordFiles.Write(path, _data);
    }

    public override void DeleteData(string path)
    {
        ArgumentNullException.ThrowIfNull(path);
        // Otherwise, a queued request to save would create the file again after it has been deleted.
        if (_savingDataState is not null) _stateQueue.Remove(_savingDataState);
        Scribe.Delete(path);
    }

    public override void SetSaveData()
    {
        _data.Bounds = Bounds;
        _data.ID = ID;
        _data.Name = Name;
        _data.Position = Transform.LocalPosition;
        _data.Rotation = Transform.LocalEuler;
        _data.Scale = Transform.LocalScale;
        if (Tags is { } tags) _data.Tags = tags.ToStrings();
    }

    internal void OnDataRead(T? record, bool isLocked)
    {
        _isDataRead = true;
        _isDataLocked = isLocked;
        if (record is null) return;
        if (!record.IsPlausible(_authoredScale))
        {
            Log.Warning($"The saved position, rotation or scale of \"{Name}\" is invalid. The object is reset", this);
            return;
        }
        // The file may be damaged, but these two values are known: the file was found by this ID, and it is only read
        // if SerializeData is true.
        (record.ID, record.SerializeData) = (ID, true);
        _data = record;
        var stored = record.AssetReference;
        bool isValid = stored is { AssetGUID.Length: > 0 } && (_assetReference is null || Content.Has(stored));
        if (isValid) SetAssetReference(stored!);
        else record.AssetReference = _assetReference;        // a damaged file may refer to an asset that does not exist
        if (record.Name is { } name) Name = name;
        Transform.LocalPosition = record.Position;
        Transform.LocalEuler = record.Rotation;
        Transform.LocalScale = record.Scale;
        if (record.Tags is { } tags) Tags?.FromStrings(tags);
        OnRecordRead();
    }

    /// <summary>Called after the saved data has been applied to the object.</summary>
    protected virtual void OnRecordRead() { }

    // ---- Request queue ----

    public override void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        if (!IsMadeFromRecord) _authoredScale = Transform.LocalScale;
        _activatingState = CreateActivatingState(ProxyStateNames.Activating);
        _deactivatingState = CreateDeactivatingState(ProxyStateNames.Deactivating);
        _idleState = CreateIdleState(ProxyStateNames.Idle);
        _loadingAssetsState = CreateLoadingAssetsState(ProxyStateNames.LoadingAssets);
        _loadingDataState = CreateLoadingDataState(ProxyStateNames.LoadingData);
        _savingDataState = CreateSavingDataState(ProxyStateNames.SavingData);
        _unloadingAssetsState = CreateUnloadingAssetsState(ProxyStateNames.UnloadingAssets);
        ObjectProxyState[] states =
        [
            _idleState, _activatingState, _deactivatingState,
            _loadingAssetsState, _loadingDataState, _savingDataState, _unloadingAssetsState
        ];
        foreach (var state in states)
        {
            state.StateMachine = _stateMachine;
            state.AssetReference = _assetReference;
            _stateMachine.Add(state);
        }
        _stateMachine.SetState(ProxyStateNames.Idle);
        _stateMachine.Name = Name;
        _stateMachine.StateExited += OnStateExited;
        _isDataRead = !IsPresentable || !_data.SerializeData;
        LoadData();
    }

    protected virtual ActivatingState CreateActivatingState(string name) => new(name);
    protected virtual IdleState CreateIdleState(string name) => new(name);
    protected virtual DeactivatingState CreateDeactivatingState(string name) => new(name);
    protected virtual LoadingAssetsState CreateLoadingAssetsState(string name) => new(name);
    protected virtual LoadingDataState CreateLoadingDataState(string name) =>
        new LoadingDataState<T>(name, this, ObjectProxyData.GetFilePath(ID));
    protected virtual SavingDataState CreateSavingDataState(string name) =>
        new SavingDataState<T>(name, this, ObjectProxyData.GetFilePath(ID));
    protected virtual UnloadingAssetsState CreateUnloadingAssetsState(string name) => new(name);

    private bool IsQueued(ObjectProxyState? state) => state is not null && _stateQueue.Contains(state);

    private void Enqueue(ObjectProxyState state)
    {
        if (GetOpposite(state) is { } opposite) _stateQueue.Remove(opposite);
        if (!_stateQueue.Contains(state)) _stateQueue.Add(state);
        ProcessQueue();
    }

    private ObjectProxyState? GetOpposite(ObjectProxyState state)
    {
        if (state == _loadingAssetsState) return _unloadingAssetsState;
        if (state == _unloadingAssetsState) return _loadingAssetsState;
        if (state == _activatingState) return _deactivatingState;
        return state == _deactivatingState ? _activatingState : null;
    }

    private void ProcessQueue()
    {
        while (_stateQueue.Count > 0 && _stateMachine.State == _idleState)
        {
            var next = _stateQueue[0];
            _stateQueue.RemoveAt(0);
            if (!IsDue(next)) continue;
            if (next == _loadingAssetsState) next.AssetInstance = AssetInstance;
            _stateMachine.SetState(next.Name);
        }
    }

    private bool IsDue(ObjectProxyState request) =>
        request == _activatingState ? IsLoaded && !IsActive
        : request == _deactivatingState ? IsLoaded && IsActive
        : request == _loadingAssetsState ? !IsLoaded && Clock.UnscaledTime >= _nextAttemptTime
        : request != _unloadingAssetsState || IsLoaded;

    private void OnStateExited(IState state)
    {
        // The idle state only ends when ProcessQueue starts the next request, so there is nothing else to do here.
        if (state == _idleState) return;
        if (state == _activatingState)
        {
            IsActive = true;
            OnActivated();
        }
        else if (state == _deactivatingState || state == _unloadingAssetsState) IsActive = false;
        else if (state == _loadingAssetsState) OnLoadingEnded();
        _stateMachine.SetState(ProxyStateNames.Idle);
        ProcessQueue();
    }

    private void OnLoadingEnded()
    {
        _hasFailed = !IsLoaded;
        _retryDelay = _hasFailed ? Math.Clamp(_retryDelay * 2, MinRetryDelay, MaxRetryDelay) : 0;
        _nextAttemptTime = Clock.UnscaledTime + _retryDelay;
    }

    /// <summary>Handles the end of a loading state.</summary>
    /// <remarks>Subclasses subscribe this method to the <c>Exited</c> event of the state.</remarks>
    protected void OnLoadingAssetsStateExited(IState state)
    {
        ArgumentNullException.ThrowIfNull(state);
        // Guard.Run catches exceptions: even if the instance can't be set up completely, the proxy has to process its
        // next request.
        if (state is LoadingAssetsState { AssetInstance: { } instance }) Guard.Run(OnInstanceCreated, instance, this);
    }

    /// <summary>
    /// Called when the state in which assets are unloaded has ended. Subclasses subscribe this method to the
    /// <c>Exited</c> event of that state.
    /// </summary>
    protected void OnUnloadingAssetsStateExited(IState state)
    {
        ArgumentNullException.ThrowIfNull(state);
        AssetInstance = null;
        OnUnload();
    }
}
