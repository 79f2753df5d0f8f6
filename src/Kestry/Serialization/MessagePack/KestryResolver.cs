using global::MessagePack;
using global::MessagePack.Formatters;
using Kestry.Serialization.MessagePack.Formatters;

namespace Kestry.Serialization.MessagePack.Resolvers;

/// <summary>Provides formatters for asset references, and for arrays and lists of them.</summary>
public sealed class KestryResolver : IFormatterResolver
{
    public static readonly KestryResolver Instance = new();

    private KestryResolver() { }

    public IMessagePackFormatter<T>? GetFormatter<T>() => FormatterCache<T>.Formatter;

    private static class FormatterCache<T>
    {
        public static readonly IMessagePackFormatter<T>? Formatter =
            (IMessagePackFormatter<T>?)KestryResolverGetFormatterHelper.GetFormatter(typeof(T));
    }
}

internal static class KestryResolverGetFormatterHelper
{
    private static readonly Dictionary<Type, object> s_formatterMap = new()
    {
        [typeof(AssetReference)] = new AssetReferenceFormatter(),
        [typeof(AssetReference[])] = new ArrayFormatter<AssetReference?>(),
        [typeof(List<AssetReference>)] = new ListFormatter<AssetReference?>()
    };

    public static object? GetFormatter(Type t)
    {
        ArgumentNullException.ThrowIfNull(t);
        return s_formatterMap.GetValueOrDefault(t);
    }
}
