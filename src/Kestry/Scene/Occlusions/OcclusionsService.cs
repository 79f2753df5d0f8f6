using Kestry.Utilities;

namespace Kestry.Occlusions;

public interface IOcclusionsService
{
    /// <summary>Who looks; none ends the search.</summary>
    Transform? Observer { set; }
    void Add(IOccludable occludable);
    void Remove(IOccludable occludable);
}

/// <summary>Finds out each frame who is hidden from the observer, and by whom.</summary>
public sealed class OcclusionsService : IOcclusionsService, IDisposable
{
    /// <summary>One collider in the way may be its own; two hide it.</summary>
    private const int HidingHits = 2;

    private readonly int _layerMask;
    private readonly Hit[] _raycastHits = new Hit[16];
    private readonly List<IOccludable> _occludables = [];
    private List<IOccluder> _activeOccluders = [], _cachedOccluders = [];

    public Transform? Observer { private get; set; }

    /// <summary>On no layer: nobody is ever hidden.</summary>
    public OcclusionsService() : this("") { }

    /// <param name="layerName">Where those who hide and those who are hidden have their colliders.</param>
    public OcclusionsService(string layerName)
    {
        _layerMask = Layers.Mask(layerName);
        PlayerLoopHooks.AddSubsystem<Phase.Update>(typeof(OcclusionsService), Update);
    }

    public void Add(IOccludable occludable)
    {
        ArgumentNullException.ThrowIfNull(occludable);
        if (!_occludables.Contains(occludable)) _occludables.Add(occludable);
    }

    public void Remove(IOccludable occludable)
    {
        ArgumentNullException.ThrowIfNull(occludable);
        _occludables.Remove(occludable);
    }

    /// <summary>Nobody is told: all stay as they are.</summary>
    public void Dispose()
    {
        PlayerLoopHooks.RemoveSubsystem<Phase.Update>(typeof(OcclusionsService), Update);
        Observer = null;
        _activeOccluders.Clear();
        _cachedOccluders.Clear();
        Array.Clear(_raycastHits);
    }

    private void Update()
    {
        (_activeOccluders, _cachedOccluders) = (_cachedOccluders, _activeOccluders);
        _activeOccluders.Clear();
        if (Observer != null)
            for (int i = 0; i < _occludables.Count;)
            {
                var occludable = _occludables[i];
                Look(occludable, Observer.Position);
                if (i < _occludables.Count && ReferenceEquals(_occludables[i], occludable)) i++;       // it may have left the list
            }
        foreach (var occluder in _activeOccluders)
            if (!_cachedOccluders.Contains(occluder)) occluder.OnOcclusionStarted();
        foreach (var occluder in _cachedOccluders)
            if (!_activeOccluders.Contains(occluder) && !EngineObject.IsMissing(occluder)) occluder.OnOcclusionEnded();
    }

    private void Look(IOccludable occludable, Vector3 from)
    {
        int count;
        try
        {
            count = occludable.GetHitsNonAlloc(_raycastHits, from, _layerMask);
        }
        catch (Exception e)
        {
            Log.Exception(e, occludable);
            _occludables.Remove(occludable);                 // it would fail each frame
            return;
        }
        if (count < HidingHits && occludable.IsOccluded) occludable.OnOcclusionEnded();
        else if (count >= HidingHits && !occludable.IsOccluded) occludable.OnOcclusionStarted();
        for (int i = 0; i < count; i++)
            if (_raycastHits[i].Collider.Get<IOccluder>() is { } occluder && !_activeOccluders.Contains(occluder)) _activeOccluders.Add(occluder);
    }
}
