using Kestry.Analytics;
using Kestry.Patterns.Observer;

namespace Kestry.Flow;

public enum ViewStateId { Loaded, Opening, Opened, Closing, Closed, FocusLosing, FocusLost }

/// <summary>
/// A view that <see cref="FlowManager"/> can open. Belongs on the root object of a scene with the same name.
/// </summary>
/// <remarks>
/// To animate a step, override the method that starts it, such as <see cref="StartOpeningSequence"/>. After the
/// animation, call the method that ends it, such as <see cref="OnViewOpened"/>.
/// </remarks>
[UnscaledTime]
public class View : SubjectObserver
{
    public string? Key { get; set; }
    public ViewStateId State { get; internal set; } = ViewStateId.Closed;
    /// <summary>While this is true, the flow waits before it shows the view.</summary>
    public bool IsLoading { get; private set; }
    /// <summary>Key of the view that was open before this one.</summary>
    public string FromViewKey { get; private set; } = "";
    /// <summary>Key of the action that opened this view.</summary>
    public string FromActionKey { get; private set; } = "";
    /// <summary>True if another view covers this one, or is about to.</summary>
    public bool IsCovered =>
        State is ViewStateId.FocusLosing or ViewStateId.FocusLost
        || !FlowManager.IsInstanceNull && FlowManager.Instance.CurrentView != this;

    /// <summary>The latest value of each parameter passed to this view.</summary>
    /// <remarks>Set before <see cref="OnViewLoading"/> is called.</remarks>
    protected Dictionary<string, object?> Parameters { get; } = [];
    protected List<ViewComponent> ViewComponents { get; } = [];
    protected TelemetryContext? TelemetryContext { get; private set; }

    /// <summary>If false, queued actions don't run while this view is on top.</summary>
    public virtual bool HandlesQueuedActions => true;
    /// <summary>If true, the flow waits from the beginning, until <see cref="StopLoading"/> is called.</summary>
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

    // ---- Called by the flow ----

    /// <summary>Called as soon as the view's scene is loaded.</summary>
    /// <remarks>Call <see cref="StartLoading"/> here if the flow should wait before it shows the view.</remarks>
    public virtual void OnViewLoading(Dictionary<string, object?>? parameters) =>
        CallComponents(component => component.OnViewLoading(parameters));

