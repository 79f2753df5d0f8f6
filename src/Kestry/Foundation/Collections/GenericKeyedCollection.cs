using System.Collections.ObjectModel;
using System.Diagnostics.CodeAnalysis;

namespace Kestry.Collections;

/// <summary>A list whose items can also be looked up by a key, which a function derives from the item.</summary>
public sealed class GenericKeyedCollection<TKey, TItem> : KeyedCollection<TKey, TItem> where TKey : notnull
{
    private readonly Func<TItem, TKey> _keyFunction;

    public GenericKeyedCollection(Func<TItem, TKey> keyFunction, IEqualityComparer<TKey>? comparer = null)
        : base(comparer)
    {
        ArgumentNullException.ThrowIfNull(keyFunction);
        _keyFunction = keyFunction;
    }

    public new bool TryGetValue(TKey key, [MaybeNullWhen(false)] out TItem item)
    {
        ArgumentNullException.ThrowIfNull(key);
        return base.TryGetValue(key, out item);
    }

    protected override TKey GetKeyForItem(TItem item)
    {
        ArgumentNullException.ThrowIfNull(item);
        return _keyFunction(item);
    }
}
