using Kestry.Flow;
using Kestry.Vellox.LoadingScreens;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Minigames;

/// <summary>Opens its screen and leads from step to step. Whoever began it also ends it.</summary>
public class Minigame : IMinigame, IDisposable
{
    private IMinigameStep? _step, _requestedStep;            // the one loading or running; the same while it loads
    private bool _hasBegun;

    public event Action<IMinigame>? SceneLoaded;
    public event Action<IMinigame>? SceneUnloaded;
    public event Action? MinigameReturn;

    public virtual string FlowActionKey { get; set; } = "";
    public virtual ELocationID LocationID { get; set; } = ELocationID.None;
    public List<IMinigameStep> Steps { get; } = [];
    /// <summary>Of its screen: below it the steps put what they need.</summary>
    public virtual Transform? RootTransform { get; set; }

    public virtual void Load()
    {
        if (FlowManager.IsInstanceNull) return;
        _hasBegun = false;
        LocationNotifications.SetVisited(LocationID, true);
        LoadingScreenAction.Trigger(FlowActionKey, new() { [MinigameView.BeginKey] = (Action)OnViewDisplayed }, OnViewDisplayed);
    }

    /// <summary>Its own kind of screen tells so while it is still covered: then all is there when the child sees it.</summary>
    private void OnViewDisplayed()
    {
        if (_hasBegun) return;
        _hasBegun = true;
        RootTransform = FlowManager.Instance.CurrentView?.Transform;
        OnSceneLoaded();
    }

    /// <summary>At any time; the step under way ends with it, and whatever that still has to tell leads nowhere.</summary>
    public virtual void Unload()
    {
        var left = _step;
        _step = _requestedStep = null;
        if (left is not null)
        {
            left.Loaded -= OnStepLoaded;
            left.Ended -= OnStepEnded;
            left.Unload();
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

    // ---- From step to step ----

    /// <summary>To the next step, or to the first.</summary>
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
        Try(_step.Load, _step);
    }

    private void OnStepLoaded(IMinigameStep step)
    {
        ArgumentNullException.ThrowIfNull(step);
        step.Loaded -= OnStepLoaded;
        _requestedStep = null;
        _step = step;
        step.Ended += OnStepEnded;
        Try(step.StartStep, step);
    }

    /// <summary>A step that fails as it begins is over: nobody must stay before an empty screen.</summary>
    private void Try(Action begin, IMinigameStep step)
    {
        if (Guard.Run(begin, step) || _step != step) return;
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

/// <summary>Begins once its screen stands, and ends itself after the last step, or with its screen: whoever is led elsewhere is not fetched back.</summary>
public class SelfManagedMinigame : Minigame
{
    protected override void OnLastStepEnded() => Unload();

    protected override void OnSceneLoaded()
    {
        if (RootTransform?.Object.Get<MinigameView>() is { } screen) screen.Left += Dispose;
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
