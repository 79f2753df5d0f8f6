using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;

namespace Kestry.Vellox.LoadingScreens;

/// <summary>Leads to another screen while a loading screen covers all. When it leads nowhere, or to where one is, nobody stays behind that one.</summary>
public static class LoadingScreenAction
{
    public static void Trigger(string action, Dictionary<string, object?>? parameters = null, OnViewDisplayed? onViewDisplayed = null)
    {
        if (FlowManager.IsInstanceNull) return;
        var flow = FlowManager.Instance;
        flow.ActionFailed -= OnActionFailed;
        flow.ActionFailed += OnActionFailed;
        if (!flow.TriggerAction(action, parameters, onViewDisplayed + Uncover) && !flow.IsBusy) Uncover();
    }

    private static void OnActionFailed(View shown)
    {
        FlowManager.Instance.ActionFailed -= OnActionFailed;
        Uncover();
    }

    /// <summary>A place that has yet to come uncovers itself.</summary>
    private static void Uncover()
    {
        if (FlowManager.Instance.CurrentView is not Theatre.StageView { Stage.IsLoaded: false } && CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true } screens) screens.HideScreen();
    }
}
