using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Ftux;

/// <summary>A new child is taken into the town, where the tutorial waits. All others choose their way.</summary>
public sealed class FtuxCheckView : View
{
    [Authored] private string _nextAction = "NEXT_ACTION";
    /// <summary>Also the name of the loading screen on the way.</summary>
    [Authored] private string _ftuxAction = "GO_TO_SALTMEREBAY_STAGE";
    [Authored] private Tag? _spawnPointTag = null;

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        GoToStage();
    }

    /// <summary>Nobody could leave this screen by hand, so it waits until the way is free.</summary>
    private IEnumerator Travel()
    {
        while (!Journey.Begin(_ftuxAction, _spawnPointTag)) yield return null;
    }

    private void GoToStage()
    {
        if (CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: true })
        {
            if (!FlowManager.IsInstanceNull) FlowManager.Instance.TriggerAction(_nextAction);
        }
        else if (CoreServices.Get<ILoadingScreensService>() is not null) StartTask(Travel());
        else if (!FlowManager.IsInstanceNull) FlowManager.Instance.TriggerAction(_ftuxAction, new() { [StageView.StartPositionTagKey] = _spawnPointTag });
    }
}
