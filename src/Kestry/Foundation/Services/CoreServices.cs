using Kestry.Patterns.Services;

namespace Kestry.Core;

/// <summary>The services of all modules, each registered under its interface.</summary>
public static class CoreServices
{
    private static readonly ServiceLocator s_services = new();

    static CoreServices() => Statics.Resetting += s_services.Clear;

    public static T? Get<T>() where T : class => s_services.Get<T>();
    public static void Set<T>(T? service) where T : class => s_services.Set(service);
    public static void Set(Type type, object? service) => s_services.Set(type, service);
    public static void Remove(Type type) => s_services.Set(type, null);
}
