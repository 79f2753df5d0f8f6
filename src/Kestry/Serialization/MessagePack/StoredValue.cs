using System.Buffers;
using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack;

/// <summary>
/// The raw bytes of a value, so that data that this version cannot read can be written back unchanged.
/// </summary>
internal sealed record StoredValue(byte[] Bytes);

internal sealed class StoredValueFormatter : IMessagePackFormatter<StoredValue?>
{
    public void Serialize(ref MessagePackWriter writer, StoredValue? value, MessagePackSerializerOptions options) =>
        writer.WriteRaw(value!.Bytes);
    public StoredValue? Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options) =>
        new(reader.ReadRaw().ToArray());
}
