using System.Reflection;

namespace Kestry.Extensions;

/// <remarks>Not used by this app.</remarks>
public static class AppDomainExtensions
{
    /// <summary>Searches all loaded assemblies, and returns the types that match the predicate.</summary>
    /// <remarks>Types that cannot be loaded are skipped.</remarks>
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
