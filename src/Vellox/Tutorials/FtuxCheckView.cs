using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Ftux;

/// <summary>A new child is taken into the town, where the tutorial waits. All others choose their way.</summary>
public sealed class FtuxCheckView : View
{
    /// <summary>For who knows the town: leads to another screen, or by a journey into a place.</summary>
    [Authored] private string _nextAction = "NEXT_ACTION";
    [Authored] private Tag? _returnPointTag = null;
    /// <summary>Also the name of the loading screen on the way.</summary>
    [Authored] private string _ftuxAction = "GO_TO_SALTMEREBAY_STAGE";
    [Authored] private Tag? _spawnPointTag = null;

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        GoToStage();
    }

    /// <summary>Nobody could leave this screen by hand, so it waits until the way is free.</summary>
    private static IEnumerator Travel(string action, Tag? spawnPointTag)
    {
        while (!Journey.Begin(action, spawnPointTag)) yield return null;
    }

    private void GoToStage()
    {
        if (CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: true })
        {
            if (LocationInfo.ByFlowAction(_nextAction) is not null) StartTask(Travel(_nextAction, _returnPointTag));
            else if (!FlowManager.IsInstanceNull) FlowManager.Instance.TriggerAction(_nextAction);
        }
        else if (CoreServices.Get<ILoadingScreensService>() is not null) StartTask(Travel(_ftuxAction, _spawnPointTag));
        else if (!FlowManager.IsInstanceNull) FlowManager.Instance.TriggerAction(_ftuxAction, new() { [StageView.StartPositionTagKey] = _spawnPointTag });
    }
}
