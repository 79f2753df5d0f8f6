namespace Kestry.Graphs;

/// <summary>
/// A list of nodes that returns the index of a node without searching. If a node was added twice, it returns the last
/// index.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class NodeList<T> : IList<Node<T>>
{
    private readonly List<Node<T>> _items = [];
    private readonly Dictionary<Node<T>, int> _indicesByNode = [];

    public int Count => _items.Count;
    public bool IsReadOnly => false;

    public Node<T> this[int index]
    {
        get => _items[index];
        set
        {
            _indicesByNode.Remove(_items[index]);
            _items[index] = value;
            _indicesByNode[value] = index;
        }
    }

    public void Add(Node<T> item)
    {
        _indicesByNode[item] = _items.Count;
        _items.Add(item);
    }

    public void Insert(int index, Node<T> item)
    {
        CheckIndex(index);
        _items.Insert(index, item);
        UpdateIndicesFrom(index);
    }

    public bool Remove(Node<T> item)
    {
        if (_items.IndexOf(item) is not (>= 0 and var index)) return false;
        RemoveAt(index);
        return true;
    }

    public void RemoveAt(int index)
    {
        CheckIndex(index);
        _indicesByNode.Remove(_items[index]);
        _items.RemoveAt(index);
        UpdateIndicesFrom(index);
    }

    public void Clear()
    {
        _items.Clear();
        _indicesByNode.Clear();
    }

    public int IndexOf(Node<T> item) => _indicesByNode.GetValueOrDefault(item, -1);
    public bool Contains(Node<T> item) => _items.Contains(item);

    public Node<T>? FindByValue(T value)
    {
        foreach (var node in _items)
            if (EqualityComparer<T>.Default.Equals(node.Value, value)) return node;
        return null;
    }

    public void CopyTo(Node<T>[] array, int arrayIndex)
    {
        ArgumentOutOfRangeException.ThrowIfNegative(arrayIndex);
        ArgumentNullException.ThrowIfNull(array);
        if (array.Length - arrayIndex < Count)
            throw new ArgumentException("The target array is too small.", nameof(arrayIndex));
        _items.CopyTo(array, arrayIndex);
    }

    public IEnumerator<Node<T>> GetEnumerator() => _items.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    private void CheckIndex(int index)
    {
        if (index < 0 || index >= Count) throw new ArgumentOutOfRangeException(nameof(index));
    }

    private void UpdateIndicesFrom(int index)
    {
        for (int i = index; i < _items.Count; i++) _indicesByNode[_items[i]] = i;
    }
}
