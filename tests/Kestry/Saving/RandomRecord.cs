using System.Collections.ObjectModel;
using System.Globalization;
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Kestry.Tests;

/// <summary>Puts records together by chance, from all that an app's records are made of.</summary>
public sealed class RandomRecord(int seed)
{
    // ---- What there is ----

    public enum Colour : byte { Red, Blue = 7 }

    [Known] public interface IHolder<T>;

    public class Plain<T> : IHolder<T> { public T? Held; }
    public sealed class Derived<T> : Plain<T> { public T? More { get; private set; } }
    public sealed record Built<T>(T? Held, Plain<Built<T>>? Whole) : IHolder<T>;
    public readonly record struct Fixed<T>(T? Held, byte Count) : IHolder<T>;

    public struct Loose<T> : IHolder<T>
    {
        public T? Held;
        public Colour? Colour { get; set; }
    }

    [Serializable]
    public class Hidden<T> : IHolder<T>
    {
        private T? held;
        public override string ToString() => $"{held}";
    }

    public sealed class Final<T>(T held, int count) : IHolder<T>
    {
        public readonly int Count = count;
        public T Held { get; } = held;
    }

    /// <summary>Not empty when it is made.</summary>
    public sealed class First<T> : IHolder<T>
    {
        public string? Text = "first";
        public List<T?> List = [default];
        public Dictionary<string, T?> Table { get; } = new() { ["first"] = default };
    }

    /// <summary>Does not say what it holds.</summary>
    public sealed class Faced<T> : IHolder<T>
    {
        public object? Any;
        public IHolder<T>? Holder;
        public IReadOnlyList<T?>? List;
        public IDictionary<string, object?>? Table;
        public Faced<T>? Other;
    }

    private const long Moment = 639082551671234567;

    private static readonly object[] values =
    [
        true, 'x', '\0', (byte)255, sbyte.MinValue, short.MinValue, ushort.MaxValue, 1, int.MinValue, uint.MaxValue, 1L, long.MinValue, ulong.MaxValue,
        0.1f, float.NaN, float.Epsilon, -0.0, 5.0, double.MaxValue, double.NegativeInfinity, -1.5m,
        "", " ", "1", "null", "2026-03-04T05:06:07Z", "/Date(1)/", "a.b['c']\0\u2028\r\n\\\"<é😀", new Uri("x/é?y", UriKind.Relative),
        Colour.Blue, (Colour)3, Guid.Parse("0123456789abcdef0123456789abcdef"), new Vector3(1, -2.5f, 0.1f), new Vector2Int(1, -2),
        DateTime.MaxValue, new DateTime(Moment), new DateTime(Moment, DateTimeKind.Utc), new DateTime(Moment, DateTimeKind.Local),
        new DateTimeOffset(Moment, TimeSpan.FromMinutes(-210)), TimeSpan.MinValue, new TimeSpan(1)
    ];

    private static readonly Type[] kinds =
    [
        typeof(Plain<>), typeof(Derived<>), typeof(Built<>), typeof(Fixed<>), typeof(Loose<>), typeof(Hidden<>), typeof(Final<>), typeof(First<>),
        typeof(Faced<>), typeof(IHolder<>), typeof(Nullable<>), typeof(ValueTuple<,>), typeof(Tuple<,>),
        typeof(List<>), typeof(HashSet<>), typeof(Queue<>), typeof(Stack<>), typeof(LinkedList<>),
        typeof(ReadOnlyCollection<>), typeof(ObservableCollection<>), typeof(IReadOnlyList<>), typeof(Dictionary<,>), typeof(OrderedDictionary<,>), typeof(IDictionary<,>)
    ];

    private static readonly Type[] keys = [typeof(string), typeof(int), typeof(Colour), typeof(Guid)];

    // ---- What is made of it ----

    private readonly Random random = new(seed);
    /// <summary>More than one may hold them.</summary>
    private readonly List<object> made = [];

    public (Type Kind, object Value) Next()
    {
        var kind = AnyKind(3);
        while (true)
        {
            made.Clear();
            if (Make(kind, 4) is { } value) return (kind, value);
        }
    }

    private bool IsOneOf(int count) => random.Next(count) == 0;
    private T Any<T>(params IReadOnlyList<T> from) => from[random.Next(from.Count)];

