using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Skills;

public sealed class SkillsFeature : Feature
{
    public override void AddServices(Theatre.Stage place, ServiceCollection services)
    {
        if (place is not OutdoorStage stage || CoreServices.Get<IActivitiesService>() is not { } activities) return;
        bool isFirstVisit = stage.Location == ELocationID.SaltmereBay && CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: false };
        activities.AddActivity(TansySkillActivityManager.ActivityID, new TansySkillActivityManager(stage.Name, isFirstVisit));
        activities.AddActivity(nameof(CritterRescueActivityManager), new CritterRescueActivityManager(stage.Name));
    }
}
