namespace Kestry.Inventory;

/// <summary>Items that go together, and how many of each. An id may be that of another pack.</summary>
public interface IItemPack
{
    string? ID { get; }
    IDictionary<string, int>? Items { get; }
}

[Known]
public sealed class ItemPack : IItemPack
{
    public string? ID { get; set; }
    public IDictionary<string, int>? Items { get; set; }
}

/// <summary>What is given, and what it costs.</summary>
public interface IItemExchange
{
    string? ID { get; }
    IDictionary<string, int>? Gain { get; }
    IDictionary<string, int>? Loss { get; }

    /// <summary>Whether a collection can pay it, and gets something for that.</summary>
    bool IsSatisfied(ItemCollection collection);
}

[Known]
public sealed class ItemExchange : IItemExchange
{
    public string? ID { get; set; }
    public IDictionary<string, int>? Gain { get; set; }
    public IDictionary<string, int>? Loss { get; set; }
    /// <summary>False for what this version of the program does not have: the servers may sell something newer.</summary>
    internal bool IsOffered { get; set; } = true;

    public bool IsSatisfied(ItemCollection collection)
    {
        ArgumentNullException.ThrowIfNull(collection);
        return IsOffered && (Loss?.All(cost => collection.GetQuantity(cost.Key) >= cost.Value) ?? true);
    }
}
