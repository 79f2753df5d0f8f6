using Kestry.Core;

namespace Kestry.Vellox;

/// <summary>The services that exist only while a place does. Everybody finds them among the others.</summary>
public sealed class ServiceCollection : IDisposable
{
    private readonly List<object> _services = [];
    private readonly Dictionary<object, Type> _implementationsToTypes = new(ReferenceEqualityComparer.Instance);

    public void Add<T>(T service) where T : class
    {
        if (!typeof(T).IsInterface) throw new ArgumentException($"{typeof(T).Name} is not an interface.");
        CoreServices.Set(service);
        _services.Add(service);
        _implementationsToTypes.Add(service, typeof(T));
    }

    /// <summary>In the order in which they came. One that fails to end must not leave the others behind for the next place.</summary>
    public void Dispose()
    {
        foreach (var service in _services)
        {
            if (service is IDisposable ending) Guard.Run(ending.Dispose);
            if (_implementationsToTypes.TryGetValue(service, out var type)) CoreServices.Remove(type);
        }
        _services.Clear();
        _implementationsToTypes.Clear();
    }
}
