using System.Threading;
using System.Threading.Tasks;

namespace Kestry.Serialization;

/// <summary>Converts objects to bytes and back.</summary>
/// <remarks>The format of the bytes depends only on the serializer, and not on the code that calls it.</remarks>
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

/// <remarks>Not used by this app.</remarks>
public static class ISerializerExtensions
{
    /// <summary>Writes the name of the object's type, followed by the object.</summary>
    /// <remarks>Requires a serializer that leaves the stream open.</remarks>
    public static void WriteTypeless(this ISerializer self, Stream stream, object graph)
    {
        ArgumentNullException.ThrowIfNull(self);
        ArgumentNullException.ThrowIfNull(stream);
        ArgumentNullException.ThrowIfNull(graph);
        var name = RecordTypes.NameOf(graph.GetType());
        if (RecordTypes.Find(name) != graph.GetType())
            throw new InvalidDataException($"{graph.GetType()} could not be read again, because it is not marked as [Known].");
        self.WriteObject(stream, name);
        self.WriteObject(graph.GetType(), stream, graph);
    }

    /// <summary>
    /// Reads an object that was written by <see cref="WriteTypeless"/>. Null if no type name was written. Throws for
    /// unknown types: files must not be able to create arbitrary objects.
    /// </summary>
    public static object? ReadTypeless(this ISerializer self, Stream stream)
    {
        ArgumentNullException.ThrowIfNull(self);
        ArgumentNullException.ThrowIfNull(stream);
        return self.ReadObject<string>(stream) is not { } name ? null
            : self.ReadObject(RecordTypes.Find(name) ?? throw new InvalidDataException($"The type \"{name}\" is unknown."), stream);
    }
}
