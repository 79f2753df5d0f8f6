using Kestry.Cameras;
using Kestry.LoadingScreens;

namespace Kestry.Flow;

// The second half of an action: takes screens off the stack, loads the next one and hands over to it.
public sealed partial class FlowManager
{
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

    private void StartDisplay() => StartTask(Display(_passage!));

    /// <summary>However it ends, the flow is free again.</summary>
    private IEnumerator Display(Passage passage)
    {
        try
        {
            yield return DisplayView(passage);
        }
        finally
        {
            passage.IsUnderWay = false;
            AllowTouches();
        }
    }

    private IEnumerator DisplayView(Passage passage)
    {
        var (action, parameters, onViewDisplayed, loadingMode, _) = passage;
        var target = action.View;
        var node = string.IsNullOrEmpty(target) ? null : Views.GetValueOrDefault(target);
        if (CurrentViewNode is { } from) LastActiveViewKey = from.Key;
        if (action.Loading) yield return ShowLoadingScreen(action, parameters);

        int countBefore = _viewStack.Count;
        if (node is not null || string.IsNullOrEmpty(target)) PopViews(CountStaying(action, target), destroyNow: action.Loading && node is not null);
        if (_viewStack.Count < countBefore && action.Popup || action.Loading) RefreshOverlay(action, node);
        if (action.Loading && node is not null) yield return CleanMemory();
        bool willGainFocus = _viewStack.Count < countBefore;

        View? loaded = null;
        bool isTold = false;
        if (node is not null && (CurrentView?.Key != target || action.Reload))
        {
            // The very first screen comes at once: nothing else is there to be seen meanwhile.
            var scene = _viewStack.Count > 0 || action.Loading ? Scene.LoadAsync(node.Name ?? "", loadingMode) : Scene.LoadNow(node.Name ?? "", loadingMode);
            passage.Screen = scene;
            // What is made there without a parent goes with it. Popups come and go meanwhile.
            if (_viewStack.Count == 0) scene.BecomesActive = true;
            yield return scene;
            loaded = FindView(node, scene.Scene);
            if (loaded is null)
            {
                TellMissing(node, scene.Scene);
                isTold = true;
            }
            else
            {
                (loaded.Key, loaded.Parameters) = (node.Key, parameters);
                Call(loaded, () => loaded.OnViewLoading(parameters));
                while (loaded != null && loaded.IsLoading) yield return null;
                if (loaded != null) Push(loaded, action);
                else loaded = null;
            }
        }

        DestroyViewToPop();
        if (!action.Loading)
        {
            RefreshOverlay(action, node);
            Resources.UnloadUnused();
        }
        passage.IsUnderWay = false;                          // the screen itself may begin the next action

        if (CurrentView is not { } top || !string.IsNullOrEmpty(target) && top.Key != target)
        {
            if (action.Loading) yield return HideLoadingScreen();
            if (!isTold) Log.Error($"The action {action.Key} could not show the view {target}");
            GiveUp(action, target, parameters);
            yield break;
        }
        if (!CameraManager.IsInstanceNull)
        {
            CameraManager.Instance.CameraSetup?.RefreshCamerasForScene(top.Key);
            CameraManager.Instance.TellWhoSeesScreens();
        }
        var given = new Dictionary<string, object?> { ["FROM"] = LastActiveViewKey };
        foreach (var (key, value) in parameters ?? []) AddParameter(given, key, value);
        foreach (var (key, value) in CurrentViewNode?.Parameters ?? []) AddParameter(given, key, value);

        top.IsYetToOpen |= loaded is not null || willGainFocus;          // an earlier action may still have to open it
        if (loaded is not null)
        {
            top.Parameters = given;
            Call(top, () => top.OnViewLoaded(given));
        }
        if (action.Loading) yield return HideLoadingScreen();
        if (loaded is not null) Open(top, onViewDisplayed, () => top.OpenView(given));
        else if (willGainFocus) Open(top, onViewDisplayed, () => top.GainFocus(given));
        else
        {
            Call(top, () => top.HandleAction(action.Key, given));
            OnLoadingSequenceCompleted(onViewDisplayed);
        }
        NotifyObservers(given);
    }

    /// <remarks>Meanwhile somebody, such as the screen itself, may have begun an action that takes it away. Then it never opens.</remarks>
    private void Open(View view, OnViewDisplayed? onViewDisplayed, Action hook)
    {
        view.IsYetToOpen = false;
        if (view.IsLeaving || !_viewStack.Contains(view)) return;
        _openingViews.Add((view, onViewDisplayed));
        if (!Call(view, hook)) OnViewOpenedOrFocusGained(view);
    }

    /// <summary>Nothing new stands. Whatever is left must be of use again; when nothing is, the screen before comes once more.</summary>
    private void GiveUp(ActionNode action, string? target, Dictionary<string, object?>? parameters)
    {
        RefreshOverlay(null, null);
        if (CurrentView is { } top)
        {
            top.IsLeaving = false;
            Open(top, null, () => top.GainFocus(parameters));
            Guard.Tell(ActionFailed, top);
        }
        else if (target is not null && _failedViews.Add(target) && FindWayBack() is { } wayBack) Show(wayBack.Key, OnBack, LoadMode.Additive);

        void OnBack()
        {
            _failedViews.Clear();
            if (CurrentView is { } back) Guard.Tell(ActionFailed, back);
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
        return candidates.LastOrDefault(IsMeant) ?? Objects.FindActive<View>().LastOrDefault(IsMeant);

        bool IsMeant(View view) => view.Name == node.Name && !_viewStack.Contains(view) && !_viewToPopStack.Contains(view);
    }

    /// <param name="scene">One that is not there has told it itself.</param>
    private static void TellMissing(ViewNode node, Scene? scene)
    {
        if (scene is null) return;
        Log.Error(scene.Roots.Any(root => root.Name == node.Name)
            ? $"Scenes/{scene.Name}: \"{node.Name}\" carries no View"
            : $"The view \"{node.Name}\" could not be found. Its name must match the name of the view's object in its scene.");
    }

    private void Push(View view, ActionNode action)
    {
        float depth = action.Popup ? GraphSettings.PopupDepth + GraphSettings.PopupDepthOffset * _viewStack.Count : 0;
        if (action.Reposition) view.Transform.LocalPosition = new(0, 0, depth);
        _viewStack.Add(view);
        OverlayStack.Add(action is { Popup: true, Overlay: true });
    }

    private void PopViews(int staying, bool destroyNow)
    {
        while (_viewStack.Count > staying)
        {
            var view = _viewStack[^1];
            Forget(view);
            if (!view.IsLeaving) Call(view, view.OnReplaced);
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
        Memory.Tidy();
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

    /// <param name="action">The one under way, whose popup is not on the stack yet.</param>
    private void RefreshOverlay(ActionNode? action, ViewNode? node)
    {
        if (!OverlayStack.Contains(true) && action is not { Overlay: true, Popup: true })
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
