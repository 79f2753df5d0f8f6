namespace Kestry.Serialization.MessagePack.Formatters;

/// <summary>A reference is stored as its GUID alone.</summary>
public sealed class AssetReferenceFormatter() : RecordFormatter<AssetReferenceFormatter.Stored>(new Member<string?>("AssetGUID", r => r.Guid, (r, guid) => r.Guid = guid)),
    global::MessagePack.Formatters.IMessagePackFormatter<AssetReference?>
{
    public sealed class Stored
    {
        public string? Guid;
    }

    public void Serialize(ref global::MessagePack.MessagePackWriter writer, AssetReference? value, global::MessagePack.MessagePackSerializerOptions options) =>
        Serialize(ref writer, value is null ? null : new Stored { Guid = value.AssetGUID }, options);

    AssetReference? global::MessagePack.Formatters.IMessagePackFormatter<AssetReference?>.Deserialize(ref global::MessagePack.MessagePackReader reader, global::MessagePack.MessagePackSerializerOptions options) =>
        Deserialize(ref reader, options) is { } stored ? new AssetReference(stored.Guid) : null;
}
