using Kestry.Proxies;

namespace Kestry.Theatre;

/// <summary>An object that was added to a stage at runtime.</summary>
[Known]
public sealed class ProxyEntry
{
    public string? ProxyObjectType { get; set; }
    public string? AssemblyName { get; set; }
    public string? ID { get; set; }

    /// <summary>Null if <see cref="ProxyObjectType"/> is not the full name of a proxy type.</summary>
    public Type? GetProxyObjectType()
    {
        if (ProxyObjectType is not { } name) return null;
        var type = KnownTypes.Find(name, typeof(ObjectProxy));
        return type?.FullName == name ? type : null;
    }
}

/// <summary>The saved data of a stage: a list of the objects that were added at runtime.</summary>
/// <remarks>The state of each object is saved in its own file.</remarks>
[Known]
public sealed class StageData
{
    /// <summary>Can be null if the data was read from a file.</summary>
    public List<ProxyEntry>? Proxies { get; set; } = [];

    public void Add(ObjectProxy proxy)
    {
        var type = proxy.GetType();
        Proxies ??= [];
        Proxies.Add(new()
        {
            ProxyObjectType = type.FullName,
            AssemblyName = type.Assembly.FullName,
            ID = proxy.ID.ToString()
        });
    }

    /// <summary>Removes the entry of the given proxy. If there are several, only the last one is removed.</summary>
    public void Remove(ObjectProxy proxy)
    {
        if (Proxies?.FindLastIndex(entry => entry?.ID == proxy.ID.ToString()) is >= 0 and var index)
            Proxies.RemoveAt(index);
    }

    /// <summary>Appends all entries of the other data that are missing here.</summary>
    public void Include(StageData other)
    {
        var all = Proxies ??= [];
        foreach (var entry in other.Proxies ?? [])
            if (!all.Exists(existing => existing?.ID == entry.ID)) all.Add(entry);
    }
}
