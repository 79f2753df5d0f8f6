using Kestry.Cameras;
using Kestry.LoadingScreens;
using Kestry.TouchInput;

namespace Kestry.Flow;

// What an action does: some screens close, the next one is loaded, and opens.
public sealed partial class FlowManager
{
    /// <summary>An action from the call that asks for it until its screen is there. Meanwhile no other one begins.</summary>
    private sealed record Passage(ActionNode Action, Dictionary<string, object?>? Parameters, OnViewDisplayed? Displayed, LoadMode Mode, ViewNode? From)
    {
        public ActionNode Action { get; set; } = Action;
        public bool IsUnderWay { get; set; } = true;
        /// <summary>Asked to close or to lose focus, and not done yet.</summary>
        public List<View> Leaving { get; } = [];
        /// <summary>The scene that is being loaded: what its screen asks for as it wakes is not lost.</summary>
        public SceneLoad? Waking { get; set; }
    }

    private Passage? _passage;                               // the last one that began
    private (View View, OnViewDisplayed? Displayed)? _opening;

    private readonly List<View> _viewToPopStack = [];        // off the stack, but still seen until the next screen is there
    private SceneObject? _overlayInstance;
    private LoadingScreen? _loadingScreen;
    private int _loadingScreenUsers;
    private bool _isHidingLoadingScreen;
    private readonly HashSet<string> _failedViews = [];      // since a screen last stood

    /// <summary>For each screen on the stack: it was opened as a popup that dims what lies behind.</summary>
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

    /// <summary>Those who go close, or the one on top steps back, each in its own time. The last one lets the next screen come.</summary>
    private void Close(Passage passage)
    {
        var (action, parameters) = (passage.Action, passage.Parameters);
        int count = _viewStack.Count, staying = CountStaying(action);
        bool isCovering = staying == count && _viewStack[^1].Key != action.View;
        // What replaces a whole stack of screens ends them without asking; an action that unstacks popups asks them all.
        if (count < 2 || action.Popup || action.View is null || IsViewOnTheStack(action.View) || action.UnstackAllPopup || action.UnstackPreviousPopup)
            passage.Leaving.AddRange(_viewStack.Skip(isCovering ? count - 1 : staying).Where(static view => view.State != ViewStateId.Closed));
        if (passage.Leaving.Count == 0) StartTask(Display(passage));
        // One that is closing by itself is only waited for.
        foreach (var view in passage.Leaving.Where(static view => view.State != ViewStateId.Closing).ToArray())
            if (isCovering) StartTask(StepBack(view, parameters));
            else if (!Call(view, () => view.CloseView(parameters)) && view.State != ViewStateId.Closed) Call(view, view.OnReplaced);
    }

    /// <summary>How many screens an action leaves on the stack, from the bottom.</summary>
    private int CountStaying(ActionNode action)
    {
        int count = _viewStack.Count;
        if (action.View is not { } target) return action.UnstackAllPopup ? Math.Min(count, 1) : count - 1;
        int place = _viewStack.FindIndex(view => view.Key == target);
        if (place >= 0 && !action.Reload) return place + 1;
        if (!action.Popup) return Math.Max(place, 0);
        int staying = place >= 0 ? place : count;
        if (action.UnstackAllPopup) staying = Math.Min(staying, 1);
        else if (action.UnstackPreviousPopup && count > 1) staying = Math.Min(staying, count - 1);
        return staying;
    }

    /// <summary>The action may come from a screen that has just been loaded: that one opens first.</summary>
    private IEnumerator StepBack(View view, Dictionary<string, object?>? parameters)
    {
        while (view != null && view.State is ViewStateId.Loaded or ViewStateId.Opening) yield return null;
        if (view != null && !Call(view, () => view.LoseFocus(parameters))) view.Enter(ViewStateId.FocusLost);
    }

    /// <remarks>A screen may also close by itself, as a film does at its end: it stays where it is until the next action.</remarks>
    internal void OnViewClosedOrFocusLost(View view)
    {
        if (_passage is { } passage && passage.Leaving.Remove(view) && passage.Leaving.Count == 0) StartTask(Display(passage));
    }

    // ---- Load, and open ----

