using Kestry.Configurations;

namespace Kestry.Inventory.Configurations;

/// <summary>What can be changed of an inventory from afar: its items' values, packs and exchanges.</summary>
public sealed class InventoryConfiguration
{
    private readonly ItemDefinitionsConfiguration _definitions = DynamicConfiguration.Create<ItemDefinitionsConfiguration>();
    private readonly ItemExchangesConfiguration _exchanges = DynamicConfiguration.Create<ItemExchangesConfiguration>();
    private readonly ItemPacksConfiguration _packs = DynamicConfiguration.Create<ItemPacksConfiguration>();

    public event Action<InventoryConfiguration>? ItemDefinitionsUpdated;
    /// <summary>The servers have answered for all three documents, whose names are each other's.</summary>
    internal event Action? ResponsesReceived;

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
        _definitions.Updated += _ => Guard.Raise(ItemDefinitionsUpdated, this);
        foreach (var document in Documents)
        {
            document.ServerResponseReceived += TellIfAnswered;
            document.ErrorReceived += TellIfAnswered;
        }
    }

    private ItemDocument[] Documents => [_definitions, _exchanges, _packs];

    private void TellIfAnswered(DynamicConfiguration _)
    {
        if (Array.TrueForAll(Documents, static document => document.DidReceiveDataServerCallback)) Guard.Raise(ResponsesReceived);
    }

    public void Load()
    {
        foreach (var document in Documents) document.Load();
    }

    /// <summary>Of all items that the document knows.</summary>
    public IEnumerable<string> ItemIds => _definitions.Ids;
    public IEnumerable<IItemPack> Packs => _packs.All;
    internal IEnumerable<ItemExchange> Exchanges => _exchanges.All;

    public IDictionary? GetDefinitionParameters(string id) => _definitions.GetParameters(id);
    internal void ApplyTo(IItemDefinition definition) => _definitions.ApplyTo(definition);
    public ItemExchange? GetExchange(string id) => _exchanges.GetExchange(id);
    public IItemPack? GetPack(string id) => _packs.GetPack(id);
}
