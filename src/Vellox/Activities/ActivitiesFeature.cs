using Kestry.Core;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Activities;

public sealed class ActivitiesFeature : Feature
{
    public override void AddServices(Theatre.Stage place, ServiceCollection services)
    {
        if (place is not AdventureStage stage) return;
        KeepGiftsForLater(stage);
        services.Add<ITreasureHuntService>(TreasureHuntService.CreateService(stage.Name));
        if (GatherService.IsAt(stage.Name)) services.Add<IGatherService>(GatherService.CreateService(stage.Name));
    }

    /// <summary>No gift opens in the middle of a mission. One that ends because the child leaves does not open them for the way.</summary>
    private static void KeepGiftsForLater(AdventureStage stage)
    {
        if (CoreServices.Get<IActivitiesService>() is not { } activities) return;
        bool isLeaving = false;
        stage.Leaving += () => isLeaving = true;
        stage.Moved += () => isLeaving = false;
        activities.MissionStarted += () =>
        {
            isLeaving = false;                              // the journey led nowhere
            CoreServices.Get<IShimmerPayoffService>()?.PausePayoffs(true);
        };
        activities.MissionEnded += () =>
        {
            if (!isLeaving) CoreServices.Get<IShimmerPayoffService>()?.PausePayoffs(false);
        };
    }
}
