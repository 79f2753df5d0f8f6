namespace Kestry.Animations;

/// <summary>What an animator played at some moment, to go on with it later.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class AnimatorStateSnapshot
{
    private readonly List<StateInfo> _states = [];

    public void Record(Animator animator)
    {
        ArgumentNullException.ThrowIfNull(animator);
        for (int layer = 0; layer < animator.LayerCount; layer++) _states.Add(animator.Current(layer));
    }

    public void Restore(Animator animator)
    {
        ArgumentNullException.ThrowIfNull(animator);
        for (int layer = 0; layer < animator.LayerCount && layer < _states.Count; layer++) animator.Play(_states[layer].PathHash, layer, _states[layer].NormalizedTime);
    }
}

/// <summary>The latest moment comes back first.</summary>
public sealed class AnimatorStateSnapshotStack
{
    private readonly Animator _animator;
    private readonly Stack<AnimatorStateSnapshot> _snapshots = new();

    public AnimatorStateSnapshotStack(Animator animator)
    {
        ArgumentNullException.ThrowIfNull(animator);
        _animator = animator;
    }

    public void RecordState()
    {
        if (_animator == null) return;
        var snapshot = new AnimatorStateSnapshot();
        snapshot.Record(_animator);
        _snapshots.Push(snapshot);
    }

    /// <summary>Whether there was anything to put back.</summary>
    public bool RestoreState()
    {
        if (_animator == null || !_snapshots.TryPop(out var snapshot)) return false;
        snapshot.Restore(_animator);
        return true;
    }
}
