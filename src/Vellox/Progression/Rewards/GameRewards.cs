using Kestry.Configurations;
using Kestry.Rewards;
using Kestry.Serialization.Json;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Rewards;

/// <summary>A gift for shimmer.</summary>
[Known]
public sealed class ShimmerReward(string id) : Reward
{
    private const string Table = "Shimmer", IdBeginning = "ShimmerReward";
    /// <summary>At least: what was earned once stays so, also under a document with fewer.</summary>
    private const int Count = 57;

    private static string IdOf(int number) => $"{IdBeginning}{number}";

    public override string ID { get; } = id;
    public override bool IsClaimable => true;
    public override void Claim() => OnClaimed();

    /// <summary>A gift each time that the bar is full, and cupcakes for ever when the last gift is open.</summary>
    public static RewardsService CreateService()
    {
        var gifts = new GiftsProvider();
        var configuration = DynamicConfiguration.Create<RewardsConfiguration>();
        configuration.Updated += _ => AddMissing(configuration.GetTable(Table), gifts);
        configuration.Load();
        var rewards = new RewardsService(configuration, gifts);
        var named = (configuration.GetTable(Table) ?? []).Select(static entry => entry!.RewardID!).Where(static id => id.StartsWith(IdBeginning, StringComparison.Ordinal));
        foreach (var id in Enumerable.Range(1, Count).Select(IdOf).Union(named)) rewards.AddReward(new ShimmerReward(id));
        rewards.AddReward(new CupcakeReward());
        rewards.AddCounter(new PointCounter("Shimmer", Table));
        rewards.AddAllowedRepeatRewardId(CupcakeReward.Id);
        rewards.CompleteInterrupted(GiftsProvider.IsOwned);
        // The first one written takes a tenth of a second: not the one in which a child fills the bar.
        FrameLoop.Work(static () => new JsonSerializer().ToBytes(new List<object> { new OrderedItem() }), static _ => { });
        return rewards;
    }

    /// <summary>Cupcakes wait until nothing else is left, however few gifts the table counts: an update may bring more, also to whoever has opened all.</summary>
    private static void AddMissing(RewardTable? table, GiftsProvider gifts)
    {
        if (table is null || table.Find(static entry => entry!.RewardID == CupcakeReward.Id) is not { } cupcake) return;
        int missing = gifts.CountGiftsLeft() - table.TakeWhile(entry => entry != cupcake).Count(static entry => !new ShimmerReward(entry!.RewardID!).IsClaimed);
        for (int number = 1; missing > 0; number++)
        {
            var gift = new ShimmerReward(IdOf(number));
            if (gift.IsClaimed || table.Exists(entry => entry!.RewardID == gift.ID)) continue;
            table.Insert(table.IndexOf(cupcake), new(cupcake.Threshold, gift.ID));
            missing--;
        }
    }
}

/// <summary>There is always another cupcake.</summary>
[Known]
public sealed class CupcakeReward : Reward
{
    public const string Id = "CupcakeReward";

    public override string ID => Id;
    public override bool IsClaimable => true;

    public override void Claim()
    {
        OnClaimed();
        IsClaimed = false;
    }
}
