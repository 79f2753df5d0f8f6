using Kestry.Cameras;
using Kestry.Core;
using Kestry.Proxies;
using Kestry.Tagging;

namespace Kestry.Theatre;

/// <summary>
/// A level that consists of groups of objects (compositions). Objects are loaded when the player is near.
/// </summary>
/// <remarks>
/// Raises <see cref="Loaded"/> when the objects near the player's start position have been loaded. Saves what the
/// player has changed.
/// </remarks>
public partial class Stage : Component, IStage, IStageSerializable
{
    /// <summary>Seconds after which the stage counts as loaded, even if objects are still missing.</summary>
    private const float LoadingTimeout = 30;

    /// <summary>
    /// The scene to which each stage and each object of this session belongs. The keys are the names of stages and the
    /// IDs of objects. Used to find duplicates.
    /// </summary>
    private static readonly Dictionary<object, string> s_scenes = [];

    [Authored] private List<StageComposition> _stageCompositions = [];

    private readonly Listeners _loaded = new();
    private StageDataSerializer? _serializer;
    private StageData? _stageData;
    private List<ObjectProxy>? _savingProxies;
    private bool _isLoading, _hasLeft;
    private double _loadingEnd;

    static Stage() => Statics.Resetting += s_scenes.Clear;

    /// <summary>Raised once, when everything near the player has been loaded.</summary>
    /// <remarks>After that, or when the player leaves, all handlers are removed.</remarks>
    public event Action Loaded { add => _loaded.Add(value); remove => _loaded.Remove(value); }
    /// <summary>Raised when all objects have been saved after a call of <see cref="Save"/>.</summary>
    public event Action? SaveCompleted;

    /// <summary>True after <see cref="Loaded"/> has been raised.</summary>
    /// <remarks>Handlers that subscribe later are not called.</remarks>
    public bool IsLoaded { get; private set; }
    public IReadOnlyList<StageComposition> Compositions => _stageCompositions;

    public List<StageComposition> GetCompositionsWithTag(Tag tag)
    {
        var results = new List<StageComposition>();
        GetCompositionsWithTag(tag, results);
        return results;
    }

    /// <summary>Appends the compositions to the list without clearing it first.</summary>
    public void GetCompositionsWithTag(Tag tag, List<StageComposition> results) =>
        results.AddRange(_stageCompositions.Where(composition => composition.Tag == tag));

    // ---- Loading ----

    /// <summary>Called by the view after it has started to load the stage.</summary>
    public virtual void Initialize()
    {
        if (CameraManager.IsInstanceNull) return;
        PrepareTransition();
        // The stage has a camera of its own.
        if (CameraManager.Instance.MainCamera is { } main) main.Object.SetActive(false);
    }

    public virtual void Load(Vector3 startPosition)
    {
        foreach (var composition in _stageCompositions) composition.Load(startPosition);
        Load();
    }

    public virtual void Load()
    {
        foreach (var composition in _stageCompositions)
        {
            if (composition.SetupWarning is { } warning) Log.WarnOnce($"{Name}: {warning}");
            composition.Load();
            composition.Probe?.Object.SetActive(true);
        }
        if (_stageData is not null) Build(_stageData);
        if (_serializer is null)
        {
            CheckForDuplicates();
            _serializer = new StageDataSerializer();
            _serializer.ReadObjectComplete += OnDataRead;
            _serializer.Load(Object.Name);
        }
        (_isLoading, IsLoaded, _loadingEnd) = (true, false, Clock.UnscaledTime + LoadingTimeout);
    }

    /// <summary>
    /// Logs an error if a stage in another scene has the same name, or if an object there has the same ID. This happens
    /// when a stage is created by copying another one.
    /// </summary>
    private void CheckForDuplicates()
    {
        if (FindOtherScene(Name) is { } other)
            Log.Error($"{Name}: the stage of \"{other}\" has the same name, so objects that are added to one stage also appear in the other");
        var members = _stageCompositions.SelectMany(static composition => composition.ProxyGroup?.Members ?? []);
        foreach (var proxy in members)
        {
            if (IsMissing(proxy) || !proxy.IsStored || !proxy.HasID) continue;
            if (FindOtherScene(proxy.ID) is not { } otherScene) continue;
            Log.Error($"{proxy.Name}: an object in \"{otherScene}\" has the same \"_id\", so both will share one saved position");
            // If this stage is a copy, many of its objects have the same IDs as those in the original, but one error
            // message is enough.
            return;
        }
    }

