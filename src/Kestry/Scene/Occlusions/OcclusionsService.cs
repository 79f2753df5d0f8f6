using Kestry.Utilities;

namespace Kestry.Occlusions;

public interface IOcclusionsService
{
    /// <summary>An object counts as hidden if other objects are between it and this transform.</summary>
    /// <remarks>Null stops the checks.</remarks>
    Transform? Observer { set; }
    void Add(IOccludable occludable);
    void Remove(IOccludable occludable);
}

/// <summary>Checks in each frame which objects are hidden from the observer, and which objects hide them.</summary>
public sealed class OcclusionsService : IOcclusionsService, IDisposable
{
    /// <summary>An object is hidden if at least this many colliders are between it and the observer.</summary>
    /// <remarks>A single hit may be the object's own collider.</remarks>
    private const int HidingHits = 2;

    private readonly int _layerMask;
    private readonly Hit[] _raycastHits = new Hit[16];
    private readonly List<IOccludable> _occludables = [];
    private List<IOccluder> _activeOccluders = [], _cachedOccluders = [];

    /// <summary>Creates a service that does not check any layer, so that no object ever counts as hidden.</summary>
    public OcclusionsService() : this("") { }

    /// <param name="layerName">The layer with the colliders of all occluders and occludable objects.</param>
    public OcclusionsService(string layerName)
    {
        _layerMask = Layers.Mask(layerName);
        PlayerLoopHooks.AddSubsystem<Phase.Update>(typeof(OcclusionsService), Update);
    }

    public Transform? Observer { private get; set; }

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

    /// <summary>Stops checking which objects are hidden.</summary>
    /// <remarks>Does not call <see cref="IOccludable.OnOcclusionEnded"/> for those that are hidden now.</remarks>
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
                CheckOcclusion(occludable, Observer.Position);
                // The object may have removed itself.
                if (i < _occludables.Count && ReferenceEquals(_occludables[i], occludable)) i++;
            }
        foreach (var occluder in _activeOccluders)
            if (!_cachedOccluders.Contains(occluder)) occluder.OnOcclusionStarted();
        foreach (var occluder in _cachedOccluders)
            if (!_activeOccluders.Contains(occluder) && !EngineObject.IsMissing(occluder)) occluder.OnOcclusionEnded();
    }

    private void CheckOcclusion(IOccludable occludable, Vector3 origin)
    {
        int count;
        try
        {
            count = occludable.GetHitsNonAlloc(_raycastHits, origin, _layerMask);
        }
        catch (Exception e)
        {
            Log.Exception(e, occludable);
            // Otherwise, the object would probably throw an exception in each frame.
            _occludables.Remove(occludable);
            return;
        }
        if (count < HidingHits && occludable.IsOccluded) occludable.OnOcclusionEnded();
        else if (count >= HidingHits && !occludable.IsOccluded) occludable.OnOcclusionStarted();
        for (int i = 0; i < count; i++)
            if (_raycastHits[i].Collider.Get<IOccluder>() is { } occluder && !_activeOccluders.Contains(occluder))
                _activeOccluders.Add(occluder);
    }
}
