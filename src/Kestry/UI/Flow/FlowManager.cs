using Kestry.Extensions;
using Kestry.Patterns.Singleton;
using Kestry.TouchInput;

namespace Kestry.Flow;

public delegate void OnViewDisplayed();

/// <summary>The question whether to leave the program.</summary>
public interface IConfirmationDialog
{
    void Show();
}

/// <summary>
/// Leads from screen to screen, by the actions of the flow graph. One action is carried out at a time: first the screens that it removes or covers
/// close or lose focus, each in its own time; then the next one is loaded and opens. Hooks of screens may end such a step, or begin the next
/// action, within the very call that started them.
/// </summary>
[UnscaledTime]
public sealed partial class FlowManager : SingletonComponent<FlowManager>
{
    /// <summary>An action that came while another one was carried out, and the screen that it is meant for, if it is for that alone.</summary>
    private sealed record QueuedAction(string Key, Dictionary<string, object?>? Parameters, OnViewDisplayed? Displayed, LoadMode Mode, ViewNode? ViewNode);

    private readonly List<View> _viewStack = [];             // the one at the end is on top
    private readonly List<QueuedAction> _queuedActions = [];

    private CloudSyncListener? _cloudSyncListener;

    public Dictionary<string, ViewNode> Views { get; private set; } = [];
    public Dictionary<string, ActionNode> FlowActions { get; private set; } = [];

    public View? CurrentView => _viewStack.Count > 0 ? _viewStack[^1] : null;
    public ViewNode? CurrentViewNode => CurrentView?.Key is { } key ? Views.GetValueOrDefault(key) : null;
    /// <summary>An action is being carried out.</summary>
    public bool IsBusy => _passage is { IsUnderWay: true } || _opening is not null;

    public string LastActiveViewKey { get; private set; } = "";
    public string LastUsedActionKey { get; private set; } = "";
    /// <summary>Nobody can touch anything while an action is carried out.</summary>
    public bool IsIgnoringTouches { get; set; } = true;

