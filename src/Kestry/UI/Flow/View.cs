using Kestry.Analytics;
using Kestry.Patterns.Observer;

namespace Kestry.Flow;

public enum ViewStateId { Loaded, Opening, Opened, Closing, Closed, FocusLosing, FocusLost }

/// <summary>
/// A screen of the flow: the root component of a scene that is named like its object. The flow takes it through its life; whoever plays a
/// transition overrides the step that starts it and calls the step that ends it when it is over.
/// </summary>
[UnscaledTime]
public class View : SubjectObserver
{
    public string? Key { get; set; }
    public ViewStateId State { get; internal set; } = ViewStateId.Closed;
    /// <summary>While it is set, the flow waits before it shows the view.</summary>
    public bool IsLoading { get; private set; }
    /// <summary>Which screen was open before, and which action has led here.</summary>
    public string FromViewKey { get; private set; } = "";
    public string FromActionKey { get; private set; } = "";
    /// <summary>Something lies over it, or is on its way there.</summary>
    public bool IsCovered => State is ViewStateId.FocusLosing or ViewStateId.FocusLost || !FlowManager.IsInstanceNull && FlowManager.Instance.CurrentView != this;

    /// <summary>The last word on each thing that it was told about itself. A new screen has them before its first step.</summary>
    protected Dictionary<string, object?> Parameters { get; } = [];
    protected List<ViewComponent> ViewComponents { get; } = [];
    protected TelemetryContext? TelemetryContext { get; private set; }

    /// <summary>False keeps waiting actions waiting while it is on top.</summary>
    public virtual bool HandlesQueuedActions => true;
    protected virtual bool InitialLoadingState => false;

    public void StartLoading() => IsLoading = true;
    public void StopLoading() => IsLoading = false;
    public object? GetParameter(string key) => Parameters.GetValueOrDefault(key);

    protected override void OnWake()
    {
        State = ViewStateId.Closed;
        IsLoading = InitialLoadingState;
        InitViewComponents();
    }

    public void InitViewComponents()
    {
        ViewComponents.Clear();
        Object.AllInChildren(ViewComponents, inactive: true);
        foreach (var component in ViewComponents) component.CurrentView = this;
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        if (!FlowManager.IsInstanceNull && !App.IsQuitting) FlowManager.Instance.OnViewDestroyed(this);
    }

    // ---- What the flow calls ----

    /// <summary>It has just been found in its scene; <see cref="StartLoading"/> holds the flow up here.</summary>
    public virtual void OnViewLoading(Dictionary<string, object?>? parameters) => Tell(component => component.OnViewLoading(parameters));

