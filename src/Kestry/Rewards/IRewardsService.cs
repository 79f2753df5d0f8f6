using Kestry.Inventory;

namespace Kestry.Rewards;

/// <summary>Turns points into rewards, which wait until somebody claims them.</summary>
public interface IRewardsService
{
    /// <summary>Its items have been handed over.</summary>
    event Action<IReward>? RewardClaimed;
    /// <summary>Its items are chosen.</summary>
    event Action<IReward>? RewardEarned;

    /// <summary>Some wait to be claimed.</summary>
    bool HasEarnedRewards { get; }
    /// <summary>What comes with each reward that waits, by its id.</summary>
    IReadOnlyDictionary<string, List<IItem>> EarnedRewardsToItems { get; }

    /// <summary>All that wait, the oldest first.</summary>
    void ClaimEarnedRewards();
    void ClearEarnedRewardItems();
    IPointCounter? GetCounter(string id);
    /// <summary>What the counter works towards. Null when nothing is left to earn.</summary>
    /// <param name="threshold">-1 for nothing.</param>
    IReward? GetNextReward(IPointCounter counter, out int threshold);
    /// <summary>As on the first day.</summary>
    void Reset();
}

public interface IPointCounter
{
    event Action<IPointCounter>? ThresholdReached;
    /// <summary>After all that the change has earned.</summary>
    event Action<IPointCounter>? ValueChanged;

    string ID { get; }
    /// <summary>The table of rewards that it goes through.</summary>
    string TableID { get; }
    /// <summary>The points that the next reward takes; 0 for none.</summary>
    int Threshold { get; set; }
    /// <summary>The points since the last reward.</summary>
    int Value { get; set; }
}

/// <summary>One is the same as another one with its id.</summary>
public interface IReward : IEquatable<IReward>
{
    event Action<IReward>? Claimed;

    string ID { get; }
    /// <summary>Otherwise it waits, earned, until somebody claims at a better time.</summary>
    bool IsClaimable { get; }
    bool IsClaimed { get; set; }
    void Claim();
}

/// <summary>Chooses what comes with a reward, and keeps it for the player.</summary>
public interface IRewardsProvider
{
    void ClaimItems(List<IItem> items);
    List<IItem> GetItems(IReward reward, IReadOnlySet<string> excludedItemIDs);
    /// <summary>Takes back all that was earned.</summary>
    void Reset();
}
