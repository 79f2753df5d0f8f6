using Kestry.Configurations;

namespace Kestry.Inventory.Configurations;

/// <summary>What can be changed of an inventory from afar: its items' values, packs and exchanges.</summary>
public sealed class InventoryConfiguration
{
    private readonly ItemDefinitionsConfiguration _definitions = DynamicConfiguration.Create<ItemDefinitionsConfiguration>();
    private readonly ItemExchangesConfiguration _exchanges = DynamicConfiguration.Create<ItemExchangesConfiguration>();
    private readonly ItemPacksConfiguration _packs = DynamicConfiguration.Create<ItemPacksConfiguration>();

    public event Action<InventoryConfiguration>? ItemDefinitionsUpdated;

    public InventoryConfiguration() : this(null) { }

    /// <param name="configKeySuffix">For an inventory with documents of its own.</param>
    public InventoryConfiguration(string? configKeySuffix)
    {
        if (!string.IsNullOrEmpty(configKeySuffix))
        {
            _definitions.SetKey(_definitions.Key + configKeySuffix);
            _exchanges.SetKey(_exchanges.Key + configKeySuffix);
            _packs.SetKey(_packs.Key + configKeySuffix);
        }
        _definitions.Updated += _ => Guard.Tell(ItemDefinitionsUpdated, this);
    }

    public void Load()
    {
        _definitions.Load();
        _exchanges.Load();
        _packs.Load();
    }

    /// <summary>Of all items that the document knows.</summary>
    public IEnumerable<string> ItemIds => _definitions.Ids;
    public IEnumerable<IItemPack> Packs => _packs.All;

    public IDictionary? GetDefinitionParameters(string id) => _definitions.GetParameters(id);
    public IItemExchange? GetExchange(string id) => _exchanges.GetExchange(id);
    public IItemPack? GetPack(string id) => _packs.GetPack(id);
}
