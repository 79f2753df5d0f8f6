using System.Collections.ObjectModel;
using System.Globalization;
using System.Reflection;
using System.Runtime.CompilerServices;
using Kestry.Configurations;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Saving.Experimental;
using Kestry.Saving.Experimental.Initialization;
using Kestry.Serialization.Json;

namespace Kestry.Tests;

/// <summary>Records are put together by chance from all that an app's records are made of, saved in each way, and looked at after a restart.</summary>
public sealed class AnythingSavedTests
{
    public enum Colour : byte { Red, Blue = 7 }
    [Known] public interface IHolder<T>;
    public class Plain<T> : IHolder<T> { public T? Held; }
    public sealed class Derived<T> : Plain<T> { public T? More { get; private set; } }
    public sealed record Built<T>(T? Held, Plain<Built<T>>? Whole) : IHolder<T>;
    public readonly record struct Fixed<T>(T? Held, byte Count) : IHolder<T>;
    public struct Loose<T> : IHolder<T> { public T? Held; public Colour? Colour { get; set; } }
    [Serializable] public class Hidden<T> : IHolder<T> { private T? held; public override string ToString() => $"{held}"; }
    public sealed class Final<T>(T held, int count) : IHolder<T> { public T Held { get; } = held; public readonly int Count = count; }
    public sealed class First<T> : IHolder<T> { public List<T?> List = [default]; public Dictionary<string, T?> Table { get; } = new() { ["first"] = default }; public string? Text = "first"; }
    public sealed class Faced<T> : IHolder<T> { public object? Any; public IHolder<T>? Holder; public IReadOnlyList<T?>? List; public IDictionary<string, object?>? Table; public Faced<T>? Other; }

    private static readonly object[] values =
    [
        true, 'x', '\0', (byte)255, sbyte.MinValue, short.MinValue, ushort.MaxValue, 1, int.MinValue, uint.MaxValue, 1L, long.MinValue, ulong.MaxValue, 0.1f, float.NaN, float.Epsilon, -0.0, 5.0, double.MaxValue, double.NegativeInfinity, -1.5m,
        "", " ", "1", "null", "2026-03-04T05:06:07Z", "/Date(1)/", "a.b['c']\0\u2028\r\n\\\"<é😀", Colour.Blue, (Colour)3, Guid.Parse("0123456789abcdef0123456789abcdef"), TimeSpan.MinValue, new TimeSpan(1), new Uri("x/é?y", UriKind.Relative),
        DateTime.MaxValue, new DateTime(639082551671234567, DateTimeKind.Utc), new DateTime(639082551671234567, DateTimeKind.Local), new DateTime(639082551671234567), new DateTimeOffset(639082551671234567, TimeSpan.FromMinutes(-210)), new Vector3(1, -2.5f, 0.1f), new Vector2Int(1, -2)
    ];
    private static readonly Type[] kinds =
    [
        typeof(Plain<>), typeof(Derived<>), typeof(Built<>), typeof(Fixed<>), typeof(Loose<>), typeof(Hidden<>), typeof(Final<>), typeof(First<>), typeof(Faced<>), typeof(IHolder<>), typeof(Nullable<>), typeof(ValueTuple<,>), typeof(Tuple<,>),
        typeof(List<>), typeof(HashSet<>), typeof(Queue<>), typeof(Stack<>), typeof(LinkedList<>), typeof(ReadOnlyCollection<>), typeof(ObservableCollection<>), typeof(IReadOnlyList<>), typeof(Dictionary<,>), typeof(OrderedDictionary<,>), typeof(IDictionary<,>)
    ];

    private readonly List<object> made = [];
    private Random random = null!;

    private T Any<T>(params IReadOnlyList<T> from) => from[random.Next(from.Count)];

