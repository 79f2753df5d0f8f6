using System.Threading;
using System.Threading.Tasks;
using global::MessagePack;
using global::MessagePack.Formatters;
using global::MessagePack.Resolvers;
using Kestry.Serialization.MessagePack.AOT;
using Kestry.Serialization.MessagePack.Formatters;
using Kestry.Serialization.MessagePack.Resolvers;
using Package = global::MessagePack.MessagePackSerializer;

namespace Kestry.Serialization.MessagePack;

/// <summary>Serializes objects as MessagePack, the format of saved files.</summary>
/// <remarks>Streams stay open, and each read consumes exactly one value.</remarks>
public sealed class MessagePackSerializer(MessagePackSerializerOptions? options = null) : ISerializer, IAsyncSerializer
{
    private static readonly IMessagePackFormatter[] s_times =
    [
        new TimeFormatter(),
        new StaticNullableFormatter<DateTime>(new TimeFormatter()),
        new ArrayFormatter<DateTime>()
    ];
    // Tried in this order. The first resolver that supports a type determines how this type is written to files.
    private static readonly IFormatterResolver[] s_resolvers =
    [
        AotResolver.Instance, KestryResolver.Instance, NativeGuidResolver.Instance, EngineTypesResolver.Instance, StandardResolverAllowPrivate.Instance,
        AotGenericResolver.Instance
    ];
    /// <summary>
    /// Turns off the protection against hash collisions: it would forbid dictionary keys such as positions, which saved
    /// data contains.
    /// </summary>
    private static readonly MessagePackSecurity s_security =
        MessagePackSecurity.UntrustedData.WithHashCollisionResistant(false);
    private static readonly MessagePackSerializerOptions s_options = MessagePackSerializerOptions.Standard
        .WithResolver(CompositeResolver.Create(s_times, s_resolvers))
        .WithSecurity(s_security);

    private readonly MessagePackSerializerOptions _options = options ?? s_options;

    public MessagePackSerializer() : this(null) { }

    /// <summary>Whether to check that written data can be read again.</summary>
    /// <remarks>Not needed if the caller reads the data back itself.</remarks>
    internal bool ChecksRoundTrip { private get; init; } = true;

    public object? FromBytes(Type type, byte[] bytes)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(bytes);
        return Package.Deserialize(type, bytes, _options);
    }

    public object? ReadObject(Type type, Stream stream)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(stream);
        return Package.Deserialize(type, stream, _options);
    }

    public byte[] ToBytes(Type type, object graph)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(graph);
        return Write(type, graph);
    }

    public void WriteObject(Type type, Stream stream, object? graph)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(stream);
        stream.Write(Write(type, graph));
    }

    public T? FromBytes<T>(byte[] bytes)
    {
        ArgumentNullException.ThrowIfNull(bytes);
        return Package.Deserialize<T>(bytes, _options);
    }

    public T? ReadObject<T>(Stream stream)
    {
        ArgumentNullException.ThrowIfNull(stream);
        return Package.Deserialize<T>(stream, _options);
    }

    public byte[] ToBytes<T>(T graph)
    {
        ArgumentNullException.ThrowIfNull(graph);
        return Write(graph);
    }

    public void WriteObject<T>(Stream stream, T graph)
    {
        ArgumentNullException.ThrowIfNull(stream);
        stream.Write(Write(graph));
    }

    public async Task<T?> ReadObjectAsync<T>(Stream stream, CancellationToken cancellationToken = default)
    {
        ArgumentNullException.ThrowIfNull(stream);
        return await Package.DeserializeAsync<T>(stream, _options, cancellationToken);
    }

    public async Task WriteObjectAsync<T>(Stream stream, T graph, CancellationToken cancellationToken = default)
    {
        ArgumentNullException.ThrowIfNull(stream);
        await stream.WriteAsync(Write(graph), cancellationToken);
    }

    // The generic overload of MessagePack is much faster.
    private byte[] Write<T>(T graph) => Write(typeof(T), graph, () => Package.Serialize(graph, _options));
    private byte[] Write(Type type, object? graph) =>
        Write(type, graph, () => Package.Serialize(type, graph, _options));

    private byte[] Write(Type type, object? graph, Func<byte[]> write)
    {
        byte[] written;
        try
        {
            written = write();
        }
        catch (MessagePackSerializationException e) when (e.GetBaseException() is FormatterNotRegisteredException)
        {
            throw new MessagePackSerializationException($"There is no formatter for {type}: add a {nameof(RecordFormatter<object>)} for this type.", e);
        }
        if (!ChecksRoundTrip || type == typeof(string) || type.IsPrimitive) return written;
        // A registered formatter may omit data on purpose. So only check that the data can be read, without comparing
        // the result with the original.
        if (AotResolverGetFormatterHelper.HasFormatter(type)) RoundTripCheck.Read(graph, Read);
        else RoundTripCheck.Check(graph, Read);
        return written;

        object? Read() => Package.Deserialize(type, written, _options);
    }
}
