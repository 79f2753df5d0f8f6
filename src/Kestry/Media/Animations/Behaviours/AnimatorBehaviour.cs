using Kestry.Animations.Events;

namespace Kestry.Animations.Behaviours;

/// <summary>The events of an animator state that a component or behaviour handles, as flags.</summary>
[Flags]
public enum StateMachineBehaviourFlags
{
    None = 0,
    OnStateEnter = 2,
    OnStateExit = 4,
    OnStateIK = 8,
    OnStateMove = 16,
    OnStateUpdate = 32,
    OnStateMachineEnter = 64,
    OnStateMachineExit = 128
}

public interface IAnimatorBehaviour
{
    string ID { get; }
    /// <summary>The number of completed loops since the state was entered.</summary>
    int Iteration { get; }
}

/// <summary>Base class of behaviours that belong to an animator state. Counts the loops of the state's clip.</summary>
public abstract class AnimatorBehaviour : StateBehaviour, IAnimatorBehaviour
{
    [Authored] private string _id = "";

    private readonly AnimatorStateEventArgs _looped = new();
    private float _previousFraction;

    /// <summary>Raised each time that the clip starts again, but not when the state is entered.</summary>
    public event AnimatorStateEvent? Looped;

    public virtual string ID => _id;
    public virtual int Iteration { get; private set; }

    /// <summary>Returns the animator's first behaviour with this ID, ignoring case. Null if there is none.</summary>
    public static T? Find<T>(Animator animator, string id) where T : class, IAnimatorBehaviour
    {
        ArgumentNullException.ThrowIfNull(animator);
        ArgumentNullException.ThrowIfNull(id);
        var behaviours = animator.Behaviours<T>();
        return Array.Find(behaviours, behaviour => string.Equals(behaviour.ID, id, StringComparison.OrdinalIgnoreCase));
    }

    protected override void Enter(Animator animator, StateInfo state, int layer)
    {
        Iteration = 0;
        _previousFraction = state.NormalizedTime;
    }

    protected override void Update(Animator animator, StateInfo state, int layer)
    {
        Iteration = (int)state.NormalizedTime;
        float fraction = state.NormalizedTime - Iteration;
        if (state.Loops && fraction < _previousFraction) OnLooped(_looped.Fill(animator, state, layer));
        _previousFraction = fraction;
    }

    protected virtual void OnLooped(IAnimatorStateEventArgs args) =>
        Guard.CallEach(Looped, handler => handler(this, args));
}