    private Type Kind(int depth)
    {
        if (depth == 0 || random.Next(4) == 0) return random.Next(8) == 0 ? typeof(object) : Any(values).GetType();
        var kind = Any(kinds);
        var parts = kind.GetGenericArguments().Select(_ => Kind(depth - 1)).ToArray();
        if (kind.Name.Contains("Dictionary")) parts[0] = Any(typeof(string), typeof(int), typeof(Colour), typeof(Guid));
        return kind == typeof(Nullable<>) && (!parts[0].IsValueType || Nullable.GetUnderlyingType(parts[0]) is not null) ? parts[0].MakeArrayType() : kind.MakeGenericType(parts);
    }

    private object? Make(Type type, int depth, bool isKey = false)
    {
        var (real, parts) = (Nullable.GetUnderlyingType(type), type.GetGenericArguments());
        if (!isKey && (!type.IsValueType || real is not null) && (depth < 0 || random.Next(6) == 0)) return null;
        if (!isKey && type != typeof(object) && random.Next(5) == 0 && made.FindAll(type.IsInstanceOfType) is { Count: > 0 } known) return Any(known);
        if (Array.FindAll(values, one => one.GetType() == type) is { Length: > 0 } fitting) return Any(fitting);
        if (type == typeof(object)) return isKey ? "text" : Make(Kind(Math.Max(0, depth - 1)) is var kind && kind == type ? typeof(int) : kind, depth - 1);
        if (real is not null) return Make(real, depth, isKey);
        if (type.IsInterface) return Make((type.Name[1] switch { 'R' => Any(typeof(List<>), typeof(ReadOnlyCollection<>)), 'D' => typeof(Dictionary<,>), _ => Any(typeof(Plain<>), typeof(Derived<>), typeof(Fixed<>)) }).MakeGenericType(parts), depth, isKey);
        if (type.IsAssignableTo(typeof(IEnumerable)))
        {
            bool isTable = parts.Length == 2 && !type.IsArray, isHashed = isTable || type.Name == "HashSet`1";
            var items = (IList)Activator.CreateInstance(typeof(List<>).MakeGenericType(type.GetElementType() ?? parts[0]))!;
            for (int i = random.Next(4); i > 0; i--) items.Add(Make(type.GetElementType() ?? parts[0], isHashed ? 0 : depth - 1, isHashed));
            if (!isTable) return type.IsArray ? items.GetType().GetMethod("ToArray")!.Invoke(items, null) : Activator.CreateInstance(type, items);
            var table = (IDictionary)Activator.CreateInstance(type)!;
            foreach (var key in items) table[key] = Make(parts[1], depth - 1);
            return table;
        }
        var record = RuntimeHelpers.GetUninitializedObject(type);
        if (!isKey && type.GetConstructor([]) is not null) made.Add(record);
        foreach (var field in FieldsOf(type)) field.SetValue(record, Make(field.FieldType, depth - 1));
        return record;
    }

