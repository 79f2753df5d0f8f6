using Kestry.Core;
using Kestry.Vellox.CrystalLumenhall;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tutorials;

public sealed class TutorialsFeature : Feature
{
    public override void AddServices(Theatre.Stage stage, ServiceCollection services)
    {
        if (CoreServices.Get<IFtuxService>() is not { } ftux) return;
        if (stage is AdventureStage town && town.Location == ELocationID.SaltmereBay && !ftux.IsAdventureFtuxCompleted)
            services.Add<IStageTutorial>(new FirstVisit(town, ftux));
        if (stage is CrystalLumenhallStage && !ftux.IsDollhouseFtuxCompleted)
            services.Add<IFtuxDollhouseService>(new FtuxDollhouseService());
    }
}
