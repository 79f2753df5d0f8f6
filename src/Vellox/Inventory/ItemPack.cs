namespace Kestry.Inventory;

/// <summary>Items that go together, and how many of each. An id may be that of another pack.</summary>
[Known]
public sealed class ItemPack
{
    public string? ID { get; set; }
    public IDictionary<string, int>? Items { get; set; }
}

/// <summary>What is given, and what it costs.</summary>
[Known]
public sealed class ItemExchange
{
    public string? ID { get; set; }
    public IDictionary<string, int>? Gain { get; set; }
    public IDictionary<string, int>? Loss { get; set; }
}
