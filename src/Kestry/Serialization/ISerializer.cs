using System.Threading;
using System.Threading.Tasks;

namespace Kestry.Serialization;

/// <summary>Turns records into bytes and back. The encoding is chosen where a serializer is made, not where records are written.</summary>
public interface ISerializer
{
    T? FromBytes<T>(byte[] bytes);
    object? FromBytes(Type type, byte[] bytes);
    T? ReadObject<T>(Stream stream);
    object? ReadObject(Type type, Stream stream);
    byte[] ToBytes<T>(T graph);
    byte[] ToBytes(Type type, object graph);
    void WriteObject<T>(Stream stream, T graph);
    void WriteObject(Type type, Stream stream, object? graph);
}

public interface IAsyncSerializer
{
    Task<T?> ReadObjectAsync<T>(Stream stream, CancellationToken cancellationToken = default);
    Task WriteObjectAsync<T>(Stream stream, T graph, CancellationToken cancellationToken = default);
}

/// <remarks>Nobody in this program uses it.</remarks>
public static class ISerializerExtensions
{
    /// <summary>Writes an object with the name of its type before it. Only with a serializer that leaves the stream open.</summary>
    public static void WriteTypeless(this ISerializer self, Stream stream, object graph)
    {
        ArgumentNullException.ThrowIfNull(self);
        ArgumentNullException.ThrowIfNull(stream);
        ArgumentNullException.ThrowIfNull(graph);
        var name = RecordTypes.NameOf(graph.GetType());
        if (RecordTypes.Find(name) != graph.GetType()) throw new InvalidDataException($"{graph.GetType()} would not be found again: it is not marked as [Known]");
        self.WriteObject(stream, name);
        self.WriteObject(graph.GetType(), stream, graph);
    }

    /// <summary>Null when no type was named. A name that is none of our records is an error: nothing else is ever made from a file.</summary>
    public static object? ReadTypeless(this ISerializer self, Stream stream)
    {
        ArgumentNullException.ThrowIfNull(self);
        ArgumentNullException.ThrowIfNull(stream);
        return self.ReadObject<string>(stream) is not { } name ? null
            : self.ReadObject(RecordTypes.Find(name) ?? throw new InvalidDataException($"no record \"{name}\" is known"), stream);
    }
}
