namespace Engine;

/// <summary>Receives the callbacks of a state of a <see cref="Controller"/>, or of all states in a group.</summary>
/// <remarks>
/// Each animator has its own copies of the behaviours in its controller. Their fields have the values from the
/// controller's file.
/// </remarks>
[Known]
public abstract class StateBehaviour
{
    protected internal virtual void Enter(Animator animator, StateInfo state, int layer) { }
    /// <summary>Called at each evaluation, starting with the one after <see cref="Enter"/>.</summary>
    protected internal virtual void Update(Animator animator, StateInfo state, int layer) { }
    /// <summary>
    /// Called when the transition to the next state ends. This is the last call for the old state, except for
    /// <see cref="MachineExit"/>, which may follow.
    /// </summary>
    protected internal virtual void Exit(Animator animator, StateInfo state, int layer) { }
    /// <summary>Called at each evaluation, after the clips have moved the animated object.</summary>
    protected internal virtual void Move(Animator animator, StateInfo state, int layer) { }
    /// <summary>
    /// Called after <see cref="Move"/>, as the last chance to change the pose, for example to place a hand on an
    /// object.
    /// </summary>
    protected internal virtual void Ik(Animator animator, StateInfo state, int layer) { }

    /// <summary>Called when a state of the group is entered from outside the group.</summary>
    /// <param name="pathHash">
    /// The <see cref="Animator.Hash"/> of the layer and the group, such as "Base/Sitting".
    /// </param>
    protected internal virtual void MachineEnter(Animator animator, int pathHash) { }
    protected internal virtual void MachineExit(Animator animator, int pathHash) { }
}

/// <summary>A snapshot of a state and its progress. It does not change when the animator continues.</summary>
public readonly struct StateInfo
{
    private readonly AnimatorState? _state;

    internal StateInfo(AnimatorState? state, float time, float length, bool loops) =>
        (_state, NormalizedTime, Length, Loops) = (state, time, length, loops);

    /// <summary>
    /// Compares a name with the name of the state and with its path, which includes layer and group:
    /// "Base/Sitting/Down".
    /// </summary>
    public bool Is(string name) => _state is not null && (_state.Name == name || _state.Path == name);

    public int PathHash => _state?.PathHash ?? 0;

    /// <summary>
    /// Progress of the clip in multiples of its length: 2.5 is the middle of the third loop. Keeps growing even after a
    /// clip without a loop has ended.
    /// </summary>
    public float NormalizedTime { get; }

    /// <summary>Length of the clip in seconds.</summary>
    public float Length { get; }
    public bool Loops { get; }
}

/// <summary>A clip that contributes to the current pose.</summary>
public readonly record struct ClipInfo(Clip Clip, float Weight);

public enum ParameterKind { Float, Int, Bool, Trigger }

/// <summary>A value that code sets to control an animator.</summary>
public readonly record struct Parameter(string Name, ParameterKind Kind, float Default);
