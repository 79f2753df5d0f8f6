using Kestry.States;

namespace Kestry.Vellox.Cutscenes;

public enum ExitCondition { AllActionsCompleted = 0, Timed = 1 }

/// <summary>A part of a scene: all that happens at the same time. It goes by the name of its file.</summary>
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
    /// <summary>Seconds after which it is over in any case; negative for no limit.</summary>
    [Authored] private float _duration = -1;
    [Authored] private ExitCondition _exitCondition = ExitCondition.AllActionsCompleted;
    /// <summary>None ends the scene.</summary>
    [Authored] private Step? _nextStep = null;

    private readonly List<BaseAction> _allActions = [];
    private float _secondsPassed;

    public event Action<IState>? Entered;
    public event Action<IState>? Exited;

    /// <summary>In the order in which they start.</summary>
    public IReadOnlyList<BaseAction> AllActions => _allActions;
    public IReadOnlyList<VOAction> VOActions => _voActions;
    public IReadOnlyList<EventAction> EventActions => _eventActions;
    public Step? NextStep => _nextStep == null ? null : _nextStep;

    protected override void OnWake()
    {
        _allActions.Clear();
        _allActions.AddRange([.. _animationActions, .. _cameraActions, .. _tweenActions, .. _uiActions, .. _voActions, .. _sfxActions, .. _musicActions, .. _eventActions]);
    }

    protected override void OnDestroyed() => EndActions();

    public void Enter()
    {
        Guard.Raise(Entered, this);
        _secondsPassed = 0;
        foreach (var action in _allActions)
            if (!Guard.Run(action.Start, this)) action.OnActionCompleted();         // the scene goes on without it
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
        // Without a limit there is only one end to wait for.
        if (!isTimeUp && !(isAllDone && (_exitCondition == ExitCondition.AllActionsCompleted || _duration < 0))) return Name;
        return NextStep?.Name ?? NarrativeSequence.FinalStateName;
    }

    public void Exit()
    {
        EndActions();
        Guard.Raise(Exited, this);
    }

    /// <summary>What has not come to its end by now never does.</summary>
    private void EndActions()
    {
        foreach (var action in _allActions) action.CleanUp();
    }

    /// <summary>After something else covered the place.</summary>
    internal void Resume()
    {
        foreach (var action in _allActions)
            if (!action.IsComplete) action.Resume();
    }
}
