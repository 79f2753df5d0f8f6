using global::MessagePack;
using global::MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack.AOT;

/// <summary>
/// Knows the formatters of stored records, by exact type. Whoever has records adds their rows before anything is read or written: an answer
/// once given is kept.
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
    private static readonly Dictionary<Type, Func<object>> lookup = [];

    public static void Register<TRecord, TFormatter>() where TRecord : class where TFormatter : IMessagePackFormatter<TRecord?>, new() =>
        lookup[typeof(TRecord)] = static () => new TFormatter();

    public static bool Knows(Type t) => lookup.ContainsKey(t);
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

    public static void Register<TCollection, TFormatter>() where TCollection : class where TFormatter : IMessagePackFormatter<TCollection?>, new() =>
        lookup[typeof(TCollection)] = static () => new TFormatter();

    public static object? GetFormatter(Type t) => lookup.GetValueOrDefault(t)?.Invoke();
}
