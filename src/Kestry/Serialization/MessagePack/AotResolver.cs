using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack.AOT;

/// <summary>
/// Knows the formatters of our stored records, by exact type. A floor above adds the rows of its own records before anything is read or
/// written: an answer once given is kept.
/// </summary>
public sealed class AotResolver : IFormatterResolver
{
    public static readonly AotResolver Instance = new();

    private AotResolver() { }

    public IMessagePackFormatter<T>? GetFormatter<T>() => FormatterCache<T>.Formatter;

    private static class FormatterCache<T>
    {
        public static readonly IMessagePackFormatter<T>? Formatter = (IMessagePackFormatter<T>?)AotResolverGetFormatterHelper.GetFormatter(typeof(T));
    }
}

public static class AotResolverGetFormatterHelper
{
    private static readonly Dictionary<Type, Func<object>> lookup = new()
    {
        [typeof(Theatre.ProxyEntry)] = () => new ProxyEntryFormatter3493849639(),
        [typeof(Theatre.StageData)] = () => new StageDataFormatter838878632(),
        [typeof(MessagePackSerializerTestsDataContract)] = () => new MessagePackSerializerTestsDataContractFormatter2044987320(),
        [typeof(SerializableType)] = () => new SerializableTypeFormatter1314258040(),
        [typeof(Proxies.ObjectProxyData)] = () => new ObjectProxyDataFormatter3800177434(),
        [typeof(Proxies.SerializableGuid)] = () => new SerializableGuidFormatter1212472134(),
        [typeof(Proxies.Configurations.ProxyResetConfiguration.Data)] = () => new DataFormatter2281185697(),
        [typeof(Proxies.Configurations.ProxyResetConfiguration.Request)] = () => new RequestFormatter1338718706(),
        [typeof(Tagging.Tag)] = () => new TagFormatter2302540263(),
        [typeof(Scenes.SceneLoadSettings)] = () => new SceneLoadSettingsFormatter3631428682(),
        [typeof(Saving.SaveKeyMetadata)] = () => new SaveKeyMetadataFormatter649411748()
    };

    public static void Register<TRecord, TFormatter>() where TRecord : class where TFormatter : IMessagePackFormatter<TRecord?>, new() =>
        lookup[typeof(TRecord)] = static () => new TFormatter();

    public static object? GetFormatter(Type t) => lookup.GetValueOrDefault(t)?.Invoke();
}

/// <summary>Knows the collections that our stored records hold.</summary>
public sealed class AotGenericResolver : IFormatterResolver
{
    public static readonly AotGenericResolver Instance = new();

    private AotGenericResolver() { }

    public IMessagePackFormatter<T>? GetFormatter<T>() => FormatterCache<T>.Formatter;

    private static class FormatterCache<T>
    {
        public static readonly IMessagePackFormatter<T>? Formatter = (IMessagePackFormatter<T>?)AotGenericResolverGetFormatterHelper.GetFormatter(typeof(T));
    }
}

public static class AotGenericResolverGetFormatterHelper
{
    private static readonly Dictionary<Type, Func<object>> lookup = new()
    {
        [typeof(List<Theatre.ProxyEntry>)] = () => new ListFormatter<Theatre.ProxyEntry>(),
        [typeof(Dictionary<int, float>)] = () => new DictionaryFormatter<int, float>(),
        [typeof(IDictionary<int, float>)] = () => new InterfaceDictionaryFormatter<int, float>(),
        [typeof(float[])] = () => new ArrayFormatter<float>(),
        [typeof(int[])] = () => new ArrayFormatter<int>(),
        [typeof(List<string>)] = () => new ListFormatter<string>(),
        [typeof(IList<string>)] = () => new InterfaceListFormatter2<string>(),
        [typeof(IDictionary<string, int>)] = () => new InterfaceDictionaryFormatter<string, int>(),
        [typeof(IDictionary<string, Hashtable>)] = () => new InterfaceDictionaryFormatter<string, Hashtable>(),
        [typeof(Hashtable)] = () => new NonGenericDictionaryFormatter<Hashtable>(),
        [typeof(Proxies.Configurations.ProxyResetConfiguration.Request[])] = () => new ArrayFormatter<Proxies.Configurations.ProxyResetConfiguration.Request>(),
        [typeof(string[])] = () => new ArrayFormatter<string>(),
        [typeof(LoadMode)] = () => new GenericEnumFormatter<LoadMode>()
    };

    public static void Register<TCollection, TFormatter>() where TCollection : class where TFormatter : IMessagePackFormatter<TCollection?>, new() =>
        lookup[typeof(TCollection)] = static () => new TFormatter();

    public static object? GetFormatter(Type t) => lookup.GetValueOrDefault(t)?.Invoke();
}