    private static IEnumerable<FieldInfo> FieldsOf(Type? type) => type is null ? [] : type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly).Concat(FieldsOf(type.BaseType));

    /// <summary>All that there is of a value, also which parts of it are one and the same.</summary>
    private static string Tell(object? value, List<object> told)
    {
        if (value?.GetType() is not { } type) return "nothing";
        if (Array.Exists(values, one => one.GetType() == type && type.Namespace != "Engine")) return value is DateTime or DateTimeOffset ? $"{value:O}" : string.Create(CultureInfo.InvariantCulture, $"{type.Name} {value}");
        if (told.FindIndex(one => ReferenceEquals(one, value)) is >= 0 and var number) return $"#{number}";
        if (type.Namespace != "System" && value is not ICollection) told.Add(value);
        return $"{type}({string.Join(", ", value is IEnumerable all ? all.Cast<object?>().Select(one => Tell(one, told)) : FieldsOf(type).Select(field => Tell(field.GetValue(value), told)))})";
    }

    private sealed class Gift : Item<ItemData> { public object? Held { get; set; } }
    [Serializable] private sealed class Medal : Reward { public override string ID => "A"; public override bool IsClaimable => true; public override void Claim() => OnClaimed(); }
    private sealed class Giver(params object[] gifts) : IRewardsProvider
    {
        public List<IItem> Given { get; } = [];
        public void ClaimItems(List<IItem> items) => Given.AddRange(items);
        public void Reset() { }
        public List<IItem> GetItems(IReward reward, IReadOnlySet<string> excludedItemIDs) => [.. gifts.Select(static gift => new Gift { Held = gift })];
    }

    private static (SavingService, RewardsService) Begin(Giver giver)
    {
        var saving = new SavingService();
        saving.AddStorage(SavingInitializer.CreateSecureStorage([.. Enumerable.Range(0, 100).Select(static i => $"Hidden{i}")]));
        saving.AddStorage(SavingInitializer.CreatePlayerPrefsStorage());
        var configuration = DynamicConfiguration.Create<RewardsConfiguration>();
        configuration.LoadFromJsonString("""{"Tables": {"T": [{"RewardID": "A", "Threshold": 1}]}}""");
        var rewards = new RewardsService(configuration, giver);
        rewards.AddReward(new Medal());
        rewards.AddCounter(new PointCounter("P", "T"));
        return (saving, rewards);
    }

    private static void Save<T>(SavingService into, string key, T value) => into.Save(key, value);
    private static T? Load<T>(SavingService from, string key) => from.Load<T>(key, default);
    private static object? Call(string name, Type type, params object[] given) => typeof(AnythingSavedTests).GetMethod(name, BindingFlags.NonPublic | BindingFlags.Static)!.MakeGenericMethod(type).Invoke(null, given);

    [Theory, InlineData(1), InlineData(2), InlineData(3)]
    public void Whatever_a_record_is_made_of_comes_back(int seed)
    {
        using var play = new Play();
        random = new(seed);
        var saved = new (Type Kind, object Value)[100];
        foreach (ref var one in saved.AsSpan())
            for (one.Kind = Kind(3); one.Value is null; one.Value = Make(one.Kind, 4)!) made.Clear();
        var told = Array.ConvertAll(saved, static one => Tell(one.Value, []));
        var (saving, rewards) = Begin(new([.. saved.Select(static one => one.Value)]));
        for (int i = 0; i < saved.Length; i++)
            foreach (var place in (string[])["Hidden", "Open"]) Call(nameof(Save), saved[i].Kind, saving, $"{place}{i}", saved[i].Value);
        rewards.GetCounter("P")!.Value = 1;
        play.Restart();
        var giver = new Giver();
        (saving, rewards) = Begin(giver);
        rewards.ClaimEarnedRewards();
        for (int i = 0; i < saved.Length; i++)
            foreach (var read in new[] { Call(nameof(Load), saved[i].Kind, saving, $"Hidden{i}"), Call(nameof(Load), saved[i].Kind, saving, $"Open{i}"), ((Gift)giver.Given[i]).Held }) Assert.Equal(told[i], Tell(read, []));
    }

    public sealed class Playlist : List<int> { public string? Name; }
    public sealed class Odd(int given) { public int Doubled => given * 2; }
    public sealed class Silent { private int coins; public Silent Fill() { coins = 7; return this; } public int Count() => coins; }

    public static TheoryData<object> Strangers => new(
        new Plain<object> { Held = new Odd(1) }, new Plain<object> { Held = new Version(1, 2) }, new Odd(1), new Silent().Fill(), new Playlist(), new Hashtable { [1] = "a" },
        new Dictionary<string, int> { ["$id"] = 1 }, new Dictionary<Vector2Int, int>().AsReadOnly(), new Dictionary<string, int>(StringComparer.OrdinalIgnoreCase), new HashSet<string>(StringComparer.CurrentCultureIgnoreCase));

    [Theory, MemberData(nameof(Strangers))]
    public void What_could_not_come_back_is_refused_at_once(object value)
    {
        using var play = new Play();
        Assert.ThrowsAny<Exception>(() => new JsonSerializer().ToBytes(value.GetType(), value));
    }
}
