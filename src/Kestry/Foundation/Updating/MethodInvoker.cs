using System.Reflection;

namespace Kestry.Utilities;

/// <remarks>Not used by this app.</remarks>
public static class MethodInvoker
{
    private static readonly Dictionary<string, MethodInfo[]> s_methodInfos = [];

    public static void CallMethodWithNameContaining<T>(T instance, string methodName, object?[]? param) where T : notnull
    {
        var key = instance.GetType().Name;
        if (!s_methodInfos.TryGetValue(key, out var methods))
            s_methodInfos[key] = methods = typeof(T).GetMethods(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic);
        foreach (var method in methods)
            if (method.Name.Contains(methodName, StringComparison.Ordinal)) method.Invoke(instance, param);
    }
}
