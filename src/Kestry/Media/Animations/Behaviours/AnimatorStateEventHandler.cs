using Kestry.Animations.Events;
using static Kestry.Animations.Behaviours.StateMachineBehaviourFlags;

namespace Kestry.Animations.Behaviours;

/// <summary>
/// Base class of components that handle the events of an <see cref="AnimatorStateEventInvoker"/>. The invoker is found
/// by its ID. Disabled components handle no events.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public abstract class AnimatorStateEventHandler : Component
{
    [Authored] private Animator? _animator = null;
    /// <summary>The ID of the invoker.</summary>
    [Authored] private string? _behaviourID = null;
    [Authored] private StateMachineBehaviourFlags _flags = None;

    public Animator? Animator
    {
        get => _animator;
        set
        {
            if (_animator != null) Unsubscribe(_animator);
            _animator = value;
            if (_animator != null && IsActiveAndEnabled) Subscribe(_animator);
        }
    }

    protected override void OnFieldsRestored()
    {
        if (_animator is null) _animator = Get<Animator>();
    }

    protected override void OnEnabled()
    {
        if (_animator != null) Subscribe(_animator);
    }

    protected override void OnDisabled()
    {
        if (_animator != null) Unsubscribe(_animator);
    }

    protected abstract void OnStateEntered(IAnimatorBehaviour sender, IAnimatorStateEventArgs args);
    protected abstract void OnStateExited(IAnimatorBehaviour sender, IAnimatorStateEventArgs args);
    protected abstract void OnStateIK(IAnimatorBehaviour sender, IAnimatorStateEventArgs args);
    /// <summary>Called each time the animation has moved the object.</summary>
    protected abstract void OnStateMoved(IAnimatorBehaviour sender, IAnimatorStateEventArgs args);
    protected abstract void OnStateUpdated(IAnimatorBehaviour sender, IAnimatorStateEventArgs args);
    protected abstract void OnStateMachineEntered(IAnimatorBehaviour sender, IAnimatorStateMachineEventArgs args);
    protected abstract void OnStateMachineExited(IAnimatorBehaviour sender, IAnimatorStateMachineEventArgs args);

    private void Subscribe(Animator animator)
    {
        if (Find(animator) is not { } invoker) return;
        if (Handles(OnStateEnter)) invoker.StateEntered += OnStateEntered;
        if (Handles(OnStateExit)) invoker.StateExited += OnStateExited;
        // The flag needs its full name, because a method has the same name.
        if (Handles(StateMachineBehaviourFlags.OnStateIK)) invoker.StateIK += OnStateIK;
        if (Handles(OnStateMove)) invoker.StateMoved += OnStateMoved;
        if (Handles(OnStateUpdate)) invoker.StateUpdated += OnStateUpdated;
        if (Handles(OnStateMachineEnter)) invoker.StateMachineEntered += OnStateMachineEntered;
        if (Handles(OnStateMachineExit)) invoker.StateMachineExited += OnStateMachineExited;
    }

    private void Unsubscribe(Animator animator)
    {
        if (Find(animator) is not { } invoker) return;
        invoker.StateEntered -= OnStateEntered;
        invoker.StateExited -= OnStateExited;
        invoker.StateIK -= OnStateIK;
        invoker.StateMoved -= OnStateMoved;
        invoker.StateUpdated -= OnStateUpdated;
        invoker.StateMachineEntered -= OnStateMachineEntered;
        invoker.StateMachineExited -= OnStateMachineExited;
    }

    private AnimatorStateEventInvoker? Find(Animator animator)
    {
        if (string.IsNullOrEmpty(_behaviourID)) return null;
        return AnimatorBehaviour.Find<AnimatorStateEventInvoker>(animator, _behaviourID);
    }

    private bool Handles(StateMachineBehaviourFlags flag) => (_flags & flag) != 0;
}
