using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Ftux;

/// <summary>Takes first-time players to the tutorial in the town.</summary>
/// <remarks>For all other players, triggers <see cref="_nextAction"/>.</remarks>
public sealed class FtuxCheckView : View
{
    /// <summary>The flow action for players who have completed the tutorial.</summary>
    /// <remarks>It can lead to a location or to any other view.</remarks>
    [Authored] private string _nextAction = "NEXT_ACTION";
    [Authored] private Tag? _returnPointTag = null;
    /// <summary>The flow action that leads to the tutorial. Its loading screen has the same name.</summary>
    [Authored] private string _ftuxAction = "GO_TO_SALTMEREBAY_STAGE";
    [Authored] private Tag? _spawnPointTag = null;

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        GoToStage();
    }

    /// <summary>Tries again in each frame until the journey can begin.</summary>
    /// <remarks>This view has no buttons, so the player could not leave it otherwise.</remarks>
    private static IEnumerator Travel(string action, Tag? spawnPointTag)
    {
        while (!Journey.Begin(action, spawnPointTag)) yield return null;
    }

    private void GoToStage()
    {
        bool hasLoadingScreens = CoreServices.Get<ILoadingScreensService>() is not null;
        if (CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: true })
        {
            if (hasLoadingScreens && LocationInfo.ByFlowAction(_nextAction) is not null)
                StartTask(Travel(_nextAction, _returnPointTag));
            else if (!FlowManager.IsInstanceNull)
                FlowManager.Instance.TriggerAction(_nextAction);
        }
        else if (hasLoadingScreens) StartTask(Travel(_ftuxAction, _spawnPointTag));
        else if (!FlowManager.IsInstanceNull)
        {
            Dictionary<string, object?> parameters = new() { [StageView.StartPositionTagKey] = _spawnPointTag };
            FlowManager.Instance.TriggerAction(_ftuxAction, parameters);
        }
    }
}
