namespace Kestry.Serialization.Json;

/// <summary>A hashtable that keeps its keys in the order of the JSON file.</summary>
/// <remarks>Reports all requested keys to the <see cref="ReadKeyTracker"/>.</remarks>
internal sealed class OrderedTable : Hashtable, IEnumerable
{
    private readonly List<object> _keys = [];

    public override object? this[object key]
    {
        get
        {
            ReadKeyTracker.MarkRead(this, key);
            return base[key];
        }
        set
        {
            if (!base.ContainsKey(key)) _keys.Add(key);
            base[key] = value;
        }
    }

    public override ICollection Keys => _keys;
    public override ICollection Values => _keys.ConvertAll(key => this[key]);

    public override bool ContainsKey(object key)
    {
        ReadKeyTracker.MarkRead(this, key);
        return base.ContainsKey(key);
    }

    public override void Add(object key, object? value)
    {
        base.Add(key, value);
        _keys.Add(key);
    }

    public override void Remove(object key)
    {
        base.Remove(key);
        _keys.Remove(key);
    }

    public override void Clear()
    {
        base.Clear();
        _keys.Clear();
    }

    public override IDictionaryEnumerator GetEnumerator() => new Enumerator(this);
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    private sealed class Enumerator(OrderedTable table) : IDictionaryEnumerator
    {
        private int _index = -1;

        public DictionaryEntry Entry => new(Key, Value);
        public object Key => table._keys[_index];
        public object? Value => table[Key];
        public object Current => Entry;
        public bool MoveNext() => ++_index < table._keys.Count;
        public void Reset() => _index = -1;
    }
}
