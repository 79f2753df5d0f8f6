using Kestry.Cameras;
using Kestry.LoadingScreens;
using Kestry.TouchInput;

namespace Kestry.Flow;

// Carries out an action of the flow graph: closes the old views, then loads and opens the next one.
public sealed partial class FlowManager
{
    /// <summary>The progress of an action, from the call that triggers it until its view is displayed.</summary>
    /// <remarks>No other action starts in the meantime.</remarks>
    private sealed record ViewTransition(
        ActionNode Action,
        Dictionary<string, object?>? Parameters,
        OnViewDisplayed? Displayed,
        LoadMode Mode,
        ViewNode? From)
    {
        public ActionNode Action { get; set; } = Action;
        public bool IsRunning { get; set; } = true;
        /// <summary>Views that still have to close or lose focus before the next view is loaded.</summary>
        public List<View> Leaving { get; } = [];
        /// <summary>
        /// The scene that is being loaded. Its components may already trigger an action, which is then queued instead
        /// of being dropped.
        /// </summary>
        public SceneLoad? LoadingScene { get; set; }
    }

    private ViewTransition? _transition;                     // the running action or, if there is none, the last one
    private (View View, OnViewDisplayed? Displayed)? _opening;

    private readonly List<View> _viewToPopStack = [];        // still visible until the next view is loaded
    private SceneObject? _overlayInstance;
    private LoadingScreen? _loadingScreen;
    private int _loadingScreenUsers;
    private bool _isHidingLoadingScreen;
    private readonly HashSet<string> _failedViews = [];      // cleared when a view is displayed

    /// <summary>For each view on the stack, true if it is a popup that dims everything behind it.</summary>
    public List<bool> OverlayStack { get; } = [];

    public SceneObject? OverlayTemplate { private get; set; }
    public LoadingScreen? LoadingScreenTemplate { private get; set; }
    public Action? OnLoadingScreenShown { get; set; }
    public Action? OnLoadingScreenHidden { get; set; }

    public LoadingScreen? LoadingScreen
    {
        get => _loadingScreen;
        set
        {
            if (_loadingScreen != null && _loadingScreen != value)
            {
                Log.Warning("Tried to set a new loading screen while the previous was not destroyed");
                Objects.Destroy(_loadingScreen.Object);
            }
            _loadingScreen = value;
        }
    }

    // ---- Close ----

    /// <summary>
    /// Closes the views that the action removes, or takes focus from the top view if a popup will cover it. The next
    /// view is loaded when all of them have finished.
    /// </summary>
    private void Close(ViewTransition transition)
    {
        var (action, parameters) = (transition.Action, transition.Parameters);
        int count = _viewStack.Count, staying = CountStaying(action);
        bool isCovering = staying == count && _viewStack[^1].Key != action.View;
        // If one new view replaces several views, they are destroyed without a closing transition. In all other cases,
        // wait until the old views have closed or lost focus.
        bool isUnstacking = action.UnstackAllPopup || action.UnstackPreviousPopup;
        bool isReplacing = action.View is { } next && !IsViewOnTheStack(next) && !action.Popup && !isUnstacking;
        if (count < 2 || !isReplacing)
        {
            var leaving = _viewStack.Skip(isCovering ? count - 1 : staying);
            transition.Leaving.AddRange(leaving.Where(static view => view.State != ViewStateId.Closed));
        }
        if (transition.Leaving.Count == 0) StartTask(Display(transition));
        // Some of these views may already be closing by themselves. For them, CloseView is not called again.
        foreach (var view in transition.Leaving.Where(static view => view.State != ViewStateId.Closing).ToArray())
        {
            if (isCovering) StartTask(LoseFocusOnceOpen(view, parameters));
            else Close(view, parameters);
        }
    }

    private static void Close(View view, Dictionary<string, object?>? parameters)
    {
        bool hasFailed = !Call(view, () => view.CloseView(parameters));
        if (hasFailed && view.State != ViewStateId.Closed) Call(view, view.OnReplaced);
    }

    /// <summary>Returns how many of the views on the stack stay there when the action is performed.</summary>
    /// <remarks>These are always the lowest ones.</remarks>
    private int CountStaying(ActionNode action)
    {
        int count = _viewStack.Count;
        if (action.View is not { } target) return action.UnstackAllPopup ? Math.Min(count, 1) : count - 1;
        int index = _viewStack.FindIndex(view => view.Key == target);
        if (index >= 0 && !action.Reload) return index + 1;
        if (!action.Popup) return Math.Max(index, 0);
        int staying = index >= 0 ? index : count;
        if (action.UnstackAllPopup) staying = Math.Min(staying, 1);
        else if (action.UnstackPreviousPopup && count > 1) staying = Math.Min(staying, count - 1);
        return staying;
    }

