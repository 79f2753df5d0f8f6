using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.UI;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Tests;

/// <summary>Trails of prints in the real town. The friend is put where the child would walk.</summary>
public sealed class HoofprintTests : IDisposable
{
    private readonly Play play = new Play().ExpectErrors();

    public HoofprintTests() => play.StartIn("SaltmereBay");

    public void Dispose()
    {
        play.Dispose();
        Assert.DoesNotContain(play.Errors, static error => !error.Contains("prop reward mesh"));     // what a gift holds has no models yet
    }

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private static TansySkillActivityManager Skill => (TansySkillActivityManager)Activities.GetActivity(TansySkillActivityManager.ActivityID)!;
    private static FollowPath Trail => Skill.FollowPath!;
    private static int Shimmers => CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value;

    private void Choose(string friend)
    {
        play.Tap(friend);
        play.StepUntil(() => Friend?.ID == friend);
    }

    private void GoTo(Vector3 place)
    {
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(place);
        play.Step(6);
    }

    private void GoToStart()
    {
        play.StepUntil(() => Skill.CurrentStartPoint is not null, seconds: 15);
        GoTo(Skill.CurrentStartPoint!.Spot!.Transform.Position + new Vector3(0, 0, -1.2f));
    }

    /// <summary>From the first word to the moment when the child may walk.</summary>
    private void Begin()
    {
        GoToStart();
        Assert.True(Skill.IsActive && CharacterUtilities.IsControlsLocked);
        play.StepUntil(() => Trail.IsActive, seconds: 8);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    private void FollowTrail()
    {
        for (int i = 0; i <= Trail.LastActiveCheckpointIndex && Trail.IsActive; i++)
        {
            int next = i;
            play.StepUntil(() => Trail.LastRevealedCheckpointIndex >= Math.Min(next, Trail.LastActiveCheckpointIndex - 1), seconds: 10);
            GoTo(Trail.GetCheckpointPosition(i));
        }
    }

    [Fact]
    public void Tansy_follows_the_prints_to_the_other_half_of_the_vase()
    {
        Choose("Tansy");
        int before = Shimmers;
        Begin();
        FollowTrail();
        play.StepUntil(() => !Skill.IsActive, seconds: 10);
        play.StepUntil(() => Shimmers == before + 20 || Shimmers < before, seconds: 10);
    }
}
