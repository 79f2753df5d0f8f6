using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.Vellox.LoadingScreens;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Stages;

/// <summary>
/// The way to another place: its loading screen comes up, the old place hears that it is left, and the flow leads on. There is one journey at a
/// time: whoever walks into a road while the map already leads elsewhere does not end up at both.
/// </summary>
public static class Journey
{
    private static (string FlowAction, Action Lead, bool IsByExit)? pending;

    static Journey() => Statics.Resetting += static () => pending = null;

    /// <summary>False when nobody travels: another journey is under way, or something else covers the screen.</summary>
    /// <param name="startPosition">What the child arrives at.</param>
    /// <param name="isByExit">The child has gone there; reports say so.</param>
    public static bool Begin(string flowAction, Tag? startPosition, bool isByExit = true) =>
        CoreServices.Get<ITheatreService>()?.ActiveStage is Theatre.Stage here && LeadsHere(flowAction) ? Teleport(here, startPosition)
        : Begin(flowAction, () => LoadingScreenAction.Trigger(flowAction, new() { [StageView.StartPositionTagKey] = startPosition }), isByExit);

    /// <summary>Several actions may lead to one place. The one where the child is may lie under the map.</summary>
    private static bool LeadsHere(string flowAction) =>
        !FlowManager.IsInstanceNull && FlowManager.Instance is var flow && flow.FlowActions.GetValueOrDefault(flowAction)?.View is { } view && flow.IsViewOnTheStack(view);

    /// <summary>Nobody leaves the place. What lies over it goes as soon as that is covered, or at once when nothing has to load at the other spot.</summary>
    private static bool Teleport(Theatre.Stage here, Tag? spot)
    {
        var screens = CoreServices.Get<ILoadingScreensService>();
        if (pending is not null || screens is { IsScreenUp: true }) return false;
        if (spot is not null) here.Transition(spot, StageCharacterManager.DeanchorLastActiveCharacter, false);
        if (screens is { IsScreenUp: true }) screens.LoadingScreenShown += OnCovered;
        else UncoverPlace();
        return true;
    }

    private static void OnCovered(ILoadingScreensService service, ILoadingScreen? screen)
    {
        service.LoadingScreenShown -= OnCovered;
        UncoverPlace();
    }

    private static void UncoverPlace()
    {
        if (FlowManager.Instance.CurrentView is not Theatre.StageView) FlowManager.Instance.TriggerAction("CLOSE");
    }

    /// <summary>Leads to something that is no place, such as a show.</summary>
    /// <param name="lead">Carries the action out, once nobody sees the old place any more.</param>
    public static bool Begin(string flowAction, Action lead, bool isByExit)
    {
        if (pending is not null || CoreServices.Get<ILoadingScreensService>() is not { } screens) return false;
        pending = (flowAction, lead, isByExit);
        screens.LoadingScreenShown += OnLoadingScreenShown;
        try
        {
            screens.ShowScreen(flowAction, fallbackDefault: true);
            if (!FlowManager.IsInstanceNull) FlowManager.Instance.Preload(flowAction);
            return true;
        }
        catch (InvalidOperationException e)
        {
            Log.Info($"Nobody travels by {flowAction}: {e.Message}");
            screens.LoadingScreenShown -= OnLoadingScreenShown;
            pending = null;
            return false;
        }
    }

    /// <summary>The screen is missing when there is none to show; the journey goes on without.</summary>
    private static void OnLoadingScreenShown(ILoadingScreensService service, ILoadingScreen? screen)
    {
        service.LoadingScreenShown -= OnLoadingScreenShown;
        if (pending is not var (flowAction, lead, isByExit)) return;
        pending = null;
        if (CoreServices.Get<ITheatreService>()?.ActiveStage is Stage stage)
        {
            if (isByExit && CoreServices.Get<TelemetryService>() is { } telemetry) telemetry.IsExitingStageFromHotspot = true;
            Guard.Run(stage.InvokeStageExit, flowAction, stage);      // whatever somebody there could not finish, the child must not stay behind the screen
        }
        lead();
    }
}
