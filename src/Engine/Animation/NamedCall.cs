using System.Collections.Concurrent;
using System.Reflection;

namespace Engine;

/// <summary>Calls methods by their name, for the events of clips and sequences.</summary>
/// <remarks>The argument is a number, a string or null.</remarks>
internal static class NamedCall
{
    private readonly record struct Key(Type Type, string Method, Type? Argument);
    private readonly record struct Match(MethodInvoker Invoker, Type? Parameter);

    private static readonly ConcurrentDictionary<Key, Match?> s_cache = new();

    /// <summary>
    /// Runs the events of clips. Each event calls a method of the animated object, or of the nearest parent that has
    /// the method.
    /// </summary>
    public static void RunAll(Transform animated, List<ClipEvent> due)
    {
        // A method may destroy or deactivate the animated object. The remaining events are then skipped.
        for (int i = 0; i < due.Count && !animated.IsGone && animated.Object.ActiveInHierarchy; i++)
        {
            var at = animated;
            while (at is not null && !Run(at.Object, due[i].Method, due[i].Argument)) at = at.Parent;
        }
        due.Clear();
    }

    /// <summary>Calls the first component that has the method. Returns false if none has it.</summary>
    public static bool Run(SceneObject on, string method, object? argument)
    {
        for (int i = 0; i < on.Components.Count; i++)
            if (!on.Components[i].IsGone && Run(on.Components[i], method, argument)) return true;
        return false;
    }

    public static bool Run(Component component, string method, object? argument)
    {
        if (Find(component.GetType(), method, argument) is not { } found) return false;
        try
        {
            if (found.Parameter is null) found.Invoker.Invoke(component);
            else found.Invoker.Invoke(component, Convert(argument, found.Parameter));
        }
        catch (Exception e)
        {
            Log.Exception(e, component);
        }
        return true;
    }

    private static Match? Find(Type type, string method, object? argument) =>
        s_cache.GetOrAdd(new(type, method, argument?.GetType()), static key =>
    {
        for (var t = key.Type; t is not null && t != typeof(Component); t = t.BaseType)
            foreach (var candidate in t.GetMethods(Members.Own))
                if (candidate.Name == key.Method && !candidate.IsGenericMethodDefinition)
                {
                    var parameters = candidate.GetParameters();
                    if (parameters.Length == 0) return new(MethodInvoker.Create(candidate), null);
                    if (parameters.Length == 1 && CanConvert(key.Argument, parameters[0].ParameterType))
                        return new(MethodInvoker.Create(candidate), parameters[0].ParameterType);
                }
        return null;
    });

    private static bool CanConvert(Type? given, Type wanted)
    {
        if (given is null) return !wanted.IsValueType;
        return wanted.IsAssignableFrom(given) || IsNumber(given) && IsNumber(wanted);
    }

    private static bool IsNumber(Type type) => type == typeof(int) || type == typeof(float);

    private static object? Convert(object? argument, Type wanted) => argument switch
    {
        int integer when wanted == typeof(float) => (float)integer,
        float number when wanted == typeof(int) => (int)number,
        _ => argument
    };
}
