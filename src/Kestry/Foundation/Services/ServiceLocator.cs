namespace Kestry.Patterns.Services;

/// <summary>One service object for each type under which it was registered. Keys are matched exactly.</summary>
public sealed class ServiceLocator
{
    private readonly Dictionary<Type, object> _services = [];

    public object? Get(Type type) => _services.GetValueOrDefault(type);
    public T? Get<T>() where T : class => (T?)Get(typeof(T));

    /// <summary>Null removes the entry. A service that is no such type is passed over, and an earlier one stays.</summary>
    public void Set(Type type, object? service)
    {
        if (service is null) _services.Remove(type);
        else if (type.IsInstanceOfType(service)) _services[type] = service;
    }

    public void Set<T>(T? service) where T : class => Set(typeof(T), service);
    public void Clear() => _services.Clear();
}
