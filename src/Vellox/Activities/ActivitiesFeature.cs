using Kestry.Core;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Activities;

public sealed class ActivitiesFeature : Feature
{
    public override void AddServices(Theatre.Stage stage, ServiceCollection services)
    {
        if (stage is not AdventureStage adventureStage) return;
        HoldBackGiftsDuringMissions(adventureStage);
        services.Add<ITreasureHuntService>(TreasureHuntService.CreateService(adventureStage.Name));
        if (GatherService.HasMissionsAt(adventureStage.Name))
            services.Add<IGatherService>(GatherService.CreateService(adventureStage.Name));
    }

    /// <summary>Prevents earned gifts from opening while a mission is running.</summary>
    /// <remarks>
    /// Gifts also stay closed if the player leaves the stage during a mission, so that none opens while the stage
    /// changes.
    /// </remarks>
    private static void HoldBackGiftsDuringMissions(AdventureStage stage)
    {
        if (CoreServices.Get<IActivitiesService>() is not { } activities) return;
        bool isLeaving = false;
        stage.Leaving += () => isLeaving = true;
        stage.Moved += () => isLeaving = false;             // the player is still in this stage
        activities.MissionStarted += () =>
        {
            // The player has not left after all, because another mission has started in this stage.
            isLeaving = false;
            CoreServices.Get<IShimmerPayoffService>()?.PausePayoffs(true);
        };
        activities.MissionEnded += () =>
        {
            if (!isLeaving) CoreServices.Get<IShimmerPayoffService>()?.PausePayoffs(false);
        };
    }
}
