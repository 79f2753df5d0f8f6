using System.Diagnostics.CodeAnalysis;

namespace Kestry.Collections;

public class SerializableKeyValuePair<TKey, TValue>
{
    [Authored] private TKey? _key;
    [Authored] private TValue? _value;

    public TKey? Key { get => _key; set => _key = value; }
    public TValue? Value { get => _value; set => _value = value; }
}

/// <summary>A dictionary that is authored and stored as a list of pairs.</summary>
/// <remarks>The list is only updated before the dictionary is stored or copied.</remarks>
public class EditableSerializableDictionary<TKey, TValue, TKeyValuePair> : IDictionary<TKey, TValue>, IAuthoredForm
    where TKey : notnull where TKeyValuePair : SerializableKeyValuePair<TKey, TValue>, new()
{
    private readonly Dictionary<TKey, TValue> _dictionary = [];

    [Authored] protected List<TKeyValuePair> KeyValuePairList = [];

    public TValue this[TKey key] { get => _dictionary[key]; set => _dictionary[key] = value; }
    public ICollection<TKey> Keys => _dictionary.Keys;
    public ICollection<TValue> Values => _dictionary.Values;
    public int Count => _dictionary.Count;
    public bool IsReadOnly => false;

    public void Add(TKey key, TValue value) => _dictionary.Add(key, value);
    public bool ContainsKey(TKey key) => _dictionary.ContainsKey(key);
    public bool Remove(TKey key) => _dictionary.Remove(key);
    public bool TryGetValue(TKey key, [MaybeNullWhen(false)] out TValue value) =>
        _dictionary.TryGetValue(key, out value);
    public void Clear() => _dictionary.Clear();
    public void Add(KeyValuePair<TKey, TValue> item) => Add(item.Key, item.Value);
    public bool Contains(KeyValuePair<TKey, TValue> item) => _dictionary.Contains(item);
    public void CopyTo(KeyValuePair<TKey, TValue>[] array, int arrayIndex) =>
        ((ICollection<KeyValuePair<TKey, TValue>>)_dictionary).CopyTo(array, arrayIndex);
    public bool Remove(KeyValuePair<TKey, TValue> item) => Remove(item.Key);
    public IEnumerator<KeyValuePair<TKey, TValue>> GetEnumerator() => _dictionary.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    public void OnBeforeSerialize()
    {
        KeyValuePairList.Clear();
        foreach (var (key, value) in _dictionary) KeyValuePairList.Add(new TKeyValuePair { Key = key, Value = value });
    }

    /// <summary>If several pairs have the same key, the first one is used.</summary>
    public virtual void OnAfterDeserialize()
    {
        _dictionary.Clear();
        foreach (var pair in KeyValuePairList)
            if (pair.Key is { } key) _dictionary.TryAdd(key, pair.Value!);
    }
}
