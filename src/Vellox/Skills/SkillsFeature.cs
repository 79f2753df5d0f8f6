using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Skills;

public sealed class SkillsFeature : Feature
{
    public override void AddServices(Theatre.Stage stage, ServiceCollection services)
    {
        if (stage is not OutdoorStage outdoorStage || CoreServices.Get<IActivitiesService>() is not { } activities)
            return;
        bool isFirstVisit = outdoorStage.Location == ELocationID.SaltmereBay
            && CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: false };
        var tansySkill = new TansySkillActivityManager(outdoorStage.Name, isFirstVisit);
        activities.AddActivity(TansySkillActivityManager.ActivityID, tansySkill);
        var critterRescue = new CritterRescueActivityManager(outdoorStage.Name);
        activities.AddActivity(nameof(CritterRescueActivityManager), critterRescue);
    }
}
