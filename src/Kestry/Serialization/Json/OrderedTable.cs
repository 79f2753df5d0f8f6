namespace Kestry.Serialization.Json;

/// <summary>A table whose members come in the order in which the document has them, in every run. A <see cref="ReadKeyTracker"/> hears what it is asked for.</summary>
internal sealed class OrderedTable : Hashtable, IEnumerable
{
    private readonly List<object> order = [];

    public override object? this[object key]
    {
        get
        {
            ReadKeyTracker.MarkRead(this, key);
            return base[key];
        }
        set
        {
            if (!base.ContainsKey(key)) order.Add(key);
            base[key] = value;
        }
    }

    public override ICollection Keys => order;
    public override ICollection Values => order.ConvertAll(key => this[key]);

    public override bool ContainsKey(object key)
    {
        ReadKeyTracker.MarkRead(this, key);
        return base.ContainsKey(key);
    }

    public override void Add(object key, object? value)
    {
        base.Add(key, value);
        order.Add(key);
    }

    public override void Remove(object key)
    {
        base.Remove(key);
        order.Remove(key);
    }

    public override void Clear()
    {
        base.Clear();
        order.Clear();
    }

    public override IDictionaryEnumerator GetEnumerator() => new Walk(this);
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    private sealed class Walk(OrderedTable table) : IDictionaryEnumerator
    {
        private int place = -1;

        public DictionaryEntry Entry => new(Key, Value);
        public object Key => table.order[place];
        public object? Value => table[Key];
        public object Current => Entry;
        public bool MoveNext() => ++place < table.order.Count;
        public void Reset() => place = -1;
    }
}
