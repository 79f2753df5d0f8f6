using Kestry.Core;
using Kestry.States;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Cutscenes;

/// <summary>
/// A short scene: what happens, step by step. It names nobody who stands in a place; a <see cref="SequenceHandler"/> brings those along. One runs
/// at a time, however many handlers share it.
/// </summary>
public sealed class NarrativeSequence : SettingsAsset
{
    public static readonly string FinalStateName = "";

    [Authored] private bool _lockControl = false;
    /// <summary>It begins with the first one. Each says itself which one follows, and that one belongs to it, listed or not.</summary>
    [Authored] private List<Step?> _steps = [];
    private StateMachine? _stateMachine;

    public event Action? Completed;
    public event Action<IState>? StepStarted;

    public bool IsRunning { get; private set; }
    public IReadOnlyList<Step?> Steps => _steps;

    protected override void OnWake()
    {
        _steps = [.. _steps.Distinct()];
        for (int i = 0; i < _steps.Count; i++)
            if (_steps[i]?.NextStep is { } next && !_steps.Contains(next)) _steps.Add(next);
    }

    public void Start()
    {
        if (IsRunning) return;
        _stateMachine ??= MakeStateMachine();               // one that cannot be made must not take the controls along
        IsRunning = true;
        if (_lockControl) CharacterUtilities.SetCharacterControlsLocked(true, this, true);
        CoreServices.Get<ICameraService>()?.SetBrainUsesRegularCharacterSwitching(false);
        _stateMachine.SetAutoUpdateEnabled(true);
        _stateMachine.SetState(_steps.Find(static step => step != null)?.Name ?? FinalStateName);
    }

    private StateMachine MakeStateMachine()
    {
        var machine = new StateMachine { Name = Name };
        foreach (var step in _steps)
            if (step != null) machine.Add(step);
        var end = new State(FinalStateName);
        end.Entered += OnEndReached;
        machine.Add(end);
        machine.StateEntered += state => Guard.Raise(StepStarted, state);
        return machine;
    }

    private void OnEndReached(IState end)
    {
        if (!IsRunning) return;
        LetGo();
        Guard.Raise(Completed);
    }

    /// <summary>Cuts it short. Nobody hears that it was completed, and it can begin again.</summary>
    public void Cleanup()
    {
        if (!IsRunning) return;
        LetGo();
        _stateMachine!.SetState(FinalStateName);
    }

    private void LetGo()
    {
        IsRunning = false;
        _stateMachine!.SetAutoUpdateEnabled(false);
        if (_lockControl) CharacterUtilities.SetCharacterControlsLocked(false, this, true);
        if (CoreServices.Get<ICameraService>() is not { } cameras) return;
        cameras.SetBrainUsesRegularCharacterSwitching(true);
        cameras.RefreshCameraTouchHandler();
    }

    // ---- While something else covers the place ----

    public void Pause()
    {
        if (IsRunning) _stateMachine!.SetAutoUpdateEnabled(false);
    }

    public void Resume()
    {
        if (!IsRunning) return;
        _stateMachine!.SetAutoUpdateEnabled(true);
        (_stateMachine.State as Step)?.Resume();
    }
}
