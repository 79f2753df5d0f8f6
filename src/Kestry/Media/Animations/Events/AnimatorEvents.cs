using Kestry.Animations.Behaviours;
using Kestry.Events;

namespace Kestry.Animations.Events;

public delegate void AnimatorStateEvent(IAnimatorBehaviour sender, IAnimatorStateEventArgs args);
public delegate void AnimatorStateMachineEvent(IAnimatorBehaviour sender, IAnimatorStateMachineEventArgs args);

/// <summary>The sender reuses this object for its next event, so copy any values that you need later.</summary>
public interface IAnimatorStateEventArgs
{
    Animator? Animator { get; }
    int LayerIndex { get; }
    StateInfo StateInfo { get; }
}

public sealed class AnimatorStateEventArgs : IAnimatorStateEventArgs
{
    public Animator? Animator { get; private set; }
    public int LayerIndex { get; private set; }
    public StateInfo StateInfo { get; private set; }

    internal AnimatorStateEventArgs Fill(Animator animator, StateInfo state, int layer)
    {
        (Animator, StateInfo, LayerIndex) = (animator, state, layer);
        return this;
    }
}

/// <summary>Arguments of an event that concerns a whole group of states, such as entering or leaving it.</summary>
public interface IAnimatorStateMachineEventArgs
{
    Animator? Animator { get; }
    int StateMachinePathHash { get; }
}

public sealed class AnimatorStateMachineEventArgs : IAnimatorStateMachineEventArgs
{
    public Animator? Animator { get; private set; }
    public int StateMachinePathHash { get; private set; }

    internal AnimatorStateMachineEventArgs Fill(Animator animator, int pathHash)
    {
        (Animator, StateMachinePathHash) = (animator, pathHash);
        return this;
    }
}

// Events that are stored as assets. An animator controller raises them, and a scene handles them, without references to
// each other.

public sealed class ScriptableAnimatorStateEvent : ScriptableEvent<IAnimatorStateEventArgs>;
public sealed class ScriptableAnimatorStateMachineEvent : ScriptableEvent<IAnimatorStateMachineEventArgs>;
public sealed class ScriptableAnimatorStateEventHandler : ScriptableEventHandler<IAnimatorStateEventArgs>;
/// <remarks>Not used by this app.</remarks>
public sealed class ScriptableAnimatorStateMachineEventHandler : ScriptableEventHandler<IAnimatorStateMachineEventArgs>;
