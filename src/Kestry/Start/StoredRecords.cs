using Kestry.Inventory;
using Kestry.Inventory.Configurations;
using Kestry.Proxies;
using Kestry.Proxies.Configurations;
using Kestry.Rewards;
using Kestry.Saving;
using Kestry.Scenes;
using Kestry.Serialization;
using Kestry.Serialization.MessagePack;
using Kestry.Serialization.MessagePack.AOT;
using Kestry.Tagging;
using Kestry.Theatre;
using MessagePack.Formatters;

namespace Kestry;

/// <summary>Registers the formatters for the framework's own save data.</summary>
public static class StoredRecords
{
    /// <summary>
    /// Must be called before anything is serialized, because the formatter of each type is looked up only once.
    /// </summary>
    public static void Register()
    {
        AotResolverGetFormatterHelper.Register<ProxyEntry, ProxyEntryFormatter3493849639>();
        AotResolverGetFormatterHelper.Register<StageData, StageDataFormatter838878632>();
        AotResolverGetFormatterHelper.Register<
            MessagePackSerializerTestsDataContract, MessagePackSerializerTestsDataContractFormatter2044987320>();
        AotResolverGetFormatterHelper.Register<SerializableType, SerializableTypeFormatter1314258040>();
        AotResolverGetFormatterHelper.Register<ObjectProxyData, ObjectProxyDataFormatter3800177434>();
        AotResolverGetFormatterHelper.Register<SerializableGuid, SerializableGuidFormatter1212472134>();
        AotResolverGetFormatterHelper.Register<ProxyResetConfiguration.Data, DataFormatter2281185697>();
        AotResolverGetFormatterHelper.Register<ProxyResetConfiguration.Request, RequestFormatter1338718706>();
        AotResolverGetFormatterHelper.Register<Tag, TagFormatter2302540263>();
        AotResolverGetFormatterHelper.Register<SceneLoadSettings, SceneLoadSettingsFormatter3631428682>();
        AotResolverGetFormatterHelper.Register<SaveKeyMetadata, SaveKeyMetadataFormatter649411748>();
        AotResolverGetFormatterHelper.Register<ItemData, ItemDataFormatter3721393959>();
        AotResolverGetFormatterHelper.Register<ItemExchange, ItemExchangeFormatter152698995>();
        AotResolverGetFormatterHelper.Register<ItemPack, ItemPackFormatter1537921266>();
        AotResolverGetFormatterHelper.Register<ItemDefinitionsConfiguration.Data, DataFormatter1900562679>();
        AotResolverGetFormatterHelper.Register<ItemExchangesConfiguration.Data, DataFormatter3947429984>();
        AotResolverGetFormatterHelper.Register<ItemPacksConfiguration.Data, DataFormatter1530099151>();
        AotResolverGetFormatterHelper.Register<RewardTable, RewardTableFormatter84894318>();
        AotResolverGetFormatterHelper.Register<RewardTableEntry, RewardTableEntryFormatter35944322>();
        AotResolverGetFormatterHelper.Register<RewardsConfiguration.Data, DataFormatter2869014237>();
        AotGenericResolverGetFormatterHelper.Register<ItemExchange[], ArrayFormatter<ItemExchange>>();
        AotGenericResolverGetFormatterHelper.Register<ItemPack[], ArrayFormatter<ItemPack>>();
        AotGenericResolverGetFormatterHelper.Register<
            Dictionary<string, RewardTable>, DictionaryFormatter<string, RewardTable>>();
        AotGenericResolverGetFormatterHelper.Register<RewardTable, NonGenericListFormatter<RewardTable>>();
        AotGenericResolverGetFormatterHelper.Register<List<ProxyEntry>, ListFormatter<ProxyEntry>>();
        AotGenericResolverGetFormatterHelper.Register<
            ProxyResetConfiguration.Request[], ArrayFormatter<ProxyResetConfiguration.Request>>();
    }
}
