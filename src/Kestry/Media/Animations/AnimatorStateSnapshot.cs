namespace Kestry.Animations;

/// <summary>Records the current states of an animator, so that it can return to them later.</summary>
/// <remarks>Not used by this app.</remarks>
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
        for (int layer = 0; layer < animator.LayerCount && layer < _states.Count; layer++)
            animator.Play(_states[layer].PathHash, layer, _states[layer].NormalizedTime);
    }
}

/// <summary>A stack of snapshots: the latest one is restored first.</summary>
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

    /// <summary>Returns false if there was no snapshot to restore.</summary>
    public bool RestoreState()
    {
        if (_animator == null || !_snapshots.TryPop(out var snapshot)) return false;
        snapshot.Restore(_animator);
        return true;
    }
}
