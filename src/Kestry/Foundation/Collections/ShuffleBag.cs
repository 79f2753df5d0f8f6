namespace Kestry.Collections;

/// <summary>
/// Returns its elements in random order, each once per round. The last element of a round is not the first one of the
/// next round, unless it is the only element.
/// </summary>
public sealed class ShuffleBag<T> : IDisposable, IReadOnlyCollection<T>
{
    private readonly IEnumerable<T> _collection;
    private readonly List<T> _elements;
    private readonly Random _random;
    private T? _previousElement;

    public ShuffleBag(IEnumerable<T> collection, int? seed = null)
    {
        ArgumentNullException.ThrowIfNull(collection);
        _collection = collection;
        _elements = [.. collection];
        _random = new Random(seed ?? Dice.Range(0, int.MaxValue));
        Shuffle(_elements, _random);
    }

    /// <summary>Number of elements that are left before all elements are put back and shuffled again.</summary>
    public int Count => _elements.Count;

    public T? GetNext()
    {
        T? next = default;
        if (_elements.Count > 0)
        {
            next = _elements[0];
            _elements.RemoveAt(0);
        }
        _previousElement = next;
        if (_elements.Count > 0) return next;

        _elements.AddRange(_collection);
        Shuffle(_elements, _random);
        if (_elements.Count > 0 && EqualityComparer<T>.Default.Equals(_elements[0], _previousElement))
        {
            _elements.Add(_elements[0]);
            _elements.RemoveAt(0);
        }
        return next;
    }

    public void Dispose()
    {
        _previousElement = default;
        _elements.Clear();
    }

    public IEnumerator<T> GetEnumerator() => _elements.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    private static void Shuffle(List<T> list, Random random)
    {
        ArgumentNullException.ThrowIfNull(list);
        ArgumentNullException.ThrowIfNull(random);
        for (int n = list.Count; n >= 2;)
        {
            int k = random.Next(n--);
            (list[k], list[n]) = (list[n], list[k]);
        }
    }
}
