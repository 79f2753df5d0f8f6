namespace Kestry.Rewards;

/// <summary>What is earned, in this order.</summary>
[Known]
public sealed class RewardTable : List<RewardTableEntry?>;

[Known]
public sealed class RewardTableEntry
{
    public string? RewardID { get; set; }
    /// <summary>The points from the reward before to this one.</summary>
    public int Threshold { get; set; }

    public RewardTableEntry() { }

    public RewardTableEntry(int threshold, string rewardID)
    {
        ArgumentOutOfRangeException.ThrowIfLessThan(threshold, 1);
        ArgumentNullException.ThrowIfNull(rewardID);
        (Threshold, RewardID) = (threshold, rewardID);
    }
}
