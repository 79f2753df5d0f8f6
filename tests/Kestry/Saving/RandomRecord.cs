using System.Collections.ObjectModel;
using System.Globalization;
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Kestry.Tests;

/// <summary>Creates random objects from all kinds of types and values that an app can save.</summary>
public sealed class RandomRecord(int seed)
{
    // ---- Types and values ----

    public enum Colour : byte { Red, Blue = 7 }

    [Known] public interface IHolder<T>;

    public class PublicField<T> : IHolder<T> { public T? Held; }
    public sealed class Subclass<T> : PublicField<T> { public T? More { get; private set; } }
    public sealed record PositionalRecord<T>(T? Held, PublicField<PositionalRecord<T>>? Whole) : IHolder<T>;
    public readonly record struct ReadOnlyStruct<T>(T? Held, byte Count) : IHolder<T>;

    public struct MutableStruct<T> : IHolder<T>
    {
        public T? Held;
        public Colour? Colour { get; set; }
    }

    [Serializable]
    public class PrivateField<T> : IHolder<T>
    {
        private T? _held;
        public override string ToString() => $"{_held}";
    }

    public sealed class ReadOnlyMembers<T>(T held, int count) : IHolder<T>
    {
        public readonly int Count = count;
        public T Held { get; } = held;
    }

    /// <summary>The members already have values when an object is created, before its data is loaded.</summary>
    public sealed class InitializedMembers<T> : IHolder<T>
    {
        public string? Text = "first";
        public List<T?> List = [default];
        public Dictionary<string, T?> Table { get; } = new() { ["first"] = default };
    }

    /// <summary>
    /// The members are declared as object or as interfaces, so the declarations do not determine the types of the
    /// values.
    /// </summary>
    public sealed class AbstractMembers<T> : IHolder<T>
    {
        public object? Any;
        public IHolder<T>? Holder;
        public IReadOnlyList<T?>? List;
        public IDictionary<string, object?>? Table;
        public AbstractMembers<T>? Other;
    }

    private const long Ticks = 639082551671234567;

    private static readonly object[] s_simpleValues =
    [
        true, 'x', '\0', (byte)255, sbyte.MinValue, short.MinValue, ushort.MaxValue, 1, int.MinValue, uint.MaxValue, 1L, long.MinValue, ulong.MaxValue,
        0.1f, float.NaN, float.Epsilon, -0.0, 5.0, double.MaxValue, double.NegativeInfinity, -1.5m,
        "", " ", "1", "null", "2026-03-04T05:06:07Z", "/Date(1)/", "a.b['c']\0\u2028\r\n\\\"<é😀", new Uri("x/é?y", UriKind.Relative),
        Colour.Blue, (Colour)3, Guid.Parse("0123456789abcdef0123456789abcdef"), new Vector3(1, -2.5f, 0.1f), new Vector2Int(1, -2),
        DateTime.MaxValue, new DateTime(Ticks), new DateTime(Ticks, DateTimeKind.Utc), new DateTime(Ticks, DateTimeKind.Local),
        new DateTimeOffset(Ticks, TimeSpan.FromMinutes(-210)), TimeSpan.MinValue, new TimeSpan(1)
    ];

    private static readonly Type[] s_genericTypes =
    [
        typeof(PublicField<>), typeof(Subclass<>), typeof(PositionalRecord<>), typeof(ReadOnlyStruct<>), typeof(MutableStruct<>), typeof(PrivateField<>),
        typeof(ReadOnlyMembers<>), typeof(InitializedMembers<>), typeof(AbstractMembers<>), typeof(IHolder<>), typeof(Nullable<>), typeof(ValueTuple<,>), typeof(Tuple<,>),
        typeof(List<>), typeof(HashSet<>), typeof(Queue<>), typeof(Stack<>), typeof(LinkedList<>),
        typeof(ReadOnlyCollection<>), typeof(ObservableCollection<>), typeof(IReadOnlyList<>), typeof(Dictionary<,>), typeof(OrderedDictionary<,>), typeof(IDictionary<,>)
    ];

    private static readonly Type[] s_keyTypes = [typeof(string), typeof(int), typeof(Colour), typeof(Guid)];

    // ---- Creation ----

    private readonly Random _random = new(seed);
    /// <summary>Objects that can be used again, so that several members refer to the same one.</summary>
    private readonly List<object> _created = [];

    public (Type Type, object Value) Next()
    {
        var type = AnyType(3);
        while (true)
        {
            _created.Clear();
            if (Create(type, 4) is { } value) return (type, value);
        }
    }

    private bool IsOneIn(int count) => _random.Next(count) == 0;
    private T Any<T>(params IReadOnlyList<T> from) => from[_random.Next(from.Count)];

