namespace Kestry.Theatre;

/// <summary>An object that was added to a stage while the game ran.</summary>
[Known]
public sealed class ProxyEntry
{
    public string? ProxyObjectType { get; set; }
    public string? AssemblyName { get; set; }
    public string? ID { get; set; }
}

/// <summary>What is stored of a stage.</summary>
[Known]
public sealed class StageData
{
    public List<ProxyEntry> Proxies { get; set; } = [];
}
