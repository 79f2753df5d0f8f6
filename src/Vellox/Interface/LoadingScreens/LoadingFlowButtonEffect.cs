using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.UI;

namespace Kestry.Vellox.LoadingScreens;

/// <summary>
/// Shows a loading screen when the button is released, and then triggers an action of the FlowManager, which can open
/// another view.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class LoadingFlowButtonEffect : KUIButtonEffect
{
    [Authored] private string _action = "";
    private bool _isWaiting;

    protected override void OnButtonReleased(IKUIButton button)
    {
        ArgumentNullException.ThrowIfNull(button);
        base.OnButtonReleased(button);
        if (_isWaiting) return;
        if (CoreServices.Get<ILoadingScreensService>() is not { } screens)
        {
            LoadingScreenAction.Trigger(_action);
            return;
        }
        _isWaiting = true;
        screens.LoadingScreenShown += OnLoadingScreenShown;
        try
        {
            screens.ShowScreen();
        }
        catch (InvalidOperationException e)
        {
            Log.Info($"{Name}: the loading screen could not be shown: {e.Message}");
            screens.LoadingScreenShown -= OnLoadingScreenShown;
            _isWaiting = false;
        }
    }

    private void OnLoadingScreenShown(ILoadingScreensService service, ILoadingScreen? screen)
    {
        service.LoadingScreenShown -= OnLoadingScreenShown;
        _isWaiting = false;
        LoadingScreenAction.Trigger(_action);
    }
}

/// <summary>Activates an object that blocks touches while a loading screen is shown.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class LoadingScreenTouchBlocker : Component
{
    [Authored] private SceneObject? _touchBlocker = null;
    private ILoadingScreensService? _loadingScreensService;

    protected override void OnWake() => _loadingScreensService = CoreServices.Get<ILoadingScreensService>();

    protected override void OnEnabled()
    {
        if (_loadingScreensService is not { } screens) return;
        screens.LoadingScreenShown += OnShown;
        screens.LoadingScreenHidden += OnHidden;
        // A loading screen may have been shown or hidden while this component was disabled.
        _touchBlocker?.SetActive(screens.IsScreenUp);
    }

    protected override void OnDisabled()
    {
        if (_loadingScreensService is not { } screens) return;
        screens.LoadingScreenShown -= OnShown;
        screens.LoadingScreenHidden -= OnHidden;
    }

    private void OnShown(ILoadingScreensService service, ILoadingScreen? screen) => _touchBlocker?.SetActive(true);
    private void OnHidden(ILoadingScreensService service, ILoadingScreen? screen) => _touchBlocker?.SetActive(false);
}
