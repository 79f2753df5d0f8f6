using System.Reflection;
using System.Reflection.Emit;

namespace Engine;

/// <summary>Content and saved records may make this type by name, and all that derive from it. Components and assets need no mark.</summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct | AttributeTargets.Interface)]
public sealed class KnownAttribute : Attribute;

/// <summary>
/// The only way from a name in data to a type. Types go by their full name, and by their short one where only one type, or one of the engine's,
/// has it.
/// </summary>
public static class KnownTypes
{
    private static readonly Dictionary<string, List<Type>> byName = [];
    private static readonly HashSet<Assembly> assemblies = [];

    static KnownTypes() => Add(typeof(KnownTypes).Assembly);

    public static void Add(params ReadOnlySpan<Assembly> from)
    {
        lock (byName)
            foreach (var assembly in from)
                if (assemblies.Add(assembly))
                    foreach (var type in assembly.GetTypes())
                        if (!type.IsAbstract && !type.IsGenericTypeDefinition && (type.IsSubclassOf(typeof(EngineObject)) || IsMarked(type)))
                        {
                            Add(type.FullName!.Replace('+', '.'), type);
                            Add(type.Name, type);
                        }

        static void Add(string name, Type type)
        {
            if (!byName.TryGetValue(name, out var types)) byName[name] = types = [];
            if (!types.Contains(type)) types.Add(type);
        }
    }

    public static bool IsMarked(Type type) => type.IsDefined(typeof(KnownAttribute), true) || Array.Exists(type.GetInterfaces(), static one => one.IsDefined(typeof(KnownAttribute), true));

    /// <summary>Null when no type of that name can stand where one is wanted, or when several could.</summary>
    public static Type? Find(string name, Type wanted)
    {
        lock (byName)
        {
            if (!byName.TryGetValue(name, out var types)) return null;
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

    /// <summary>The app's own type of that short name, which means the engine's.</summary>
    internal static Type? HiddenBy(Type found, string name)
    {
        if (name != found.Name || found.Assembly != typeof(KnownTypes).Assembly) return null;
        lock (byName) return byName[name] is { Count: > 1 } all ? all.Find(static type => type.Assembly == assemblies.Last() && type.IsSubclassOf(typeof(Component))) : null;
    }

    /// <summary>Why <see cref="Find"/> has none.</summary>
    internal static string Explain(string name, Type wanted)
    {
        lock (byName)
        {
            var meant = byName.GetValueOrDefault(name)?.FindAll(wanted.IsAssignableFrom) ?? [];
            if (meant.Count > 0) return $"\"{name}\" may be {string.Join(" or ", meant.Select(static type => type.FullName).Order(StringComparer.Ordinal))}: write the whole name";
            var known = byName.Where(entry => entry.Value.Exists(wanted.IsAssignableFrom)).Select(static entry => entry.Key);
            return $"no type \"{name}\" is known that is {("AEIOU".Contains(wanted.Name[0]) ? "an" : "a")} {wanted.Name}{Spelling.Hint(name, known)}";
        }
    }

    /// <summary>Where the program's types are, from the engine up to the app.</summary>
    public static Assembly[] Assemblies
    {
        get
        {
            lock (byName) return [.. assemblies];
        }
    }

    /// <summary>All that are of a kind.</summary>
    public static List<Type> FindAll(Type wanted)
    {
        lock (byName) return [.. byName.Values.SelectMany(static types => types).Where(wanted.IsAssignableFrom).Distinct()];
    }

    public static object Create(string name, Type wanted) =>
        Find(name, wanted) is { } type ? Create(type) : throw new ArgumentException(Explain(name, wanted));

    internal static object Create(Type type) => Activator.CreateInstance(type, nonPublic: true)!;

    /// <summary>For types that are made again and again.</summary>
    internal static Func<object> Maker(Type type)
    {
        var constructor = type.GetConstructor(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic, []) ?? throw new MissingMethodException($"{type.Name} has no constructor without parameters");
        var method = new DynamicMethod("Make" + type.Name, typeof(object), null, type, skipVisibility: true);
        var il = method.GetILGenerator();
        il.Emit(OpCodes.Newobj, constructor);
        il.Emit(OpCodes.Ret);
        return method.CreateDelegate<Func<object>>();
    }
}
