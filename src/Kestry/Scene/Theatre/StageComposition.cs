using Kestry.Proxies;
using Kestry.Proxies.Probes;
using Kestry.Tagging;

namespace Kestry.Theatre;

/// <summary>
/// A group of objects in a stage, such as the scenery or the props, and the probe that loads those near the player.
/// </summary>
[Known]
public sealed class StageComposition : IStageSerializable
{
    [Authored] private ProxyCullingGroupProbe? _proxyProbe = null;
    [Authored] private ProxyCullingGroup? _proxyGroup = null;
    [Authored] private Tag _tag = Tag.None;

    public ProxyCullingGroupProbe? Probe => _proxyProbe.OrNull();
    public ProxyCullingGroup? ProxyGroup => _proxyGroup.OrNull();
    /// <summary>
    /// What the group contains. Objects that are added to the stage during the game join each group with
    /// <see cref="TheatreTags.Prop"/>.
    /// </summary>
    public Tag Tag => _tag;

    /// <summary>True until all objects near the player have been loaded.</summary>
    /// <remarks>Always false without a <see cref="Probe"/>, which loads these objects.</remarks>
    public bool IsLoading => Probe is { Status.IsLoaded: false };

    /// <summary>
    /// Describes what is missing if only one of <see cref="Probe"/> and <see cref="ProxyGroup"/> is set. Otherwise
    /// null: a composition without objects needs neither of them.
    /// </summary>
    internal string? SetupWarning => (Probe, ProxyGroup) switch
    {
        (null, not null) => $"composition \"{Tag}\" without \"_proxyProbe\" loads none of its objects",
        (not null, null) => $"composition \"{Tag}\" without \"_proxyGroup\" saves no changes by the player",
        _ => null
    };

    /// <summary>
    /// Does nothing: the <see cref="Probe"/> loads the objects as soon as the stage has activated it.
    /// </summary>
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

    /// <param name="id">A GUID, or a name such as "Beach/RedBucket", which is converted to a GUID.</param>
    public ObjectProxy? GetProxyByID(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        var guid = SerializableGuid.FromContent(id);
        foreach (var proxy in ProxyGroup?.Members ?? [])
            if (proxy != null && proxy.ID == guid) return proxy;
        return null;
    }

    private void ForEach(Action<ObjectProxy> action) => Guard.CallEach(ProxyGroup?.Members ?? [], action);
}