    /// <summary>May lead an action to another screen. Of several answers the last one counts.</summary>
    public event Func<ActionNode, string?>? RedirectAction;
    public event Action<ScreenOrientation>? OrientationChanged;
    /// <summary>A screen could not be shown; this one stands instead.</summary>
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
        foreach (var view in _viewStack)                     // some ask in each frame
            if (view.Key == viewKey) return true;
        return false;
    }

    /// <summary>That action will follow: the screen to which it leads is read while something else still covers the display.</summary>
    public void Preload(string actionKey)
    {
        if (FindAction(actionKey)?.View is { } target && Views.GetValueOrDefault(target)?.Name is { } scene) Scene.Preload(scene);
    }

    /// <summary>The present screen knows it.</summary>
    public bool HasAction(string actionKey) => FindAction(actionKey) is not null;

    private ActionNode? FindAction(string key, ViewNode? screen = null) => (screen ?? CurrentViewNode)?.GetAction(key) ?? FlowActions.GetValueOrDefault(key);

    /// <summary>A message from the device.</summary>
    public void OnOrientationChange(string message) => Guard.Raise(OrientationChanged, message == "PORTRAIT" ? ScreenOrientation.Portrait : ScreenOrientation.LandscapeLeft);

    // ---- An action begins ----

    /// <summary>
    /// True when it has been started. While another one is carried out it waits, if the flow graph lets it or a screen asks for it that is just waking,
    /// or is dropped.
    /// </summary>
    /// <param name="parameters">Win over those of the flow graph.</param>
    /// <param name="onViewDisplayed">Once, when the screen stands to which the action has led.</param>
    public bool TriggerAction(string actionKey, Dictionary<string, object?>? parameters = null, OnViewDisplayed? onViewDisplayed = null, LoadMode loadingMode = LoadMode.Additive)
    {
        ArgumentNullException.ThrowIfNull(actionKey);
        if (IsBusy)
        {
            Defer(actionKey, parameters, onViewDisplayed, loadingMode);
            return false;
        }
        Passage? passage = null;
        if (CurrentView is not { } top || CurrentViewNode is not { } node) return Refuse("as the current view is null");
        if (FindAction(actionKey) is not { } found) return Refuse($"as it isn't defined in the view {node.Key}", MistakeIn(actionKey));
        LastUsedActionKey = found.Key!;
        var merged = new Dictionary<string, object?>(parameters ?? []);
        _passage = passage = new(found, merged, onViewDisplayed, loadingMode, node);
        var action = passage.Action = Redirect(found);
        if (action.View is { } target && !Views.ContainsKey(target))
            return Refuse($"as the view {target} isn't defined", $"the action \"{actionKey}\" leads to a view \"{target}\", which is not there{Spelling.Hint(target, Views.Keys)}");
        if (action.View is null && _viewStack.Count == 1) return Refuse($"as nothing lies under the view {node.Key}");

        foreach (var (key, value) in action.Parameters) AddParameter(merged, key, value);
        Debugging.Tracewell.LogBacktraceBreadcrumb($"Kestry:Flow:Action: {actionKey}", LogKind.Info, merged.ToDictionary(entry => entry.Key, entry => entry.Value?.ToString() ?? "null"));
        bool isAllowed = true;
        Call(top, () => isAllowed = top.OnTriggerAction(actionKey, merged));
        if (!isAllowed) return Refuse($"as the current view {top.Key} canceled it in the virtual function OnTriggerAction");

        if (IsIgnoringTouches) TouchManager.Instance.Block(this);
        Close(passage);
        return true;

        bool Refuse(string reason, string? mistake = null)
        {
            passage?.IsUnderWay = false;
            var line = $"Can't trigger the action {actionKey} {reason}";
            if (mistake is null) Log.Info(line);
            else
            {
                Log.Debug(line);
                Tell(mistake);
            }
            return false;
        }
    }

    /// <summary>None when some other screen has the action.</summary>
    private string? MistakeIn(string actionKey)
    {
        var known = FlowActions.Keys.Concat(Views.Values.SelectMany(static view => view.Actions.Keys)).ToHashSet();
        return known.Contains(actionKey) ? null : $"no screen has an action \"{actionKey}\"{Spelling.Hint(actionKey, known)}";
    }

    private static void Tell(string mistake) => Log.WarnOnce($"XML/Flow.xml: {mistake}");

    private ActionNode Redirect(ActionNode action)
    {
        var target = action.View;
        Guard.CallEach(RedirectAction, redirect => target = redirect(action));
        return target == action.View ? action : action.WithView(string.IsNullOrEmpty(target) ? null : target);
    }

    // ---- Actions that wait ----

    public bool IsActionWaiting(string actionKey) => _queuedActions.Exists(queued => queued.Key == actionKey);

    private void Defer(string actionKey, Dictionary<string, object?>? parameters, OnViewDisplayed? onViewDisplayed, LoadMode loadingMode)
    {
        var from = _passage is { IsUnderWay: true, From: { } leaving } && leaving.GetAction(actionKey) is not null ? leaving : null;
        var action = FindAction(actionKey, from);
        if (action is { Queue: true }) Wait(from);
        else if (FindWakingScreen() is { } waking && FindAction(actionKey, waking) is not null) Wait(waking);
        else if (action is null && MistakeIn(actionKey) is { } mistake) Tell(mistake);

        void Wait(ViewNode? boundTo) => _queuedActions.Add(new(actionKey, parameters, onViewDisplayed, loadingMode, boundTo));
    }

    /// <summary>Its components start before it stands, and may lead on at once.</summary>
    private ViewNode? FindWakingScreen() => _passage is { Waking.HasObjects: true, Action.View: { } target } ? Views.GetValueOrDefault(target) : null;

    protected override void Update()
    {
        if (_queuedActions.Count > 0 && !IsBusy && CurrentView is not { State: ViewStateId.Loaded }) CheckForQueuedActions();
    }

    /// <summary>A screen stands: the oldest action that fits it is carried out. The next one has its turn once that is done.</summary>
    private void CheckForQueuedActions()
    {
        int next = CurrentView is { HandlesQueuedActions: true } ? _queuedActions.FindIndex(queued => queued.ViewNode is null || queued.ViewNode == CurrentViewNode) : -1;
        if (next >= 0)
        {
            var queued = _queuedActions[next];
            _queuedActions.RemoveAt(next);
            TriggerAction(queued.Key, queued.Parameters, queued.Displayed, queued.Mode);
        }
        else if (GraphSettings.ClearActionQueue || CurrentViewNode is { ClearActionQueue: true }) _queuedActions.Clear();
    }

    // ---- The back button ----

    private readonly List<(object Who, Action? Instead)> _backButtonTakers = [];
    private Platforms.IButton? _backButton;
    private View? _backButtonPressedOn;
    private bool _isBackButtonPressed;

    /// <summary>As long as somebody listens, nothing else happens when the back button is released.</summary>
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

    public Action? BackButtonReleasedAction() => _backButtonTakers is [.., var (_, instead)] ? instead : BackButtonReleased;
    public void ClearBackButtonAction() => BackButtonReleased = null;

    /// <summary>For whoever lies over a screen: until they let go, that screen hears nothing of the button. Without an action it does what the flow says.</summary>
    public void CaptureBackButton(object who, Action? instead = null) => _backButtonTakers.Add((who, instead));
    public void ReleaseBackButton(object who) => _backButtonTakers.RemoveAll(taker => taker.Who == who);

    private void OnBackButtonPressed() => (_isBackButtonPressed, _backButtonPressedOn) = (true, CurrentView);

    private void OnBackButtonReleased()
    {
        // Some screens go as soon as the button is pressed. The next one must not take the release for an answer to itself.
        bool isMeantForAnother = _isBackButtonPressed && _backButtonPressedOn != CurrentView;
        (_isBackButtonPressed, _backButtonPressedOn) = (false, null);
        if (isMeantForAnother || TouchManager.IsInstanceNull || !TouchManager.Instance.IsHandlingTouches || CurrentViewNode is not { } node) return;
        if (BackButtonReleasedAction() is { } instead) Guard.Raise(instead);
        else if (node.ExitsOnBack) AppQuitConfirmationDialog?.Show();
        else if (node.DefaultAction is { } action) TriggerAction(action);
    }

    // ---- Scenes ----

    /// <summary>New objects join the view's scene.</summary>
    public void SetActiveScene(View view) => Scene.Active = view.Object.Scene!;

    public void ResetActiveScene()
    {
        if (Scene.ByName(InitializationSceneName) is { } first) Scene.Active = first;
    }

    // ---- Helpers ----

    /// <summary>What a table holds already stays.</summary>
    private static void AddParameter(Dictionary<string, object?> table, string key, object? value)
    {
        if (!table.TryAdd(key, value)) Log.Info($"Tried to add the parameter {key} twice with the values \"{table[key]}\" and \"{value}\"");
    }

    /// <summary>An error in one screen must not leave the flow busy for ever. False after one.</summary>
    private static bool Call(View? view, Action hook) => Guard.Run(hook, view);
}
