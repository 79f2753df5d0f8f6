using System.Reflection;
using System.Reflection.Emit;

namespace Engine;

/// <summary>Allows content and saved data to create this type and all derived types by name.</summary>
/// <remarks>Components and assets do not need the attribute.</remarks>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct | AttributeTargets.Interface)]
public sealed class KnownAttribute : Attribute;

/// <summary>Finds the types that data can refer to by name. No other types can be created from data.</summary>
/// <remarks>
/// The full name of a type can always be used. The short name can be used if no other type has the same one, or if the
/// type belongs to the engine.
/// </remarks>
public static class KnownTypes
{
    private static readonly Dictionary<string, List<Type>> s_byName = [];
    private static readonly HashSet<Assembly> s_assemblies = [];

    static KnownTypes() => Add(typeof(KnownTypes).Assembly);

    public static void Add(params ReadOnlySpan<Assembly> from)
    {
        lock (s_byName)
            foreach (var assembly in from)
                if (s_assemblies.Add(assembly))
                    foreach (var type in assembly.GetTypes())
                    {
                        if (type.IsAbstract || type.IsGenericTypeDefinition) continue;
                        if (!type.IsSubclassOf(typeof(EngineObject)) && !IsMarked(type)) continue;
                        Add(type.FullName!.Replace('+', '.'), type);
                        Add(type.Name, type);
                    }

        static void Add(string name, Type type)
        {
            if (!s_byName.TryGetValue(name, out var types)) s_byName[name] = types = [];
            if (!types.Contains(type)) types.Add(type);
        }
    }

    public static bool IsMarked(Type type) =>
        HasMark(type) || Array.Exists(type.GetInterfaces(), HasMark);

    private static bool HasMark(Type type) => type.IsDefined(typeof(KnownAttribute), true);

    /// <summary>
    /// Returns null if no type of that name can be assigned to <paramref name="wanted"/>, or if several can.
    /// </summary>
    public static Type? Find(string name, Type wanted)
    {
        lock (s_byName)
        {
            if (!s_byName.TryGetValue(name, out var types)) return null;
            Type? found = null;
            foreach (var type in types)
            {
                if (!wanted.IsAssignableFrom(type)) continue;
                if (type.Assembly == typeof(KnownTypes).Assembly) return type;
                if (found is not null) return null;
                found = type;
            }
            return found;
        }
    }

    /// <summary>
    /// Returns the app's component type with the same short name as the engine's type <paramref name="found"/>, or null
    /// if there is none.
    /// </summary>
    /// <remarks>
    /// A short name that both the engine and the app use stands for the engine's type. The app's type can only be found
    /// by its full name.
    /// </remarks>
    internal static Type? HiddenBy(Type found, string name)
    {
        if (name != found.Name || found.Assembly != typeof(KnownTypes).Assembly) return null;
        lock (s_byName) return s_byName[name] is { Count: > 1 } all ? all.Find(IsComponentOfApp) : null;

        static bool IsComponentOfApp(Type type) =>
            type.Assembly == s_assemblies.Last() && type.IsSubclassOf(typeof(Component));
    }

    /// <summary>Returns a message that says why <see cref="Find"/> has found nothing.</summary>
    internal static string Explain(string name, Type wanted)
    {
        lock (s_byName)
        {
            var candidates = s_byName.GetValueOrDefault(name)?.FindAll(wanted.IsAssignableFrom) ?? [];
            if (candidates.Count > 0)
            {
                var fullNames = candidates.Select(static type => type.FullName!.Replace('+', '.'));
                var choice = string.Join(" or ", fullNames.Order(StringComparer.Ordinal));
                return $"\"{name}\" may be {choice}: write the full name";
            }
            var suitable = s_byName.Where(entry => entry.Value.Exists(wanted.IsAssignableFrom));
            var hint = Spelling.Hint(name, suitable.Select(static entry => entry.Key));
            var article = "AEIOU".Contains(wanted.Name[0]) ? "an" : "a";
            return $"\"{name}\" is not the name of {article} {wanted.Name}{hint}";
        }
    }

    /// <summary>The assemblies that contain the known types.</summary>
    /// <remarks>The engine is the first one, and the app the last.</remarks>
    public static Assembly[] Assemblies
    {
        get
        {
            lock (s_byName) return [.. s_assemblies];
        }
    }

    /// <summary>Returns all known types that can be assigned to the given one.</summary>
    public static List<Type> FindAll(Type wanted)
    {
        lock (s_byName)
            return [.. s_byName.Values.SelectMany(static types => types).Where(wanted.IsAssignableFrom).Distinct()];
    }

    public static object Create(string name, Type wanted) =>
        Find(name, wanted) is { } type ? Create(type) : throw new ArgumentException(Explain(name, wanted));

    internal static object Create(Type type) => Activator.CreateInstance(type, nonPublic: true)!;

    /// <summary>Returns a compiled factory method, for types that are created often.</summary>
    internal static Func<object> Maker(Type type)
    {
        const BindingFlags AnyAccess = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;
        var constructor = type.GetConstructor(AnyAccess, [])
            ?? throw new MissingMethodException($"{type.Name} has no constructor without parameters.");
        var method = new DynamicMethod("Make" + type.Name, typeof(object), null, type, skipVisibility: true);
        var il = method.GetILGenerator();
        il.Emit(OpCodes.Newobj, constructor);
        il.Emit(OpCodes.Ret);
        return method.CreateDelegate<Func<object>>();
    }
}