    /// <summary>What is left behind goes, the next screen is loaded, and takes over.</summary>
    private IEnumerator Display(Passage passage)
    {
        var (action, parameters, onViewDisplayed, _, _) = passage;
        var node = action.View is { } target ? Views.GetValueOrDefault(target) : null;
        try
        {
            if (CurrentViewNode is { } from) LastActiveViewKey = from.Key;
            if (action.Loading) yield return ShowLoadingScreen(action, parameters);
            PopViews(CountStaying(action), destroyNow: action.Loading && node is not null);
            if (action.Loading && node is not null) yield return CleanMemory();

            var given = new Dictionary<string, object?> { ["FROM"] = LastActiveViewKey };
            foreach (var (key, value) in parameters ?? []) AddParameter(given, key, value);
            foreach (var (key, value) in (node ?? CurrentViewNode)?.Parameters ?? []) AddParameter(given, key, value);
            int staying = _viewStack.Count;
            if (node is not null && (CurrentView?.Key != node.Key || action.Reload)) yield return Load(node, passage, given);
            bool isNew = _viewStack.Count > staying;
            DestroyViewToPop();
            RefreshOverlay(node);
            if (!action.Loading) Resources.UnloadUnused();

            if (CurrentView is not { } top || action.View is not null && top.Key != action.View)
            {
                if (action.Loading) yield return HideLoadingScreen();
                passage.IsUnderWay = false;
                GiveUp(action);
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
                passage.IsUnderWay = false;                  // the screen itself may begin the next action
                Call(top, () => top.OnViewLoaded(given));
            }
            if (action.Loading) yield return HideLoadingScreen();
            passage.IsUnderWay = false;
            if (isNew) Open(top, onViewDisplayed, () => top.OpenView(given));
            else if (top.State == ViewStateId.FocusLost) Open(top, onViewDisplayed, () => top.GainFocus(given));
            else
            {
                Call(top, () => top.HandleAction(action.Key, given));
                OnLoadingSequenceCompleted(onViewDisplayed);
            }
            NotifyObservers(given);
        }
        finally
        {
            passage.IsUnderWay = false;                      // however it ends, the flow is free again
            AllowTouches();
        }
    }

    /// <summary>Puts the next screen on the stack. Of one that does not get there nothing is left.</summary>
    private IEnumerator Load(ViewNode node, Passage passage, Dictionary<string, object?> given)
    {
        // The very first screen comes at once: nothing else is there to be seen meanwhile.
        var scene = _viewStack.Count > 0 || passage.Action.Loading ? Scene.LoadAsync(node.Name ?? "", passage.Mode) : Scene.LoadNow(node.Name ?? "", passage.Mode);
        View? screen = null;
        try
        {
            // What is made there without a parent goes with it. Popups come and go meanwhile.
            scene.BecomesActive |= _viewStack.Count == 0;
            passage.Waking = scene;
            yield return scene;
            screen = FindView(node, scene.Scene);
            if (screen is not null)
            {
                screen.Key = node.Key;
                screen.UpdateParameters(given);
                Call(screen, () => screen.OnViewLoading(passage.Parameters));
            }
            passage.Waking = null;                           // who asks now may be tapping on the screen before
            while (screen != null && screen.IsLoading) yield return null;
            if (screen != null) Push(screen, passage.Action);
        }
        finally
        {
            if (screen is null || !_viewStack.Contains(screen)) Drop(scene);
        }
    }

    private static void Drop(SceneLoad scene)
    {
        scene.BecomesActive = false;
        scene.Completed += () =>
        {
            if (scene.Scene is { } left) Scene.Unload(left);
        };
    }

    /// <remarks>Meanwhile somebody, such as the screen itself, may have begun an action that takes it away. Then it never opens.</remarks>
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

    /// <summary>Nothing new stands. Whatever is left must be of use again; when nothing is, the screen before comes once more.</summary>
    private void GiveUp(ActionNode action)
    {
        if (CurrentView is { } top)
        {
            Open(top, null, () => top.GainFocus(null));
            Guard.Raise(ActionFailed, top);
        }
        else if (action.View is { } target && _failedViews.Add(target) && FindWayBack() is { } wayBack) Show(wayBack.Key, OnBack, LoadMode.Additive);

        void OnBack()
        {
            if (CurrentView is { } back) Guard.Raise(ActionFailed, back);
        }
    }

    /// <summary>The screen before, or else one from which one can leave the program.</summary>
    private ViewNode? FindWayBack() =>
        Views.GetValueOrDefault(LastActiveViewKey) is { } before && !_failedViews.Contains(before.Key) ? before
        : Views.Values.FirstOrDefault(node => node.ExitsOnBack && !_failedViews.Contains(node.Key));

    // ---- The stack ----

    private View? FindView(ViewNode node, Scene? scene)
    {
        // First in the new scene: while a screen is loaded anew, the old one of the same name is still there.
        var candidates = scene?.Roots.SelectMany(static root => root.AllInChildren<View>()) ?? [];
        var found = candidates.LastOrDefault(IsMeant) ?? Objects.FindActive<View>().LastOrDefault(IsMeant);
        if (found is null && scene is not null)              // one that is not there has told it itself
            Log.Error(scene.Roots.Any(root => root.Name == node.Name)
                ? $"Scenes/{scene.Name}: \"{node.Name}\" carries no View"
                : $"The view \"{node.Name}\" could not be found. Its name must match the name of the view's object in its scene.");
        return found;

        bool IsMeant(View view) => view.Name == node.Name && !_viewStack.Contains(view) && !_viewToPopStack.Contains(view);
    }

