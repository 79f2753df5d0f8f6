using Kestry.Saving;

namespace Kestry.Rewards;

/// <summary>Base class for rewards.</summary>
/// <remarks>Whether a reward is claimed is only stored in the <see cref="SaveManager"/>, not in the object.</remarks>
public abstract class Reward : IReward
{
    public virtual event Action<IReward>? Claimed;

    public abstract string ID { get; }
    public abstract bool IsClaimable { get; }

    public virtual bool IsClaimed
    {
        get => SaveManager.Instance.Load(ClaimedKey, false);
        set => SaveManager.Instance.Save(ClaimedKey, value);
    }

    public abstract void Claim();

    protected void OnClaimed()
    {
        IsClaimed = true;
        Guard.Raise(Claimed, this);
    }

    public virtual bool Equals(IReward? other) => other is not null && other.ID == ID;
    public override bool Equals(object? other) => Equals(other as IReward);
    public override int GetHashCode() => ID.GetHashCode();

    private string ClaimedKey => $"Reward.{ID}.IsClaimed";
}
