using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack.Formatters;

/// <summary>
/// Writes UTC times in the time format of MessagePack. Writes all other times as integers: MessagePack's format would convert them to UTC, and after reading
/// they would differ by several hours.
/// </summary>
internal sealed class TimeFormatter : IMessagePackFormatter<DateTime>
{
    public void Serialize(ref MessagePackWriter writer, DateTime value, MessagePackSerializerOptions options)
    {
        if (value.Kind == DateTimeKind.Utc) writer.Write(value);
        else writer.Write(value.ToBinary());
    }

    public DateTime Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options) =>
        reader.NextMessagePackType == MessagePackType.Integer ? DateTime.FromBinary(reader.ReadInt64()) : reader.ReadDateTime();
}
