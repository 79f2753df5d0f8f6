using Kestry.Extensions;
using Kestry.Patterns.Singleton;
using Kestry.TouchInput;

namespace Kestry.Flow;

public delegate void OnViewDisplayed();

/// <summary>A dialog that asks whether to quit the app.</summary>
public interface IConfirmationDialog
{
    void Show();
}

/// <summary>Navigates between views by the actions of the flow graph. Only one action runs at a time.</summary>
/// <remarks>
/// An action first closes or covers the current view, and then loads and opens the next one. Both views can play a
/// transition.
/// </remarks>
[UnscaledTime]
public sealed partial class FlowManager : SingletonComponent<FlowManager>
{
    /// <summary>An action that was triggered while another one was running.</summary>
    /// <remarks>If <c>ViewNode</c> is set, the action only runs in that view.</remarks>
    private sealed record QueuedAction(
        string Key,
        Dictionary<string, object?>? Parameters,
        OnViewDisplayed? Displayed,
        LoadMode Mode,
        ViewNode? ViewNode);

    private readonly List<View> _viewStack = [];             // the last view is on top
    private readonly List<QueuedAction> _queuedActions = [];

    private CloudSyncListener? _cloudSyncListener;
    private readonly List<(object Owner, Action? Action)> _backButtonCaptures = [];
    private Platforms.IButton? _backButton;
    private View? _backButtonPressedOn;
    private bool _isBackButtonPressed;

    public Dictionary<string, ViewNode> Views { get; private set; } = [];
    public Dictionary<string, ActionNode> FlowActions { get; private set; } = [];

    public View? CurrentView => _viewStack.Count > 0 ? _viewStack[^1] : null;
    public ViewNode? CurrentViewNode => CurrentView?.Key is { } key ? Views.GetValueOrDefault(key) : null;
    /// <summary>True while an action is running, and while its view is still opening.</summary>
    public bool IsBusy => _transition is { IsRunning: true } || _opening is not null;

    public string LastActiveViewKey { get; private set; } = "";
    public string LastUsedActionKey { get; private set; } = "";
    /// <summary>If true, the player can't touch anything while an action is running.</summary>
    public bool IsIgnoringTouches { get; set; } = true;

    /// <summary>
    /// Can change the view to which an action leads: a handler returns the key of the new target. If there are several
    /// handlers, the last one decides.
    /// </summary>
    public event Func<ActionNode, string?>? RedirectAction;
    public event Action<ScreenOrientation>? OrientationChanged;
    /// <summary>Raised when the target view of an action could not be shown.</summary>
    /// <remarks>The argument is the view that is shown instead.</remarks>
    public event Action<View>? ActionFailed;

    public IConfirmationDialog? AppQuitConfirmationDialog { private get; set; }

    public bool IsCloudSyncOnSceneChangeEnabled
    {
        set
        {
            if (_cloudSyncListener != null) _cloudSyncListener.AllowPushCloudValues = value;
        }
    }

    protected override void OnWake()
    {
        base.OnWake();
        _cloudSyncListener = Object.GetOrAddComponent<CloudSyncListener>();
        LastActiveViewKey = "";
    }

    public bool IsViewOnTheStack(string viewKey)
    {
        foreach (var view in _viewStack)                     // no LINQ: some callers run this every frame
            if (view.Key == viewKey) return true;
        return false;
    }

    /// <summary>Starts reading the target view of an action in advance.</summary>
    /// <remarks>Call this shortly before the action, while something else covers the screen.</remarks>
    public void Preload(string actionKey)
    {
        if (FindAction(actionKey)?.View is not { } target) return;
        if (Views.GetValueOrDefault(target)?.Name is { } scene) Scene.Preload(scene);
    }

    /// <summary>Returns true if the current view can trigger the action.</summary>
    public bool HasAction(string actionKey) => FindAction(actionKey) is not null;

    private ActionNode? FindAction(string key, ViewNode? view = null) =>
        (view ?? CurrentViewNode)?.GetAction(key) ?? FlowActions.GetValueOrDefault(key);

    /// <summary>Called with "PORTRAIT" when the device has been turned upright.</summary>
    /// <remarks>Any other message means landscape.</remarks>
    public void OnOrientationChange(string message)
    {
        bool isUpright = message == "PORTRAIT";
        Guard.Raise(OrientationChanged, isUpright ? ScreenOrientation.Portrait : ScreenOrientation.LandscapeLeft);
    }

    // ---- Triggering an action ----

