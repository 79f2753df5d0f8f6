using Kestry.Events;
using Kestry.Tagging;

namespace Kestry.Vellox.Errands;

public sealed class ErrandsExamplesTags(string value) : Tag(value)
{
    public static readonly ErrandsExamplesTags ExampleErrandCandidates = new("ExampleErrandCandidates");
}

/// <summary>
/// An example of what errands are good for: some of them appear on spots that are drawn anew each time, with decoys among them, and all go when those
/// that count are done.
/// </summary>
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

    /// <summary>What is still there of the last time goes first.</summary>
    public void Activate()
    {
        Dispose();
        _candidateTag.GetElements(_candidates);
        Place(_errandSet, _errandPrefabReference, _errandCount);
        Place(_decoySet, _decoyPrefabReference, _decoyCount);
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

    /// <summary>They appear together, once the last one has come. What finds no spot is left out.</summary>
    private void Place(ErrandSet set, AssetReference? prefab, int count)
    {
        if (prefab is not { KeyIsValid: true }) return;
        int coming = count;
        for (int i = 0; i < count; i++)
        {
            var handle = prefab.Instantiate();
            _handles.Add(handle);
            handle.Completed += done =>
            {
                if (done.Error is { } error) Log.Exception(error);
                else Put(done.Result!, set);
                if (--coming == 0 && set.Count > 0) set.Activate();
            };
        }
    }

    private void Put(SceneObject made, ErrandSet set)
    {
        var free = _candidates.FindAll(static candidate => candidate != null && candidate.Errand is null);
        if (made.Get<IErrand>() is not { } errand || RemoveRandom(free) is not { } spot)
        {
            Log.Warning($"there is no spot for \"{made.Name}\", or it is no errand; it is left out");
            made.SetActive(false);
            return;
        }
        spot.Errand = errand;
        made.Transform.SetParent(spot.Transform, keepWorld: false);
        set.Add(errand);
    }

    /// <summary>None of an empty list.</summary>
    public static T? RemoveRandom<T>(IList<T> elements) where T : class
    {
        ArgumentNullException.ThrowIfNull(elements);
        if (elements.Count == 0) return null;
        int index = Dice.Range(0, elements.Count);
        var drawn = elements[index];
        elements.RemoveAt(index);
        return drawn;
    }

    private void OnErrandsCompleted(IErrand errands)
    {
        Log.Info("Done!");
        Dispose();                                           // first: whoever hears of it may begin anew
        if (_completedEvent != null) _completedEvent.Invoke();
    }
}

/// <summary>A spot for an errand.</summary>
public sealed class ErrandCandidate : Component
{
    [Authored] private Tag _tag = ErrandsExamplesTags.ExampleErrandCandidates;

    public IErrand? Errand { get; set; }

    protected override void OnEnabled() => _tag.Add(this);
    protected override void OnDisabled() => _tag.Remove(this);
}

/// <summary>Looks like an errand, and does not count.</summary>
public sealed class ErrandDecoy : ErrandBehaviour;

public sealed class ErrandEvent : ScriptableEvent<IErrand>;
public sealed class ErrandEventHandler : ScriptableEventHandler<IErrand>;
