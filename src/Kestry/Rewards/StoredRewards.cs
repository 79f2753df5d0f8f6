using global::MessagePack;
using global::MessagePack.Formatters;
using Kestry.Rewards;

namespace Kestry.Serialization.MessagePack.AOT;

// Never change the order of the keys: it has to match the files that players have already saved. The numbers in the
// class names only make the names unique.

public sealed class DataFormatter2869014237() : RecordFormatter<RewardsConfiguration.Data>(
    new Member<Dictionary<string, RewardTable>?>("Tables", r => r.Tables, (r, v) => r.Tables = v));

/// <summary>Stores a table as a list of its entries.</summary>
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
        for (int remaining = reader.ReadArrayHeader(); remaining > 0; remaining--)
            table.Add(entries.Deserialize(ref reader, options));
        reader.Depth--;
        return table;
    }
}

public sealed class RewardTableEntryFormatter35944322()
    : ImmutableRecordFormatter<RewardTableEntry, RewardTableEntryFormatter35944322.Values>(new ValuesFormatter())
{
    public sealed class Values
    {
        public string? RewardID;
        public int Threshold;
    }

    protected override Values GetValues(RewardTableEntry record) =>
        new() { RewardID = record.RewardID, Threshold = record.Threshold };
    protected override RewardTableEntry Build(Values values) => new(values.Threshold, values.RewardID!);

    internal sealed class ValuesFormatter() : RecordFormatter<Values>(
        new Member<string?>("RewardID", r => r.RewardID, (r, v) => r.RewardID = v),
        new Member<int>("Threshold", r => r.Threshold, (r, v) => r.Threshold = v));
}
