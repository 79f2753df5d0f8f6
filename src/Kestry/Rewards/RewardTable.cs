namespace Kestry.Rewards;

/// <summary>
/// The rewards that players earn by collecting points of one kind, in the order in which they are earned.
/// </summary>
[Known]
public sealed class RewardTable : List<RewardTableEntry?>;

[Known]
public sealed class RewardTableEntry
{
    public RewardTableEntry() { }

    public RewardTableEntry(int threshold, string rewardID)
    {
        ArgumentOutOfRangeException.ThrowIfLessThan(threshold, 1);
        ArgumentNullException.ThrowIfNull(rewardID);
        (Threshold, RewardID) = (threshold, rewardID);
    }

    public string? RewardID { get; set; }
    /// <summary>The points that the player needs for this reward, counted from the previous reward.</summary>
    public int Threshold { get; set; }
}
