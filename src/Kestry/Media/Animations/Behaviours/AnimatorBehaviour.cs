using Kestry.Animations.Events;

namespace Kestry.Animations.Behaviours;

/// <summary>Which steps of a state something listens to.</summary>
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
    /// <summary>Loops that the state has done since it was entered.</summary>
    int Iteration { get; }
}

/// <summary>Counts the loops of its state.</summary>
public abstract class AnimatorBehaviour : StateBehaviour, IAnimatorBehaviour
{
    [Authored] private string _id = "";

    private readonly AnimatorStateEventArgs _looped = new();
    private float _previousFraction;

    /// <summary>The state begins its clip once more.</summary>
    public event AnimatorStateEvent? Looped;

    public virtual string ID => _id;
    public virtual int Iteration { get; private set; }

    /// <summary>The first one of an animator with that name, in capitals or small letters.</summary>
    public static T? Find<T>(Animator animator, string id) where T : class, IAnimatorBehaviour
    {
        ArgumentNullException.ThrowIfNull(animator);
        ArgumentNullException.ThrowIfNull(id);
        return Array.Find(animator.Behaviours<T>(), behaviour => string.Equals(behaviour.ID, id, StringComparison.OrdinalIgnoreCase));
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

    protected virtual void OnLooped(IAnimatorStateEventArgs args) => Guard.CallEach(Looped, listener => listener(this, args));
}