    private void Push(View view, ActionNode action)
    {
        float depth = action.Popup ? GraphSettings.PopupDepth + GraphSettings.PopupDepthOffset * _viewStack.Count : 0;
        if (action.Reposition) view.Transform.LocalPosition = new(0, 0, depth);
        _viewStack.Add(view);
        view.State = ViewStateId.Loaded;                     // also where its own step does not say so
        OverlayStack.Add(action is { Popup: true, Overlay: true });
    }

    private void PopViews(int staying, bool destroyNow)
    {
        while (_viewStack.Count > staying)
        {
            var view = _viewStack[^1];
            Forget(view);
            if (view.State != ViewStateId.Closed) Call(view, view.OnReplaced);
            if (destroyNow) End(view);
            else _viewToPopStack.Add(view);
        }
    }

    private void Forget(View view)
    {
        int place = _viewStack.IndexOf(view);
        if (place < 0) return;
        _viewStack.RemoveAt(place);
        OverlayStack.RemoveAt(place);
    }

    /// <summary>Nobody waits for a screen that is gone.</summary>
    internal void OnViewDestroyed(View view)
    {
        Forget(view);
        OnViewOpenedOrFocusGained(view);
        OnViewClosedOrFocusLost(view);
    }

    private void DestroyViewToPop()
    {
        for (int i = _viewToPopStack.Count - 1; i >= 0; i--) End(_viewToPopStack[i]);
        _viewToPopStack.Clear();
    }

    private static void End(View view)
    {
        if (view == null) return;
        view.EndContext();                                   // not all were asked to close
        var scene = view.Object.Scene;
        view.Object.SetActive(false);
        if (scene?.Name == view.Name) Scene.Unload(scene);
        else Objects.Destroy(view.Object);                   // it stands in somebody else's scene
    }

    /// <summary>While nobody sees it.</summary>
    private static IEnumerator CleanMemory()
    {
        yield return Resources.UnloadUnused();
        Memory.Collect();
    }

    // ---- The loading screen ----

    private IEnumerator ShowLoadingScreen(ActionNode action, Dictionary<string, object?>? parameters)
    {
        bool isUp = _loadingScreenUsers++ > 0;
        while (_isHidingLoadingScreen) yield return null;
        if (_loadingScreen == null && LoadingScreenTemplate != null) _loadingScreen = Objects.Copy(LoadingScreenTemplate);
        if (_loadingScreen == null)
        {
            Tell($"the action \"{action.Key}\" is to load behind a loading screen, but \"Settings/Flow\" names no \"_loadingScreen\"");
            yield break;
        }
        if (!isUp)
        {
            _loadingScreen.Transform.SetParent(Transform, keepWorld: false);
            _loadingScreen.Transform.LocalPosition = new(0, 0, GraphSettings.LoadingDepth);
            Call(null, () => _loadingScreen.Show(OnLoadingScreenShown, parameters));
        }
        while (_loadingScreen != null && _loadingScreen.IsBusy) yield return null;
    }

    private IEnumerator HideLoadingScreen()
    {
        if (--_loadingScreenUsers > 0 || _loadingScreen == null) yield break;                  // a newer action still hides behind it
        _isHidingLoadingScreen = true;
        bool endsItself = _loadingScreen.DestroyOnHidden;
        Call(null, () => _loadingScreen.Hide(OnLoadingScreenHidden));
        while (_loadingScreen != null && _loadingScreen.IsBusy) yield return null;
        if (endsItself)
        {
            _loadingScreen = null;
            yield return Resources.UnloadUnused();
        }
        _isHidingLoadingScreen = false;
    }

    // ---- The dimming behind popups ----

    private void RefreshOverlay(ViewNode? node)
    {
        if (!OverlayStack.Contains(true))
        {
            if (_overlayInstance != null) _overlayInstance.SetActive(false);
            return;
        }
        if (_overlayInstance == null && OverlayTemplate != null) _overlayInstance = Objects.Copy(OverlayTemplate, Transform);
        if (_overlayInstance == null) return;
        float? offset = node is null ? GraphSettings.OverlayOffset : node.OverlayOffset ?? GraphSettings.OverlayOffset ?? 0;
        float depth = CurrentView is { } top && offset is { } behind ? Math.Min(top.Transform.LocalPosition.Z + behind, GraphSettings.OverlayDepth) : GraphSettings.OverlayDepth;
        _overlayInstance.SetActive(true);                   // first: waking sheets of the interface take a place of their own
        _overlayInstance.Transform.LocalPosition = new(0, 0, depth);
    }
}
