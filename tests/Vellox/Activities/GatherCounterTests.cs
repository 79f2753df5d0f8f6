using Kestry.Vellox.Activities.Gather;

namespace Kestry.Vellox.Tests;

public sealed class GatherCounterTests : IDisposable
{
    private readonly Play _play = new();
    private readonly GatherUI _counter;

    public GatherCounterTests()
    {
        var loading = Resources.Load<GatherAssetData>("Quests/Gathering")!.UIPrefab!.Instantiate();
        _play.StepUntil(() => loading.IsDone);
        _counter = loading.Result!.InChildren<GatherUI>(inactive: true)!;
    }

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Item_counter_swells_at_each_pickup_and_returns_to_its_normal_size()
    {
        var number = _counter.CurrentAmountText!.Transform.Parent!;
        for (int i = 1; i <= 3; i++)
        {
            _counter.SetCurrentAmount(i, shouldAnimate: true);
            _play.StepFor(0.1f);
            Assert.True(number.WorldScale.X > number.Parent!.WorldScale.X);
        }
        _play.StepFor(0.3f);
        Assert.Equal(number.Parent!.WorldScale, number.WorldScale);
    }

    /// <summary>
    /// Too many pictures would be too small, so the counter then shows a single one beside the numbers.
    /// </summary>
    [Theory, InlineData(1, 1), InlineData(5, 5), InlineData(10, 10), InlineData(11, 0)]
    public void Item_counter_has_a_picture_for_each_item_that_fills_up(int goal, int pictures)
    {
        _counter.SetToDefaultUI(goal);
        Assert.Equal((0, pictures), CountPictures());
        _counter.SetCurrentAmount(1, shouldAnimate: true);
        Assert.Equal((Math.Min(1, pictures), Math.Max(0, pictures - 1)), CountPictures());
        _counter.CurrentAmountText!.Value = "0";             // the cutscene in which the items are handed over counts down
        _play.Step();
        Assert.Equal((0, pictures), CountPictures());
        _counter.SetupTimedUI();
        _play.Step();
        Assert.Equal((0, 0), CountPictures());
        Assert.True(_counter.Icon!.Enabled);
    }

    private (int Filled, int Pale) CountPictures()
    {
        var all = _counter.Object.AllInChildren<Image>()
            .Where(image => image != _counter.Icon && image.Object.Name.StartsWith("Icon", StringComparison.Ordinal))
            .ToArray();
        var card = (LayoutRect)_counter.Transform.FindBelow("Background")!;
        Assert.All(all, image => Assert.True(card.Rect.Contains(card.ToLocal(image.Transform.Position).XY())));
        return (all.Count(static image => image.Color.A == 1), all.Count(static image => image.Color.A < 0.5f));
    }
}
