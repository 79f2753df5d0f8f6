using Kestry.Cameras;
using Kestry.Core;
using Kestry.Proxies;
using Kestry.Tagging;

namespace Kestry.Theatre;

/// <summary>
/// A place made of compositions of things that come and go with the view. It loads around a spot and tells when all stands there, stores what
/// the child has changed, and goes when the child leaves.
/// </summary>
public partial class Stage : Component, IStage, IStageSerializable
{
    /// <summary>Seconds after which a child is let in, whatever is still missing.</summary>
    private const float LongestLoading = 30;

    /// <summary>In which scene the stages and things of this run stood, by their names.</summary>
    private static readonly Dictionary<object, string> s_scenes = [];

    [Authored] private List<StageComposition> _stageCompositions = [];

    private readonly Listeners _loaded = new();
    private StageDataSerializer? _serializer;
    private StageData? _stageData;
    private List<ObjectProxy>? _savingProxies;
    private bool _isLoading, _hasLeft;
    private double _loadingEnd;

    static Stage() => Statics.Resetting += s_scenes.Clear;

    /// <summary>Once, when everything near stands. Then, and when the child leaves, all listeners are forgotten.</summary>
    public event Action Loaded { add => _loaded.Add(value); remove => _loaded.Remove(value); }
    /// <summary>All that the last <see cref="Save"/> asked for is written.</summary>
    public event Action? SaveCompleted;

    /// <summary><see cref="Loaded"/> was raised: who comes now has missed it.</summary>
    public bool IsLoaded { get; private set; }
    public IReadOnlyList<StageComposition> Compositions => _stageCompositions;

    public List<StageComposition> GetCompositionsWithTag(Tag tag)
    {
        var results = new List<StageComposition>();
        GetCompositionsWithTag(tag, results);
        return results;
    }

    /// <summary>Appends them to the list.</summary>
    public void GetCompositionsWithTag(Tag tag, List<StageComposition> results) => results.AddRange(_stageCompositions.Where(composition => composition.Tag == tag));

    // ---- It comes ----

    /// <summary>After its view has begun to load it.</summary>
    public virtual void Initialize()
    {
        if (CameraManager.IsInstanceNull) return;
        PrepareTransition();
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
            if (composition.SetupWarning is { } lack) Log.WarnOnce($"{Name}: {lack}");
            composition.Load();
            composition.Probe?.Object.SetActive(true);
        }
        if (_stageData is not null) Build(_stageData);
        if (_serializer is null)
        {
            CheckNames();
            _serializer = new StageDataSerializer();
            _serializer.ReadObjectComplete += OnDataRead;
            _serializer.Load(Object.Name);
        }
        (_isLoading, IsLoaded, _loadingEnd) = (true, false, Clock.UnscaledTime + LongestLoading);
    }

    /// <summary>Whoever begins a place with a copy of another one may forget to rename what is stored by its name.</summary>
    private void CheckNames()
    {
        if (SceneOfOther(Name) is { } other) Log.Error($"{Name}: the stage of \"{other}\" has the same name, and what is added to either comes to both");
        foreach (var thing in _stageCompositions.SelectMany(static composition => composition.ProxyGroup?.Members ?? []))
        {
            if (IsMissing(thing) || !thing.IsStored || !thing.HasID || SceneOfOther(thing.ID) is not { } there) continue;
            Log.Error($"{thing.Name}: a thing in \"{there}\" has the same \"_id\", and both will stand where the one is put");
            return;                                         // one tells enough of a copy
        }
    }

    private string? SceneOfOther(object name)
    {
        var here = Object.Scene?.Name ?? "";
        return s_scenes.TryAdd(name, here) || s_scenes[name] == here ? null : s_scenes[name];
    }

    private void OnDataRead()
    {
        _serializer!.ReadObjectComplete -= OnDataRead;
        var stored = _serializer.Data!;
        if (_stageData is not null) stored.Include(_stageData);
        _stageData = stored;
        if (!_hasLeft && !IsMissing(this)) Build(stored);
    }

    /// <summary>Makes anew what was added in an earlier game. Where it stands and what it is, each thing reads from its own file.</summary>
    private void Build(StageData data)
    {
        foreach (var entry in data.Proxies ?? [])
        {
            if (entry?.ID is not { } id || !Guid.TryParse(id, out var guid) || entry.GetProxyObjectType() is not { } type) continue;
            if (_stageCompositions.Exists(composition => composition.GetProxyByID(id) is not null)) continue;
            var made = (ObjectProxy)Objects.New("", Transform).Add(type);
            (made.ID, made.IsMadeFromRecord) = (guid, true);
            ForEachWithTag(TheatreTags.Prop, composition => composition.Add(made));
        }
    }

    protected override void LateUpdate()
    {
        if (_isLoading) FollowLoading();
        FollowTransition();
        FollowSaving();
    }

    private void FollowLoading()
    {
        if (IsSomethingLoading())
        {
            if (Clock.UnscaledTime < _loadingEnd) return;
            Log.Error($"{Name} is not complete after {LongestLoading} s; it begins all the same");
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

    // ---- It changes ----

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

    private void ForEachWithTag(Tag tag, Action<StageComposition> what)
    {
        foreach (var composition in _stageCompositions)
            if (composition.Tag == tag) what(composition);
    }

    // ---- It is stored ----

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

    /// <summary>Also called for a stage that was left and gets no frames any more.</summary>
    internal void FollowSaving()
    {
        if (_savingProxies is not { } saving) return;
        while (saving.Count > 0 && (IsMissing(saving[^1]) || !saving[^1].IsSaving)) saving.RemoveAt(saving.Count - 1);
        if (saving.Count > 0) return;
        _savingProxies = null;
        Guard.Raise(SaveCompleted);
    }

    /// <summary>Whoever closes the program in the middle of the game finds all where it was, too.</summary>
    protected override void OnQuit() => SaveIfHere();

    protected override void OnPaused(bool paused)
    {
        if (paused) SaveIfHere();
    }

    private void SaveIfHere()
    {
        if (_serializer is not null && !_hasLeft) Save();
    }

    // ---- It goes ----

    public virtual StageUnloadOperation Unload()
    {
        _hasLeft = true;
        _isLoading = false;
        _loaded.Clear();
        AbandonTransition();
        if (!CameraManager.IsInstanceNull && CameraManager.Instance.MainCamera is { } main) main.Object.SetActive(true);
        foreach (var composition in _stageCompositions) composition.Unload();
        if (CoreServices.Get<ITheatreService>() is { } theatre && ReferenceEquals(theatre.ActiveStage, this)) theatre.ActiveStage = null;
        return new StageUnloadOperation(this);
    }
}