    /// <summary>
    /// Takes focus from a view. First waits until it is open, because a view can trigger the next action while it is
    /// still opening.
    /// </summary>
    private IEnumerator LoseFocusOnceOpen(View view, Dictionary<string, object?>? parameters)
    {
        while (view != null && view.State is ViewStateId.Loaded or ViewStateId.Opening) yield return null;
        if (view != null && !Call(view, () => view.LoseFocus(parameters))) view.Enter(ViewStateId.FocusLost);
    }

    /// <remarks>
    /// If a view closes without an action, like a video at its end, it stays on the stack until the next action.
    /// </remarks>
    internal void OnViewClosedOrFocusLost(View view)
    {
        if (_transition is not { } transition || !transition.Leaving.Remove(view)) return;
        if (transition.Leaving.Count == 0) StartTask(Display(transition));
    }

    // ---- Load and open ----

    /// <summary>Removes the old views from the stack, loads the next view, and opens it.</summary>
    private IEnumerator Display(ViewTransition transition)
    {
        var (action, parameters, onViewDisplayed, _, _) = transition;
        var node = action.View is { } target ? Views.GetValueOrDefault(target) : null;
        try
        {
            if (CurrentViewNode is { } from) LastActiveViewKey = from.Key;
            if (action.Loading) yield return ShowLoadingScreen(action, parameters);
            PopViews(CountStaying(action), destroyNow: action.Loading && node is not null);
            if (action.Loading && node is not null) yield return CleanMemory();

            var viewParameters = new Dictionary<string, object?> { ["FROM"] = LastActiveViewKey };
            foreach (var (key, value) in parameters ?? []) AddParameter(viewParameters, key, value);
            var nodeParameters = (node ?? CurrentViewNode)?.Parameters ?? [];
            foreach (var (key, value) in nodeParameters) AddParameter(viewParameters, key, value);
            int staying = _viewStack.Count;
            bool needsView = node is not null && (CurrentView?.Key != node.Key || action.Reload);
            if (needsView) yield return Load(node!, transition, viewParameters);
            bool isNew = _viewStack.Count > staying;
            DestroyViewToPop();
            RefreshOverlay(node);
            if (!action.Loading) Resources.UnloadUnused();

            if (CurrentView is not { } top || action.View is not null && top.Key != action.View)
            {
                if (action.Loading) yield return HideLoadingScreen();
                transition.IsRunning = false;
                RecoverFromFailure(action);
                yield break;
            }
            _failedViews.Clear();
            if (!CameraManager.IsInstanceNull)
            {
                CameraManager.Instance.CameraSetup?.RefreshCamerasForScene(top.Key);
                CameraManager.Instance.WarnAboutCamerasSeeingUI();
            }
            if (isNew)
            {
                transition.IsRunning = false;                // OnViewLoaded can already trigger the next action
                Call(top, () => top.OnViewLoaded(viewParameters));
            }
            if (action.Loading) yield return HideLoadingScreen();
            transition.IsRunning = false;
            if (isNew)
            {
                Open(top, onViewDisplayed, () => top.OpenView(viewParameters));
            }
            else if (top.State == ViewStateId.FocusLost)
            {
                Open(top, onViewDisplayed, () => top.GainFocus(viewParameters));
            }
            else
            {
                Call(top, () => top.HandleAction(action.Key, viewParameters));
                OnLoadingSequenceCompleted(onViewDisplayed);
            }
            NotifyObservers(viewParameters);
        }
        finally
        {
            // Reset even after an exception. Otherwise, the flow manager would refuse all further actions.
            transition.IsRunning = false;
            AllowTouches();
        }
    }

