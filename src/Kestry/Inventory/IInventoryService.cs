using Kestry.Inventory.Configurations;

namespace Kestry.Inventory;

/// <summary>
/// Provides the definitions of all items, and the collections of items that the player owns. Changes to a collection
/// are only saved by <see cref="ItemCollection.Save"/>.
/// </summary>
public interface IInventoryService
{
    /// <summary>Registers an existing collection, so that <see cref="GetCollection"/> returns it.</summary>
    void Add(ItemCollection collection);
    /// <summary>Creates an item without adding it to a collection. Null if the item is not defined.</summary>
    IItem? CreateItem(string id, int quantity);
    /// <summary>
    /// Adds the items that the exchange gives, then removes the items that it costs. Does nothing if this version of
    /// the app lacks one of the given items.
    /// </summary>
    /// <remarks>
    /// Does not check whether the collection contains the price: see <see cref="IItemExchange.IsSatisfied"/>.
    /// </remarks>
    void Exchange(ItemCollection collection, IItemExchange exchange);
    /// <summary>Returns the collection with an ID such as "Furniture", ignoring case.</summary>
    /// <remarks>It is loaded from its file on first use.</remarks>
    ItemCollection GetCollection(string id);
    IItemDefinition? GetDefinition(string id);
    IItemExchange? GetExchange(string id);
    IItemPack? GetPack(string id);
    IEnumerable<IItemPack> Packs { get; }
    /// <summary>Adds all items of a pack to the collection.</summary>
    /// <remarks>If the pack contains other packs, their items are also added.</remarks>
    void Redeem(ItemCollection collection, IItemPack pack);
    void Remove(ItemCollection collection);
    /// <summary>Removes all items of a pack from the collection.</summary>
    /// <remarks>If the pack contains other packs, their items are also removed.</remarks>
    void Revoke(ItemCollection collection, IItemPack pack);

    /// <summary>Loads a configuration with custom data for items, and adds the data to their definitions.</summary>
    void AppendCustomItemDataAsync<TConfiguration, T>(Action? completed)
        where TConfiguration : CustomItemDataConfiguration<T>
        where T : class, ICustomItemData;
    void DetachCustomItemData<T>() where T : class, ICustomItemData;
}
