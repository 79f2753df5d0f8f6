using Kestry.Vellox.Activities.Gather;

namespace Kestry.Vellox.Tests;

public sealed class GatherCounterTests
{
    [Fact]
    public void It_swells_with_each_thing_and_is_as_large_as_before_however_quickly_they_come()
    {
        using var play = new Play();
        var made = Resources.Load<GatherAssetData>("Quests/Gathering")!.UIPrefab!.Instantiate();
        play.StepUntil(() => made.IsDone);
        var counter = made.Result!.InChildren<GatherUI>(inactive: true)!;
        var number = counter.CurrentAmountText!.Transform.Parent!;
        for (int i = 1; i <= 3; i++)
        {
            counter.SetCurrentAmount(i, shouldAnimate: true);
            play.StepFor(0.1f);
            Assert.True(number.WorldScale.X > number.Parent!.WorldScale.X);
        }
        play.StepFor(0.3f);
        Assert.Equal(number.Parent!.WorldScale, number.WorldScale);
    }
}