    /// <summary>Loads a view and puts it on the stack. If that fails, its scene is unloaded again.</summary>
    private IEnumerator Load(ViewNode node, ViewTransition transition, Dictionary<string, object?> viewParameters)
    {
        // If there is neither another view nor a loading screen to show in the meantime, the view is loaded
        // synchronously.
        string name = node.Name ?? "";
        bool canWait = _viewStack.Count > 0 || transition.Action.Loading;
        var scene = canWait ? Scene.LoadAsync(name, transition.Mode) : Scene.LoadNow(name, transition.Mode);
        View? view = null;
        try
        {
            // New objects without a parent belong to the active scene. A popup's scene must not become active, or the
            // objects would be destroyed with the popup.
            scene.BecomesActive |= _viewStack.Count == 0;
            transition.LoadingScene = scene;
            yield return scene;
            view = FindView(node, scene.Scene);
            if (view is not null)
            {
                view.Key = node.Key;
                view.UpdateParameters(viewParameters);
                Call(view, () => view.OnViewLoading(transition.Parameters));
            }
            // From now on, actions are no longer queued for the new view, because they may come from a tap on the
            // previous one.
            transition.LoadingScene = null;
            while (view != null && view.IsLoading) yield return null;
            if (view != null) Push(view, transition.Action);
        }
        finally
        {
            if (view is null || !_viewStack.Contains(view)) UnloadWhenLoaded(scene);
        }
    }

    private static void UnloadWhenLoaded(SceneLoad scene)
    {
        scene.BecomesActive = false;
        scene.Completed += () =>
        {
            if (scene.Scene is { } left) Scene.Unload(left);
        };
    }

    /// <summary>Opens a view or gives it focus, by calling <paramref name="hook"/>.</summary>
    /// <remarks>Does nothing if the view was closed or removed in the meantime.</remarks>
    private void Open(View view, OnViewDisplayed? onViewDisplayed, Action hook)
    {
        if (view.State is ViewStateId.Closing or ViewStateId.Closed || !_viewStack.Contains(view)) return;
        _opening = (view, onViewDisplayed);
        if (!Call(view, hook) && _opening?.View == view) view.Enter(ViewStateId.Opened);
    }

    internal void OnViewOpenedOrFocusGained(View view)
    {
        if (_opening is not var (opening, displayed) || !ReferenceEquals(opening, view)) return;
        _opening = null;
        OnLoadingSequenceCompleted(displayed);
    }

    private void OnLoadingSequenceCompleted(OnViewDisplayed? onViewDisplayed)
    {
        Guard.CallEach(onViewDisplayed, static listener => listener());
        AllowTouches();
    }

    private void AllowTouches()
    {
        if (!IsBusy && !TouchManager.IsInstanceNull) TouchManager.Instance.Unblock(this);
    }

    /// <summary>Called if the target view could not be shown.</summary>
    /// <remarks>Gives focus back to the top view, or reopens the previous view if the stack is empty.</remarks>
    private void RecoverFromFailure(ActionNode action)
    {
        if (CurrentView is { } top)
        {
            Open(top, null, () => top.GainFocus(null));
            Guard.Raise(ActionFailed, top);
        }
        else if (action.View is { } target && _failedViews.Add(target) && FindFallback() is { } fallback)
        {
            Show(fallback.Key, OnFallbackShown, LoadMode.Additive);
        }

        void OnFallbackShown()
        {
            if (CurrentView is { } fallbackView) Guard.Raise(ActionFailed, fallbackView);
        }
    }

    /// <summary>Returns the previous view, or else a view from which the player can quit the app.</summary>
    private ViewNode? FindFallback() =>
        Views.GetValueOrDefault(LastActiveViewKey) is { } before && !_failedViews.Contains(before.Key) ? before
        : Views.Values.FirstOrDefault(node => node.ExitsOnBack && !_failedViews.Contains(node.Key));

    // ---- View stack ----

    private View? FindView(ViewNode node, Scene? scene)
    {
        // Search the new scene first: while a view is reloaded, the old view with the same name still exists.
        var candidates = scene?.Roots.SelectMany(static root => root.AllInChildren<View>()) ?? [];
        var found = candidates.LastOrDefault(IsMatch) ?? Objects.FindActive<View>().LastOrDefault(IsMatch);
        if (found is not null || scene is null) return found;       // a scene that can't be loaded was already logged
        if (scene.Roots.Any(root => root.Name == node.Name))
            Log.Error($"Scenes/{scene.Name}: \"{node.Name}\" has no View component");
        else
            Log.Error($"The view \"{node.Name}\" could not be found. "
                + "Its name must match the name of the view's object in its scene.");
        return null;

        bool IsMatch(View view) =>
            view.Name == node.Name && !_viewStack.Contains(view) && !_viewToPopStack.Contains(view);
    }

    private void Push(View view, ActionNode action)
    {
        float depth = action.Popup ? GraphSettings.PopupDepth + GraphSettings.PopupDepthOffset * _viewStack.Count : 0;
        if (action.Reposition) view.Transform.LocalPosition = new(0, 0, depth);
        _viewStack.Add(view);
        // OnViewLoaded sets the same state, but a view may override it without calling the base method.
        view.State = ViewStateId.Loaded;
        OverlayStack.Add(action is { Popup: true, Overlay: true });
    }

