using System.Reflection;
using Kestry.Configurations;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Saving.Experimental;
using Kestry.Saving.Experimental.Initialization;
using Kestry.Serialization.Json;

namespace Kestry.Tests;

/// <summary>Whatever an app's records are made of is saved in each way, and looked at after a restart.</summary>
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

    private sealed class Giver(params IReadOnlyList<object> gifts) : IRewardsProvider
    {
        public List<IItem> Given { get; } = [];
        public void ClaimItems(List<IItem> items) => Given.AddRange(items);
        public void Reset() { }
        public List<IItem> GetItems(IReward reward, IReadOnlySet<string> excludedItemIDs) => [.. gifts.Select(static gift => new Gift { Held = gift })];
    }

    private static SavingService BeginSaving()
    {
        var saving = new SavingService();
        saving.AddStorage(SavingInitializer.CreateSecureStorage([.. Enumerable.Range(0, Count).Select(static i => $"Hidden{i}")]));
        saving.AddStorage(SavingInitializer.CreatePlayerPrefsStorage());
        return saving;
    }

    private static RewardsService BeginRewards(Giver giver)
    {
        var configuration = DynamicConfiguration.Create<RewardsConfiguration>();
        configuration.LoadFromJsonString("""{"Tables": {"T": [{"RewardID": "A", "Threshold": 1}]}}""");
        var rewards = new RewardsService(configuration, giver);
        rewards.AddReward(new Medal());
        rewards.AddCounter(new PointCounter("P", "T"));
        return rewards;
    }

    // As its own type, which is known only now.
    private static void Save<T>(SavingService saving, string key, T value) => saving.Save(key, value);
    private static T? Load<T>(SavingService saving, string key) => saving.Load<T>(key, default);
    private static object? Call(string name, Type type, params object[] given) =>
        typeof(RecordRoundTripTests).GetMethod(name, BindingFlags.NonPublic | BindingFlags.Static)!.MakeGenericMethod(type).Invoke(null, given);

    [Theory, InlineData(1, "UTC"), InlineData(2, "America/New_York"), InlineData(22, "Asia/Kolkata")]
    public void Whatever_a_record_is_made_of_comes_back(int seed, string zone)
    {
        using var abroad = new TimeZoneScope(zone);
        using var play = new Play();
        var chance = new RandomRecord(seed);
        var saved = Enumerable.Range(0, Count).Select(_ => chance.Next()).ToArray();
        var told = Array.ConvertAll(saved, static one => RandomRecord.Tell(one.Value));
        var saving = BeginSaving();
        for (int i = 0; i < Count; i++)
        {
            Call(nameof(Save), saved[i].Kind, saving, $"Hidden{i}", saved[i].Value);
            Call(nameof(Save), saved[i].Kind, saving, $"Open{i}", saved[i].Value);
        }
        BeginRewards(new([.. saved.Select(static one => one.Value)])).GetCounter("P")!.Value = 1;

        play.Restart();
        saving = BeginSaving();
        var giver = new Giver();
        BeginRewards(giver).ClaimEarnedRewards();
        for (int i = 0; i < Count; i++)
        {
            Assert.Equal(told[i], RandomRecord.Tell(Call(nameof(Load), saved[i].Kind, saving, $"Hidden{i}")));
            Assert.Equal(told[i], RandomRecord.Tell(Call(nameof(Load), saved[i].Kind, saving, $"Open{i}")));
            Assert.Equal(told[i], RandomRecord.Tell(((Gift)giver.Given[i]).Held));
        }
    }

    public sealed class Box { public object? Held; }
    public sealed class Playlist : List<int> { public string? Name; }
    public sealed class Odd(int given) { public int Doubled => given * 2; }

    public sealed class Silent
    {
        private int coins;

        public int Count() => coins;

        public Silent Fill()
        {
            coins = 7;
            return this;
        }
    }

    public static TheoryData<object> Strangers => new(
        new Odd(1), new Box { Held = new Odd(1) }, new Box { Held = new Version(1, 2) }, new Silent().Fill(), new Playlist(),
        new Hashtable { [1] = "a" }, new Dictionary<string, int> { ["$id"] = 1 }, new Dictionary<Vector2Int, int>().AsReadOnly(),
        new Dictionary<string, int>(StringComparer.OrdinalIgnoreCase), new HashSet<string>(StringComparer.CurrentCultureIgnoreCase));

    [Theory, MemberData(nameof(Strangers))]
    public void What_could_not_come_back_is_refused_at_once(object value)
    {
        using var play = new Play();
        Assert.ThrowsAny<Exception>(() => new JsonSerializer().ToBytes(value.GetType(), value));
    }
}
