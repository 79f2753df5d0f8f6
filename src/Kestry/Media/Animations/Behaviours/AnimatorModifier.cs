using static Kestry.Animations.Behaviours.StateMachineBehaviourFlags;

namespace Kestry.Animations.Behaviours;

/// <summary>
/// Base class of behaviours that run when events of their state are raised, such as its start or end. The events are
/// selected in the content.
/// </summary>
public abstract class StateEventBehaviour : AnimatorBehaviour
{
    [Authored] private StateMachineBehaviourFlags _flags = None;

    protected override void Enter(Animator animator, StateInfo state, int layer)
    {
        base.Enter(animator, state, layer);
        RunOn(OnStateEnter, animator);
    }

    protected override void Update(Animator animator, StateInfo state, int layer)
    {
        base.Update(animator, state, layer);
        RunOn(OnStateUpdate, animator);
    }

    protected override void Exit(Animator animator, StateInfo state, int layer) => RunOn(OnStateExit, animator);
    protected override void Ik(Animator animator, StateInfo state, int layer) => RunOn(OnStateIK, animator);
    protected override void Move(Animator animator, StateInfo state, int layer) => RunOn(OnStateMove, animator);
    protected override void MachineEnter(Animator animator, int pathHash) => RunOn(OnStateMachineEnter, animator);
    protected override void MachineExit(Animator animator, int pathHash) => RunOn(OnStateMachineExit, animator);

    private void RunOn(StateMachineBehaviourFlags flag, Animator animator)
    {
        if ((_flags & flag) != 0) Run(animator);
    }

    protected abstract void Run(Animator animator);
}

/// <summary>Base class of behaviours that change parameters of their animator.</summary>
/// <remarks>Not used by this app.</remarks>
public abstract class AnimatorModifier : StateEventBehaviour
{
    protected sealed override void Run(Animator animator) => Apply(animator);
    public abstract void Apply(Animator animator);
}

public sealed class FloatParameterRandomizer : AnimatorModifier
{
    [Authored] private AnimatorParameter _parameter = new();
    [Authored] private float _minimum = 0;
    [Authored] private float _maximum = 0;

    public override void Apply(Animator animator)
    {
        ArgumentNullException.ThrowIfNull(animator);
        animator.SetFloat(_parameter, Dice.Range(_minimum, _maximum));
    }
}

public sealed class IntParameterRandomizer : AnimatorModifier
{
    [Authored] private AnimatorParameter _parameter = new();
    [Authored] private int _minimum = 0;
    /// <summary>Inclusive: the random number can be equal to the maximum.</summary>
    [Authored] private int _maximum = 0;

    public override void Apply(Animator animator)
    {
        ArgumentNullException.ThrowIfNull(animator);
        animator.SetInt(_parameter, Dice.Range(_minimum, _maximum + 1));
    }
}

/// <summary>Resets one or all triggers, so that those set during an earlier state have no effect any more.</summary>
public sealed class ResetTriggerModifier : AnimatorModifier
{
    [Authored] private bool _resetAllTriggers = false;
    [Authored] private AnimatorParameter _parameterToReset = new();

    public override void Apply(Animator animator)
    {
        ArgumentNullException.ThrowIfNull(animator);
        if (_parameterToReset.Name.Length > 0) animator.ResetTrigger(_parameterToReset);
        if (!_resetAllTriggers) return;
        foreach (var parameter in animator.Parameters)
            if (parameter.Kind == ParameterKind.Trigger) animator.ResetTrigger(parameter.Name);
    }
}
