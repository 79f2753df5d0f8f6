using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Minigames.Cupcakes;
using Kestry.Vellox.Minigames.Posters;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Minigames;

public sealed class MinigamesFeature : Feature
{
    public override void AddServices(Theatre.Stage stage, ServiceCollection services)
    {
        if (stage is not AdventureStage adventureStage) return;
        services.Add<ICupcakeService>(CupcakeService.CreateService(adventureStage.Name));
        services.Add<IBubbleMakerService>(BubbleMakerService.CreateService());
        if (adventureStage.Object.InChildren<PosterSpawner>(inactive: true) is null) return;
        services.Add<IPosterService>(PosterService.CreateService());
        CoreServices.Get<IActivitiesService>()?.AddActivity(nameof(PosterActivityManager), new PosterActivityManager());
    }
}
