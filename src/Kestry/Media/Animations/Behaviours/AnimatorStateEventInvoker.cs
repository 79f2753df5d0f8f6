using Kestry.Animations.Events;
using static Kestry.Animations.Behaviours.StateMachineBehaviourFlags;

namespace Kestry.Animations.Behaviours;

/// <summary>
/// Raises the events of an animator state, such as its start and end, both as C# events and through assets such as
/// <see cref="ScriptableAnimatorStateEvent"/>.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AnimatorStateEventInvoker : AnimatorBehaviour, IDisposable
{
    /// <summary>The events to raise. By default, none are raised.</summary>
    [Authored] private StateMachineBehaviourFlags _flags = None;
    [Authored] private ScriptableAnimatorStateEvent? _stateEntered = null;
    [Authored] private ScriptableAnimatorStateEvent? _stateExited = null;
    [Authored] private ScriptableAnimatorStateEvent? _stateIK = null;
    [Authored] private ScriptableAnimatorStateEvent? _stateMoved = null;
    [Authored] private ScriptableAnimatorStateEvent? _stateUpdated = null;
    [Authored] private ScriptableAnimatorStateMachineEvent? _stateMachineEntered = null;
    [Authored] private ScriptableAnimatorStateMachineEvent? _stateMachineExited = null;

    private readonly AnimatorStateEventArgs _state = new();
    private readonly AnimatorStateMachineEventArgs _stateMachine = new();

    public event AnimatorStateEvent? StateEntered;
    public event AnimatorStateEvent? StateExited;
    public event AnimatorStateEvent? StateIK;
    public event AnimatorStateEvent? StateMoved;
    public event AnimatorStateEvent? StateUpdated;
    public event AnimatorStateMachineEvent? StateMachineEntered;
    public event AnimatorStateMachineEvent? StateMachineExited;

    public void Dispose()
    {
        StateEntered = StateExited = StateIK = StateMoved = StateUpdated = null;
        StateMachineEntered = StateMachineExited = null;
    }

    protected override void Enter(Animator animator, StateInfo state, int layer)
    {
        base.Enter(animator, state, layer);
        Raise(OnStateEnter, _stateEntered, StateEntered, animator, state, layer);
    }

    protected override void Update(Animator animator, StateInfo state, int layer)
    {
        base.Update(animator, state, layer);
        Raise(OnStateUpdate, _stateUpdated, StateUpdated, animator, state, layer);
    }

    protected override void Exit(Animator animator, StateInfo state, int layer) =>
        Raise(OnStateExit, _stateExited, StateExited, animator, state, layer);
    protected override void Ik(Animator animator, StateInfo state, int layer) =>
        Raise(OnStateIK, _stateIK, StateIK, animator, state, layer);
    protected override void Move(Animator animator, StateInfo state, int layer) =>
        Raise(OnStateMove, _stateMoved, StateMoved, animator, state, layer);
    protected override void MachineEnter(Animator animator, int pathHash) =>
        Raise(OnStateMachineEnter, _stateMachineEntered, StateMachineEntered, animator, pathHash);
    protected override void MachineExit(Animator animator, int pathHash) =>
        Raise(OnStateMachineExit, _stateMachineExited, StateMachineExited, animator, pathHash);

    private void Raise(
        StateMachineBehaviourFlags flag,
        ScriptableAnimatorStateEvent? asset,
        AnimatorStateEvent? handlers,
        Animator animator,
        StateInfo state,
        int layer)
    {
        if ((_flags & flag) == 0) return;
        _state.Fill(animator, state, layer);
        if (asset != null) asset.Invoke(_state);
        Guard.CallEach(handlers, handler => handler(this, _state));
    }

    private void Raise(
        StateMachineBehaviourFlags flag,
        ScriptableAnimatorStateMachineEvent? asset,
        AnimatorStateMachineEvent? handlers,
        Animator animator,
        int pathHash)
    {
        if ((_flags & flag) == 0) return;
        _stateMachine.Fill(animator, pathHash);
        if (asset != null) asset.Invoke(_stateMachine);
        Guard.CallEach(handlers, handler => handler(this, _stateMachine));
    }
}
