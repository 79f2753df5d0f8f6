using System.Collections.Immutable;
using System.Reflection;
using System.Text;
using Kestry.Collections;
using Kestry.Saving;
using Kestry.Saving.Experimental;
using Kestry.Saving.Experimental.Initialization;
using Kestry.Saving.Experimental.Security;
using Kestry.Serialization.Json;

namespace Kestry.Tests;

public sealed class SavingServiceTests
{
    public enum Colour { Red, Blue }

    public sealed class Scores
    {
        private int _asked;

        public List<int> All { get; set; } = [];
        public int Best => All.Max();
        public int Ask() => _asked++ + All.Count;
    }

    public sealed record Player(string Name, string? Town = "Saltmere", int? Stars = 3, Colour? Hat = Colour.Blue);

    public sealed record Trip(
        string Name,
        string Town,
        List<string> Stops,
        int[] Days,
        IReadOnlyList<Seat> Seats,
        Dictionary<Vector2Int, int> Tickets,
        IReadOnlyDictionary<int, Seat> Places,
        string? Guide);

    public record struct Seat(string Name, float Height);
    public readonly record struct Fixed(int X, Colour Colour);
    public sealed record Holder<T>(T Held);
    public class Box<T> { public T? Content; }
    public sealed class Lid : Box<int> { public int Weight; }
    public sealed class Deep<T> : Box<T> { public T? Depth; }
    /// <summary>Has no members of its own, only those of a class in the framework.</summary>
    public sealed class Price : SerializableKeyValuePair<string, int>;
    public sealed class Purse
    {
        public Action? Opened;
        public int Coins { get; private set; }
        public Purse Fill()
        {
            Coins = 7;
            return this;
        }
    }
    [Serializable]
    public sealed class Marked(int number)
    {
        private readonly int _number = number;
        public readonly List<string> Hats = ["cap"];
        public int Doubled => _number * 2;
    }
    [Serializable]
    public sealed class Wardrobe
    {
        private readonly List<string> _hats = ["cap"];
        public int Hats => _hats.Count;
    }

    public static TheoryData<object> Values => new(
        true, 'x', (byte)7, -3, 5_000_000_000, ulong.MaxValue, 0.1f, 0.1, 1.5m, "a \"text\"", Colour.Blue, Guid.Parse("0123456789abcdef0123456789abcdef"),
        new DateTime(2026, 3, 4, 5, 6, 7, 8, DateTimeKind.Utc),
        new DateTime(2026, 3, 4, 5, 6, 7, DateTimeKind.Unspecified),
        new DateTimeOffset(2026, 3, 4, 5, 6, 7, 8, TimeSpan.FromHours(2)), TimeSpan.FromMilliseconds(1234567),
        new Vector3(1, 2.5f, -3), new Quaternion(0.1f, 0.2f, 0.3f, 0.4f), new Color(0.1f, 0.2f, 0.3f, 1),

        new Seat("chair", 0.45f), new Fixed(3, Colour.Blue), new Marked(21), new Purse().Fill(),
        new Player("Ann"), new Player("Ann", null, null, null), new Holder<int>(5), new Holder<Colour>(Colour.Blue),
        new Box<Vector3> { Content = Vector3.One }, new Box<object> { Content = (1, "one") },
        (3, "three"), Tuple.Create(1, "one"), new KeyValuePair<string, int>("a", 1),

        new[] { 1, 2 }, new[,] { { 1, 2 }, { 3, 4 } }, new List<int> { 1 }.AsReadOnly(), ImmutableList.Create(1, 2),
        new List<Seat> { new("bench", 1) }, new List<Box<int>> { new Lid { Content = 3, Weight = 2 } },
        new LinkedList<int>([1, 2, 3]), new Queue<int>([1, 2, 3]),
        new HashSet<string> { "a", "b" }, new SortedSet<int> { 3, 1 },
        new Dictionary<string, int?> { ["a"] = 1, ["b"] = null },
        new SortedDictionary<string, int> { ["b"] = 2, ["a"] = 1 }, new SortedList<int, string> { [2] = "b", [1] = "a" },
        new Dictionary<Vector2Int, string> { [new(1, 2)] = "a" },
        new Dictionary<(int, Colour), List<Seat>> { [(1, Colour.Red)] = [new("bench", 1)] },
        """{"b": 1.5, "a": [true, null, "2026-03-04"]}""".HashtableFromJson());

