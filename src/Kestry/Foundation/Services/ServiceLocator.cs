namespace Kestry.Patterns.Services;

/// <summary>Stores one service for each type.</summary>
/// <remarks>A service is only found under the exact type with which it was registered.</remarks>
public sealed class ServiceLocator
{
    private readonly Dictionary<Type, object> _services = [];

    public object? Get(Type type) => _services.GetValueOrDefault(type);
    public T? Get<T>() where T : class => (T?)Get(typeof(T));

    /// <summary>Null removes the service.</summary>
    /// <remarks>A service that is not of the given type is ignored, and the previous one stays registered.</remarks>
    public void Set(Type type, object? service)
    {
        if (service is null) _services.Remove(type);
        else if (type.IsInstanceOfType(service)) _services[type] = service;
    }

    public void Set<T>(T? service) where T : class => Set(typeof(T), service);
    public void Clear() => _services.Clear();
}
