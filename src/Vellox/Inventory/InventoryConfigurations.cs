namespace Kestry.Inventory.Configurations;

/// <summary>What kinds of items there are.</summary>
public sealed class ItemDefinitionsConfiguration
{
    [Known]
    public sealed class Data
    {
        /// <summary>By the id of the item.</summary>
        public IDictionary<string, Hashtable>? Parameters { get; set; }
    }
}

public sealed class ItemExchangesConfiguration
{
    [Known]
    public sealed class Data
    {
        public ItemExchange[]? Exchanges { get; set; }
    }
}

public sealed class ItemPacksConfiguration
{
    [Known]
    public sealed class Data
    {
        public ItemPack[]? Packs { get; set; }
    }
}