    private void PopViews(int staying, bool destroyNow)
    {
        while (_viewStack.Count > staying)
        {
            var view = _viewStack[^1];
            RemoveFromStack(view);
            if (view.State != ViewStateId.Closed) Call(view, view.OnReplaced);
            if (destroyNow) DestroyView(view);
            else _viewToPopStack.Add(view);
        }
    }

    private void RemoveFromStack(View view)
    {
        int index = _viewStack.IndexOf(view);
        if (index < 0) return;
        _viewStack.RemoveAt(index);
        OverlayStack.RemoveAt(index);
    }

    /// <summary>Removes a destroyed view from the stack.</summary>
    /// <remarks>If the flow was waiting for the view to open or close, it continues.</remarks>
    internal void OnViewDestroyed(View view)
    {
        RemoveFromStack(view);
        OnViewOpenedOrFocusGained(view);
        OnViewClosedOrFocusLost(view);
    }

    private void DestroyViewToPop()
    {
        for (int i = _viewToPopStack.Count - 1; i >= 0; i--) DestroyView(_viewToPopStack[i]);
        _viewToPopStack.Clear();
    }

    private static void DestroyView(View view)
    {
        if (view == null) return;
        view.EndContext();                                   // for views that were replaced without a transition
        var scene = view.Object.Scene;
        view.Object.SetActive(false);
        if (scene?.Name == view.Name) Scene.Unload(scene);
        else Objects.Destroy(view.Object);                   // the view is part of another view's scene
    }

    /// <summary>
    /// Can freeze the app for a moment, so it is only called while the loading screen covers everything.
    /// </summary>
    private static IEnumerator CleanMemory()
    {
        yield return Resources.UnloadUnused();
        Memory.Collect();
    }

    // ---- Loading screen ----

    private IEnumerator ShowLoadingScreen(ActionNode action, Dictionary<string, object?>? parameters)
    {
        bool wasShown = _loadingScreenUsers++ > 0;
        while (_isHidingLoadingScreen) yield return null;
        if (_loadingScreen == null && LoadingScreenTemplate != null)
            _loadingScreen = Objects.Copy(LoadingScreenTemplate);
        if (_loadingScreen == null)
        {
            Warn($"the action \"{action.Key}\" needs a loading screen, but \"Settings/Flow\" has no \"_loadingScreen\"");
            yield break;
        }
        if (!wasShown)
        {
            _loadingScreen.Transform.SetParent(Transform, keepWorld: false);
            _loadingScreen.Transform.LocalPosition = new(0, 0, GraphSettings.LoadingDepth);
            Call(null, () => _loadingScreen.Show(OnLoadingScreenShown, parameters));
        }
        while (_loadingScreen != null && _loadingScreen.IsBusy) yield return null;
    }

    private IEnumerator HideLoadingScreen()
    {
        _loadingScreenUsers--;
        if (_loadingScreenUsers > 0 || _loadingScreen == null) yield break;
        _isHidingLoadingScreen = true;
        bool destroysItself = _loadingScreen.DestroyOnHidden;
        Call(null, () => _loadingScreen.Hide(OnLoadingScreenHidden));
        while (_loadingScreen != null && _loadingScreen.IsBusy) yield return null;
        if (destroysItself)
        {
            _loadingScreen = null;
            yield return Resources.UnloadUnused();
        }
        _isHidingLoadingScreen = false;
    }

    // ---- Overlay behind popups ----

    private void RefreshOverlay(ViewNode? node)
    {
        if (!OverlayStack.Contains(true))
        {
            if (_overlayInstance != null) _overlayInstance.SetActive(false);
            return;
        }
        if (_overlayInstance == null && OverlayTemplate != null)
            _overlayInstance = Objects.Copy(OverlayTemplate, Transform);
        if (_overlayInstance == null) return;
        float? offset = GraphSettings.OverlayOffset;
        if (node is not null) offset = node.OverlayOffset ?? offset ?? 0;
        float depth = GraphSettings.OverlayDepth;
        if (CurrentView is { } top && offset is { } behind)
            depth = Math.Min(top.Transform.LocalPosition.Z + behind, depth);
        // Activate it before setting its position, because a canvas changes its own position when it wakes.
        _overlayInstance.SetActive(true);
        _overlayInstance.Transform.LocalPosition = new(0, 0, depth);
    }
}
