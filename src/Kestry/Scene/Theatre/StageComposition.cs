using Kestry.Proxies;
using Kestry.Proxies.Probes;
using Kestry.Tagging;

namespace Kestry.Theatre;

/// <summary>One kind of things on a stage, such as the scenery or the props, and the probe that has those loaded that are near.</summary>
[Known]
public sealed class StageComposition : IStageSerializable
{
    [Authored] private ProxyCullingGroupProbe? _proxyProbe = null;
    [Authored] private ProxyCullingGroup? _proxyGroup = null;
    [Authored] private Tag _tag = Tag.None;

    public ProxyCullingGroupProbe? Probe => _proxyProbe != null ? _proxyProbe : null;
    public ProxyCullingGroup? ProxyGroup => _proxyGroup != null ? _proxyGroup : null;
    public Tag Tag => _tag;

    /// <summary>Something is still on its way. Without a probe nobody waits.</summary>
    public bool IsLoading => Probe is { Status.IsLoaded: false };

    /// <summary>What becomes of its things because one of its lines was forgotten. With neither it has none.</summary>
    internal string? SetupWarning => (Probe, ProxyGroup) switch
    {
        (null, not null) => $"a composition \"{Tag}\" without a \"_proxyProbe\" brings none of its things",
        (not null, null) => $"a composition \"{Tag}\" without a \"_proxyGroup\" keeps nothing that the child does with its things",
        _ => null
    };

    public void Load() { }

    public void Load(Vector3 startPosition)
    {
        if (Probe is { } probe) probe.Transform.Position = startPosition;
        Load();
    }

    public void Save() => ForEach(static proxy => proxy.SaveData());

    public void Unload()
    {
        Probe?.Object.SetActive(false);
        ForEach(static proxy => proxy.UnloadAssets());
    }

    public void Add(ObjectProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(proxy);
        ProxyGroup?.Add(proxy);
    }

    public void Remove(ObjectProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(proxy);
        ProxyGroup?.Remove(proxy);
    }

    /// <param name="id">Also as content writes it.</param>
    public ObjectProxy? GetProxyByID(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        var wanted = SerializableGuid.FromContent(id);
        foreach (var proxy in ProxyGroup?.Members ?? [])
            if (proxy != null && proxy.ID == wanted) return proxy;
        return null;
    }

    private void ForEach(Action<ObjectProxy> what) => Guard.CallEach(ProxyGroup?.Members ?? [], what);
}