    [Theory, MemberData(nameof(Values))]
    public void Value_of_any_supported_type_survives_saving(object value) =>
        Call(nameof(AssertRoundTrip), value.GetType(), value);

    private static void Call(string name, Type type, params object[] arguments)
    {
        var method = typeof(SavingServiceTests).GetMethod(name, BindingFlags.NonPublic | BindingFlags.Static)!;
        method.MakeGenericMethod(type).Invoke(null, arguments);
    }

    [Fact]
    public void Value_survives_saving_as_a_nullable_base_or_interface_type()
    {
        AssertRoundTrip<int?>(4);
        AssertRoundTrip<Vector3?>(Vector3.One);
        AssertRoundTrip<object>(5L);
        AssertRoundTrip<object>(5);
        AssertRoundTrip<object>(new DateTime(2026, 3, 4, 5, 6, 7, DateTimeKind.Utc));
        AssertRoundTrip<object>("text");
        AssertRoundTrip<object>(new byte[] { 1, 2 });
        AssertRoundTrip<object>("/Date(1)/");                       // a string that only looks like a date
        AssertRoundTrip<IReadOnlyList<Box<int>>>(new List<Box<int>> { new Lid { Content = 3 } });
        AssertRoundTrip<Box<int>>(new Deep<int> { Content = 3, Depth = 4 });
        AssertRoundTrip<SerializableKeyValuePair<string, int>>(new Price { Key = "cake", Value = 3 });
        AssertRoundTrip<IReadOnlyList<Colour>>([Colour.Blue, Colour.Red]);
        AssertRoundTrip<IEnumerable<int>>(new List<int> { 1, 2 }.Select(static number => number + 1));
        var serializer = new JsonSerializer();
        // Contains half of a surrogate pair.
        Assert.Equal(["Ann\ufffd"], serializer.FromBytes<string[]>(serializer.ToBytes(new[] { "Ann\ud83d" }))!);
        var scores = new Scores();
        Assert.Equal(0, scores.Ask());
        Assert.Empty(serializer.FromBytes<Scores>(serializer.ToBytes(scores))!.All);
        Assert.Equal([3, 2, 1], serializer.FromBytes<Stack<int>>(serializer.ToBytes(new Stack<int>([1, 2, 3])))!);
        var purse = new Purse { Opened = static () => { } }.Fill();
        Assert.Equal(7, serializer.FromBytes<Purse>(serializer.ToBytes(purse))!.Coins);
    }

    [Fact]
    public void Objects_can_be_nested_300_levels_deep()
    {
        var serializer = new JsonSerializer();
        object content = "a ring";
        for (int i = 0; i < 300; i++) content = new Box<object> { Content = content };
        var stored = serializer.ToBytes(content);
        Assert.Equal(stored, serializer.ToBytes(serializer.FromBytes(content.GetType(), stored)!));
    }

    public sealed class Stable
    {
        public List<Box<string>> Ponies = [];
        public Dictionary<Box<string>, int> Apples = [];
    }

    [Fact]
    public void Objects_used_as_dictionary_keys_are_still_found_after_loading()
    {
        Box<string> star = new() { Content = "Star" }, dot = new() { Content = "Dot" };
        var serializer = new JsonSerializer();
        var saved = new Stable { Ponies = { star, dot }, Apples = { [dot] = 2, [star] = 1 } };
        var stable = serializer.FromBytes<Stable>(serializer.ToBytes(saved))!;
        Assert.Equal([1, 2], stable.Ponies.Select(pony => stable.Apples[pony]));
    }

    [Fact]
    public void Local_time_skipped_by_daylight_saving_is_loaded_one_hour_later()
    {
        using var timeZone = new TimeZoneScope("America/New_York");
        var serializer = new JsonSerializer();
        var stored = serializer.ToBytes(new Box<DateTime> { Content = new(2026, 3, 8, 2, 30, 0, DateTimeKind.Local) });
        Assert.Equal(new DateTime(2026, 3, 8, 3, 30, 0), serializer.FromBytes<Box<DateTime>>(stored)!.Content);
    }

    public sealed class Link { public Link? Next; }

