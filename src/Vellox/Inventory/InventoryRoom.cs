using Kestry.Inventory;
using Kestry.Inventory.Configurations;
using Kestry.Serialization.MessagePack.AOT;
using Kestry.Vellox.Rewards.Items;
using MessagePack.Formatters;

namespace Kestry.Vellox.Inventory;

public sealed class InventoryRoom : Room
{
    public override void AddRecords()
    {
        AotResolverGetFormatterHelper.Register<ItemData, ItemDataFormatter3721393959>();
        AotResolverGetFormatterHelper.Register<OrderedItemData, OrderedItemDataFormatter2637683115>();
        AotResolverGetFormatterHelper.Register<ItemExchange, ItemExchangeFormatter152698995>();
        AotResolverGetFormatterHelper.Register<Kestry.Inventory.ItemPack, ItemPackFormatter1537921266>();
        AotResolverGetFormatterHelper.Register<ItemDefinitionsConfiguration.Data, DataFormatter1900562679>();
        AotResolverGetFormatterHelper.Register<ItemExchangesConfiguration.Data, DataFormatter3947429984>();
        AotResolverGetFormatterHelper.Register<ItemPacksConfiguration.Data, DataFormatter1530099151>();
        AotGenericResolverGetFormatterHelper.Register<ItemExchange[], ArrayFormatter<ItemExchange>>();
        AotGenericResolverGetFormatterHelper.Register<Kestry.Inventory.ItemPack[], ArrayFormatter<Kestry.Inventory.ItemPack>>();
    }
}
