using Kestry.Inventory;
using Kestry.Inventory.Configurations;
using Kestry.Rewards;
using Kestry.Serialization.MessagePack.AOT;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Props;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.Trotlings.Proxies;
using MessagePack.Formatters;

namespace Kestry.Vellox;

/// <summary>How the game's own records lie in their files.</summary>
public static class StoredRecords
{
    /// <summary>In the program's first lines: which formatter a type has is asked once and for all.</summary>
    public static void Register()
    {
        AotResolverGetFormatterHelper.Register<TrotlingProxyData, TrotlingProxyDataFormatter>();
        AotResolverGetFormatterHelper.Register<EditModePropData, EditModePropDataFormatter3289440464>();
        AotResolverGetFormatterHelper.Register<PaintableSurfaceProxyData, PaintableSurfaceProxyDataFormatter2696098045>();
        AotResolverGetFormatterHelper.Register<ItemData, ItemDataFormatter3721393959>();
        AotResolverGetFormatterHelper.Register<OrderedItemData, OrderedItemDataFormatter2637683115>();
        AotResolverGetFormatterHelper.Register<ItemExchange, ItemExchangeFormatter152698995>();
        AotResolverGetFormatterHelper.Register<ItemPack, ItemPackFormatter1537921266>();
        AotResolverGetFormatterHelper.Register<ItemDefinitionsConfiguration.Data, DataFormatter1900562679>();
        AotResolverGetFormatterHelper.Register<ItemExchangesConfiguration.Data, DataFormatter3947429984>();
        AotResolverGetFormatterHelper.Register<ItemPacksConfiguration.Data, DataFormatter1530099151>();
        AotResolverGetFormatterHelper.Register<RewardTable, RewardTableFormatter84894318>();
        AotResolverGetFormatterHelper.Register<RewardTableEntry, RewardTableEntryFormatter35944322>();
        AotResolverGetFormatterHelper.Register<RewardsConfiguration.Data, DataFormatter2869014237>();
        AotGenericResolverGetFormatterHelper.Register<Dictionary<string, RewardTable>, DictionaryFormatter<string, RewardTable>>();
        AotGenericResolverGetFormatterHelper.Register<RewardTable, NonGenericListFormatter<RewardTable>>();
        AotGenericResolverGetFormatterHelper.Register<ItemExchange[], ArrayFormatter<ItemExchange>>();
        AotGenericResolverGetFormatterHelper.Register<ItemPack[], ArrayFormatter<ItemPack>>();
    }
}
