using Kestry.Flow;
using Kestry.Vellox.LoadingScreens;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Minigames;

/// <summary>Opens the minigame's view and runs its steps.</summary>
/// <remarks>The code that loads a minigame also has to unload it.</remarks>
public class Minigame : IMinigame, IDisposable
{
    // The current step, and the step that was requested while the current one was still loading, or null.
    private IMinigameStep? _step, _requestedStep;
    private bool _hasBegun;

    public event Action<IMinigame>? SceneLoaded;
    public event Action<IMinigame>? SceneUnloaded;
    public event Action? MinigameReturn;

    public virtual string FlowActionKey { get; set; } = "";
    public virtual ELocationID LocationID { get; set; } = ELocationID.None;
    public List<IMinigameStep> Steps { get; } = [];
    /// <summary>The root of the minigame's view. The steps create their objects below it.</summary>
    public virtual Transform? RootTransform { get; set; }

    public virtual void Load()
    {
        if (FlowManager.IsInstanceNull) return;
        _hasBegun = false;
        LocationNotifications.SetVisited(LocationID, true);
        var parameters = new Dictionary<string, object?> { [MinigameView.BeginKey] = (Action)OnViewDisplayed };
        LoadingScreenAction.Trigger(FlowActionKey, parameters, OnViewDisplayed);
    }

    /// <summary>Starts the minigame when its view is visible. A second call has no effect.</summary>
    /// <remarks>
    /// A <see cref="MinigameView"/> calls this method while the loading screen still hides the view, so that the player
    /// does not see the first step loading.
    /// </remarks>
    private void OnViewDisplayed()
    {
        if (_hasBegun) return;
        _hasBegun = true;
        RootTransform = FlowManager.Instance.CurrentView?.Transform;
        OnSceneLoaded();
    }

    /// <summary>Can be called at any time. Unloads the current step and ignores its later events.</summary>
    public virtual void Unload()
    {
        var current = _step;
        _step = _requestedStep = null;
        if (current is not null)
        {
            current.Loaded -= OnStepLoaded;
            current.Ended -= OnStepEnded;
            current.Unload();
        }
        OnSceneUnloaded();
    }

    public void TriggerMinigameReturn() => Guard.Raise(MinigameReturn);

    public virtual void Dispose()
    {
        foreach (var step in Steps) (step as IDisposable)?.Dispose();
        Steps.Clear();
        _step = _requestedStep = null;
        RootTransform = null;
        MinigameReturn = null;
        SceneLoaded = SceneUnloaded = null;
        GC.SuppressFinalize(this);
    }

    // ---- Steps ----

    /// <summary>Starts the next step, or the first one. Does nothing while a step is loading.</summary>
    public virtual void StepForward()
    {
        if (_requestedStep is not null) return;
        int next = _step is null ? 0 : Steps.IndexOf(_step) + 1;
        if (next >= Steps.Count)
        {
            OnLastStepEnded();
            return;
        }
        _step = _requestedStep = Steps[next];
        _step.Loaded += OnStepLoaded;
        _step.RootTransform = RootTransform;
        RunOrEnd(_step.Load, _step);
    }

    private void OnStepLoaded(IMinigameStep step)
    {
        ArgumentNullException.ThrowIfNull(step);
        step.Loaded -= OnStepLoaded;
        _requestedStep = null;
        _step = step;
        step.Ended += OnStepEnded;
        RunOrEnd(step.StartStep, step);
    }

    /// <summary>Runs a method of a step.</summary>
    /// <remarks>If it throws, the step counts as ended, so that the player is not left with an empty view.</remarks>
    private void RunOrEnd(Action action, IMinigameStep step)
    {
        if (Guard.Run(action, step) || _step != step) return;
        step.Loaded -= OnStepLoaded;
        _requestedStep = null;
        OnStepEnded(step);
    }

    private void OnStepEnded(IMinigameStep step)
    {
        ArgumentNullException.ThrowIfNull(step);
        step.Ended -= OnStepEnded;
        step.Unload();
        StepForward();
    }

    protected virtual void OnLastStepEnded() { }
    protected virtual void OnSceneLoaded() => Guard.Raise(SceneLoaded, this);
    protected virtual void OnSceneUnloaded() => Guard.Raise(SceneUnloaded, this);
}

/// <summary>
/// A minigame that starts its first step when its view has been loaded, and returns to the stage after the last step.
/// </summary>
/// <remarks>
/// If another view replaces the view of the minigame before the last step has ended, the minigame ends without a return
/// to the stage.
/// </remarks>
public class SelfManagedMinigame : Minigame
{
    protected override void OnLastStepEnded() => Unload();

    protected override void OnSceneLoaded()
    {
        if (RootTransform?.Object.Get<MinigameView>() is { } view) view.Removed += Dispose;
        base.OnSceneLoaded();
        StepForward();
    }

    protected override void OnSceneUnloaded()
    {
        base.OnSceneUnloaded();
        TriggerMinigameReturn();
        Dispose();
    }
}
