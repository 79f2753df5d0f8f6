using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Progression;

public sealed class ProgressionFeature : Feature
{
    /// <summary>
    /// Adds the services for shimmers and gifts to outdoor stages only, because there are no shimmers to collect
    /// elsewhere.
    /// </summary>
    public override void AddServices(Theatre.Stage stage, ServiceCollection services)
    {
        if (stage is not AdventureStage adventureStage) return;
        var payoffs = new ShimmerPayoffService();
        var shimmer = new ShimmerService(adventureStage.Location);
        services.Add<IShimmerPayoffService>(payoffs);
        services.Add<IShimmerService>(shimmer);
        adventureStage.Loaded += ClearActivityHotspots;
        adventureStage.Loaded += shimmer.OnStageLoaded;
        adventureStage.Leaving += () => PauseUntilUncovered(payoffs);
        adventureStage.Exited += shimmer.OnStageExited;
        adventureStage.ApplicationQuit += shimmer.OnStageExited;
        adventureStage.Moved += () => payoffs.PausePayoffs(false);
        payoffs.OnAdventureStageEntered();
    }

    /// <summary>Prevents gifts from being shown while the player leaves the stage.</summary>
    /// <remarks>
    /// When the loading screen is hidden, gifts can be shown again: if the next stage could not be loaded, the player
    /// is still in this one.
    /// </remarks>
    private static void PauseUntilUncovered(ShimmerPayoffService payoffs)
    {
        payoffs.PausePayoffs(true);
        if (CoreServices.Get<ILoadingScreensService>() is { } screens) screens.LoadingScreenHidden += Resume;

        void Resume(ILoadingScreensService service, ILoadingScreen? screen)
        {
            service.LoadingScreenHidden -= Resume;
            payoffs.PausePayoffs(false);
        }
    }

    private static void ClearActivityHotspots()
    {
        if (CoreServices.Get<IShimmerService>() is not { } shimmer) return;
        var hotspots = new List<SceneObject>();
        ActivitiesTags.ActivityHotspot.GetElements(hotspots);
        shimmer.HandleIntersectingShimmers(hotspots);
    }
}
