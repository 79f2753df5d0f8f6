using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;

namespace Kestry.Vellox.LoadingScreens;

/// <summary>
/// Triggers a flow action behind a loading screen. The loading screen is also hidden if the action fails, or if it
/// leads to the current view.
/// </summary>
public static class LoadingScreenAction
{
    public static void Trigger(
        string action, Dictionary<string, object?>? parameters = null, OnViewDisplayed? onViewDisplayed = null)
    {
        if (FlowManager.IsInstanceNull) return;
        var flow = FlowManager.Instance;
        flow.ActionFailed -= OnActionFailed;
        flow.ActionFailed += OnActionFailed;
        if (!flow.TriggerAction(action, parameters, onViewDisplayed + End) && !flow.IsBusy) End();
    }

    private static void OnActionFailed(View shown) => End();

    private static void End()
    {
        // Otherwise, a later action that fails could hide a loading screen that other code has shown.
        FlowManager.Instance.ActionFailed -= OnActionFailed;
        HideLoadingScreen();
    }

    /// <summary>Does nothing while a stage is loading: the stage hides the loading screen itself.</summary>
    private static void HideLoadingScreen()
    {
        if (FlowManager.Instance.CurrentView is Theatre.StageView { Stage.IsLoaded: false }) return;
        if (CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true } screens) screens.HideScreen();
    }
}
