using System.Globalization;
using System.Runtime.ExceptionServices;
using System.Text;
using Newtonsoft.Json;
using Newtonsoft.Json.Serialization;

namespace Kestry.Serialization.Json;

/// <summary>
/// Serializes objects as readable JSON, and closes each stream after use. Throws when writing an object that could not
/// be restored completely.
/// </summary>
/// <remarks>
/// Writes the type and an ID of each object, to restore derived types and shared references. JSON without types is read
/// as the requested type.
/// </remarks>
public sealed class JsonSerializer : ISerializer
{
    /// <summary>The maximum number of nested objects: half as many as fit on a small thread stack.</summary>
    private const int MaxDepth = 400;

    private static readonly JsonSerializerSettings s_defaultSettings = new()
    {
        ContractResolver = RecordContracts.Instance,
        DateParseHandling = DateParseHandling.None,          // strings that look like dates stay strings
        Formatting = Formatting.Indented,
        MaxDepth = MaxDepth,
        MissingMemberHandling = MissingMemberHandling.Ignore,
        PreserveReferencesHandling = PreserveReferencesHandling.All,
        ReferenceLoopHandling = ReferenceLoopHandling.Ignore,
        // Otherwise, an object that contains an equal one would count as a reference loop.
        EqualityComparer = ReferenceEqualityComparer.Instance,
        TypeNameHandling = TypeNameHandling.All,
        TypeNameAssemblyFormatHandling = TypeNameAssemblyFormatHandling.Simple,
        SerializationBinder = new KnownTypeBinder(typeof(object)),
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
        var buffer = new MemoryStream();
        using (stream) stream.CopyTo(buffer);
        var text = buffer.ToArray();
        Validate(text);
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
        return read is null && default(T) is not null ? throw new InvalidDataException($"The JSON does not contain a {typeof(T).Name}.") : (T?)read;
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
        var serializer = CreateSerializer(type);
        var errors = new ErrorCollector(serializer, isIgnored: IsGetterException);
        using (var writer = new DepthLimitedWriter(new StreamWriter(stream, new UTF8Encoding(false))))
            if (type == typeof(object)) AnyValueConverter.Instance.WriteJson(writer, graph, serializer);
            else serializer.Serialize(writer, graph, type);
        errors.ThrowFirst();
        var text = stream.ToArray();
        // If the declared type is only System.Object, the check below must also accept the actual type, because callers
        // can read the JSON as this type.
        var trusted = type == typeof(object) && graph is not null ? graph.GetType() : type;
        RoundTripCheck.Check(graph, () => Read(type, text, trusted));
        return text;
    }

    /// <summary>
    /// True if the getter of a property has thrown an exception, for example because it computes the maximum of an
    /// empty list.
    /// </summary>
    /// <remarks>
    /// An exception in a getter is ignored at first. After writing, the round-trip check throws if data would be lost.
    /// </remarks>
    private static bool IsGetterException(ErrorContext error) =>
        error.Error is JsonSerializationException { InnerException: not null };

    /// <summary>Throws if objects are nested too deeply to be read again.</summary>
    private sealed class DepthLimitedWriter(TextWriter writer) : JsonTextWriter(writer)
    {
        public override void WriteStartObject()
        {
            // Json.NET writes some lists inside an additional object. In case this is such an object, keep one level
            // free for its list.
            if (Top > MaxDepth - 2)
                throw new InvalidDataException($"Objects are nested more than {MaxDepth} levels deep. Use a list instead of a chain.");
            base.WriteStartObject();
        }
    }

    // ---- Reading ----

    /// <summary>Throws if the JSON is invalid or nested too deeply.</summary>
    /// <remarks>
    /// Must be called before deserializing, because the deserializer can't continue after invalid JSON.
    /// </remarks>
    private void Validate(byte[] text)
    {
        using var reader = Open(text);
        reader.Read();
        reader.Skip();
    }

    /// <param name="trusted">
    /// The JSON is allowed to create objects of this type, and of all types that this type uses.
    /// </param>
    private object? Read(Type type, byte[] text, Type trusted)
    {
        using var reader = Open(text);
        var serializer = CreateSerializer(trusted);
        serializer.ReferenceResolver = new JsonReferenceResolver(() => Open(text), serializer);
        var errors = new ErrorCollector(serializer, isIgnored: IsUnknownEnumKey);
        object? read;
        if (type != typeof(object)) read = serializer.Deserialize(reader, type);
        else
        {
            reader.Read();
            read = AnyValueConverter.Instance.ReadJson(reader, type, null, serializer);
        }
        // An invalid value does not stop the deserializer, so its error is only thrown now.
        errors.ThrowFirst();
        return read;
    }

    /// <summary>
    /// True if a dictionary has an enum key that does not exist in this version of the app. The entry is skipped, like
    /// a member that does not exist.
    /// </summary>
    private static bool IsUnknownEnumKey(ErrorContext error)
    {
        if (error is not { OriginalObject: IDictionary dictionary, Member: string }) return false;
        var contract = RecordContracts.Instance.ResolveContract(dictionary.GetType());
        return contract is JsonDictionaryContract { DictionaryKeyType.IsEnum: true };
    }

    private JsonTextReader Open(byte[] text) => new(new StreamReader(new MemoryStream(text), Encoding.UTF8))
    {
        DateParseHandling = _settings.DateParseHandling,
        MaxDepth = _settings.MaxDepth
    };

    // ---- Reading and writing ----

    // Creates a new serializer each time, because a used one would continue to count object IDs.
    private Newtonsoft.Json.JsonSerializer CreateSerializer(Type trusted)
    {
        var serializer = Newtonsoft.Json.JsonSerializer.Create(_settings);
        if (serializer.SerializationBinder is KnownTypeBinder)
            serializer.SerializationBinder = new KnownTypeBinder(trusted);
        return serializer;
    }

    /// <summary>
    /// Collects errors, and throws the first one at the end. Throwing directly could overflow the stack, because
    /// hundreds of objects can be nested.
    /// </summary>
    private sealed class ErrorCollector
    {
        private Exception? _first;

        public ErrorCollector(Newtonsoft.Json.JsonSerializer serializer, Predicate<ErrorContext> isIgnored) =>
            serializer.Error += (_, args) =>
        {
            if (!isIgnored(args.ErrorContext)) _first ??= args.ErrorContext.Error;
            args.ErrorContext.Handled = true;
        };

        public void ThrowFirst()
        {
            if (_first is not null) ExceptionDispatchInfo.Throw(_first);
        }
    }

    /// <summary>
    /// Restricts the types that JSON from files and servers can create: only known types, and those that the requested
    /// type uses.
    /// </summary>
    private sealed class KnownTypeBinder(Type requested) : ISerializationBinder
    {
        private readonly Dictionary<string, Type> _found = [];

        public void BindToName(Type serializedType, out string? assemblyName, out string? typeName)
        {
            var type = RecordTypes.GetStoredType(serializedType);
            (assemblyName, typeName) = (type.Assembly.GetName().Name, RecordTypes.FullNameOf(type));
        }

        public Type BindToType(string? assemblyName, string typeName)
        {
            if (_found.TryGetValue(typeName, out var known)) return known;
            foreach (var trusted in (Type[])[requested, .. _found.Values])
                if (RecordTypes.Find(typeName, trusted) is { } type) return _found[typeName] = type;
            throw new JsonSerializationException($"The type \"{typeName}\" is not allowed: it is neither used by the requested type nor marked as [Known].");
        }
    }
}
