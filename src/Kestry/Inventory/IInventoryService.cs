using Kestry.Inventory.Configurations;

namespace Kestry.Inventory;

/// <summary>What somebody owns. Nothing is saved until <see cref="ItemCollection.Save"/> is asked to.</summary>
public interface IInventoryService
{
    /// <summary>Makes known a collection that somebody has filled.</summary>
    void Add(ItemCollection collection);
    /// <summary>Null when there is no such item. In no collection yet.</summary>
    IItem? CreateItem(string id, int quantity);
    /// <summary>
    /// First gives, then takes, but for what this program does not have: that costs nothing. Whether it can be paid, <see cref="IItemExchange.IsSatisfied"/>
    /// tells.
    /// </summary>
    void Exchange(ItemCollection collection, IItemExchange exchange);
    /// <summary>By an id such as "Furniture", whatever its letter case; from its file on first use.</summary>
    ItemCollection GetCollection(string id);
    IItemDefinition? GetDefinition(string id);
    IItemExchange? GetExchange(string id);
    IItemPack? GetPack(string id);
    IEnumerable<IItemPack> Packs { get; }
    /// <summary>Gives all that is in a pack.</summary>
    void Redeem(ItemCollection collection, IItemPack pack);
    void Remove(ItemCollection collection);
    /// <summary>Takes all that is in a pack.</summary>
    void Revoke(ItemCollection collection, IItemPack pack);

    /// <summary>Hands all definitions what a document of their own says of them.</summary>
    void AppendCustomItemDataAsync<TConfiguration, T>(Action? completed) where TConfiguration : CustomItemDataConfiguration<T> where T : class, ICustomItemData;
    void DetachCustomItemData<T>() where T : class, ICustomItemData;
}
