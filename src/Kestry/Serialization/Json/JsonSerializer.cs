using System.Globalization;
using System.Runtime.ExceptionServices;
using System.Text;
using Newtonsoft.Json;
using Newtonsoft.Json.Serialization;

namespace Kestry.Serialization.Json;

/// <summary>
/// Records as readable JSON. Each object carries its type and a number, so that derived records and shared objects come back as they were;
/// text without them is read as the type that is asked for. What would not come back whole is refused when it is written. Streams are closed.
/// </summary>
public sealed class JsonSerializer : ISerializer
{
    /// <summary>Half of what a small thread has room for.</summary>
    private const int Deepest = 400;

    private static readonly JsonSerializerSettings s_defaultSettings = new()
    {
        ContractResolver = RecordContracts.Instance,
        DateParseHandling = DateParseHandling.None,          // a text that looks like a day stays a text
        Formatting = Formatting.Indented,
        MaxDepth = Deepest,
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
        var all = new MemoryStream();
        using (stream) stream.CopyTo(all);
        var text = all.ToArray();
        Proofread(text);
        return Read(type, text, trusted: type);
    }

    public void WriteObject(Type type, Stream stream, object? graph)
    {
        ArgumentNullException.ThrowIfNull(type);
        ArgumentNullException.ThrowIfNull(stream);
        using (stream) stream.Write(Write(type, graph));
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

    // ---- Writing ----

    private byte[] Write(Type type, object? graph)
    {
        var stream = new MemoryStream();
        var mapper = MapperFor(type);
        var mistakes = new Mistakes(mapper, except: HasNoAnswer);
        using (var writer = new ShallowWriter(new StreamWriter(stream, new UTF8Encoding(false))))
            if (type == typeof(object)) AnyValueConverter.Instance.WriteJson(writer, graph, mapper);
            else mapper.Serialize(writer, graph, type);
        mistakes.Tell();
        var text = stream.ToArray();
        // Whoever reads what was written as a mere object may know better.
        var trusted = type == typeof(object) && graph is not null ? graph.GetType() : type;
        RoundTripCheck.Check(graph, () => Read(type, text, trusted));
        return text;
    }

    /// <summary>A member that is worked out may fail, as the best score of nobody. Whether it is missed is seen when it is read back.</summary>
    private static bool HasNoAnswer(ErrorContext mistake) => mistake.Error is JsonSerializationException { InnerException: not null };

    /// <summary>Writes nothing that lies too deep to be read.</summary>
    private sealed class ShallowWriter(TextWriter to) : JsonTextWriter(to)
    {
        public override void WriteStartObject()
        {
            // It may be a list's, whose elements lie one level deeper.
            if (Top > Deepest - 2) throw new InvalidDataException($"records lie in each other more than {Deepest} deep. A list may hold as many as there are");
            base.WriteStartObject();
        }
    }

    // ---- Reading ----

    /// <summary>Whether it is a text at all, and not too deep: nobody could go on behind such a mistake.</summary>
    private void Proofread(byte[] text)
    {
        using var reader = Open(text);
        reader.Read();
        reader.Skip();
    }

    /// <param name="trusted">With all that it is made of.</param>
    private object? Read(Type type, byte[] text, Type trusted)
    {
        using var reader = Open(text);
        var mapper = MapperFor(trusted);
        mapper.ReferenceResolver = new JsonReferenceResolver(() => Open(text), mapper);
        var mistakes = new Mistakes(mapper, except: IsOfAnotherVersion);
        object? read;
        if (type != typeof(object)) read = mapper.Deserialize(reader, type);
        else
        {
            reader.Read();
            read = AnyValueConverter.Instance.ReadJson(reader, type, null, mapper);
        }
        mistakes.Tell();
        return read;
    }

    /// <summary>A table may tell of something that only a newer or an older program has a name for: as with a member, the rest of it counts.</summary>
    private static bool IsOfAnotherVersion(ErrorContext mistake) =>
        mistake is { OriginalObject: IDictionary table, Member: string } && RecordContracts.Instance.ResolveContract(table.GetType()) is JsonDictionaryContract { DictionaryKeyType.IsEnum: true };

    private JsonTextReader Open(byte[] text) =>
        new(new StreamReader(new MemoryStream(text), Encoding.UTF8)) { DateParseHandling = _settings.DateParseHandling, MaxDepth = _settings.MaxDepth };

    // ---- Both ----

    // A new one each time: it would go on counting objects where the last text ended.
    private Newtonsoft.Json.JsonSerializer MapperFor(Type trusted)
    {
        var mapper = Newtonsoft.Json.JsonSerializer.Create(_settings);
        if (mapper.SerializationBinder is OnlyRecords) mapper.SerializationBinder = new OnlyRecords(trusted);
        return mapper;
    }

    /// <summary>
    /// The first one is told at the end. On its way up through hundreds of records it would need more of the stack than there is.
    /// </summary>
    private sealed class Mistakes
    {
        private Exception? first;

        public Mistakes(Newtonsoft.Json.JsonSerializer mapper, Predicate<ErrorContext> except) => mapper.Error += (_, failure) =>
        {
            if (!except(failure.ErrorContext)) first ??= failure.ErrorContext.Error;
            failure.ErrorContext.Handled = true;
        };

        public void Tell()
        {
            if (first is not null) ExceptionDispatchInfo.Throw(first);
        }
    }

    /// <summary>Texts come from files and servers. They may name our own records, and what the caller's type is made of; any other name is refused.</summary>
    private sealed class OnlyRecords(Type asked) : ISerializationBinder
    {
        private readonly Dictionary<string, Type> found = [];

        public void BindToName(Type serializedType, out string? assemblyName, out string? typeName)
        {
            var type = RecordTypes.StoredTypeFor(serializedType);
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
