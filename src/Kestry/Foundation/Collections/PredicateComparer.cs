namespace Kestry.Collections;

/// <summary>
/// Sorts by a list of predicates: items that match the first predicate precede the others. The next predicate decides
/// between items with the same result.
/// </summary>
public sealed class PredicateComparer<T> : IComparer<T>
{
    private readonly List<Predicate<T>?> _criteria = [];

    public PredicateComparer() { }

    public PredicateComparer(params Predicate<T>?[] predicates)
    {
        ArgumentNullException.ThrowIfNull(predicates);
        _criteria.AddRange(predicates);
    }

    public int Compare(T? x, T? y)
    {
        if (ReferenceEquals(x, y)) return 0;
        if (x is null) return -1;
        if (y is null) return 1;
        foreach (var predicate in _criteria)
            if (predicate?.Invoke(x) is { } isMatch && isMatch != predicate(y)) return isMatch ? -1 : 1;
        return 0;
    }
}

/// <summary>Compares engine objects by their IDs.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class InstanceIDEqualityComparer<T> : IEqualityComparer<T> where T : EngineObject
{
    public bool Equals(T? a, T? b) => a!.Id == b!.Id;
    public int GetHashCode(T obj) => obj.Id;
}
