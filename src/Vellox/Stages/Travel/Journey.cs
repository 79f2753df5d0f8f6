using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.Vellox.LoadingScreens;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Stages;

/// <summary>The change to another stage. Only one journey can be in progress.</summary>
/// <remarks>
/// <para>Shows the loading screen of the new stage, notifies the old stage, and triggers the action of the flow graph
/// that opens the new stage.</para>
/// <para>If the player has chosen a destination on the map and the character then walks into an exit, the exit is
/// ignored.</para>
/// </remarks>
public static class Journey
{
    private static (string FlowAction, Action Trigger, bool IsByExit)? s_pending;

    static Journey() => Statics.Resetting += static () => s_pending = null;

    /// <summary>
    /// Returns false if the journey does not start, because another one is in progress or a loading screen is already
    /// visible.
    /// </summary>
    /// <param name="startPosition">Tag of the spawn point where the character arrives.</param>
    /// <param name="isByExit">True if the player leaves through an exit or via the map. Only affects telemetry.</param>
    public static bool Begin(string flowAction, Tag? startPosition, bool isByExit = true)
    {
        if (CoreServices.Get<ITheatreService>()?.ActiveStage is Theatre.Stage stage && IsCurrentStage(flowAction))
            return MoveWithinStage(stage, startPosition);
        return Begin(flowAction, OpenStage, isByExit);

        void OpenStage() =>
            LoadingScreenAction.Trigger(flowAction, new() { [StageView.StartPositionTagKey] = startPosition });
    }

    /// <summary>
    /// Returns true if the action opens the current stage, which may be covered by the map. Compares views, because
    /// several actions can open the same stage.
    /// </summary>
    private static bool IsCurrentStage(string flowAction)
    {
        if (FlowManager.IsInstanceNull) return false;
        var flow = FlowManager.Instance;
        return flow.FlowActions.GetValueOrDefault(flowAction)?.View is { } view && flow.IsViewOnTheStack(view);
    }

    /// <summary>
    /// Moves the character to another position in the current stage, and closes any view that covers the stage.
    /// </summary>
    /// <remarks>
    /// If objects have to be loaded at the new position, the view that covers the stage is closed behind the loading
    /// screen, otherwise immediately.
    /// </remarks>
    private static bool MoveWithinStage(Theatre.Stage stage, Tag? spawnPoint)
    {
        var screens = CoreServices.Get<ILoadingScreensService>();
        if (s_pending is not null || screens is { IsScreenUp: true }) return false;
        if (spawnPoint is not null)
            stage.Transition(spawnPoint, StageCharacterManager.DeanchorLastActiveCharacter, false);
        if (screens is { IsScreenUp: true }) screens.LoadingScreenShown += OnCovered;
        else CloseCoveringView();
        return true;
    }

    private static void OnCovered(ILoadingScreensService service, ILoadingScreen? screen)
    {
        service.LoadingScreenShown -= OnCovered;
        CloseCoveringView();
    }

    private static void CloseCoveringView()
    {
        if (FlowManager.Instance.CurrentView is not Theatre.StageView) FlowManager.Instance.TriggerAction("CLOSE");
    }

    /// <summary>Leaves the current stage, and opens a view that is not a stage, such as the flight show.</summary>
    /// <param name="trigger">Opens the view. Called when the loading screen covers the old stage.</param>
    public static bool Begin(string flowAction, Action trigger, bool isByExit)
    {
        if (s_pending is not null || CoreServices.Get<ILoadingScreensService>() is not { } screens) return false;
        s_pending = (flowAction, trigger, isByExit);
        screens.LoadingScreenShown += OnLoadingScreenShown;
        try
        {
            screens.ShowScreen(flowAction, fallbackDefault: true);
            if (!FlowManager.IsInstanceNull) FlowManager.Instance.Preload(flowAction);
            return true;
        }
        catch (InvalidOperationException e)
        {
            Log.Info($"Stage transition \"{flowAction}\" was not started: {e.Message}");
            screens.LoadingScreenShown -= OnLoadingScreenShown;
            s_pending = null;
            return false;
        }
    }

    /// <param name="screen">
    /// Null if there is no loading screen for this journey. The journey then continues without one.
    /// </param>
    private static void OnLoadingScreenShown(ILoadingScreensService service, ILoadingScreen? screen)
    {
        service.LoadingScreenShown -= OnLoadingScreenShown;
        if (s_pending is not var (flowAction, trigger, isByExit)) return;
        s_pending = null;
        if (CoreServices.Get<ITheatreService>()?.ActiveStage is Stage stage)
        {
            if (isByExit && CoreServices.Get<TelemetryService>() is { } telemetry)
                telemetry.IsExitingStageFromHotspot = true;
            // Even after an exception, the next view has to open behind the loading screen.
            Guard.Run(stage.InvokeStageExit, flowAction, stage);
        }
        trigger();
    }
}
