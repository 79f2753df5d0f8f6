using Kestry.LoadingScreens;
using Kestry.Patterns.Singleton;

namespace Kestry.Flow;

public delegate void OnViewDisplayed();

/// <summary>The question whether to leave the program.</summary>
public interface IConfirmationDialog
{
    void Show();
}

/// <summary>Leads from screen to screen, by the actions of the flow graph.</summary>
public sealed partial class FlowManager : SingletonComponent<FlowManager>
{
    public Dictionary<string, ViewNode> Views { get; private set; } = [];
    public Dictionary<string, ActionNode> FlowActions { get; private set; } = [];

    public View? CurrentView => throw new NotImplementedException("on its way");
    public ViewNode? CurrentViewNode => throw new NotImplementedException("on its way");
    /// <summary>An action is being carried out.</summary>
    public bool IsBusy => throw new NotImplementedException("on its way");
    public string LastActiveViewKey { get; private set; } = "";
    public string LastUsedActionKey { get; private set; } = "";
    /// <summary>Nobody can touch anything while an action is carried out.</summary>
    public bool IsIgnoringTouches { get; set; } = true;
    public LoadingScreen? LoadingScreen { get; set; }
    public LoadingScreen? LoadingScreenTemplate { private get; set; }
    public SceneObject? OverlayTemplate { private get; set; }
    public IConfirmationDialog? AppQuitConfirmationDialog { private get; set; }
    public bool IsCloudSyncOnSceneChangeEnabled { set { } }

    /// <summary>As long as somebody listens, nothing else happens when the back button is released.</summary>
    public event Action? BackButtonReleased;
    public event Action<ScreenOrientation>? OrientationChanged;
    /// <summary>May lead an action to another screen.</summary>
    public event Func<ActionNode, string?>? RedirectAction;

    public Action? BackButtonReleasedAction() => BackButtonReleased;
    public void ClearBackButtonAction() => BackButtonReleased = null;

    public bool IsViewOnTheStack(string viewKey) => throw new NotImplementedException("on its way");

    /// <summary>True when it has been started. While another one is carried out it waits, if the flow graph lets it, or is dropped.</summary>
    public bool TriggerAction(string actionKey, Dictionary<string, object?>? parameters = null, OnViewDisplayed? onViewDisplayed = null, LoadMode loadingMode = LoadMode.Additive) =>
        throw new NotImplementedException("on its way");

    public void SetActiveScene(View view) => throw new NotImplementedException("on its way");
    public void ResetActiveScene() => throw new NotImplementedException("on its way");

    public void OnOrientationChange(string message) => OrientationChanged?.Invoke(message == "PORTRAIT" ? ScreenOrientation.Portrait : ScreenOrientation.LandscapeLeft);

    internal void OnViewOpenedOrFocusGained(View view) => _ = RedirectAction;
    internal void OnViewClosedOrFocusLost(View view, Dictionary<string, object?>? parameters) { }
}