    [Fact]
    public void Too_deeply_nested_or_corrupt_data_throws_an_exception()
    {
        var serializer = new JsonSerializer();
        Link chain = new();
        for (int i = 0; i < 100_000; i++) chain = new() { Next = chain };
        Assert.Throws<InvalidDataException>(() => serializer.ToBytes(chain));
        foreach (var end in (string[])["5", "tru", "{", ""])
            foreach (int length in (int[])[350, 100_000])
            {
                var text = string.Concat(Enumerable.Repeat("""{"Next": """, length)) + end + new string('}', length);
                Assert.ThrowsAny<Exception>(() => serializer.FromBytes<Link>(Encoding.UTF8.GetBytes(text)));
            }
    }

    public sealed class Chest
    {
        public Box<int>? Old;
        public Box<int>? New;
        public List<object?> All = [];
    }
    public sealed class LaterChest
    {
        public Box<int>? New;
        public List<object?> All = [];
    }

    [Fact]
    public void Object_shared_by_two_fields_is_loaded_after_one_field_was_removed()
    {
        var box = new Box<int> { Content = 5 };
        var chest = new Chest { Old = box, New = box, All = { box, null } };
        var stored = Encoding.UTF8.GetString(new JsonSerializer().ToBytes(chest));
        var renamed = stored.Replace(nameof(Chest), nameof(LaterChest));
        var later = new JsonSerializer().FromBytes<LaterChest>(Encoding.UTF8.GetBytes(renamed))!;
        Assert.Equal(5, later.New!.Content);
        Assert.Equal([later.New, null], later.All);
    }

    [Fact]
    public void Data_of_earlier_app_versions_can_be_loaded()
    {
        using var play = new Play();
        Preferences.Set("Day", "03/04/2026 05:06:07");
        Preferences.Set("Id", "01234567-89ab-cdef-0123-456789abcdef");
        Preferences.Set("Length", "-1.5E-07");
        var storage = SavingInitializer.CreatePlayerPrefsStorage();
        Assert.Equal(new DateTime(2026, 3, 4, 5, 6, 7), storage.Get<DateTime>("Day"));
        Assert.Equal(Guid.Parse("0123456789abcdef0123456789abcdef"), storage.Get<Guid>("Id"));
        Assert.Equal(-1.5E-07, storage.Get<double>("Length"));

        // This version of the class has more members than the saved data.
        Assert.Equal(new Player("Ann"), Read<Player>("""{"Name": "Ann"}"""));
        Assert.Equal(1, Read<Wardrobe>("{}").Hats);
        Assert.Equal((42, "cap"), Read<Marked>("""{"_number": 21}""") is var marked ? (marked.Doubled, marked.Hats[0]) : default);
        Assert.Equivalent(new Trip("Home", "", [], [], [], [], new Dictionary<int, Seat>(), null), Read<Trip>("""{"Name": "Home", "Days": null}"""), strict: true);
        Assert.Null(Read<Holder<string?>>("""{"Held": null}""")!.Held);               // null is kept: the type argument may be nullable
        var trip = new Trip(null!, "Bay", null!, [], [], [], new Dictionary<int, Seat>(), null);
        Assert.Equal("", Read<Trip>(Encoding.UTF8.GetString(new JsonSerializer().ToBytes(trip))).Name);
        // The enum of another version has one more colour.
        var boxes = Read<Dictionary<Colour, Box<int>>>("""{"Purple": {"Content": 1}, "Blue": {"Content": 2}}""");
        Assert.Equal(new Dictionary<Colour, Box<int>> { [Colour.Blue] = new() { Content = 2 } }.Keys, boxes.Keys);
        // Earlier versions saved numbers and dates without their types.
        var any = Read<List<object>>("""{"$id": "1", "$values": [5, "2026-03-04T05:06:07Z", "a text"]}""");
        Assert.Equal([5L, new DateTime(2026, 3, 4, 5, 6, 7, DateTimeKind.Utc), "a text"], any);
        var table = Read<Dictionary<Vector2Int, string>>("""
            {"$type": "System.Collections.Generic.KeyValuePair`2[[Engine.Vector2Int, Engine],[System.String, System.Private.CoreLib]][], System.Private.CoreLib",
             "$values": [{"Key": {"X": 1, "Y": 2}, "Value": "a"}]}
            """);
        Assert.Equal("a", table[new(1, 2)]);

        static T Read<T>(string text) => new JsonSerializer().FromBytes<T>(Encoding.UTF8.GetBytes(text))!;
    }

    private static SavingService CreateService(params string[] secure)
    {
        var service = new SavingService();
        service.AddStorage(SavingInitializer.CreateSecureStorage(secure));
        service.AddStorage(SavingInitializer.CreatePlayerPrefsStorage());
        return service;
    }

