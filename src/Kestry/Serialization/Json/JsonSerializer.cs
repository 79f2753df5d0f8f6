using System.Globalization;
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
        ContractResolver = RecordContracts.Instance,
        DateParseHandling = DateParseHandling.None,          // a text that looks like a day stays a text
        Formatting = Formatting.Indented,
        MaxDepth = 400,                                      // half of what a small thread has room for
        MissingMemberHandling = MissingMemberHandling.Ignore,
        PreserveReferencesHandling = PreserveReferencesHandling.All,
        ReferenceLoopHandling = ReferenceLoopHandling.Ignore,
        EqualityComparer = ReferenceEqualityComparer.Instance,   // what lies in its like is no loop
        TypeNameHandling = TypeNameHandling.All,
        TypeNameAssemblyFormatHandling = TypeNameAssemblyFormatHandling.Simple,
        SerializationBinder = new OnlyRecords(typeof(object)),
        Culture = CultureInfo.InvariantCulture
    };

    private readonly JsonSerializerSettings _settings;

    public JsonSerializer() : this(s_defaultSettings) { }

    public JsonSerializer(JsonSerializerSettings settings)
    {
        ArgumentNullException.ThrowIfNull(settings);
        _settings = settings;
    }

    public object? ReadObject(Type type, Stream stream)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(stream);
        return Read(type, stream, trusted: type);
    }

    public void WriteObject(Type type, Stream stream, object? graph)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(stream);
        using (stream) stream.Write(Write(type, graph));
    }

    /// <param name="trusted">With all that it is made of.</param>
    private object? Read(Type type, Stream stream, Type trusted)
    {
        using var reader = new JsonTextReader(new StreamReader(stream, Encoding.UTF8)) { DateParseHandling = _settings.DateParseHandling };
        if (type != typeof(object)) return MapperFor(trusted).Deserialize(reader, type);
        reader.Read();
        return AnyValueConverter.Instance.ReadJson(reader, type, null, MapperFor(trusted));
    }

    private byte[] Write(Type type, object? graph)
    {
        var stream = new MemoryStream();
        var mapper = MapperFor(type);
        mapper.Error += LeaveOutWhatHasNoAnswer;
        using (var writer = new JsonTextWriter(new StreamWriter(stream, new UTF8Encoding(false))))
            if (type == typeof(object)) AnyValueConverter.Instance.WriteJson(writer, graph, mapper);
            else mapper.Serialize(writer, graph, type);
        var written = stream.ToArray();
        // Whoever reads what was written as a mere object may know better.
        var trusted = type == typeof(object) && graph is not null ? graph.GetType() : type;
        ReadBack.Check(graph, () => Read(type, new MemoryStream(written), trusted));
        return written;
    }

    /// <summary>As the best of none. Whether that is missed is seen when it is read back.</summary>
    private static void LeaveOutWhatHasNoAnswer(object? sender, Newtonsoft.Json.Serialization.ErrorEventArgs failure) =>
        failure.ErrorContext.Handled = failure.ErrorContext.Error is JsonSerializationException { InnerException: not null };

    // A new one each time: it would go on counting objects where the last text ended.
    private Newtonsoft.Json.JsonSerializer MapperFor(Type trusted)
    {
        var mapper = Newtonsoft.Json.JsonSerializer.Create(_settings);
        if (mapper.SerializationBinder is OnlyRecords) mapper.SerializationBinder = new OnlyRecords(trusted);
        return mapper;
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
        return Write(type, graph);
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

    /// <summary>Texts come from files and servers: they name our own records and what the caller's type is made of, or what those are, or are refused.</summary>
    private sealed class OnlyRecords(Type asked) : ISerializationBinder
    {
        private readonly Dictionary<string, Type> found = [];

        public void BindToName(Type serializedType, out string? assemblyName, out string? typeName)
        {
            var type = RecordTypes.NamedFor(serializedType);
            (assemblyName, typeName) = (type.Assembly.GetName().Name, RecordTypes.FullNameOf(type));
        }

        public Type BindToType(string? assemblyName, string typeName)
        {
            if (found.TryGetValue(typeName, out var known)) return known;
            foreach (var trusted in (Type[])[asked, .. found.Values])
                if (RecordTypes.Find(typeName, trusted) is { } type) return found[typeName] = type;
            throw new JsonSerializationException($"\"{typeName}\" is no part of what is asked for, nor marked as [Known]");
        }
    }
}
