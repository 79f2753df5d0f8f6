namespace Kestry.Collections;

/// <summary>Orders by questions: what passes the first one comes first, and so on.</summary>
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
        foreach (var passes in _criteria)
            if (passes?.Invoke(x) is { } first && first != passes(y)) return first ? -1 : 1;
        return 0;
    }
}

/// <summary>Engine objects are the same when their ids are.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class InstanceIDEqualityComparer<T> : IEqualityComparer<T> where T : EngineObject
{
    public bool Equals(T? a, T? b) => a!.Id == b!.Id;
    public int GetHashCode(T obj) => obj.Id;
}