    [Theory, InlineData("Hidden"), InlineData("Open")]
    public void Number_can_be_loaded_as_another_numeric_type(string key)
    {
        using var play = new Play();
        var service = CreateService("Hidden");
        foreach (var value in (object[])[7, 7L, 7f, 7.0, 7m, (byte)7])
        {
            Call(nameof(Save), value.GetType(), service, key, value);
            Assert.Equal((7, 7L, 7f), (service.Load(key, 0), service.Load(key, 0L), service.Load(key, 0f)));
            Assert.Equal(
                (7.0, 7m, true, "7"),
                (service.Load(key, 0.0), service.Load(key, 0m), service.Load(key, false), service.Load(key, "")));
        }
        var managerKey = "Own" + key;
        SaveManager.Instance.Save(managerKey, 7);
        Assert.Equal(7f, SaveManager.Instance.Load(managerKey, 0f));
        SaveManager.Instance.Save(managerKey, 7.5f);
        Assert.Equal(7, SaveManager.Instance.Load(managerKey, 0));
    }

    [Fact]
    public void AddSecureKey_keeps_the_saved_value_at_each_launch()
    {
        using var play = new Play();
        Preferences.Set("Coins", 5);
        for (int coins = 5; coins < 8; coins++)
        {
            var service = CreateService();
            service.AddSecureKey("Coins", 0);
            Assert.Equal((coins, false), (service.Load("Coins", 0), Preferences.Has("Coins")));
            service.Save("Coins", coins + 1);
            play.Restart();
        }
    }

    [Fact]
    public void AddSecureKey_preserves_a_value_that_this_version_cannot_read()
    {
        using var play = new Play();
        CreateService().Save("Hats", new List<int> { 1, 2 });
        for (int start = 0; start < 2; start++)
        {
            play.Restart();
            CreateService().AddSecureKey("Hats", new Dictionary<string, int>());
        }
        play.Restart();
        var service = CreateService();
        service.AddSecureKey("Hats", new List<int>());
        Assert.Equal([1, 2], service.Load("Hats", new List<int>())!);
    }

    /// <summary>An empty store that runs an action when it is saved.</summary>
    private sealed class FakeStore(Action save) : IKeyValueStorage
    {
        public void AddKey(string key) { }
        public void Clear() { }
        public bool ContainsKey(string key) => false;
        public void Load() { }
        public T? Get<T>(string key) => default;
        public void Remove(string key) { }
        public void Save() => save();
        public void Set<T>(string key, T value) { }
    }

    [Fact]
    public void Failing_store_does_not_prevent_other_stores_from_saving()
    {
        using var play = new Play().ExpectErrors();
        int saved = 0;
        var service = new SavingService();
        service.AddStorage(new FakeStore(static () => throw new InvalidOperationException("the store fails")));
        service.AddStorage(new FakeStore(() => saved++));
        App.Quit();
        play.Step();
        Assert.NotEqual(0, saved);
    }

    [Theory, InlineData("Hidden"), InlineData("Open")]
    public void Unreadable_value_is_replaced_by_the_default_and_logged(string key)
    {
        using var play = new Play();
        var service = CreateService("Hidden");
        service.Save(key, "Purple");                         // a value that the enum no longer has
        Assert.Equal(Colour.Blue, service.Load(key, Colour.Blue));
        Assert.Equal([1, 2], service.Load(key, new List<int> { 1, 2 })!);
        Assert.Equal(3, service.Load(key, 3));
        Assert.Equal("Purple", service.Load(key, ""));
        Assert.Equal(3, play.LogLines.Count(line => line.Contains($"saved value of \"{key}\" cannot be read")));
    }

    private static void Save<T>(SavingService service, string key, T value) => service.Save(key, value);

    private static void AssertRoundTrip<T>(T value)
    {
        using var play = new Play();
        var serializer = new JsonSerializer();
        Assert.Equivalent(value, serializer.FromBytes<T>(serializer.ToBytes(value)), strict: true);
        var service = new SnapshotSavingService();
        service.AddStorage(SavingInitializer.CreateSecureStorage(["Hidden"]));
        service.AddStorage(SavingInitializer.CreatePlayerPrefsStorage());
        foreach (var key in new[] { "Hidden", "Open" })
        {
            service.Save(key, value);
            Assert.Equivalent(value, service.Load<T>(key, default), strict: true);
        }
    }
}
