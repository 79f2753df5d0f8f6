using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack.AOT;

/// <summary>
/// Provides the registered formatters of records, by their exact types. Register formatters before anything is read or
/// written, because the result for each type is cached.
/// </summary>
public sealed class AotResolver : IFormatterResolver
{
    public static readonly AotResolver Instance = new();

    private AotResolver() { }

    public IMessagePackFormatter<T>? GetFormatter<T>() => FormatterCache<T>.Formatter;

    private static class FormatterCache<T>
    {
        public static readonly IMessagePackFormatter<T>? Formatter =
            (IMessagePackFormatter<T>?)AotResolverGetFormatterHelper.GetFormatter(typeof(T));
    }
}

public static class AotResolverGetFormatterHelper
{
    private static readonly Dictionary<Type, Func<object>> s_factories = [];

    public static void Register<TRecord, TFormatter>()
        where TRecord : class where TFormatter : IMessagePackFormatter<TRecord?>, new() =>
        s_factories[typeof(TRecord)] = static () => new TFormatter();

    public static bool HasFormatter(Type t) => s_factories.ContainsKey(t);
    public static object? GetFormatter(Type t) => s_factories.GetValueOrDefault(t)?.Invoke();
}

/// <summary>Provides formatters for the collection types that stored records contain.</summary>
public sealed class AotGenericResolver : IFormatterResolver
{
    public static readonly AotGenericResolver Instance = new();

    private AotGenericResolver() { }

    public IMessagePackFormatter<T>? GetFormatter<T>() => FormatterCache<T>.Formatter;

    private static class FormatterCache<T>
    {
        public static readonly IMessagePackFormatter<T>? Formatter =
            (IMessagePackFormatter<T>?)AotGenericResolverGetFormatterHelper.GetFormatter(typeof(T));
    }
}

public static class AotGenericResolverGetFormatterHelper
{
    private static readonly Dictionary<Type, Func<object>> s_factories = new()
    {
        [typeof(Dictionary<int, float>)] = () => new DictionaryFormatter<int, float>(),
        [typeof(IDictionary<int, float>)] = () => new InterfaceDictionaryFormatter<int, float>(),
        [typeof(float[])] = () => new ArrayFormatter<float>(),
        [typeof(int[])] = () => new ArrayFormatter<int>(),
        [typeof(List<string>)] = () => new ListFormatter<string>(),
        [typeof(IList<string>)] = () => new InterfaceListFormatter2<string>(),
        [typeof(IDictionary<string, int>)] = () => new InterfaceDictionaryFormatter<string, int>(),
        [typeof(IDictionary<string, Hashtable>)] = () => new InterfaceDictionaryFormatter<string, Hashtable>(),
        [typeof(Hashtable)] = () => new NonGenericDictionaryFormatter<Hashtable>(),
        [typeof(string[])] = () => new ArrayFormatter<string>(),
        [typeof(LoadMode)] = () => new GenericEnumFormatter<LoadMode>()
    };

    public static void Register<TCollection, TFormatter>()
        where TCollection : class where TFormatter : IMessagePackFormatter<TCollection?>, new() =>
        s_factories[typeof(TCollection)] = static () => new TFormatter();

    public static object? GetFormatter(Type t) => s_factories.GetValueOrDefault(t)?.Invoke();
}
