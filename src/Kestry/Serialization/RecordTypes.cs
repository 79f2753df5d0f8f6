using System.Collections.Concurrent;
using System.Collections.ObjectModel;
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Kestry.Serialization;

/// <summary>
/// Which types a stored text may name: our own records and plain collections of them. Versions of modules do not count, so that files
/// outlive them.
/// </summary>
public static class RecordTypes
{
    private static readonly ConcurrentDictionary<Assembly, ILookup<string?, Type>> records = [];
    private static readonly Dictionary<string, Type> plain = new Type[]
    {
        typeof(object), typeof(string), typeof(char), typeof(bool), typeof(Nullable<>), typeof(Guid), typeof(Uri), typeof(DateTime), typeof(DateTimeOffset), typeof(TimeSpan),
        typeof(byte), typeof(sbyte), typeof(short), typeof(ushort), typeof(int), typeof(uint), typeof(long), typeof(ulong), typeof(float), typeof(double), typeof(decimal),

        typeof(List<>), typeof(HashSet<>), typeof(SortedSet<>), typeof(LinkedList<>), typeof(Queue<>), typeof(Stack<>), typeof(ObservableCollection<>), typeof(ReadOnlyCollection<>),
        typeof(Dictionary<,>), typeof(SortedDictionary<,>), typeof(SortedList<,>), typeof(OrderedDictionary<,>), typeof(ReadOnlyDictionary<,>),
        typeof(ArrayList), typeof(Hashtable), typeof(Json.OrderedTable),
        typeof(IEnumerable<>), typeof(ICollection<>), typeof(IList<>), typeof(ISet<>), typeof(IDictionary<,>),
        typeof(IReadOnlyCollection<>), typeof(IReadOnlyList<>), typeof(IReadOnlyDictionary<,>),
        typeof(KeyValuePair<,>), typeof(Tuple<,>), typeof(Tuple<,,>), typeof(ValueTuple<,>), typeof(ValueTuple<,,>), typeof(ValueTuple<,,,>),

        typeof(Vector2), typeof(Vector3), typeof(Vector4), typeof(Quaternion), typeof(Matrix4x4), typeof(Vector2Int), typeof(Vector3Int), typeof(Rect), typeof(Box),
        typeof(Color), typeof(Color32), typeof(CurveKey), typeof(ColorKey), typeof(AlphaKey), typeof(AssetReference)
    }.ToDictionary(type => type.FullName!);

    /// <summary>The full name, a comma, a space and the module's simple name.</summary>
    public static string NameOf(Type type) => $"{FullNameOf(type)}, {type.Assembly.GetName().Name}";

    /// <summary>Without the module; the types that a collection holds are written with theirs.</summary>
    public static string FullNameOf(Type type) =>
        type.IsArray ? $"{FullNameOf(type.GetElementType()!)}[{new string(',', type.GetArrayRank() - 1)}]"
        : !type.IsGenericType ? type.FullName!
        : $"{type.GetGenericTypeDefinition().FullName}[{string.Join(",", type.GetGenericArguments().Select(argument => $"[{NameOf(argument)}]"))}]";

    /// <summary>What a query, an iterator or [1, 2] for a read-only list is made as has a name that nobody can ask for: it is kept as a list.</summary>
    public static Type StoredTypeFor(Type type)
    {
        bool canBeAskedFor = !type.IsDefined(typeof(CompilerGeneratedAttribute), false) && (type.IsPublic || !IsSystem(type));
        if (canBeAskedFor) return type;
        var sequence = Array.Find(type.GetInterfaces(), static one => one.IsGenericType && one.GetGenericTypeDefinition() == typeof(IEnumerable<>));
        return sequence is null ? type : typeof(List<>).MakeGenericType(sequence.GetGenericArguments());
    }

    public static bool IsSystem(Type type) => type.IsArray || type.Namespace?.StartsWith("System", StringComparison.Ordinal) == true;

    /// <param name="asked">What a caller asks for: he trusts all that it is made of, and what derives from that.</param>
    public static Type? Find(string name, Type? asked = null)
    {
        try
        {
            // It takes the name apart, and asks for each type in it.
            return Type.GetType(name.Replace('+', '.'), static _ => typeof(RecordTypes).Assembly, FindOne, throwOnError: false);
        }
        catch (Exception e) when (e is ArgumentException or FileLoadException or TypeLoadException or BadImageFormatException)
        {
            return null;
        }

        Type? FindOne(Assembly? module, string fullName, bool ignoresCase) => FindKnown(fullName) ?? FindWithin(asked, fullName);
    }

    // ---- What anybody may name ----

    private static Type? FindKnown(string fullName)
    {
        if (plain.TryGetValue(fullName, out var type)) return type;
        // What stands in scenes is made by their loader alone.
        if (KnownTypes.Find(fullName, typeof(object)) is { } known && !known.IsSubclassOf(typeof(EngineObject))) return known;
        var all = KnownTypes.Assemblies.SelectMany(assembly => TypesOf(assembly)[fullName]);
        return all.FirstOrDefault(static one => one.IsEnum || one.IsGenericTypeDefinition && KnownTypes.IsMarked(one));
    }

    private static ILookup<string?, Type> TypesOf(Assembly assembly) =>
        records.GetOrAdd(assembly, static from => from.GetTypes().Where(static type => !type.IsSubclassOf(typeof(EngineObject))).ToLookup(NameIn));

    private static string? NameIn(Type type) => type.FullName?.Replace('+', '.');

    // ---- What belongs to a type ----

    private static Type? FindWithin(Type? asked, string fullName)
    {
        var seen = new HashSet<Type>();
        var ahead = new Stack<Type>(asked is null ? [] : [asked]);
        while (ahead.TryPop(out var type))
        {
            if (!seen.Add(type) || type.IsSubclassOf(typeof(EngineObject))) continue;
            if (NameIn(Open(type)) == fullName) return Open(type);
            if (!IsSystem(type) && FindDerived(type, fullName) is { } derived) return derived;
            foreach (var part in PartsOf(type)) ahead.Push(part);
        }
        return null;
    }

    private static IEnumerable<Type> PartsOf(Type type)
    {
        if (type.GetElementType() is { } element) yield return element;
        foreach (var argument in type.GetGenericArguments()) yield return argument;
        if (IsSystem(type)) yield break;
        foreach (var field in FieldsOf(type)) yield return field.FieldType;
    }

    /// <summary>Also those that only a base type knows.</summary>
    internal static IEnumerable<FieldInfo> FieldsOf(Type? type) => type is null ? []
        : type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly).Concat(FieldsOf(type.BaseType));

    /// <summary>An app's own records may derive from the framework's.</summary>
    private static Type? FindDerived(Type type, string fullName) =>
        KnownTypes.Assemblies.Prepend(type.Assembly).SelectMany(assembly => TypesOf(assembly)[fullName]).FirstOrDefault(other => DerivesFrom(other, type));

    private static bool DerivesFrom(Type type, Type from)
    {
        if (from.IsInterface && Array.Exists(type.GetInterfaces(), one => Open(one) == Open(from))) return true;
        for (var one = type; one is not null; one = one.BaseType)
            if (Open(one) == Open(from)) return true;
        return false;
    }

    /// <summary>A name comes without what a generic type is made with: that follows by names of its own.</summary>
    private static Type Open(Type type) => type.IsGenericType ? type.GetGenericTypeDefinition() : type;
}
