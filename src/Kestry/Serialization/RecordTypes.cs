using System.Collections.Concurrent;
using System.Collections.ObjectModel;
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Kestry.Serialization;

/// <summary>
/// Converts types to names in serialized data, and back. Serialized data can only name simple types, <c>[Known]</c>
/// types, and collections of them.
/// </summary>
/// <remarks>
/// The names of the types contain no assembly versions, so that files can still be read after an update.
/// </remarks>
public static class RecordTypes
{
    private static readonly ConcurrentDictionary<Assembly, ILookup<string?, Type>> s_typesByName = [];
    private static readonly Dictionary<string, Type> s_simpleTypes = new Type[]
    {
        typeof(object), typeof(string), typeof(char), typeof(bool), typeof(Nullable<>),
        typeof(Guid), typeof(Uri), typeof(DateTime), typeof(DateTimeOffset), typeof(TimeSpan),
        typeof(byte), typeof(sbyte), typeof(short), typeof(ushort), typeof(int), typeof(uint), typeof(long),
        typeof(ulong), typeof(float), typeof(double), typeof(decimal),

        typeof(List<>), typeof(HashSet<>), typeof(SortedSet<>), typeof(LinkedList<>), typeof(Queue<>), typeof(Stack<>),
        typeof(ObservableCollection<>), typeof(ReadOnlyCollection<>),
        typeof(Dictionary<,>), typeof(SortedDictionary<,>), typeof(SortedList<,>), typeof(OrderedDictionary<,>),
        typeof(ReadOnlyDictionary<,>),
        typeof(ArrayList), typeof(Hashtable), typeof(Json.OrderedTable),
        typeof(IEnumerable<>), typeof(ICollection<>), typeof(IList<>), typeof(ISet<>), typeof(IDictionary<,>),
        typeof(IReadOnlyCollection<>), typeof(IReadOnlyList<>), typeof(IReadOnlyDictionary<,>),
        typeof(KeyValuePair<,>), typeof(Tuple<,>), typeof(Tuple<,,>),
        typeof(ValueTuple<,>), typeof(ValueTuple<,,>), typeof(ValueTuple<,,,>),

        typeof(Vector2), typeof(Vector3), typeof(Vector4), typeof(Quaternion), typeof(Matrix4x4),
        typeof(Vector2Int), typeof(Vector3Int), typeof(Rect), typeof(Box),
        typeof(Color), typeof(Color32), typeof(CurveKey), typeof(ColorKey), typeof(AlphaKey), typeof(AssetReference)
    }.ToDictionary(type => type.FullName!);

    /// <summary>
    /// Returns the full name of the type and the simple name of its assembly, separated by a comma and a space.
    /// </summary>
    public static string NameOf(Type type) => $"{FullNameOf(type)}, {type.Assembly.GetName().Name}";

    /// <summary>Returns the full name without the assembly.</summary>
    /// <remarks>The names of generic arguments do contain their assemblies.</remarks>
    public static string FullNameOf(Type type)
    {
        if (type.IsArray) return $"{FullNameOf(type.GetElementType()!)}[{new string(',', type.GetArrayRank() - 1)}]";
        if (!type.IsGenericType) return type.FullName!;
        var arguments = type.GetGenericArguments().Select(static argument => $"[{NameOf(argument)}]");
        return $"{type.GetGenericTypeDefinition().FullName}[{string.Join(",", arguments)}]";
    }

    /// <summary>Returns the type under which an object is saved.</summary>
    /// <remarks>This is usually its own type, but some collections are saved as lists.</remarks>
    public static Type GetStoredType(Type type)
    {
        bool isCompilerGenerated = type.IsDefined(typeof(CompilerGeneratedAttribute), false);
        if (!isCompilerGenerated && (type.IsPublic || !IsSystem(type))) return type;
        // Save compiler-generated collections, such as iterators, and internal collections of .NET as lists, because
        // their type names could not be resolved when reading.
        var sequence = Array.Find(type.GetInterfaces(), static other => DefinitionOf(other) == typeof(IEnumerable<>));
        return sequence is null ? type : typeof(List<>).MakeGenericType(sequence.GetGenericArguments());
    }

    public static bool IsSystem(Type type) =>
        type.IsArray || type.Namespace?.StartsWith("System", StringComparison.Ordinal) == true;

