using Kestry.Patterns.Observer;

namespace Kestry.Patterns.States;

/// <summary>
/// A state machine whose states are the components in its list. When a state is done, it returns the ID of the next
/// one.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public class Context : SubjectObserver
{
    public static int NextContextID;
    [Authored] public List<State?>? States = [];
    [Authored] public bool ShowStateInEditor;
    public int ContextID;

    private readonly CoalescedChange<string?> _stateChange;

    public Context() => _stateChange = new(ChangeState);

    static Context() => Statics.Resetting += static () => NextContextID = 0;

    /// <summary>Pauses all state machines of the type <see cref="Context"/>.</summary>
    /// <remarks>Set by <see cref="Pausing.PauseManager"/>.</remarks>
    public static bool IsPaused { get; set; }

    public State? CurrentState { get; protected set; }
    public string? PreviousStateId { get; protected set; }

    protected override void OnWake()
    {
        AssignContextToAllStates();
        ContextID = NextContextID++;
    }

    protected override void Update()
    {
        if (IsPaused || CurrentState == null) return;
        if (CurrentState.IsDone) SetCurrentState(CurrentState.GetNextStateId());
        if (CurrentState != null) CurrentState.UpdateState();
    }

    protected override void LateUpdate()
    {
        if (!IsPaused && CurrentState != null) CurrentState.LateUpdateState();
    }

    public virtual void SetCurrentState(string? stateId) => _stateChange.Request(stateId);

    private void ChangeState(string? stateId)
    {
        if (CurrentState != null)
        {
            Guard.Run(CurrentState.OnEnd, CurrentState);
            PreviousStateId = CurrentState.StateId;
        }
        CurrentState = GetState(stateId);
        if (CurrentState != null) CurrentState.OnBegin();
    }

    public virtual void AssignContextToAllStates()
    {
        States?.RemoveAll(static state => state == null);
        foreach (var state in States ?? []) state!.AssignContext(this);
    }

    public virtual State? GetState(string? stateId) => States?.Find(state => state != null && state.StateId == stateId);
}

public abstract class State : SubjectObserver
{
    public Action<State>? OnStateBegin;
    /// <summary>Called only once, when the state ends. For the next time, it has to be set again.</summary>
    public Action? OnStateDone { get; set; }

    protected bool IsRunning { get; set; }
    public bool IsDone { get; set; }
    [Authored] public string? NextStateID { get; set; }
    [Authored] public string? StateId { get; set; }
    public virtual Context? CurrentContext { get; set; }

    public virtual void AssignContext(Context context) => CurrentContext = context;

    public virtual void OnBegin()
    {
        IsRunning = true;
        IsDone = false;
        Guard.Raise(OnStateBegin, this);
    }

    public virtual void OnEnd()
    {
        IsRunning = false;
        var done = OnStateDone;
        OnStateDone = null;
        Guard.Raise(done);
    }

    public virtual void UpdateState() { }
    public virtual void LateUpdateState() { }
    public virtual string? GetNextStateId() => NextStateID;
}
