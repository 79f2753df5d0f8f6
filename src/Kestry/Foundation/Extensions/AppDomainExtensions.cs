using System.Reflection;

namespace Kestry.Extensions;

/// <remarks>Nobody in this program uses it.</remarks>
public static class AppDomainExtensions
{
    /// <summary>All types of all loaded modules that pass. A module that cannot list all of its types gives those it can.</summary>
    public static IReadOnlyList<Type> GetTypes(this AppDomain self, Func<Type, bool> predicate)
    {
        ArgumentNullException.ThrowIfNull(self);
        return [.. self.GetAssemblies().SelectMany(TypesOf).Where(predicate)];
    }

    private static IEnumerable<Type> TypesOf(Assembly assembly)
    {
        try
        {
            return assembly.GetTypes();
        }
        catch (ReflectionTypeLoadException e)
        {
            return e.Types.OfType<Type>();
        }
    }
}
