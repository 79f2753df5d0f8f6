using System.Runtime.CompilerServices;
using System.Text;
using Newtonsoft.Json;
using Newtonsoft.Json.Serialization;

namespace Kestry.Serialization.Json;

/// <summary>
/// Records as readable JSON. Each object carries its type and a number, so that derived records and shared objects come back as they were;
/// text without them is read as the type that is asked for. Streams are closed.
/// </summary>
public sealed class JsonSerializer : ISerializer
{
    private static readonly JsonSerializerSettings s_defaultSettings = new()
    {
        ContractResolver = new RecordContracts(),
        Formatting = Formatting.Indented,
        MaxDepth = 400,                                      // half of what a small thread has room for
        MissingMemberHandling = MissingMemberHandling.Ignore,
        PreserveReferencesHandling = PreserveReferencesHandling.All,
        ReferenceLoopHandling = ReferenceLoopHandling.Ignore,
        TypeNameHandling = TypeNameHandling.All,
        TypeNameAssemblyFormatHandling = TypeNameAssemblyFormatHandling.Simple,
        SerializationBinder = new OnlyRecords(typeof(object)),
        Culture = System.Globalization.CultureInfo.InvariantCulture
    };

    private readonly JsonSerializerSettings _settings;

    public JsonSerializer() : this(s_defaultSettings) { }

    public JsonSerializer(JsonSerializerSettings settings)
    {
        ArgumentNullException.ThrowIfNull(settings);
        _settings = settings;
    }

    // A new one each time: it would go on counting objects where the last text ended.
    private Newtonsoft.Json.JsonSerializer Mapper => Newtonsoft.Json.JsonSerializer.Create(_settings);

    public object? ReadObject(Type type, Stream stream)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(stream);
        using var reader = new JsonTextReader(new StreamReader(stream, Encoding.UTF8));
        var mapper = Mapper;
        if (mapper.SerializationBinder is OnlyRecords) mapper.SerializationBinder = new OnlyRecords(type);
        return mapper.Deserialize(reader, type);
    }

    public void WriteObject(Type type, Stream stream, object? graph)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(stream);
        using var writer = new StreamWriter(stream, new UTF8Encoding(false));
        Mapper.Serialize(writer, graph, type);
    }

    public object? FromBytes(Type type, byte[] bytes)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(bytes);
        return ReadObject(type, new MemoryStream(bytes));
    }

    public byte[] ToBytes(Type type, object graph)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(graph);
        var stream = new MemoryStream();
        WriteObject(type, stream, graph);
        return stream.ToArray();
    }

    public T? ReadObject<T>(Stream stream)
    {
        var read = ReadObject(typeof(T), stream);
        return read is null && default(T) is not null ? throw new InvalidDataException($"there is no {typeof(T).Name} in it") : (T?)read;
    }

    public void WriteObject<T>(Stream stream, T graph) => WriteObject(typeof(T), stream, graph);
    public T? FromBytes<T>(byte[] bytes)
    {
        ArgumentNullException.ThrowIfNull(bytes);
        return ReadObject<T>(new MemoryStream(bytes));
    }
    public byte[] ToBytes<T>(T graph)
    {
        ArgumentNullException.ThrowIfNull(graph);
        return ToBytes(typeof(T), graph);
    }

    /// <summary>Texts come from files and servers: they name our own records and what the caller's type is made of, or are refused.</summary>
    private sealed class OnlyRecords(Type asked) : ISerializationBinder
    {
        private readonly Dictionary<string, Type> found = [];

        public void BindToName(Type serializedType, out string? assemblyName, out string? typeName)
        {
            var type = PlainListFor(serializedType) ?? serializedType;
            (assemblyName, typeName) = (type.Assembly.GetName().Name, RecordTypes.FullNameOf(type));
        }

        public Type BindToType(string? assemblyName, string typeName) => found.TryGetValue(typeName, out var known) ? known
            : found[typeName] = RecordTypes.Find(typeName, asked) ?? throw new JsonSerializationException($"\"{typeName}\" is no part of what is asked for, nor marked as [Known]");

        /// <summary>What a query, an iterator or [1, 2] for a read-only list is made as has a name that nobody can ask for.</summary>
        private static Type? PlainListFor(Type type) => !type.IsDefined(typeof(CompilerGeneratedAttribute), false) && (type.IsPublic || type.Namespace?.StartsWith("System", StringComparison.Ordinal) != true) ? null
            : Array.Find(type.GetInterfaces(), static one => one.IsGenericType && one.GetGenericTypeDefinition() == typeof(IEnumerable<>)) is { } sequence ? typeof(List<>).MakeGenericType(sequence.GetGenericArguments())
            : null;
    }
}
