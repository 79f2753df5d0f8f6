using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Tests;

public sealed class CritterTests
{
    [Fact]
    public void Deactivating_a_critter_ends_its_dance()
    {
        using var play = new Play();
        var crab = Objects.Copy(Resources.Load<SceneObject>("Critters/Stuck/Crab")!);
        crab.SetActive(true);
        play.Step(3);
        var controller = crab.Need<CritterController>();
        controller.DoCritterDanceIntro(-1, playSFX: false);
        play.StepUntil(() => controller.IsDancing, seconds: 1);
        play.StepUntil(() => !controller.IsDancing, seconds: 10);         // between two dances
        crab.SetActive(false);
        crab.SetActive(true);
        for (int i = 0; i < 30; i++)
        {
            play.Step();
            Assert.False(controller.IsDancing);
        }
    }
}
