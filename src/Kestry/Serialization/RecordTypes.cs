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
        typeof(object), typeof(string), typeof(bool), typeof(char), typeof(byte), typeof(sbyte), typeof(short), typeof(ushort), typeof(int), typeof(uint), typeof(long),
        typeof(ulong), typeof(float), typeof(double), typeof(decimal), typeof(Guid), typeof(DateTime), typeof(DateTimeOffset), typeof(TimeSpan), typeof(Uri), typeof(Nullable<>),
        typeof(List<>), typeof(Dictionary<,>), typeof(HashSet<>), typeof(SortedDictionary<,>), typeof(SortedList<,>), typeof(SortedSet<>), typeof(LinkedList<>), typeof(Queue<>), typeof(Stack<>),
        typeof(OrderedDictionary<,>), typeof(ObservableCollection<>), typeof(ReadOnlyCollection<>), typeof(ReadOnlyDictionary<,>), typeof(Hashtable), typeof(ArrayList), typeof(Json.OrderedTable),
        typeof(IEnumerable<>), typeof(ICollection<>), typeof(IList<>), typeof(ISet<>), typeof(IDictionary<,>), typeof(IReadOnlyCollection<>), typeof(IReadOnlyList<>), typeof(IReadOnlyDictionary<,>),
        typeof(Tuple<,>), typeof(Tuple<,,>), typeof(ValueTuple<,>), typeof(ValueTuple<,,>), typeof(ValueTuple<,,,>), typeof(KeyValuePair<,>), typeof(Vector2), typeof(Vector3), typeof(Vector4), typeof(Quaternion),
        typeof(Vector2Int), typeof(Vector3Int), typeof(Color), typeof(Color32), typeof(Rect), typeof(Box), typeof(Matrix4x4), typeof(CurveKey), typeof(ColorKey),
        typeof(AlphaKey), typeof(AssetReference)
    }.ToDictionary(type => type.FullName!);

    /// <summary>The full name, a comma, a space and the module's simple name.</summary>
    public static string NameOf(Type type) => $"{FullNameOf(type)}, {type.Assembly.GetName().Name}";

    /// <summary>Without the module; the types that a collection holds are written with theirs.</summary>
    public static string FullNameOf(Type type) =>
        type.IsArray ? $"{FullNameOf(type.GetElementType()!)}[{new string(',', type.GetArrayRank() - 1)}]"
        : !type.IsGenericType ? type.FullName!
        : $"{type.GetGenericTypeDefinition().FullName}[{string.Join(",", type.GetGenericArguments().Select(argument => $"[{NameOf(argument)}]"))}]";

    /// <summary>What a query, an iterator or [1, 2] for a read-only list is made as has a name that nobody can ask for: it is kept as a list.</summary>
    public static Type NamedFor(Type type) => !type.IsDefined(typeof(CompilerGeneratedAttribute), false) && (type.IsPublic || !IsSystem(type)) ? type
        : Array.Find(type.GetInterfaces(), static one => one.IsGenericType && one.GetGenericTypeDefinition() == typeof(IEnumerable<>)) is { } sequence ? typeof(List<>).MakeGenericType(sequence.GetGenericArguments())
        : type;

    public static bool IsSystem(Type type) => type.IsArray || type.Namespace?.StartsWith("System", StringComparison.Ordinal) == true;

    /// <param name="asked">What a caller asks for: he trusts all that it is made of, and what derives from that.</param>
    public static Type? Find(string name, Type? asked = null)
    {
        try
        {
            return Type.GetType(name.Replace('+', '.'), static _ => typeof(RecordTypes).Assembly, (_, simple, _) => Resolve(simple) ?? (asked is null ? null : FindWithin(asked, simple)), throwOnError: false);
        }
        catch (Exception e) when (e is ArgumentException or FileLoadException or TypeLoadException or BadImageFormatException)
        {
            return null;
        }
    }

    private static Type? FindWithin(Type asked, string fullName)
    {
        var seen = new HashSet<Type>();
        var open = new Stack<Type>([asked]);
        while (open.TryPop(out var type))
        {
            if (!seen.Add(type) || type.IsSubclassOf(typeof(EngineObject))) continue;
            if (NameIn(Open(type)) == fullName) return Open(type);
            if (type.GetElementType() is { } element) open.Push(element);
            foreach (var argument in type.GetGenericArguments()) open.Push(argument);
            if (IsSystem(type)) continue;
            // An app's own records may derive from the framework's.
            foreach (var assembly in KnownTypes.Assemblies.Prepend(type.Assembly))
                if (TypesOf(assembly)[fullName].FirstOrDefault(other => DerivesFrom(other, type)) is { } derived) return derived;
            for (var from = type; from is not null; from = from.BaseType)
                foreach (var field in from.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly)) open.Push(field.FieldType);
        }
        return null;

        // A name comes without what a generic type is made with: that follows by names of its own.
        static Type Open(Type type) => type.IsGenericType ? type.GetGenericTypeDefinition() : type;

        static bool DerivesFrom(Type type, Type from)
        {
            if (from.IsInterface && type.GetInterfaces().Any(one => Open(one) == Open(from))) return true;
            for (var one = type; one is not null; one = one.BaseType)
                if (Open(one) == Open(from)) return true;
            return false;
        }
    }

    private static string? NameIn(Type type) => type.FullName?.Replace('+', '.');

    private static ILookup<string?, Type> TypesOf(Assembly assembly) => records.GetOrAdd(assembly, static from => from.GetTypes().Where(static type => !type.IsSubclassOf(typeof(EngineObject))).ToLookup(NameIn));

    // What stands in scenes is made by their loader alone.
    private static Type? Resolve(string fullName) =>
        plain.GetValueOrDefault(fullName) ?? (KnownTypes.Find(fullName, typeof(object)) is { } known && !known.IsSubclassOf(typeof(EngineObject)) ? known : null)
            ?? KnownTypes.Assemblies.SelectMany(assembly => TypesOf(assembly)[fullName]).FirstOrDefault(static type => type.IsEnum || type.IsGenericTypeDefinition && KnownTypes.IsMarked(type));
}
