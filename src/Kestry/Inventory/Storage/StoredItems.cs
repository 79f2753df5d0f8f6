using Kestry.Inventory;
using Kestry.Inventory.Configurations;

namespace Kestry.Serialization.MessagePack.AOT;

// The order of the keys in these formatters is part of the save format, so it must never change. The numbers only make
// the class names unique.

/// <summary>Writes the four properties that all items have, followed by those of the derived type.</summary>
public abstract class ItemDataFormatter<T> : RecordFormatter<T> where T : ItemData, new()
{
    protected ItemDataFormatter(params Member[] additionalMembers) : base(
    [
        new Member<string?>("ID", r => r.ID, (r, v) => r.ID = v),
        new Member<string?>("InstanceID", r => r.InstanceID, (r, v) => r.InstanceID = v),
        new Member<bool>("IsNew", r => r.IsNew, (r, v) => r.IsNew = v),
        new Member<int>("Quantity", r => r.Quantity, (r, v) => r.Quantity = v),
        .. additionalMembers
    ])
    { }
}

public sealed class ItemDataFormatter3721393959 : ItemDataFormatter<ItemData>;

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
