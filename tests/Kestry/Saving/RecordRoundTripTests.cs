using System.Reflection;
using Kestry.Configurations;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Saving.Experimental;
using Kestry.Saving.Experimental.Initialization;
using Kestry.Serialization.Json;

namespace Kestry.Tests;

/// <summary>Saves random records in all stores, and compares them after a restart.</summary>
public sealed class RecordRoundTripTests
{
    private const int Count = 100;

    private sealed class Gift : Item<ItemData> { public object? Held { get; set; } }

    [Serializable]
    private sealed class Medal : Reward
    {
        public override string ID => "A";
        public override bool IsClaimable => true;
        public override void Claim() => OnClaimed();
    }

    private sealed class FakeRewardsProvider(params IReadOnlyList<object> gifts) : IRewardsProvider
    {
        public List<IItem> Claimed { get; } = [];
        public void ClaimItems(List<IItem> items) => Claimed.AddRange(items);
        public void Reset() { }

        public List<IItem> GetItems(IReward reward, IReadOnlySet<string> excludedItemIDs) =>
            [.. gifts.Select(static gift => new Gift { Held = gift })];
    }

    private static SavingService CreateSavingService()
    {
        var saving = new SavingService();
        var hiddenKeys = Enumerable.Range(0, Count).Select(static i => $"Hidden{i}");
        saving.AddStorage(SavingInitializer.CreateSecureStorage([.. hiddenKeys]));
        saving.AddStorage(SavingInitializer.CreatePlayerPrefsStorage());
        return saving;
    }

    private static RewardsService CreateRewardsService(FakeRewardsProvider provider)
    {
        var configuration = DynamicConfiguration.Create<RewardsConfiguration>();
        configuration.LoadFromJsonString("""{"Tables": {"T": [{"RewardID": "A", "Threshold": 1}]}}""");
        var rewards = new RewardsService(configuration, provider);
        rewards.AddReward(new Medal());
        rewards.AddCounter(new PointCounter("P", "T"));
        return rewards;
    }

    // Generic, so that each value is saved as its own type, which is only known at run time.
    private static void Save<T>(SavingService saving, string key, T value) => saving.Save(key, value);
    private static T? Load<T>(SavingService saving, string key) => saving.Load<T>(key, default);

    private static object? Call(string name, Type type, params object[] arguments)
    {
        var method = typeof(RecordRoundTripTests).GetMethod(name, BindingFlags.NonPublic | BindingFlags.Static)!;
        return method.MakeGenericMethod(type).Invoke(null, arguments);
    }

    [Theory, InlineData(1, "UTC"), InlineData(2, "America/New_York"), InlineData(22, "Asia/Kolkata")]
    public void Random_records_survive_a_restart_in_every_store(int seed, string zone)
    {
        using var timeZone = new TimeZoneScope(zone);
        using var play = new Play();
        var random = new RandomRecord(seed);
        var saved = Enumerable.Range(0, Count).Select(_ => random.Next()).ToArray();
        var descriptions = Array.ConvertAll(saved, static record => RandomRecord.Describe(record.Value));
        var saving = CreateSavingService();
        for (int i = 0; i < Count; i++)
        {
            Call(nameof(Save), saved[i].Type, saving, $"Hidden{i}", saved[i].Value);
            Call(nameof(Save), saved[i].Type, saving, $"Open{i}", saved[i].Value);
        }
        CreateRewardsService(new([.. saved.Select(static record => record.Value)])).GetCounter("P")!.Value = 1;

        play.Restart();
        saving = CreateSavingService();
        var provider = new FakeRewardsProvider();
        CreateRewardsService(provider).ClaimEarnedRewards();
        for (int i = 0; i < Count; i++)
        {
            Assert.Equal(descriptions[i], RandomRecord.Describe(Call(nameof(Load), saved[i].Type, saving, $"Hidden{i}")));
            Assert.Equal(descriptions[i], RandomRecord.Describe(Call(nameof(Load), saved[i].Type, saving, $"Open{i}")));
            Assert.Equal(descriptions[i], RandomRecord.Describe(((Gift)provider.Claimed[i]).Held));
        }
    }

    public sealed class Box { public object? Held; }
    public sealed class Playlist : List<int> { public string? Name; }
    public sealed class WithoutMatchingMember(int number) { public int Doubled => number * 2; }

    public sealed class WithPrivateState
    {
        private int _coins;

        public int Count() => _coins;

        public WithPrivateState Fill()
        {
            _coins = 7;
            return this;
        }
    }

    public static TheoryData<object> UnsupportedObjects => new(
        new WithoutMatchingMember(1),
        new Box { Held = new WithoutMatchingMember(1) },
        new Box { Held = new Version(1, 2) },
        new WithPrivateState().Fill(),
        new Playlist(),
        new Hashtable { [1] = "a" },
        new Dictionary<string, int> { ["$id"] = 1 },
        new Dictionary<Vector2Int, int>().AsReadOnly(),
        new Dictionary<string, int>(StringComparer.OrdinalIgnoreCase),
        new HashSet<string>(StringComparer.CurrentCultureIgnoreCase));

    [Theory, MemberData(nameof(UnsupportedObjects))]
    public void Serializer_rejects_objects_that_it_could_not_restore_completely(object value)
    {
        using var play = new Play();
        Assert.ThrowsAny<Exception>(() => new JsonSerializer().ToBytes(value.GetType(), value));
    }
}
