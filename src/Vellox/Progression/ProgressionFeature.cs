using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Progression;

public sealed class ProgressionFeature : Feature
{
    /// <summary>Shimmer lies outdoors only. Gifts wait while the child travels.</summary>
    public override void AddServices(Theatre.Stage place, ServiceCollection services)
    {
        if (place is not AdventureStage stage) return;
        var payoffs = new ShimmerPayoffService();
        var shimmer = new ShimmerService(stage.Location);
        services.Add<IShimmerPayoffService>(payoffs);
        services.Add<IShimmerService>(shimmer);
        stage.Loaded += ClearActivityHotspots;
        stage.Loaded += shimmer.OnStageLoaded;
        stage.Leaving += () => PauseUntilUncovered(payoffs);
        stage.Exited += shimmer.OnStageExited;
        stage.ApplicationQuit += shimmer.OnStageExited;
        stage.Moved += () => payoffs.PausePayoffs(false);
        payoffs.OnAdventureStageEntered();
    }

    /// <summary>A journey that leads nowhere leaves the child where they are, with gifts to open.</summary>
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
