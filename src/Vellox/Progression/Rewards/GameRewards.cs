using Kestry.Configurations;
using Kestry.Rewards;
using Kestry.Serialization.Json;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Rewards;

/// <summary>A gift that is earned by filling the shimmer bar.</summary>
[Known]
public sealed class ShimmerReward(string id) : Reward
{
    private const string Table = "Shimmer", IdPrefix = "ShimmerReward";
    /// <summary>
    /// Number of gift rewards that are always registered, even if a newer configuration lists fewer. Otherwise, rewards
    /// that the player has already earned could become unknown.
    /// </summary>
    private const int Count = 57;

    private static string IdOf(int number) => $"{IdPrefix}{number}";

    public override string ID { get; } = id;
    public override bool IsClaimable => true;
    public override void Claim() => OnClaimed();

    /// <summary>
    /// Creates the service that gives the player a gift for each full shimmer bar, and cupcakes once there are no gifts
    /// left.
    /// </summary>
    public static RewardsService CreateService()
    {
        var gifts = new GiftsProvider();
        var configuration = DynamicConfiguration.Create<RewardsConfiguration>();
        configuration.Updated += _ => AddMissingGifts(configuration.GetTable(Table), gifts);
        configuration.Load();
        var rewards = new RewardsService(configuration, gifts);
        var configuredIds = (configuration.GetTable(Table) ?? [])
            .Select(static entry => entry!.RewardID!)
            .Where(static id => id.StartsWith(IdPrefix, StringComparison.Ordinal));
        foreach (var id in Enumerable.Range(1, Count).Select(IdOf).Union(configuredIds))
            rewards.AddReward(new ShimmerReward(id));
        rewards.AddReward(new CupcakeReward());
        rewards.AddCounter(new PointCounter("Shimmer", Table));
        rewards.AddAllowedRepeatRewardId(CupcakeReward.Id);
        rewards.CompleteInterrupted(GiftsProvider.IsOwned);
        // Serializing the first item takes 100 ms. This is done in advance on another thread, so that the game does not
        // stutter when the player fills the bar.
        FrameLoop.Work(
            static () => new JsonSerializer().ToBytes(new List<object> { new OrderedItem() }),
            static _ => { });
        return rewards;
    }

    /// <summary>Adds gifts to the table until there are enough for all items that can still be earned.</summary>
    /// <remarks>
    /// An update of the game may add items, but no gifts that contain them. Players who have opened all other gifts
    /// should get these items, too.
    /// </remarks>
    private static void AddMissingGifts(RewardTable? table, GiftsProvider gifts)
    {
        if (table is null || table.Find(static entry => entry!.RewardID == CupcakeReward.Id) is not { } cupcake) return;
        int giftsLeft = gifts.CountGiftsLeft();
        int giftsInTable = table
            .TakeWhile(entry => entry != cupcake)
            .Count(static entry => !new ShimmerReward(entry!.RewardID!).IsClaimed);
        int missing = giftsLeft - giftsInTable;
        for (int number = 1; missing > 0; number++)
        {
            var gift = new ShimmerReward(IdOf(number));
            if (gift.IsClaimed || table.Exists(entry => entry!.RewardID == gift.ID)) continue;
            // The last entry is the cupcake that can be earned again and again. New gifts come before it.
            table.Insert(table.IndexOf(cupcake), new(cupcake.Threshold, gift.ID));
            missing--;
        }
    }
}

/// <summary>A cupcake, which can be earned any number of times.</summary>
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
