using Kestry.Animations.Behaviours;
using Kestry.Events;

namespace Kestry.Animations.Events;

public delegate void AnimatorStateEvent(IAnimatorBehaviour sender, IAnimatorStateEventArgs args);
public delegate void AnimatorStateMachineEvent(IAnimatorBehaviour sender, IAnimatorStateMachineEventArgs args);

/// <summary>Its sender uses it again for the next event: copy what you want to keep.</summary>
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

/// <summary>Of a group of states.</summary>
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

// What controllers raise and scenes answer, without knowing each other.

public sealed class ScriptableAnimatorStateEvent : ScriptableEvent<IAnimatorStateEventArgs>;
public sealed class ScriptableAnimatorStateMachineEvent : ScriptableEvent<IAnimatorStateMachineEventArgs>;
public sealed class ScriptableAnimatorStateEventHandler : ScriptableEventHandler<IAnimatorStateEventArgs>;
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class ScriptableAnimatorStateMachineEventHandler : ScriptableEventHandler<IAnimatorStateMachineEventArgs>;
