using Kestry.Vellox.Locations;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Minigames;

public sealed class MinigamesRoom : Room
{
    public override void AddServices(Theatre.Stage place, ServiceCollection services)
    {
        if (place is not AdventureStage stage) return;
        if (stage.Location == ELocationID.SaltmereBay || stage.Location == ELocationID.NimbrelHeights) services.Add<IBubbleMakerService>(BubbleMakerService.CreateService());
    }
}
