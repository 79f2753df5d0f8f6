using Kestry.Proxies;

namespace Kestry.Theatre;

/// <summary>An object that was added to a stage while the game ran.</summary>
[Known]
public sealed class ProxyEntry
{
    public string? ProxyObjectType { get; set; }
    public string? AssemblyName { get; set; }
    public string? ID { get; set; }

    /// <summary>None when that is no proxy, whatever else of that name there may be.</summary>
    public Type? GetProxyObjectType() => ProxyObjectType is { } name && KnownTypes.Find(name, typeof(ObjectProxy)) is { } type && type.FullName == name ? type : null;
}

/// <summary>What is stored of a stage: the objects that it was not made with. Each keeps its state in a file of its own.</summary>
[Known]
public sealed class StageData
{
    /// <summary>A file may say that there is no list.</summary>
    public List<ProxyEntry>? Proxies { get; set; } = [];

    public void Add(ObjectProxy proxy) =>
        (Proxies ??= []).Add(new() { ProxyObjectType = proxy.GetType().FullName, AssemblyName = proxy.GetType().Assembly.FullName, ID = proxy.ID.ToString() });

    /// <summary>Of several with that identifier, the last one.</summary>
    public void Remove(ObjectProxy proxy)
    {
        if (Proxies?.FindLastIndex(entry => entry?.ID == proxy.ID.ToString()) is >= 0 and var index) Proxies.RemoveAt(index);
    }

    /// <summary>Puts behind its own what is not among them.</summary>
    public void Include(StageData other)
    {
        var all = Proxies ??= [];
        foreach (var entry in other.Proxies ?? [])
            if (!all.Exists(known => known?.ID == entry.ID)) all.Add(entry);
    }
}
