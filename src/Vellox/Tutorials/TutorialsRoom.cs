using Kestry.Core;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tutorials;

public sealed class TutorialsRoom : Room
{
    public override void AddServices(Theatre.Stage place, ServiceCollection services)
    {
        if (place is AdventureStage town && town.Location == ELocationID.SaltmereBay && CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: false } ftux)
            services.Add<IStageGuide>(new FirstVisit(town, ftux));
    }
}
