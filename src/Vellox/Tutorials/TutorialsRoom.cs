using Kestry.Core;
using Kestry.Vellox.CrystalLumenhall;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tutorials;

public sealed class TutorialsRoom : Room
{
    public override void AddServices(Theatre.Stage place, ServiceCollection services)
    {
        if (CoreServices.Get<IFtuxService>() is not { } ftux) return;
        if (place is AdventureStage town && town.Location == ELocationID.SaltmereBay && !ftux.IsAdventureFtuxCompleted) services.Add<IStageGuide>(new FirstVisit(town, ftux));
        if (place is CrystalLumenhallStage && !ftux.IsDollhouseFtuxCompleted) services.Add<IFtuxDollhouseService>(new FtuxDollhouseService());
    }
}
