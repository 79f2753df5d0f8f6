using Kestry.Inventory;
using Kestry.Inventory.Configurations;
using Kestry.Rewards;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Props;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.Trotlings.Proxies;
using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack.AOT;

// The order of the keys is the order in the files of every child that plays: it never changes.

public sealed class TrotlingProxyDataFormatter : ProxyDataFormatter<TrotlingProxyData>;

public sealed class EditModePropDataFormatter3289440464() : ProxyDataFormatter<EditModePropData>(
    new Member<int>("OrientationIndex", r => r.OrientationIndex, (r, v) => r.OrientationIndex = v),
    new Member<AssetReference?>("PaintTextureAssetReference", r => r.PaintTextureAssetReference, (r, v) => r.PaintTextureAssetReference = v));

public sealed class PaintableSurfaceProxyDataFormatter2696098045() : ProxyDataFormatter<PaintableSurfaceProxyData>(
    new Member<AssetReference?>("PaintTextureAssetReference", r => r.PaintTextureAssetReference, (r, v) => r.PaintTextureAssetReference = v));

/// <summary>The four keys of any item; derived records put theirs behind them.</summary>
public abstract class ItemDataFormatter<T> : RecordFormatter<T> where T : ItemData
{
    protected ItemDataFormatter(params Member[] more) : base(
    [
        new Member<string?>("ID", r => r.ID, (r, v) => r.ID = v),
        new Member<string?>("InstanceID", r => r.InstanceID, (r, v) => r.InstanceID = v),
        new Member<bool>("IsNew", r => r.IsNew, (r, v) => r.IsNew = v),
        new Member<int>("Quantity", r => r.Quantity, (r, v) => r.Quantity = v),
        .. more
    ]) { }
}

public sealed class ItemDataFormatter3721393959 : ItemDataFormatter<ItemData>;

public sealed class OrderedItemDataFormatter2637683115() : ItemDataFormatter<OrderedItemData>(
    new Member<string?>("CollectionID", r => r.CollectionID, (r, v) => r.CollectionID = v),
    new Member<int>("UnlockOrder", r => r.UnlockOrder, (r, v) => r.UnlockOrder = v),
    new Member<string?>("IconGuid", r => r.IconGuid, (r, v) => r.IconGuid = v),
    new Member<string?>("PreviewMeshGuid", r => r.PreviewMeshGuid, (r, v) => r.PreviewMeshGuid = v));

public sealed class ItemExchangeFormatter152698995() : RecordFormatter<ItemExchange>(
    new Member<string?>("ID", r => r.ID, (r, v) => r.ID = v),
    new Member<IDictionary<string, int>?>("Gain", r => r.Gain, (r, v) => r.Gain = v),
    new Member<IDictionary<string, int>?>("Loss", r => r.Loss, (r, v) => r.Loss = v));

public sealed class ItemPackFormatter1537921266() : RecordFormatter<ItemPack>(
    new Member<string?>("ID", r => r.ID, (r, v) => r.ID = v),
    new Member<IDictionary<string, int>?>("Items", r => r.Items, (r, v) => r.Items = v));

public sealed class DataFormatter1900562679() : RecordFormatter<ItemDefinitionsConfiguration.Data>(
    new Member<IDictionary<string, Hashtable>?>("Parameters", r => r.Parameters, (r, v) => r.Parameters = v));

public sealed class DataFormatter3947429984() : RecordFormatter<ItemExchangesConfiguration.Data>(
    new Member<ItemExchange[]?>("Exchanges", r => r.Exchanges, (r, v) => r.Exchanges = v));

public sealed class DataFormatter1530099151() : RecordFormatter<ItemPacksConfiguration.Data>(
    new Member<ItemPack[]?>("Packs", r => r.Packs, (r, v) => r.Packs = v));

public sealed class DataFormatter2869014237() : RecordFormatter<RewardsConfiguration.Data>(
    new Member<Dictionary<string, RewardTable>?>("Tables", r => r.Tables, (r, v) => r.Tables = v));

/// <summary>A table is stored as the list that it is.</summary>
public sealed class RewardTableFormatter84894318 : IMessagePackFormatter<RewardTable?>
{
    public void Serialize(ref MessagePackWriter writer, RewardTable? value, MessagePackSerializerOptions options)
    {
        if (value is null)
        {
            writer.WriteNil();
            return;
        }
        var entries = options.Resolver.GetFormatterWithVerify<RewardTableEntry?>();
        writer.WriteArrayHeader(value.Count);
        foreach (var entry in value) entries.Serialize(ref writer, entry, options);
    }

    public RewardTable? Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options)
    {
        if (reader.TryReadNil()) return null;
        options.Security.DepthStep(ref reader);
        var entries = options.Resolver.GetFormatterWithVerify<RewardTableEntry?>();
        var table = new RewardTable();
        for (int left = reader.ReadArrayHeader(); left > 0; left--) table.Add(entries.Deserialize(ref reader, options));
        reader.Depth--;
        return table;
    }
}

public sealed class RewardTableEntryFormatter35944322() : BuiltRecordFormatter<RewardTableEntry, RewardTableEntryFormatter35944322.Values>(new ValuesFormatter())
{
    public sealed class Values
    {
        public string? RewardID;
        public int Threshold;
    }

    protected override Values TakeApart(RewardTableEntry record) => new() { RewardID = record.RewardID, Threshold = record.Threshold };
    protected override RewardTableEntry Build(Values values) => new(values.Threshold, values.RewardID!);

    internal sealed class ValuesFormatter() : RecordFormatter<Values>(
        new Member<string?>("RewardID", r => r.RewardID, (r, v) => r.RewardID = v),
        new Member<int>("Threshold", r => r.Threshold, (r, v) => r.Threshold = v));
}
