namespace Kestry.Vellox.Inventory;

/// <summary>What the child owns.</summary>
public interface IInventoryService
{
    /// <summary>By an id such as "Furniture"; made on first use.</summary>
    ItemCollection GetCollection(string id);
    /// <summary>All that can be earned for a tray.</summary>
    IItemPack? GetPack(string id);
}

public interface IItem
{
    string? ID { get; set; }
    /// <summary>Earned and not looked at yet.</summary>
    bool IsNew { get; set; }
}

public sealed class ItemCollection(string id)
{
    private readonly List<IItem> _items = [];

    public string ID { get; } = id;
    public int Count => _items.Count;
    public void Add(IItem item) => _items.Add(item);
    public List<IItem> GetNewItems() => _items.FindAll(static item => item.IsNew);
}

public interface IItemPack
{
    string ID { get; }
    /// <summary>How many of each.</summary>
    IReadOnlyDictionary<string, int> Items { get; }
}
