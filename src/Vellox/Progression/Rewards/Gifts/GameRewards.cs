using Kestry.Rewards;

namespace Kestry.Vellox.Rewards;

/// <summary>A gift for shimmer.</summary>
[Known]
public sealed class ShimmerReward(string id) : Reward
{
    public override string ID { get; } = id;
    public override bool IsClaimable => true;
    public override void Claim() => OnClaimed();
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
