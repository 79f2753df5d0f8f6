namespace Kestry.LoadingScreens;

/// <summary>The component on the root object of a loading screen's scene.</summary>
/// <remarks>Shows and hides the loading screen in that scene.</remarks>
public sealed class FlowLoadingScreenBehaviour : Component, ILoadingScreen
{
    [Authored] private string _id = "";
    [Authored] private LoadingScreen? _instance = null;

    public event Action<ILoadingScreen>? Hidden;
    public event Action<ILoadingScreen>? Shown;

    public string ID => _id;

    public void Show()
    {
        if (_instance != null) _instance.Show(() => Guard.Raise(Shown, this));
        else Guard.Raise(Shown, this);
    }

    public void Hide()
    {
        if (_instance != null) _instance.Hide(() => Guard.Raise(Hidden, this));
        else Guard.Raise(Hidden, this);
    }
}