    /// <summary>Called before the view opens, once <see cref="IsLoading"/> is false.</summary>
    public virtual void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        Enter(ViewStateId.Loaded, parameters);
        CallComponents(component => component.OnViewLoaded(parameters));
        if (FlowManager.IsInstanceNull) return;
        FromViewKey = FlowManager.Instance.LastActiveViewKey;
        FromActionKey = FlowManager.Instance.LastUsedActionKey;
    }

    public virtual void OpenView(Dictionary<string, object?>? parameters)
    {
        Enter(ViewStateId.Opening, parameters);
        CallComponents(component => component.OpenView(parameters));
        StartOpeningSequence();
    }

    /// <summary>Called when the view that covered this one has been removed.</summary>
    public virtual void GainFocus(Dictionary<string, object?>? parameters)
    {
        Enter(ViewStateId.Opening, parameters);
        CallComponents(component => component.GainFocus(parameters));
        StartFocusGainingSequence();
    }

    public virtual void CloseView(Dictionary<string, object?>? parameters)
    {
        // The view has already closed by itself, like a video at its end.
        if (State == ViewStateId.Closed) return;
        Enter(ViewStateId.Closing, parameters);
        CallComponents(component => component.CloseView(parameters));
        StartClosingSequence();
    }

    /// <summary>
    /// Called instead of <see cref="CloseView"/> when another view replaces this one and all above it. There is no
    /// closing transition.
    /// </summary>
    public void OnReplaced()
    {
        Enter(ViewStateId.Closing);
        Enter(ViewStateId.Closed);
        OnRemoved();
    }

    /// <summary>Called when the view has closed or was replaced, and will not open again.</summary>
    /// <remarks>Override it to release what the view has acquired.</remarks>
    protected virtual void OnRemoved() { }

    /// <summary>Called when another view is about to cover this one.</summary>
    public virtual void LoseFocus(Dictionary<string, object?>? parameters)
    {
        Enter(ViewStateId.FocusLosing, parameters);
        CallComponents(component => component.LoseFocus(parameters));
        StartFocusLosingSequence();
    }

    /// <summary>Called when an action leads to this view while it is already on top.</summary>
    public virtual void HandleAction(string? action, Dictionary<string, object?>? parameters) =>
        CallComponents(component => component.HandleAction(action, parameters));

    /// <summary>Called before the flow runs an action that was triggered in this view.</summary>
    /// <remarks>Return false to cancel the action.</remarks>
    public virtual bool OnTriggerAction(string? action, Dictionary<string, object?>? parameters)
    {
        bool isAllowed = true;
        CallComponents(component => isAllowed &= component.OnTriggerAction(action, parameters));
        return isAllowed;
    }

    // ---- Start of transitions: by default there is none, so each step ends immediately ----

    protected virtual void StartOpeningSequence()
    {
        CallComponents(static component => component.StartOpeningSequence());
        OnViewOpened();
    }

    protected virtual void StartFocusGainingSequence()
    {
        CallComponents(static component => component.StartFocusGainingSequence());
        OnFocusGain();
    }

    protected virtual void StartClosingSequence()
    {
        CallComponents(static component => component.StartClosingSequence());
        OnViewClosed();
    }

    protected virtual void StartFocusLosingSequence()
    {
        CallComponents(static component => component.StartFocusLosingSequence());
        OnFocusLost();
    }

    // ---- End of transitions: the flow is notified before the components, and may already continue ----

    protected virtual void OnViewOpened()
    {
        Enter(ViewStateId.Opened);
        CallComponents(static component => component.OnViewOpened());
        // A handler may already have closed the view.
        if (State is not (ViewStateId.Closing or ViewStateId.Closed)) StartContext();
    }

    protected virtual void OnFocusGain()
    {
        Enter(ViewStateId.Opened);
        CallComponents(static component => component.OnFocusGain());
    }

    protected virtual void OnViewClosed()
    {
        // If another view has replaced this view while it was closing, OnReplaced has already called OnRemoved.
        bool wasReplaced = State == ViewStateId.Closed;
        Enter(ViewStateId.Closed);
        CallComponents(static component => component.OnViewClosed());
        EndContext();
        if (!wasReplaced) OnRemoved();
    }

    protected virtual void OnFocusLost()
    {
        Enter(ViewStateId.FocusLost);
        CallComponents(static component => component.OnFocusLost());
    }

    private void StartContext()
    {
        if (FlowManager.IsInstanceNull || Key is null) return;
        if (FlowManager.Instance.Views.GetValueOrDefault(Key) is not { } node) return;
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

    /// <summary>
    /// Sets the given parameters. All others keep their old values, for example when the view is shown again because a
    /// popup has closed.
    /// </summary>
    internal void UpdateParameters(Dictionary<string, object?>? parameters)
    {
        foreach (var (key, value) in parameters ?? []) Parameters[key] = value;
    }

    /// <summary>Changes the state.</summary>
    /// <remarks>Then notifies the observers of the view and, after them, <see cref="FlowManager"/>.</remarks>
    internal void Enter(ViewStateId state, Dictionary<string, object?>? parameters = null)
    {
        State = state;
        // A view without focus follows Clock.TimeScale, so it pauses with the game.
        Object.IsAlwaysUnscaled = state != ViewStateId.FocusLost;
        if (state is ViewStateId.Loaded or ViewStateId.Opening) UpdateParameters(parameters);
        NotifyObservers(parameters ?? Parameters);
        if (FlowManager.IsInstanceNull) return;
        if (state == ViewStateId.Opened)
            FlowManager.Instance.OnViewOpenedOrFocusGained(this);
        else if (state is ViewStateId.Closed or ViewStateId.FocusLost)
            FlowManager.Instance.OnViewClosedOrFocusLost(this);
    }

    /// <summary>
    /// Calls a method of all components. An exception in one of them is logged, so the others are still called and the
    /// flow can continue.
    /// </summary>
    private void CallComponents(Action<ViewComponent> call) => Guard.CallEach(ViewComponents, call);
}
