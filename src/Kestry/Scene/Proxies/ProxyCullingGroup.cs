using System.Runtime.InteropServices;

namespace Kestry.Proxies.Probes;

/// <summary>A group of proxies that are loaded while the player is near.</summary>
/// <remarks>Each proxy has a bounding sphere, which moves with it.</remarks>
public sealed class ProxyCullingGroup : Component
{
    [Authored] private List<ObjectProxy> _proxies = [];
    /// <summary>Number of proxies per frame that are checked for movement.</summary>
    [Authored] private int _proxiesPerRefresh = int.MaxValue;

    private int[] _versions = [];
    private int _proxyRefreshIndex;
    private bool _isStale = true;

    /// <summary>
    /// Raised after proxies have been added or removed, when <see cref="BoundingSpheres"/> has been updated.
    /// </summary>
    public event Action<ProxyCullingGroup>? Resized;

    /// <summary>The current members of the group, including those that were added in this frame.</summary>
    public IReadOnlyList<ObjectProxy> Members => _proxies;
    /// <summary>
    /// A copy of <see cref="Members"/> from the last update. Null before the first update. Can contain proxies that
    /// have been destroyed since then.
    /// </summary>
    public ObjectProxy[]? Proxies { get; private set; }
    /// <summary>The bounding spheres of <see cref="Proxies"/>, in the same order.</summary>
    public BoundingSphere[] BoundingSpheres { get; private set; } = [];
    public int ProxiesPerRefresh { get => _proxiesPerRefresh; set => _proxiesPerRefresh = value; }

    protected override void OnStart()
    {
        if (_proxies.Count == 0 && Object.InChildren<ObjectProxy>() is not null)
            Log.Warning($"{Name}: ProxyCullingGroup without \"_proxies\" loads none of the objects below it");
    }

    public void Add(ObjectProxy element)
    {
        if (IsMissing(element)) throw new ArgumentNullException(nameof(element));
        _proxies.Add(element);
        _isStale = true;
    }

    public void Remove(ObjectProxy element)
    {
        if (IsMissing(element)) throw new ArgumentNullException(nameof(element));
        _isStale |= _proxies.Remove(element);
    }

    protected override void Update()
    {
        if (_isStale) Rebuild();
        else Refresh();
    }

    private void Rebuild()
    {
        _isStale = false;
        _proxies.RemoveAll(static proxy => proxy == null);
        CheckIDs();
        // The player may have moved objects. Their saved positions have to be read to find out which objects are near.
        foreach (var proxy in CollectionsMarshal.AsSpan(_proxies))
            if (!proxy.IsProbeExempt) proxy.Initialize();
        Proxies = [.. _proxies];
        BoundingSpheres = [.. Proxies.Select(static proxy => proxy.CreateBoundingSphere())];
        _versions = [.. Proxies.Select(static proxy => proxy.Transform.Version)];
        Guard.Raise(Resized, this);
    }

    /// <summary>Reports missing and duplicate IDs.</summary>
    /// <remarks>Otherwise the mistake would only be noticed when objects are not where the player left them.</remarks>
    private void CheckIDs()
    {
        var ids = new HashSet<SerializableGuid>();
        foreach (var proxy in _proxies)
            if (!proxy.IsStored)
                continue;
            else if (!proxy.HasID)
                Log.Error($"{proxy.Name}: add an \"_id\", or changes by the player are lost on the next visit");
            else if (!ids.Add(proxy.ID))
                Log.Error($"{proxy.Name}: another object has the same \"_id\", so both will share one saved position");
    }

    private void Refresh()
    {
        int count = Proxies!.Length;
        if (count > 0) _proxyRefreshIndex %= count;
        for (int remaining = Math.Min(_proxiesPerRefresh, count); remaining > 0; remaining--)
        {
            int i = _proxyRefreshIndex++ % count;
            var proxy = Proxies[i];
            if (IsMissing(proxy))
                _isStale = true;
            else if (proxy.Transform.Version is var version && version != _versions[i])
                (_versions[i], BoundingSpheres[i]) = (version, proxy.CreateBoundingSphere());
        }
    }
}
