using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack.Formatters;

/// <summary>
/// A moment of the world's time is written as the package does it. That knows no other time: any other moment would come back hours away from what it was.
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
