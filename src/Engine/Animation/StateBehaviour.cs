namespace Engine;

/// <summary>
/// Hears what a state of a <see cref="Controller"/> does. Each animator has its own ones, with the values that the controller's file gives them.
/// On a group of states it hears of all of them.
/// </summary>
[Known]
public abstract class StateBehaviour
{
    protected internal virtual void Enter(Animator animator, StateInfo state, int layer) { }
    /// <summary>Each evaluation after the one that entered.</summary>
    protected internal virtual void Update(Animator animator, StateInfo state, int layer) { }
    /// <summary>When the transition to the next state ends. Nothing is called afterwards.</summary>
    protected internal virtual void Exit(Animator animator, StateInfo state, int layer) { }
    /// <summary>Each evaluation, when the clips have moved the body.</summary>
    protected internal virtual void Move(Animator animator, StateInfo state, int layer) { }
    /// <summary>After <see cref="Move"/>: the last moment to lay a hand on something.</summary>
    protected internal virtual void Ik(Animator animator, StateInfo state, int layer) { }

    /// <summary>A state of the group is entered from outside.</summary>
    protected internal virtual void MachineEnter(Animator animator, int pathHash) { }
    protected internal virtual void MachineExit(Animator animator, int pathHash) { }
}

/// <summary>A state as it is now.</summary>
public readonly struct StateInfo
{
    private readonly AnimatorState? state;

    internal StateInfo(AnimatorState? state, float time, float length, bool loops) => (this.state, NormalizedTime, Length, Loops) = (state, time, length, loops);

    /// <summary>By its own name, or with the layer and group in front: "Base/Sitting/Down".</summary>
    public bool Is(string name) => state is not null && (state.Name == name || state.Path == name);

    public int PathHash => state?.PathHash ?? 0;

    /// <summary>Loops done, and the part of the one under way. It goes on past 1 for a clip that stands at its end.</summary>
    public float NormalizedTime { get; }

    /// <summary>Seconds of its clip.</summary>
    public float Length { get; }
    public bool Loops { get; }
}

/// <summary>A clip that shares in the present pose.</summary>
public readonly record struct ClipInfo(Clip Clip, float Weight);

public enum ParameterKind { Float, Int, Bool, Trigger }

/// <summary>What code may set to steer an animator.</summary>
public readonly record struct Parameter(string Name, ParameterKind Kind, float Default);