    private Type AnyType(int depth)
    {
        if (depth == 0 || IsOneIn(4)) return IsOneIn(8) ? typeof(object) : Any(s_simpleValues).GetType();
        var type = Any(s_genericTypes);
        var arguments = Array.ConvertAll(type.GetGenericArguments(), _ => AnyType(depth - 1));
        if (IsDictionary(type)) arguments[0] = Any(s_keyTypes);
        bool canBeNullable = arguments[0].IsValueType && Nullable.GetUnderlyingType(arguments[0]) is null;
        bool isInvalid = type == typeof(Nullable<>) && !canBeNullable;
        return isInvalid ? arguments[0].MakeArrayType() : type.MakeGenericType(arguments);
    }

    private static bool IsDictionary(Type type) => type.IsGenericType && type.Name.Contains("Dictionary");

    private object? Create(Type type, int depth)
    {
        bool canBeNull = !type.IsValueType || Nullable.GetUnderlyingType(type) is not null;
        if (canBeNull && (depth < 0 || IsOneIn(6))) return null;
        if (type != typeof(object) && IsOneIn(5))
        {
            var reusable = _created.FindAll(type.IsInstanceOfType);
            if (reusable.Count > 0) return Any(reusable);
        }
        return CreateNew(type, depth);
    }

    private object? CreateNew(Type type, int depth)
    {
        var matching = Array.FindAll(s_simpleValues, value => value.GetType() == type);
        if (matching.Length > 0) return Any(matching);
        if (Nullable.GetUnderlyingType(type) is { } underlying) return CreateNew(underlying, depth);
        if (type == typeof(object)) return CreateAnything(depth);
        if (type.IsInterface) return CreateNew(AnyImplementationOf(type), depth);
        if (IsDictionary(type)) return CreateDictionary(type, depth);
        return type.IsAssignableTo(typeof(IEnumerable)) ? CreateCollection(type, depth) : CreateRecord(type, depth);
    }

    private object? CreateAnything(int depth)
    {
        var type = AnyType(Math.Max(0, depth - 1));
        return Create(type == typeof(object) ? typeof(int) : type, depth - 1);
    }

    private Type AnyImplementationOf(Type interfaceType)
    {
        bool isList = interfaceType.GetGenericTypeDefinition() == typeof(IReadOnlyList<>);
        var type = IsDictionary(interfaceType) ? typeof(Dictionary<,>)
            : isList ? Any(typeof(List<>), typeof(ReadOnlyCollection<>))
            : Any(typeof(PublicField<>), typeof(Subclass<>), typeof(ReadOnlyStruct<>));
        return type.MakeGenericType(interfaceType.GetGenericArguments());
    }

    private object CreateDictionary(Type type, int depth)
    {
        var dictionary = (IDictionary)Activator.CreateInstance(type)!;
        var types = type.GetGenericArguments();
        for (int i = _random.Next(4); i > 0; i--) dictionary[CreateNew(types[0], 0)!] = Create(types[1], depth - 1);
        return dictionary;
    }

    private object CreateCollection(Type type, int depth)
    {
        var element = type.GetElementType() ?? type.GetGenericArguments()[0];
        bool isSet = type.IsGenericType && type.GetGenericTypeDefinition() == typeof(HashSet<>);
        var items = (IList)Activator.CreateInstance(typeof(List<>).MakeGenericType(element))!;
        for (int i = _random.Next(4); i > 0; i--) items.Add(isSet ? CreateNew(element, 0) : Create(element, depth - 1));
        if (!type.IsArray) return Activator.CreateInstance(type, items)!;
        return items.GetType().GetMethod(nameof(List<>.ToArray))!.Invoke(items, null)!;
    }

    private object CreateRecord(Type type, int depth)
    {
        var record = RuntimeHelpers.GetUninitializedObject(type);
        if (type.GetConstructor([]) is not null) _created.Add(record);
        foreach (var field in FieldsOf(type)) field.SetValue(record, Create(field.FieldType, depth - 1));
        return record;
    }

    private static IEnumerable<FieldInfo> FieldsOf(Type? type)
    {
        if (type is null) return [];
        const BindingFlags own = BindingFlags.Instance | BindingFlags.DeclaredOnly;
        var fields = type.GetFields(own | BindingFlags.Public | BindingFlags.NonPublic);
        return fields.Concat(FieldsOf(type.BaseType));
    }

    // ---- Comparison ----

    /// <summary>
    /// Returns a text that contains all data of a value, and also which of its members refer to the same object.
    /// </summary>
    public static string Describe(object? value) => Describe(value, []);

    private static string Describe(object? value, List<object> described)
    {
        if (value is null) return "null";
        if (value is DateTime or DateTimeOffset) return $"{value:O}";
        var type = value.GetType();
        bool isSimple = type.Namespace != "Engine" && Array.Exists(s_simpleValues, simple => simple.GetType() == type);
        if (isSimple) return string.Create(CultureInfo.InvariantCulture, $"{type.Name} {value}");
        if (described.FindIndex(other => ReferenceEquals(other, value)) is >= 0 and var number) return $"#{number}";
        if (type.Namespace != "System" && value is not ICollection) described.Add(value);
        var parts = value is IEnumerable all
            ? all.Cast<object?>()
            : FieldsOf(type).Select(field => field.GetValue(value));
        return $"{type}({string.Join(", ", parts.Select(part => Describe(part, described)))})";
    }
}
