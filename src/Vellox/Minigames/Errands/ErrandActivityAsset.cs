using Kestry.Events;
using Kestry.Tagging;

namespace Kestry.Vellox.Errands;

public sealed class ErrandsExamplesTags(string value) : Tag(value)
{
    public static readonly ErrandsExamplesTags ExampleErrandCandidates = new("ExampleErrandCandidates");
}

/// <summary>
/// An example activity. Its objects appear at random spots: errands to be completed, and decoys, which only look like
/// errands.
/// </summary>
/// <remarks>When the player has completed all errands, the errands and the decoys are removed.</remarks>
public sealed class ErrandActivityAsset : SettingsAsset, IDisposable
{
    [Authored] private Tag _candidateTag = ErrandsExamplesTags.ExampleErrandCandidates;
    [Authored] private AssetReference? _errandPrefabReference = null, _decoyPrefabReference = null;
    [Authored] private int _errandCount = 0, _decoyCount = 0;
    [Authored] private ErrandEvent? _completedEvent = null;

    private readonly List<ErrandCandidate> _candidates = [];
    private readonly List<Handle<SceneObject>> _handles = [];
    private readonly ErrandSet _errandSet = new(), _decoySet = new();

    public ErrandActivityAsset() => _errandSet.Completed += OnErrandsCompleted;

    /// <summary>Places new errands. Removes the errands from the previous call first.</summary>
    public void Activate()
    {
        Dispose();
        _candidateTag.GetElements(_candidates);
        Spawn(_errandSet, _errandPrefabReference, _errandCount);
        Spawn(_decoySet, _decoyPrefabReference, _decoyCount);
    }

    public void Dispose()
    {
        foreach (var set in (ErrandSet[])[_decoySet, _errandSet])
        {
            set.Deactivate();
            set.Clear();
        }
        foreach (var candidate in _candidates) candidate.Errand = null;
        _candidates.Clear();
        foreach (var handle in _handles) handle.Release();
        _handles.Clear();
    }

    /// <summary>Loads the errands of a set, and activates them together when the last one is loaded.</summary>
    /// <remarks>Errands without a free spot are left out.</remarks>
    private void Spawn(ErrandSet set, AssetReference? prefab, int count)
    {
        if (prefab is not { KeyIsValid: true }) return;
        int pending = count;
        for (int i = 0; i < count; i++)
        {
            var handle = prefab.Instantiate();
            _handles.Add(handle);
            handle.Completed += loaded =>
            {
                if (loaded.Error is { } error) Log.Exception(error);
                else AssignSpot(loaded.Result!, set);
                if (--pending == 0 && set.Count > 0) set.Activate();
            };
        }
    }

    private void AssignSpot(SceneObject instance, ErrandSet set)
    {
        var free = _candidates.FindAll(static candidate => candidate != null && candidate.Errand is null);
        if (instance.Get<IErrand>() is not { } errand || RemoveRandom(free) is not { } spot)
        {
            Log.Warning($"\"{instance.Name}\" was left out: no free ErrandCandidate, or the template has no errand component");
            instance.SetActive(false);
            return;
        }
        spot.Errand = errand;
        instance.Transform.SetParent(spot.Transform, keepWorld: false);
        set.Add(errand);
    }

    /// <summary>Returns null if the list is empty.</summary>
    public static T? RemoveRandom<T>(IList<T> elements) where T : class
    {
        ArgumentNullException.ThrowIfNull(elements);
        if (elements.Count == 0) return null;
        int index = Dice.Range(0, elements.Count);
        var element = elements[index];
        elements.RemoveAt(index);
        return element;
    }

    private void OnErrandsCompleted(IErrand errands)
    {
        Log.Info("Done!");
        // Has to run before _completedEvent is raised, because a handler may activate the errands again.
        Dispose();
        if (_completedEvent != null) _completedEvent.Invoke();
    }
}

/// <summary>A place where an errand can appear, or a decoy, which looks like an errand but is none.</summary>
public sealed class ErrandCandidate : Component
{
    [Authored] private Tag _tag = ErrandsExamplesTags.ExampleErrandCandidates;

    public IErrand? Errand { get; set; }

    protected override void OnEnabled() => _tag.Add(this);
    protected override void OnDisabled() => _tag.Remove(this);
}

/// <summary>Looks like an errand, but does not have to be completed.</summary>
public sealed class ErrandDecoy : ErrandBehaviour;

public sealed class ErrandEvent : ScriptableEvent<IErrand>;
public sealed class ErrandEventHandler : ScriptableEventHandler<IErrand>;
