namespace Kestry.Flow;

// How the first screen comes.
public sealed partial class FlowManager
{
    private const string InitializationSceneName = "Initialization";

    private string? _initialViewKey;

    // What follows a launch.
    private OnViewDisplayed? _onFinishLauching;
    private string _actionOnLaunch = "";
    private Dictionary<string, object?>? _actionParamOnLaunch;

    public static FlowManagerXMLData Load(string path) => FlowManagerXMLData.Load(path);

    /// <summary>What is empty stays as it was.</summary>
    public void Initialize(string? path, string? initialViewKey)
    {
        if (!string.IsNullOrEmpty(path)) TakeGraph(path);
        if (!string.IsNullOrEmpty(initialViewKey)) _initialViewKey = initialViewKey;
    }

    public void Launch()
    {
        if (string.IsNullOrEmpty(_initialViewKey)) Log.Error("Cannot launch flow. m_InitialViewKey is null/empty. Was Initialize() called?");
        else Show(_initialViewKey, null, LoadMode.Additive);
    }

    public void Launch(string? path, string? initialViewKey)
    {
        Initialize(path, initialViewKey);
        Show(initialViewKey, null, LoadMode.Additive);
    }

    /// <summary>Begins with the first screen, or with the one whose own scene the program was started in: it comes once more, through the flow.</summary>
    public void LaunchFromScene(Scene scene)
    {
        if (scene.Name == InitializationSceneName)
        {
            Launch();
            return;
        }
        if (GetViewKeyForSceneName(Views.Values, scene.Name) is not { } key) return;
        var placeholder = Scene.Create(nameof(FlowManager));
        Scene.Unload(scene).Completed += () =>
        {
            Launch(null, key);
            Scene.Unload(placeholder);
            Resources.UnloadUnused();
        };
    }

    public static string? GetViewKeyForSceneName(IEnumerable<ViewNode> nodes, string name) => nodes.FirstOrDefault(node => node.Name == name)?.Key;

    /// <summary>Begins anew with another flow graph, and goes on from its first screen with an action.</summary>
    public void LaunchWithAction(string path, string initialViewKey, bool clearViews, OnViewDisplayed? onViewDisplayed, string? actionOnLoaded, Dictionary<string, object?>? actionParameters)
    {
        var loadingMode = _passage?.Mode ?? LoadMode.Additive;
        TakeGraph(path);
        (_onFinishLauching, _actionOnLaunch, _actionParamOnLaunch) = (onViewDisplayed, actionOnLoaded ?? "", actionParameters);
        if (clearViews)
        {
            PopViews(0, destroyNow: true);
            RefreshOverlay(null);
        }
        Show(initialViewKey, OnFinishLaunching, loadingMode);
    }

    private void OnFinishLaunching()
    {
        var finished = _onFinishLauching;
        _onFinishLauching = null;
        Guard.CallEach(finished, static listener => listener());
        var (action, parameters) = (_actionOnLaunch, _actionParamOnLaunch);
        (_actionOnLaunch, _actionParamOnLaunch) = ("", null);
        if (action.Length > 0) TriggerAction(action, parameters);
    }

    private void TakeGraph(string path)
    {
        var data = Load(path);
        (Views, FlowActions) = (data.Views, data.FlowActions);
        // Whatever was under way belongs to the graph before.
        StopAllTasks();
        (_passage, _opening, _isHidingLoadingScreen) = (null, null, false);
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
        if (_passage is { IsUnderWay: true } || viewKey is null || !Views.ContainsKey(viewKey)) return;
        _passage = new(Redirect(new(null, viewKey, overlay: false)), null, onViewDisplayed, loadingMode, null);
        // What was coming or going goes with the passage that has brought it.
        PopViews(_viewStack.TakeWhile(static view => view.State is ViewStateId.Opened or ViewStateId.FocusLost).Count(), destroyNow: false);
        StartTask(Display(_passage));
    }
}
