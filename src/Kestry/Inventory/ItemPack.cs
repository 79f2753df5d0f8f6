namespace Kestry.Inventory;

/// <summary>
/// Several items that are given together, with the quantity of each. An entry can also be the ID of another pack; its
/// quantity is then ignored.
/// </summary>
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

/// <summary>Items that the player gets in exchange for other items.</summary>
public interface IItemExchange
{
    string? ID { get; }
    IDictionary<string, int>? Gain { get; }
    IDictionary<string, int>? Loss { get; }

    /// <summary>
    /// True if the collection contains the price, and if this version of the app has the items that the exchange gives.
    /// </summary>
    bool IsSatisfied(ItemCollection collection);
}

[Known]
public sealed class ItemExchange : IItemExchange
{
    public string? ID { get; set; }
    public IDictionary<string, int>? Gain { get; set; }
    public IDictionary<string, int>? Loss { get; set; }
    /// <summary>
    /// False if this version of the app lacks the items that the exchange gives: the remote configuration can be newer
    /// than the app.
    /// </summary>
    internal bool IsOffered { get; set; } = true;

    public bool IsSatisfied(ItemCollection collection)
    {
        ArgumentNullException.ThrowIfNull(collection);
        return IsOffered && (Loss?.All(cost => collection.GetQuantity(cost.Key) >= cost.Value) ?? true);
    }
}
