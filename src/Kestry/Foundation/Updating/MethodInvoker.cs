using System.Reflection;

namespace Kestry.Utilities;

/// <remarks>Not used by this app.</remarks>
public static class MethodInvoker
{
    private static readonly Dictionary<Type, MethodInfo[]> s_methodInfos = [];

    public static void CallMethodWithNameContaining<T>(T instance, string methodName, object?[]? param)
        where T : notnull
    {
        if (!s_methodInfos.TryGetValue(typeof(T), out var methods))
        {
            methods = typeof(T).GetMethods(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic);
            s_methodInfos[typeof(T)] = methods;
        }
        foreach (var method in methods)
            if (method.Name.Contains(methodName, StringComparison.Ordinal)) method.Invoke(instance, param);
    }
}