    /// <summary>Returns true if the action has started.</summary>
    /// <remarks>
    /// If another action is still running, the new one is dropped. It is only queued if the flow graph says so, or if a
    /// view that is being loaded triggers it.
    /// </remarks>
    /// <param name="parameters">These parameters override those in the flow graph.</param>
    /// <param name="onViewDisplayed">Called once, when the target view is displayed.</param>
    public bool TriggerAction(
        string actionKey,
        Dictionary<string, object?>? parameters = null,
        OnViewDisplayed? onViewDisplayed = null,
        LoadMode loadingMode = LoadMode.Additive)
    {
        ArgumentNullException.ThrowIfNull(actionKey);
        if (IsBusy)
        {
            Defer(actionKey, parameters, onViewDisplayed, loadingMode);
            return false;
        }
        ViewTransition? transition = null;
        if (CurrentView is not { } top || CurrentViewNode is not { } node) return Refuse("as the current view is null");
        if (FindAction(actionKey) is not { } found)
            return Refuse($"as it isn't defined in the view {node.Key}", WarningForUnknownAction(actionKey));
        LastUsedActionKey = found.Key!;
        var merged = new Dictionary<string, object?>(parameters ?? []);
        _transition = transition = new(found, merged, onViewDisplayed, loadingMode, node);
        var action = transition.Action = Redirect(found);
        if (action.View is { } target && !Views.ContainsKey(target))
        {
            string hint = Spelling.Hint(target, Views.Keys);
            return Refuse($"as the view {target} isn't defined",
                $"the action \"{actionKey}\" leads to a view \"{target}\", which does not exist{hint}");
        }
        if (action.View is null && _viewStack.Count == 1) return Refuse($"as there is no view below {node.Key}");

        foreach (var (key, value) in action.Parameters) AddParameter(merged, key, value);
        var texts = merged.ToDictionary(static entry => entry.Key, static entry => entry.Value?.ToString() ?? "null");
        Debugging.Tracewell.LogBacktraceBreadcrumb($"Kestry:Flow:Action: {actionKey}", LogKind.Info, texts);
        bool isAllowed = true;
        Call(top, () => isAllowed = top.OnTriggerAction(actionKey, merged));
        if (!isAllowed)
            return Refuse($"as the current view {top.Key} canceled it in the virtual function OnTriggerAction");

        if (IsIgnoringTouches) TouchManager.Instance.Block(this);
        Close(transition);
        return true;

        bool Refuse(string reason, string? warning = null)
        {
            transition?.IsRunning = false;
            var line = $"Can't trigger the action {actionKey} {reason}";
            if (warning is null) Log.Info(line);
            else
            {
                Log.Debug(line);
                Warn(warning);
            }
            return false;
        }
    }

    /// <summary>Returns a warning if no view has the action, because then its key is probably misspelled.</summary>
    /// <remarks>Otherwise returns null.</remarks>
    private string? WarningForUnknownAction(string actionKey)
    {
        var known = FlowActions.Keys.Concat(Views.Values.SelectMany(static view => view.Actions.Keys)).ToHashSet();
        if (known.Contains(actionKey)) return null;
        return $"no view has an action \"{actionKey}\"{Spelling.Hint(actionKey, known)}";
    }

    private static void Warn(string warning) => Log.WarnOnce($"XML/Flow.xml: {warning}");

    private ActionNode Redirect(ActionNode action)
    {
        var target = action.View;
        Guard.CallEach(RedirectAction, redirect => target = redirect(action));
        return target == action.View ? action : action.WithView(string.IsNullOrEmpty(target) ? null : target);
    }

    // ---- Queued actions ----

    public bool IsActionWaiting(string actionKey) => _queuedActions.Exists(queued => queued.Key == actionKey);

    private void Defer(
        string actionKey,
        Dictionary<string, object?>? parameters,
        OnViewDisplayed? onViewDisplayed,
        LoadMode loadingMode)
    {
        var leaving = _transition is { IsRunning: true } ? _transition.From : null;
        var from = leaving?.GetAction(actionKey) is null ? null : leaving;
        var action = FindAction(actionKey, from);
        if (action is { Queue: true }) Enqueue(from);
        else if (FindLoadingView() is { } loading && FindAction(actionKey, loading) is not null) Enqueue(loading);
        else if (action is null && WarningForUnknownAction(actionKey) is { } warning) Warn(warning);

        void Enqueue(ViewNode? boundTo) =>
            _queuedActions.Add(new(actionKey, parameters, onViewDisplayed, loadingMode, boundTo));
    }

