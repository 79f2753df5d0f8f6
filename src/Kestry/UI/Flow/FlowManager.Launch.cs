namespace Kestry.Flow;

// Loads the flow graph and shows the first view.
public sealed partial class FlowManager
{
    private const string InitializationSceneName = "Initialization";

    private string? _initialViewKey;

    // Set by LaunchWithAction: the handlers to call, and the action to trigger, when the first view is displayed.
    private OnViewDisplayed? _onFinishLaunching;
    private string _actionOnLaunch = "";
    private Dictionary<string, object?>? _actionParamOnLaunch;

    public static FlowManagerXMLData Load(string path) => FlowManagerXMLData.Load(path);

    /// <summary>Null or empty arguments leave the current value unchanged.</summary>
    public void Initialize(string? path, string? initialViewKey)
    {
        if (!string.IsNullOrEmpty(path)) LoadGraph(path);
        if (!string.IsNullOrEmpty(initialViewKey)) _initialViewKey = initialViewKey;
    }

    public void Launch()
    {
        if (string.IsNullOrEmpty(_initialViewKey))
            Log.Error("Cannot launch flow. m_InitialViewKey is null/empty. Was Initialize() called?");
        else
            Show(_initialViewKey, null, LoadMode.Additive);
    }

    public void Launch(string? path, string? initialViewKey)
    {
        Initialize(path, initialViewKey);
        Show(initialViewKey, null, LoadMode.Additive);
    }

    /// <summary>
    /// Shows the initial view. If the app was started in the scene of another view, for example to test it, that view
    /// is loaded again through the flow instead.
    /// </summary>
    public void LaunchFromScene(Scene scene)
    {
        if (scene.Name == InitializationSceneName)
        {
            Launch();
            return;
        }
        if (GetViewKeyForSceneName(Views.Values, scene.Name) is not { } key) return;
        // The placeholder becomes the active scene when the other scene is unloaded.
        var placeholder = Scene.Create(nameof(FlowManager));
        Scene.Unload(scene).Completed += () =>
        {
            Launch(null, key);
            Scene.Unload(placeholder);
            Resources.UnloadUnused();
        };
    }

    public static string? GetViewKeyForSceneName(IEnumerable<ViewNode> nodes, string name) =>
        nodes.FirstOrDefault(node => node.Name == name)?.Key;

    /// <summary>Replaces the flow graph, shows the given view, and then triggers an action.</summary>
    public void LaunchWithAction(
        string path,
        string initialViewKey,
        bool clearViews,
        OnViewDisplayed? onViewDisplayed,
        string? actionOnLoaded,
        Dictionary<string, object?>? actionParameters)
    {
        var loadingMode = _transition?.Mode ?? LoadMode.Additive;
        LoadGraph(path);
        _onFinishLaunching = onViewDisplayed;
        _actionOnLaunch = actionOnLoaded ?? "";
        _actionParamOnLaunch = actionParameters;
        if (clearViews)
        {
            PopViews(0, destroyNow: true);
            RefreshOverlay(null);
        }
        Show(initialViewKey, OnFinishLaunching, loadingMode);
    }

    private void OnFinishLaunching()
    {
        var finished = _onFinishLaunching;
        _onFinishLaunching = null;
        Guard.CallEach(finished, static listener => listener());
        var (action, parameters) = (_actionOnLaunch, _actionParamOnLaunch);
        (_actionOnLaunch, _actionParamOnLaunch) = ("", null);
        if (action.Length > 0) TriggerAction(action, parameters);
    }

    private void LoadGraph(string path)
    {
        var data = Load(path);
        (Views, FlowActions) = (data.Views, data.FlowActions);
        // Stop the running action, because it belongs to the flow graph that has just been replaced.
        StopAllTasks();
        (_transition, _opening, _isHidingLoadingScreen) = (null, null, false);
        _queuedActions.Clear();
        if (_loadingScreenUsers > 0)
        {
            _loadingScreenUsers = 1;
            StartTask(HideLoadingScreen());
        }
        AllowTouches();
    }

    private void Show(string? viewKey, OnViewDisplayed? onViewDisplayed, LoadMode loadingMode)
    {
        if (_transition is { IsRunning: true } || viewKey is null || !Views.ContainsKey(viewKey)) return;
        _transition = new(Redirect(new(null, viewKey, overlay: false)), null, onViewDisplayed, loadingMode, null);
        // Remove the views that were still opening or closing. They can't finish, because the action that was waiting
        // for them has been stopped.
        var open = _viewStack.TakeWhile(static view => view.State is ViewStateId.Opened or ViewStateId.FocusLost);
        PopViews(open.Count(), destroyNow: false);
        StartTask(Display(_transition));
    }
}