    public virtual void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        Enter(ViewStateId.Loaded, parameters);
        Tell(component => component.OnViewLoaded(parameters));
        if (FlowManager.IsInstanceNull) return;
        FromViewKey = FlowManager.Instance.LastActiveViewKey;
        FromActionKey = FlowManager.Instance.LastUsedActionKey;
    }

    public virtual void OpenView(Dictionary<string, object?>? parameters)
    {
        Enter(ViewStateId.Opening, parameters);
        Tell(component => component.OpenView(parameters));
        StartOpeningSequence();
    }

    /// <summary>What lay over it has gone.</summary>
    public virtual void GainFocus(Dictionary<string, object?>? parameters)
    {
        Enter(ViewStateId.Opening, parameters);
        Tell(component => component.GainFocus(parameters));
        StartFocusGainingSequence();
    }

    public virtual void CloseView(Dictionary<string, object?>? parameters)
    {
        if (State == ViewStateId.Closed) return;             // as a film does at its end, by itself
        Enter(ViewStateId.Closing, parameters);
        Tell(component => component.CloseView(parameters));
        StartClosingSequence();
    }

    /// <summary>It goes without having been asked to close: another screen takes its place, and that of all that lay over it.</summary>
    public void OnReplaced()
    {
        Enter(ViewStateId.Closing);
        Enter(ViewStateId.Closed);
        OnRemoved();
    }

    /// <summary>It has closed or was replaced, and does not come back: here it gives back what it had taken from others.</summary>
    protected virtual void OnRemoved() { }

    /// <summary>Something comes to lie over it.</summary>
    public virtual void LoseFocus(Dictionary<string, object?>? parameters)
    {
        Enter(ViewStateId.FocusLosing, parameters);
        Tell(component => component.LoseFocus(parameters));
        StartFocusLosingSequence();
    }

    /// <summary>An action leads to the view while it is on top.</summary>
    public virtual void HandleAction(string? action, Dictionary<string, object?>? parameters) =>
        Tell(component => component.HandleAction(action, parameters));

    /// <summary>False keeps the flow from carrying the action out.</summary>
    public virtual bool OnTriggerAction(string? action, Dictionary<string, object?>? parameters)
    {
        bool isAllowed = true;
        Tell(component => isAllowed &= component.OnTriggerAction(action, parameters));
        return isAllowed;
    }

    // ---- Transitions: these do without, and go on at once ----

    protected virtual void StartOpeningSequence()
    {
        Tell(static component => component.StartOpeningSequence());
        OnViewOpened();
    }

    protected virtual void StartFocusGainingSequence()
    {
        Tell(static component => component.StartFocusGainingSequence());
        OnFocusGain();
    }

    protected virtual void StartClosingSequence()
    {
        Tell(static component => component.StartClosingSequence());
        OnViewClosed();
    }

    protected virtual void StartFocusLosingSequence()
    {
        Tell(static component => component.StartFocusLosingSequence());
        OnFocusLost();
    }

    // ---- The flow hears first, and may go on before the components hear ----

    protected virtual void OnViewOpened()
    {
        Enter(ViewStateId.Opened);
        Tell(static component => component.OnViewOpened());
        if (State is not (ViewStateId.Closing or ViewStateId.Closed)) StartContext();          // somebody may have closed it already
    }

    protected virtual void OnFocusGain()
    {
        Enter(ViewStateId.Opened);
        Tell(static component => component.OnFocusGain());
    }

    protected virtual void OnViewClosed()
    {
        bool hasLeft = State == ViewStateId.Closed;          // it was replaced while it was closing
        Enter(ViewStateId.Closed);
        Tell(static component => component.OnViewClosed());
        EndContext();
        if (!hasLeft) OnRemoved();
    }

    protected virtual void OnFocusLost()
    {
        Enter(ViewStateId.FocusLost);
        Tell(static component => component.OnFocusLost());
    }

    private void StartContext()
    {
        if (FlowManager.IsInstanceNull || Key is null || FlowManager.Instance.Views.GetValueOrDefault(Key) is not { } node) return;
        TelemetryContext = new(node.ContextName ?? "", node.TrackTelemetry);
        if (!TelemetryContext.TrackTelemetry) return;
        KestryTelemetry.StartContext(TelemetryContext);
        KestryTelemetry.StartTimedEvent(TelemetryContext.ContextName);
    }

    internal void EndContext()
    {
        if (TelemetryContext is { TrackTelemetry: true } context)
        {
            KestryTelemetry.EndTimedEvent(context.ContextName);
            KestryTelemetry.EndContext();
        }
        TelemetryContext = null;
    }

    /// <summary>A popup that came and went has not made another page of it: what it is not told anew holds as before.</summary>
    internal void UpdateParameters(Dictionary<string, object?>? parameters)
    {
        foreach (var (key, value) in parameters ?? []) Parameters[key] = value;
    }

    /// <summary>Whoever observes it hears first, then the flow.</summary>
    internal void Enter(ViewStateId state, Dictionary<string, object?>? parameters = null)
    {
        State = state;
        Object.IsAlwaysUnscaled = state != ViewStateId.FocusLost;     // under a menu for which an app stops its world, a page stands still with its place
        if (state is ViewStateId.Loaded or ViewStateId.Opening) UpdateParameters(parameters);
        NotifyObservers(parameters ?? Parameters);
        if (FlowManager.IsInstanceNull) return;
        if (state == ViewStateId.Opened) FlowManager.Instance.OnViewOpenedOrFocusGained(this);
        else if (state is ViewStateId.Closed or ViewStateId.FocusLost) FlowManager.Instance.OnViewClosedOrFocusLost(this);
    }

    /// <summary>One failing component must neither silence the others nor leave the flow waiting for this view.</summary>
    private void Tell(Action<ViewComponent> what) => Guard.CallEach(ViewComponents, what);
}
