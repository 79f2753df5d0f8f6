namespace Kestry.Serialization.MessagePack.Formatters;

/// <summary>Stores an asset reference as its GUID.</summary>
public sealed class AssetReferenceFormatter()
    : ImmutableRecordFormatter<AssetReference, AssetReferenceFormatter.Values>(new ValuesFormatter())
{
    public sealed class Values
    {
        public string? Guid;
    }

    protected override Values GetValues(AssetReference record) => new() { Guid = record.AssetGUID };
    protected override AssetReference Build(Values values) => new(values.Guid);

    internal sealed class ValuesFormatter()
        : RecordFormatter<Values>(new Member<string?>("AssetGUID", r => r.Guid, (r, guid) => r.Guid = guid));
}