    private string? FindOtherScene(object key)
    {
        var ownScene = Object.Scene?.Name ?? "";
        return s_scenes.TryAdd(key, ownScene) || s_scenes[key] == ownScene ? null : s_scenes[key];
    }

    private void OnDataRead()
    {
        _serializer!.ReadObjectComplete -= OnDataRead;
        var stored = _serializer.Data!;
        if (_stageData is not null) stored.Include(_stageData);
        _stageData = stored;
        if (!_hasLeft && !IsMissing(this)) Build(stored);
    }

    /// <summary>Creates the objects that were added in earlier sessions.</summary>
    /// <remarks>Each object reads its asset and position from its own file.</remarks>
    private void Build(StageData data)
    {
        foreach (var entry in data.Proxies ?? [])
        {
            if (entry?.ID is not { } id || !Guid.TryParse(id, out var guid)) continue;
            if (entry.GetProxyObjectType() is not { } type) continue;
            if (_stageCompositions.Exists(composition => composition.GetProxyByID(id) is not null)) continue;
            var proxy = (ObjectProxy)Objects.New("", Transform).Add(type);
            (proxy.ID, proxy.IsMadeFromRecord) = (guid, true);
            ForEachWithTag(TheatreTags.Prop, composition => composition.Add(proxy));
        }
    }

    protected override void LateUpdate()
    {
        if (_isLoading) UpdateLoading();
        UpdateTransition();
        UpdateSaving();
    }

    private void UpdateLoading()
    {
        // Called in each frame, because there is time for it while files are being read.
        bool isPreparing = Painter.Current.PrepareNext();
        if (IsSomethingLoading() || isPreparing)
        {
            if (Clock.UnscaledTime < _loadingEnd) return;
            Log.Error($"{Name}: not everything was loaded within {LoadingTimeout} s, but the game starts anyway");
        }
        (_isLoading, IsLoaded) = (false, true);
        _loaded.InvokeOnce();
    }

    private bool IsSomethingLoading()
    {
        if (_serializer!.IsReading) return true;
        foreach (var composition in _stageCompositions)
            if (composition.IsLoading) return true;
        return false;
    }

    // ---- Adding and removing objects ----

    public virtual void Add(ObjectProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(proxy);
        (_stageData ??= new()).Add(proxy);
        ForEachWithTag(TheatreTags.Prop, composition => composition.Add(proxy));
    }

    public virtual void Remove(ObjectProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(proxy);
        if (_stageData is null) return;
        _stageData.Remove(proxy);
        ForEachWithTag(TheatreTags.Prop, composition => composition.Remove(proxy));
    }

    private void ForEachWithTag(Tag tag, Action<StageComposition> action)
    {
        foreach (var composition in _stageCompositions)
            if (composition.Tag == tag) action(composition);
    }

    // ---- Saving ----

    public virtual void Save()
    {
        _savingProxies = [];
        foreach (var composition in _stageCompositions)
        {
            composition.Save();
            _savingProxies.AddRange(composition.ProxyGroup?.Members ?? []);
        }
        _serializer?.Save(_stageData ?? new(), Object.Name);
    }

    /// <summary>Raises <see cref="SaveCompleted"/> when all objects have been saved.</summary>
    /// <remarks>
    /// <see cref="StageUnloadOperation"/> also calls this method, because the stage itself is no longer updated after
    /// the player has left.
    /// </remarks>
    internal void UpdateSaving()
    {
        if (_savingProxies is not { } saving) return;
        while (saving.Count > 0 && (IsMissing(saving[^1]) || !saving[^1].IsSaving)) saving.RemoveAt(saving.Count - 1);
        if (saving.Count > 0) return;
        _savingProxies = null;
        Guard.Raise(SaveCompleted);
    }

    /// <summary>Saves if the app is closed during the game.</summary>
    protected override void OnQuit() => SaveIfActive();

    protected override void OnPaused(bool paused)
    {
        if (paused) SaveIfActive();
    }

    private void SaveIfActive()
    {
        if (_serializer is not null && !_hasLeft) Save();
    }

    // ---- Unloading ----

    public virtual StageUnloadOperation Unload()
    {
        _hasLeft = true;
        _isLoading = false;
        _loaded.Clear();
        CancelTransition();
        if (!CameraManager.IsInstanceNull && CameraManager.Instance.MainCamera is { } main) main.Object.SetActive(true);
        foreach (var composition in _stageCompositions) composition.Unload();
        if (CoreServices.Get<ITheatreService>() is { } theatre && ReferenceEquals(theatre.ActiveStage, this))
            theatre.ActiveStage = null;
        return new StageUnloadOperation(this);
    }
}
