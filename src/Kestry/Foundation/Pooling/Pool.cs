namespace Kestry.Patterns.Pooling.Generic;

/// <summary>Stores unused instances for reuse.</summary>
public class Pool<T> where T : class
{
    private readonly Stack<T?> _instances = new();
    private readonly Func<T?> _factoryFunction;

    public Pool(
        Func<T?>? factoryFunction,
        Action<T?>? actionOnCreate = null,
        Action<T?>? actionOnGet = null,
        Action<T?>? actionOnRelease = null)
    {
        _factoryFunction = factoryFunction ?? (static () => null);
        ActionOnCreate = actionOnCreate;
        ActionOnGet = actionOnGet;
        ActionOnRelease = actionOnRelease;
    }

    public event Action<T?>? ActionOnCreate;
    public event Action<T?>? ActionOnGet;
    public event Action<T?>? ActionOnRelease;

    /// <summary>Number of instances that were ever created, including destroyed ones.</summary>
    public int CountAll { get; private set; }
    public int CountActive => CountAll - CountInactive;
    public int CountInactive => _instances.Count;

    public void Create()
    {
        var instance = _factoryFunction();
        _instances.Push(instance);
        CountAll++;
        Guard.Raise(ActionOnCreate, instance);
    }

    public T? Get()
    {
        DropDestroyed();
        if (_instances.Count == 0) Create();
        var instance = _instances.Pop();
        Guard.Raise(ActionOnGet, instance);
        return instance;
    }

    public T[] Get(int count)
    {
        var instances = new List<T>();
        for (int i = 0; i < count; i++)
            if (Get() is { } instance) instances.Add(instance);
        return [.. instances];
    }

    public void Release(T? instance)
    {
        if (EngineObject.IsMissing(instance)) return;
        if (_instances.Contains(instance, ReferenceEqualityComparer.Instance))
            throw new SystemException("Attempted to release an object that is already released to Pool.");
        _instances.Push(instance);
        Guard.Raise(ActionOnRelease, instance);
    }

    public void Release(IEnumerable<T?> collection)
    {
        foreach (var instance in collection) Release(instance);
    }

    public void Fill(int count)
    {
        var instances = new List<T?>();
        for (int i = 0; i < count; i++) instances.Add(Get());
        Release(instances);
    }

    public void Clear() => _instances.Clear();

    // Unused instances can be destroyed, for example together with their parent object. Removes them from the top of
    // the stack, so that they are not reused.
    private void DropDestroyed()
    {
        while (_instances.TryPeek(out var top) && top is EngineObject && EngineObject.IsMissing(top)) _instances.Pop();
    }
}
