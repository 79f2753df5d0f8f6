using Kestry.States;

namespace Kestry.Vellox.Cutscenes;

public enum ExitCondition { AllActionsCompleted = 0, Timed = 1 }

/// <summary>A part of a cutscene.</summary>
/// <remarks>All actions in a step start at the same time. The name of the step is the name of its file.</remarks>
public sealed class Step : SettingsAsset, IState
{
    [Authored] private List<AnimationAction> _animationActions = [];
    [Authored] private List<CameraAction> _cameraActions = [];
    [Authored] private List<TweenAction> _tweenActions = [];
    [Authored] private List<UIAction> _uiActions = [];
    [Authored] private List<VOAction> _voActions = [];
    [Authored] private List<SFXAction> _sfxActions = [];
    [Authored] private List<MusicAction> _musicActions = [];
    [Authored] private List<EventAction> _eventActions = [];
    /// <summary>Seconds after which the step ends in any case. Negative for no limit.</summary>
    [Authored] private float _duration = -1;
    [Authored] private ExitCondition _exitCondition = ExitCondition.AllActionsCompleted;
    /// <summary>Null if the cutscene ends after this step.</summary>
    [Authored] private Step? _nextStep = null;

    private readonly List<BaseAction> _allActions = [];
    private float _secondsPassed;

    public event Action<IState>? Entered;
    public event Action<IState>? Exited;

    /// <summary>All actions, in the order in which they start.</summary>
    public IReadOnlyList<BaseAction> AllActions => _allActions;
    public IReadOnlyList<VOAction> VOActions => _voActions;
    public IReadOnlyList<EventAction> EventActions => _eventActions;
    /// <summary>Also null if the step has been destroyed.</summary>
    public Step? NextStep => _nextStep.OrNull();

    protected override void OnWake()
    {
        _allActions.Clear();
        _allActions.AddRange(_animationActions);
        _allActions.AddRange(_cameraActions);
        _allActions.AddRange(_tweenActions);
        _allActions.AddRange(_uiActions);
        _allActions.AddRange(_voActions);
        _allActions.AddRange(_sfxActions);
        _allActions.AddRange(_musicActions);
        _allActions.AddRange(_eventActions);
    }

    protected override void OnDestroyed() => EndActions();

    public void Enter()
    {
        Guard.Raise(Entered, this);
        _secondsPassed = 0;
        foreach (var action in _allActions)
            // The cutscene continues without this action.
            if (!Guard.Run(action.Start, this)) action.OnActionCompleted();
    }

    public string? Update()
    {
        _secondsPassed += Clock.Delta;
        bool isAllDone = true;
        foreach (var action in _allActions)
        {
            action.Advance(Clock.Delta);
            isAllDone &= action.IsComplete;
        }
        bool isTimeUp = _duration >= 0 && _secondsPassed > _duration;
        // Without a time limit, the step can end only when all actions are completed.
        bool endsWithActions = _exitCondition == ExitCondition.AllActionsCompleted || _duration < 0;
        if (!isTimeUp && !(isAllDone && endsWithActions)) return Name;
        return NextStep?.Name ?? NarrativeSequence.FinalStateName;
    }

    public void Exit()
    {
        EndActions();
        Guard.Raise(Exited, this);
    }

    /// <summary>Cancels the actions that are not completed yet.</summary>
    /// <remarks>A step can end before its actions, for example because of its time limit.</remarks>
    private void EndActions()
    {
        foreach (var action in _allActions) action.CleanUp();
    }

    /// <summary>Resumes the unfinished actions when the stage is no longer covered by another view.</summary>
    internal void Resume()
    {
        foreach (var action in _allActions)
            if (!action.IsComplete) action.Resume();
    }
}
