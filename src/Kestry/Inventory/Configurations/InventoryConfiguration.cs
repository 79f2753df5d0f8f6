using Kestry.Configurations;

namespace Kestry.Inventory.Configurations;

/// <summary>The remote configuration of an inventory: item parameters, packs and exchanges.</summary>
public sealed class InventoryConfiguration
{
    private readonly ItemDefinitionsConfiguration _definitions =
        DynamicConfiguration.Create<ItemDefinitionsConfiguration>();
    private readonly ItemExchangesConfiguration _exchanges = DynamicConfiguration.Create<ItemExchangesConfiguration>();
    private readonly ItemPacksConfiguration _packs = DynamicConfiguration.Create<ItemPacksConfiguration>();

    public InventoryConfiguration() : this(null) { }

    /// <param name="configKeySuffix">
    /// Appended to the keys of this inventory's remote configurations, so that each inventory can have its own.
    /// </param>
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
            document.ServerResponseReceived += RaiseIfComplete;
            document.ErrorReceived += RaiseIfComplete;
        }
    }

    public event Action<InventoryConfiguration>? ItemDefinitionsUpdated;
    /// <summary>
    /// Raised when the server has responded to the requests for item parameters, packs and exchanges. Item IDs can't be
    /// checked before that, because these configurations refer to each other.
    /// </summary>
    internal event Action? ResponsesReceived;

    private ItemDocument[] Documents => [_definitions, _exchanges, _packs];

    private void RaiseIfComplete(DynamicConfiguration _)
    {
        if (Array.TrueForAll(Documents, static document => document.DidReceiveDataServerCallback))
            Guard.Raise(ResponsesReceived);
    }

    public void Load()
    {
        foreach (var document in Documents) document.Load();
    }

    /// <summary>The IDs of all items for which the configuration has parameters.</summary>
    public IEnumerable<string> ItemIds => _definitions.Ids;
    public IEnumerable<IItemPack> Packs => _packs.All;
    internal IEnumerable<ItemExchange> Exchanges => _exchanges.All;

    public IDictionary? GetDefinitionParameters(string id) => _definitions.GetParameters(id);
    internal void ApplyTo(IItemDefinition definition) => _definitions.ApplyTo(definition);
    public ItemExchange? GetExchange(string id) => _exchanges.GetExchange(id);
    public IItemPack? GetPack(string id) => _packs.GetPack(id);
}