    private Type AnyKind(int depth)
    {
        if (depth == 0 || IsOneOf(4)) return IsOneOf(8) ? typeof(object) : Any(values).GetType();
        var kind = Any(kinds);
        var parts = Array.ConvertAll(kind.GetGenericArguments(), _ => AnyKind(depth - 1));
        if (IsTable(kind)) parts[0] = Any(keys);
        bool canBeMissing = parts[0].IsValueType && Nullable.GetUnderlyingType(parts[0]) is null;
        return kind == typeof(Nullable<>) && !canBeMissing ? parts[0].MakeArrayType() : kind.MakeGenericType(parts);
    }

    private static bool IsTable(Type type) => type.IsGenericType && type.Name.Contains("Dictionary");

    private object? Make(Type type, int depth)
    {
        bool canBeNothing = !type.IsValueType || Nullable.GetUnderlyingType(type) is not null;
        if (canBeNothing && (depth < 0 || IsOneOf(6))) return null;
        if (type != typeof(object) && IsOneOf(5) && made.FindAll(type.IsInstanceOfType) is { Count: > 0 } known) return Any(known);
        return MakeNew(type, depth);
    }

    private object? MakeNew(Type type, int depth)
    {
        if (Array.FindAll(values, one => one.GetType() == type) is { Length: > 0 } fitting) return Any(fitting);
        if (Nullable.GetUnderlyingType(type) is { } real) return MakeNew(real, depth);
        if (type == typeof(object)) return MakeAnything(depth);
        if (type.IsInterface) return MakeNew(AnyKindOf(type), depth);
        if (IsTable(type)) return MakeTable(type, depth);
        return type.IsAssignableTo(typeof(IEnumerable)) ? MakeList(type, depth) : MakeRecord(type, depth);
    }

    private object? MakeAnything(int depth)
    {
        var kind = AnyKind(Math.Max(0, depth - 1));
        return Make(kind == typeof(object) ? typeof(int) : kind, depth - 1);
    }

    private Type AnyKindOf(Type face)
    {
        var kind = IsTable(face) ? typeof(Dictionary<,>)
            : face.GetGenericTypeDefinition() == typeof(IReadOnlyList<>) ? Any(typeof(List<>), typeof(ReadOnlyCollection<>))
            : Any(typeof(Plain<>), typeof(Derived<>), typeof(Fixed<>));
        return kind.MakeGenericType(face.GetGenericArguments());
    }

    private object MakeTable(Type type, int depth)
    {
        var table = (IDictionary)Activator.CreateInstance(type)!;
        for (int i = random.Next(4); i > 0; i--) table[MakeNew(type.GetGenericArguments()[0], 0)!] = Make(type.GetGenericArguments()[1], depth - 1);
        return table;
    }

    private object MakeList(Type type, int depth)
    {
        var element = type.GetElementType() ?? type.GetGenericArguments()[0];
        bool isSet = type.IsGenericType && type.GetGenericTypeDefinition() == typeof(HashSet<>);
        var items = (IList)Activator.CreateInstance(typeof(List<>).MakeGenericType(element))!;
        for (int i = random.Next(4); i > 0; i--) items.Add(isSet ? MakeNew(element, 0) : Make(element, depth - 1));
        return type.IsArray ? items.GetType().GetMethod(nameof(List<>.ToArray))!.Invoke(items, null)! : Activator.CreateInstance(type, items)!;
    }

    private object MakeRecord(Type type, int depth)
    {
        var record = RuntimeHelpers.GetUninitializedObject(type);
        if (type.GetConstructor([]) is not null) made.Add(record);
        foreach (var field in FieldsOf(type)) field.SetValue(record, Make(field.FieldType, depth - 1));
        return record;
    }

    private static IEnumerable<FieldInfo> FieldsOf(Type? type) => type is null ? []
        : type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly).Concat(FieldsOf(type.BaseType));

    // ---- What it is ----

    /// <summary>All that there is of a value, also which parts of it are one and the same.</summary>
    public static string Tell(object? value) => Tell(value, []);

    private static string Tell(object? value, List<object> told)
    {
        if (value is null) return "nothing";
        if (value is DateTime or DateTimeOffset) return $"{value:O}";
        var type = value.GetType();
        if (type.Namespace != "Engine" && Array.Exists(values, one => one.GetType() == type)) return string.Create(CultureInfo.InvariantCulture, $"{type.Name} {value}");
        if (told.FindIndex(one => ReferenceEquals(one, value)) is >= 0 and var number) return $"#{number}";
        if (type.Namespace != "System" && value is not ICollection) told.Add(value);
        var parts = value is IEnumerable all ? all.Cast<object?>() : FieldsOf(type).Select(field => field.GetValue(value));
        return $"{type}({string.Join(", ", parts.Select(part => Tell(part, told)))})";
    }
}
