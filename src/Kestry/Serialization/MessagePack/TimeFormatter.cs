using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack.Formatters;

/// <summary>Writes UTC times in the time format of MessagePack, and all other times as integers.</summary>
/// <remarks>
/// The time format of MessagePack is not suitable for local times: it converts them to UTC, so they would be wrong by
/// several hours after reading.
/// </remarks>
internal sealed class TimeFormatter : IMessagePackFormatter<DateTime>
{
    public void Serialize(ref MessagePackWriter writer, DateTime value, MessagePackSerializerOptions options)
    {
        if (value.Kind == DateTimeKind.Utc) writer.Write(value);
        else writer.Write(value.ToBinary());
    }

    public DateTime Deserialize(ref MessagePackReader reader, MessagePackSerializerOptions options)
    {
        if (reader.NextMessagePackType == MessagePackType.Integer) return DateTime.FromBinary(reader.ReadInt64());
        return reader.ReadDateTime();
    }
}
