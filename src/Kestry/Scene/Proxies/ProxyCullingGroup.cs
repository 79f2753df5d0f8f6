using System.Runtime.InteropServices;

namespace Kestry.Proxies.Probes;

/// <summary>The proxies that a probe watches, and the sphere around each of them, kept where the proxy is.</summary>
public sealed class ProxyCullingGroup : Component
{
    [Authored] private List<ObjectProxy> _proxies = [];
    /// <summary>How many are looked at in a frame for having moved.</summary>
    [Authored] private int _proxiesPerRefresh = int.MaxValue;

    private int[] _versions = [];
    private int _proxyRefreshIndex;
    private bool _isStale = true;

    /// <summary>There is a sphere for each proxy again, after some have come or gone.</summary>
    public event Action<ProxyCullingGroup>? Resized;

    /// <summary>Who belongs to it now.</summary>
    public IReadOnlyList<ObjectProxy> Members => _proxies;
    /// <summary>None before the first frame. What was destroyed stays in it until the next one.</summary>
    public ObjectProxy[]? Proxies { get; private set; }
    /// <summary>In the order of <see cref="Proxies"/>.</summary>
    public BoundingSphere[] BoundingSpheres { get; private set; } = [];
    public int ProxiesPerRefresh { get => _proxiesPerRefresh; set => _proxiesPerRefresh = value; }

    protected override void OnStart()
    {
        if (_proxies.Count == 0 && Object.InChildren<ObjectProxy>() is not null) Log.Warning($"{Name}: a ProxyCullingGroup without \"_proxies\" brings none of the things below it");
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
        CheckNames();
        // What the child has moved may belong quite elsewhere: only its file tells whether it is near.
        foreach (var proxy in CollectionsMarshal.AsSpan(_proxies))
            if (!proxy.IsProbeExempt) proxy.Initialize();
        Proxies = [.. _proxies];
        BoundingSpheres = [.. Proxies.Select(static proxy => proxy.CreateBoundingSphere())];
        _versions = [.. Proxies.Select(static proxy => proxy.Transform.Version)];
        Guard.Raise(Resized, this);
    }

    /// <summary>A mistake of content that would show only when somebody looks for his things.</summary>
    private void CheckNames()
    {
        var names = new HashSet<SerializableGuid>();
        foreach (var proxy in _proxies)
            if (!proxy.IsStored) continue;
            else if (!proxy.HasID) Log.Error($"{proxy.Name}: without an \"_id\" nobody will find what the child does with it");
            else if (!names.Add(proxy.ID)) Log.Error($"{proxy.Name}: another thing has the same \"_id\", and both will stand where the one is put");
    }

    private void Refresh()
    {
        int count = Proxies!.Length;
        if (count > 0) _proxyRefreshIndex %= count;
        for (int left = Math.Min(_proxiesPerRefresh, count); left > 0; left--)
        {
            int i = _proxyRefreshIndex++ % count;
            var proxy = Proxies[i];
            if (IsMissing(proxy)) _isStale = true;
            else if (proxy.Transform.Version is var version && version != _versions[i]) (_versions[i], BoundingSpheres[i]) = (version, proxy.CreateBoundingSphere());
        }
    }
}
