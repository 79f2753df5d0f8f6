using Kestry.Configurations;
using Kestry.Rewards;
using Kestry.Serialization.Json;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Rewards;

/// <summary>A gift for shimmer.</summary>
[Known]
public sealed class ShimmerReward(string id) : Reward
{
    private const string Table = "Shimmer";
    /// <summary>At least: what was earned once stays so, also under a document with fewer.</summary>
    private const int Count = 57;

    public override string ID { get; } = id;
    public override bool IsClaimable => true;
    public override void Claim() => OnClaimed();

    /// <summary>A gift each time that the bar is full, and cupcakes for ever when the last gift is open.</summary>
    public static RewardsService CreateService()
    {
        var configuration = DynamicConfiguration.Create<RewardsConfiguration>();
        configuration.Load();
        var rewards = new RewardsService(configuration, new GiftsProvider());
        int count = Math.Max(Count, configuration.GetTable(Table)?.Count ?? 0);
        for (int i = 1; i <= count; i++) rewards.AddReward(new ShimmerReward($"ShimmerReward{i}"));
        rewards.AddReward(new CupcakeReward());
        rewards.AddCounter(new PointCounter("Shimmer", Table));
        rewards.AddAllowedRepeatRewardId(CupcakeReward.Id);
        rewards.Settle(GiftsProvider.IsOwned);
        // The first one written takes a tenth of a second: not the one in which a child fills the bar.
        FrameLoop.Work(static () => new JsonSerializer().ToBytes(new List<object> { new OrderedItem() }), static _ => { });
        return rewards;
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
