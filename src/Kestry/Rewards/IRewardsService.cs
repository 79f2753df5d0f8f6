using Kestry.Inventory;

namespace Kestry.Rewards;

/// <summary>Turns points into rewards. Earned rewards wait in a queue until they are claimed.</summary>
public interface IRewardsService
{
    /// <summary>Raised after the player has received the items of a reward.</summary>
    event Action<IReward>? RewardClaimed;
    /// <summary>Raised when a reward is earned. Its items have already been chosen.</summary>
    event Action<IReward>? RewardEarned;

    /// <summary>
    /// True if there are earned rewards that were not claimed yet, even if none of them can be claimed at the moment.
    /// </summary>
    bool HasEarnedRewards { get; }
    /// <summary>The items of all earned rewards that were not claimed yet.</summary>
    /// <remarks>The keys are the IDs of the rewards.</remarks>
    IReadOnlyDictionary<string, List<IItem>> EarnedRewardsToItems { get; }

    /// <summary>Claims all earned rewards, the oldest first.</summary>
    void ClaimEarnedRewards();
    /// <summary>Removes the items of all rewards that were not claimed yet, but not the rewards themselves.</summary>
    void ClearEarnedRewardItems();
    IPointCounter? GetCounter(string id);
    /// <summary>Returns the reward that the counter will earn next. Null if there is none left.</summary>
    /// <param name="threshold">The points that the reward requires. -1 if there is no reward left.</param>
    IReward? GetNextReward(IPointCounter counter, out int threshold);
    /// <summary>Sets all points to 0, and takes all rewards and their items away from the player.</summary>
    void Reset();
}

public interface IPointCounter
{
    event Action<IPointCounter>? ThresholdReached;
    /// <summary>
    /// Raised when the value has changed, after all rewards that result from the change have been earned.
    /// </summary>
    event Action<IPointCounter>? ValueChanged;

    string ID { get; }
    /// <summary>The ID of the table that contains the rewards of this counter.</summary>
    string TableID { get; }
    /// <summary>The points that the next reward requires. 0 if there is no next reward.</summary>
    int Threshold { get; set; }
    /// <summary>The points since the last reward.</summary>
    int Value { get; set; }
}

/// <summary>Rewards with the same ID are equal.</summary>
public interface IReward : IEquatable<IReward>
{
    event Action<IReward>? Claimed;

    string ID { get; }
    /// <summary>False if the reward cannot be claimed now.</summary>
    /// <remarks>It then stays in the queue and can be claimed later.</remarks>
    bool IsClaimable { get; }
    bool IsClaimed { get; set; }
    void Claim();
}

/// <summary>Chooses the items of a reward, and gives them to the player when it is claimed.</summary>
public interface IRewardsProvider
{
    void ClaimItems(List<IItem> items);
    /// <param name="excludedItemIDs">Items of earlier rewards that were not claimed yet.</param>
    List<IItem> GetItems(IReward reward, IReadOnlySet<string> excludedItemIDs);
    /// <summary>Takes all earned items away from the player.</summary>
    void Reset();
}
