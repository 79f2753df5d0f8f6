using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;

namespace Kestry.Vellox.LoadingScreens;

/// <summary>Leads to another screen while a loading screen covers all. When it leads nowhere, nobody stays behind that one.</summary>
public static class CoveredAction
{
    public static void Trigger(string action, Dictionary<string, object?>? parameters = null, OnViewDisplayed? onViewDisplayed = null)
    {
        if (FlowManager.IsInstanceNull) return;
        var flow = FlowManager.Instance;
        flow.ActionFailed -= OnActionFailed;
        flow.ActionFailed += OnActionFailed;
        if (!flow.TriggerAction(action, parameters, onViewDisplayed) && !flow.IsBusy) Uncover();
    }

    private static void OnActionFailed(View shown)
    {
        FlowManager.Instance.ActionFailed -= OnActionFailed;
        if (shown is not Theatre.StageView { Stage.IsLoaded: false }) Uncover();           // a place that comes once more uncovers itself
    }

    private static void Uncover() => CoreServices.Get<ILoadingScreensService>()?.HideScreen();
}
