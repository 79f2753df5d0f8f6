using Kestry.Core;
using Kestry.States;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Cutscenes;

/// <summary>A short cutscene that consists of steps.</summary>
/// <remarks>
/// The objects that take part in a cutscene belong to a stage, and are provided by a <see cref="SequenceHandler"/>.
/// Several handlers can share a cutscene, but only one of them can play it at a time.
/// </remarks>
public sealed class NarrativeSequence : SettingsAsset
{
    public static readonly string FinalStateName = "";

    [Authored] private bool _lockControl = false;
    /// <summary>The cutscene starts with the first step.</summary>
    /// <remarks>Each step names the next one, which does not have to be in this list.</remarks>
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
        // May fail, so call it before the controls are locked: otherwise, they would stay locked.
        _stateMachine ??= CreateStateMachine();
        IsRunning = true;
        if (_lockControl) CharacterUtilities.SetCharacterControlsLocked(true, this, true);
        CoreServices.Get<ICameraService>()?.SetBrainUsesRegularCharacterSwitching(false);
        _stateMachine.SetAutoUpdateEnabled(true);
        _stateMachine.SetState(_steps.Find(static step => step != null)?.Name ?? FinalStateName);
    }

    private StateMachine CreateStateMachine()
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
        Stop();
        Guard.Raise(Completed);
    }

    /// <summary>Stops the cutscene without raising <see cref="Completed"/>. It can be started again.</summary>
    public void Cleanup()
    {
        if (!IsRunning) return;
        Stop();
        _stateMachine!.SetState(FinalStateName);
    }

    private void Stop()
    {
        IsRunning = false;
        _stateMachine!.SetAutoUpdateEnabled(false);
        if (_lockControl) CharacterUtilities.SetCharacterControlsLocked(false, this, true);
        if (CoreServices.Get<ICameraService>() is not { } cameras) return;
        cameras.SetBrainUsesRegularCharacterSwitching(true);
        cameras.RefreshCameraTouchHandler();
    }

    // ---- Pause while another view covers the stage ----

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