    /// <summary>Returns the type with this name.</summary>
    /// <remarks>Returns null if it is unknown, or if serialized data is not allowed to create it.</remarks>
    /// <param name="requested">
    /// The type that the caller wants to read. Data may create this type, the types of its members, and all types
    /// derived from any of these.
    /// </param>
    public static Type? Find(string name, Type? requested = null)
    {
        try
        {
            // Parses the name and calls Resolve for each type in it.
            return Type.GetType(
                name.Replace('+', '.'),
                static _ => typeof(RecordTypes).Assembly,
                Resolve,
                throwOnError: false);
        }
        catch (Exception e)
            when (e is ArgumentException or FileLoadException or TypeLoadException or BadImageFormatException)
        {
            return null;
        }

        Type? Resolve(Assembly? assembly, string fullName, bool ignoresCase) =>
            FindKnown(fullName) ?? FindWithin(requested, fullName);
    }

    // ---- Known types ----

    private static Type? FindKnown(string fullName)
    {
        if (s_simpleTypes.TryGetValue(fullName, out var type)) return type;
        // Only the scene loader may create engine objects.
        var known = KnownTypes.Find(fullName, typeof(object));
        if (known is not null && !known.IsSubclassOf(typeof(EngineObject))) return known;
        var matching = KnownTypes.Assemblies.SelectMany(assembly => TypesOf(assembly)[fullName]);
        return matching.FirstOrDefault(CanBeCreated);

        static bool CanBeCreated(Type candidate) =>
            candidate.IsEnum || candidate.IsGenericTypeDefinition && KnownTypes.IsMarked(candidate);
    }

    private static ILookup<string?, Type> TypesOf(Assembly assembly) => s_typesByName.GetOrAdd(assembly, static key =>
    {
        var records = key.GetTypes().Where(static type => !type.IsSubclassOf(typeof(EngineObject)));
        return records.ToLookup(LookupNameOf);
    });

    private static string? LookupNameOf(Type type) => type.FullName?.Replace('+', '.');

    // ---- Types that the requested type uses ----

    private static Type? FindWithin(Type? requested, string fullName)
    {
        var visited = new HashSet<Type>();
        var pending = new Stack<Type>(requested is null ? [] : [requested]);
        while (pending.TryPop(out var type))
        {
            if (!visited.Add(type) || type.IsSubclassOf(typeof(EngineObject))) continue;
            if (LookupNameOf(DefinitionOf(type)) == fullName) return DefinitionOf(type);
            if (!IsSystem(type) && FindDerived(type, fullName) is { } derived) return derived;
            foreach (var used in TypesUsedBy(type)) pending.Push(used);
        }
        return null;
    }

    private static IEnumerable<Type> TypesUsedBy(Type type)
    {
        if (type.GetElementType() is { } element) yield return element;
        foreach (var argument in type.GetGenericArguments()) yield return argument;
        if (IsSystem(type)) yield break;
        foreach (var field in FieldsOf(type)) yield return field.FieldType;
    }

    /// <summary>Includes private fields of base types.</summary>
    internal static IEnumerable<FieldInfo> FieldsOf(Type? type)
    {
        const BindingFlags declared =
            BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        return type is null ? [] : type.GetFields(declared).Concat(FieldsOf(type.BaseType));
    }

    /// <summary>
    /// Finds a type with this name that is derived from <paramref name="type"/>. Searches all known assemblies, because
    /// an app's records can be derived from those of the framework.
    /// </summary>
    private static Type? FindDerived(Type type, string fullName)
    {
        var assemblies = KnownTypes.Assemblies.Prepend(type.Assembly);
        var matching = assemblies.SelectMany(assembly => TypesOf(assembly)[fullName]);
        return matching.FirstOrDefault(other => DerivesFrom(other, type));
    }

    private static bool DerivesFrom(Type type, Type baseType)
    {
        var definition = DefinitionOf(baseType);
        if (baseType.IsInterface && Array.Exists(type.GetInterfaces(), other => DefinitionOf(other) == definition))
            return true;
        for (var candidate = type; candidate is not null; candidate = candidate.BaseType)
            if (DefinitionOf(candidate) == definition) return true;
        return false;
    }

    /// <summary>
    /// Returns a generic type without its type arguments, because the names of the arguments are resolved separately.
    /// </summary>
    private static Type DefinitionOf(Type type) => type.IsGenericType ? type.GetGenericTypeDefinition() : type;
}
