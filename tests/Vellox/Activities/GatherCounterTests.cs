using Kestry.Vellox.Activities.Gather;

namespace Kestry.Vellox.Tests;

public sealed class GatherCounterTests
{
    [Fact]
    public void Item_counter_swells_at_each_pickup_and_returns_to_its_normal_size()
    {
        using var play = new Play();
        var loading = Resources.Load<GatherAssetData>("Quests/Gathering")!.UIPrefab!.Instantiate();
        play.StepUntil(() => loading.IsDone);
        var counter = loading.Result!.InChildren<GatherUI>(inactive: true)!;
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