    /// <summary>
    /// Returns the view that is being loaded, if the objects of its scene already exist. These objects can trigger
    /// actions before the view opens.
    /// </summary>
    private ViewNode? FindLoadingView()
    {
        if (_transition is not { LoadingScene.HasObjects: true, Action.View: { } target }) return null;
        return Views.GetValueOrDefault(target);
    }

    protected override void Update()
    {
        if (_queuedActions.Count == 0 || IsBusy) return;
        if (CurrentView is not { State: ViewStateId.Loaded }) CheckForQueuedActions();
    }

    /// <summary>Runs the oldest queued action that the current view accepts.</summary>
    /// <remarks>The others wait until this action has finished.</remarks>
    private void CheckForQueuedActions()
    {
        int next = -1;
        if (CurrentView is { HandlesQueuedActions: true })
            next = _queuedActions.FindIndex(queued => queued.ViewNode is null || queued.ViewNode == CurrentViewNode);
        if (next >= 0)
        {
            var queued = _queuedActions[next];
            _queuedActions.RemoveAt(next);
            TriggerAction(queued.Key, queued.Parameters, queued.Displayed, queued.Mode);
        }
        else if (GraphSettings.ClearActionQueue || CurrentViewNode is { ClearActionQueue: true })
            _queuedActions.Clear();
    }

    // ---- The back button ----

    /// <summary>
    /// If this event has a handler, the back button only raises the event, and doesn't do what the flow graph defines.
    /// </summary>
    public event Action? BackButtonReleased;

    public Platforms.IButton? BackButton { get => _backButton; set => SetBackButton(value); }

    public void SetBackButton(Platforms.IButton? button)
    {
        if (_backButton is not null)
        {
            _backButton.Pressed -= OnBackButtonPressed;
            _backButton.Released -= OnBackButtonReleased;
        }
        _backButton = button;
        if (button is null) return;
        button.Pressed += OnBackButtonPressed;
        button.Released += OnBackButtonReleased;
    }

    public Action? BackButtonReleasedAction() =>
        _backButtonCaptures is [.., var (_, action)] ? action : BackButtonReleased;
    public void ClearBackButtonAction() => BackButtonReleased = null;

    /// <summary>
    /// Reserves the back button for an overlay that covers the current view, until <see cref="ReleaseBackButton"/> is
    /// called.
    /// </summary>
    /// <remarks><see cref="BackButtonReleased"/> is not raised in the meantime.</remarks>
    /// <param name="action">
    /// Called when the back button is released. If null, the button does what the flow graph defines.
    /// </param>
    public void CaptureBackButton(object owner, Action? action = null) => _backButtonCaptures.Add((owner, action));
    public void ReleaseBackButton(object owner) => _backButtonCaptures.RemoveAll(capture => capture.Owner == owner);

    private void OnBackButtonPressed() => (_isBackButtonPressed, _backButtonPressedOn) = (true, CurrentView);

    private void OnBackButtonReleased()
    {
        // A view can close as soon as the back button is pressed. The next view must not react when the same press
        // ends.
        bool wasPressedOnOtherView = _isBackButtonPressed && _backButtonPressedOn != CurrentView;
        _isBackButtonPressed = false;
        _backButtonPressedOn = null;
        if (wasPressedOnOtherView || CurrentViewNode is not { } node) return;
        if (TouchManager.IsInstanceNull || !TouchManager.Instance.IsHandlingTouches) return;
        if (BackButtonReleasedAction() is { } handler) Guard.Raise(handler);
        else if (node.ExitsOnBack) AppQuitConfirmationDialog?.Show();
        else if (node.DefaultAction is { } action) TriggerAction(action);
    }

    // ---- Scenes ----

    /// <summary>From now on, new objects without a parent are created in the view's scene.</summary>
    public void SetActiveScene(View view) => Scene.Active = view.Object.Scene!;

    public void ResetActiveScene()
    {
        if (Scene.ByName(InitializationSceneName) is { } first) Scene.Active = first;
    }

    // ---- Helpers ----

    /// <summary>Keeps the existing value if the table already contains the key.</summary>
    private static void AddParameter(Dictionary<string, object?> table, string key, object? value)
    {
        if (!table.TryAdd(key, value))
            Log.Info($"Tried to add the parameter {key} twice with the values \"{table[key]}\" and \"{value}\"");
    }

    /// <summary>
    /// Calls a method of a view. If the method throws an exception, logs it and returns false. This way, the current
    /// action can still finish.
    /// </summary>
    /// <remarks>
    /// The method can already finish the view's transition or trigger the next action. So check the current state again
    /// after the call.
    /// </remarks>
    private static bool Call(View? view, Action call) => Guard.Run(call, view);
}
