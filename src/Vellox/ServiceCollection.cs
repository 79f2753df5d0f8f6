using Kestry.Core;

namespace Kestry.Vellox;

/// <summary>
/// The services of a stage. Until they are disposed together with the stage, they are also available from
/// <see cref="CoreServices"/>.
/// </summary>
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

    /// <summary>
    /// Disposes the services in the order in which they were added. If one of them throws, the others are disposed and
    /// removed all the same.
    /// </summary>
    public void Dispose()
    {
        foreach (var service in _services)
        {
            if (service is IDisposable disposable) Guard.Run(disposable.Dispose);
            if (_implementationsToTypes.TryGetValue(service, out var type)) CoreServices.Remove(type);
        }
        _services.Clear();
        _implementationsToTypes.Clear();
    }
}
