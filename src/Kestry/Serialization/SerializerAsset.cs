using Kestry.Serialization.Json;
using Kestry.Serialization.MessagePack;

namespace Kestry.Serialization;

/// <summary>A serializer that content can refer to as an asset.</summary>
/// <remarks>Not used by this app.</remarks>
public abstract class SerializerAsset<TSerializer> : SettingsAsset, ISerializer where TSerializer : ISerializer, new()
{
    private readonly TSerializer _serializer = new();

    public object? FromBytes(Type type, byte[] bytes)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(bytes);
        return _serializer.FromBytes(type, bytes);
    }

    public object? ReadObject(Type type, Stream stream)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(stream);
        return _serializer.ReadObject(type, stream);
    }

    public byte[] ToBytes(Type type, object graph)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(graph);
        return _serializer.ToBytes(type, graph);
    }

    public void WriteObject(Type type, Stream stream, object? graph)
    {
        ArgumentNullException.ThrowIfNull(stream);
        _serializer.WriteObject(type, stream, graph);
    }

    public T? FromBytes<T>(byte[] bytes)
    {
        ArgumentNullException.ThrowIfNull(bytes);
        return _serializer.FromBytes<T>(bytes);
    }

    public T? ReadObject<T>(Stream stream)
    {
        ArgumentNullException.ThrowIfNull(stream);
        return _serializer.ReadObject<T>(stream);
    }

    public byte[] ToBytes<T>(T graph)
    {
        ArgumentNullException.ThrowIfNull(graph);
        return _serializer.ToBytes(graph);
    }

    public void WriteObject<T>(Stream stream, T graph)
    {
        ArgumentNullException.ThrowIfNull(stream);
        _serializer.WriteObject(stream, graph);
    }
}

public sealed class JsonSerializerAsset : SerializerAsset<JsonSerializer>;

public sealed class MessagePackSerializerAsset : SerializerAsset<MessagePackSerializer>;
