using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Tests;

public sealed class CritterTests
{
    [Fact]
    public void Who_was_put_away_in_the_middle_of_a_dance_stands_still_when_it_comes_back()
    {
        using var play = new Play();
        var crab = Objects.Copy(Resources.Load<SceneObject>("Critters/Stuck/Crab")!);
        crab.SetActive(true);
        play.Step(3);
        var legs = crab.Need<CritterController>();
        legs.DoCritterDanceIntro(-1, playSFX: false);
        play.StepUntil(() => legs.IsDancing, seconds: 1);
        play.StepUntil(() => !legs.IsDancing, seconds: 10);         // between two rounds
        crab.SetActive(false);
        crab.SetActive(true);
        for (int i = 0; i < 30; i++)
        {
            play.Step();
            Assert.False(legs.IsDancing);
        }
    }
}
