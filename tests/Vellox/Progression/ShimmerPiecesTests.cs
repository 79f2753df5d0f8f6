using Kestry.Vellox.Locations;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Tests;

public sealed class ShimmerPiecesTests : IDisposable
{
    private readonly Play play = new();

    public void Dispose() => play.Dispose();

    [Theory, InlineData(0, 0), InlineData(0.02f, 0.094f), InlineData(0.5f, 0.45f), InlineData(0.999f, 0.82f), InlineData(1, 1)]
    public void A_bar_that_has_begun_is_not_nearly_empty_and_looks_full_only_at_the_end(float ratio, float seen) =>
        Assert.Equal(seen, ShimmerBarFilling.GetRatioForVisual(ratio), 0.001f);

    /// <summary>Also what belongs into a tray that came later.</summary>
    [Theory, InlineData("Decor_Globe"), InlineData("Kitchen_Kettle")]
    public void A_gift_shows_whatever_has_a_figure(string id)
    {
        var shown = Objects.Copy(Resources.Load<SceneObject>("Gifts/Reveal")!);
        shown.SetActive(true);
        shown.Get<ShimmerPayoffRewardVisuals>()!.SetVisuals(new OrderedItem { ID = id, PreviewMeshGuid = AssetReference.To("Models/Room/Decor_Globe").AssetGUID });
        play.StepUntil(() => shown.AllInChildren<MeshRenderer>().Length > 0, seconds: 3);
    }

    /// <summary>A box takes just its place, all else two shimmers more.</summary>
    [Theory, InlineData(true, 1.55f), InlineData(false, 2.05f)]
    public void What_lies_where_something_stands_is_taken_away(bool isBox, float reach)
    {
        var service = new ShimmerService(ELocationID.Beach);
        var thing = Objects.New("Thing");
        thing.Transform.Position = new(5, 0, 0);
        if (isBox) thing.Add<BoxCollider>().Size = new(2);
        else thing.Add<SphereCollider>().Radius = 0.4f;
        SceneObject near = Shimmer(5 + reach - 0.1f), far = Shimmer(5 + reach + 0.1f);
        service.HandleIntersectingShimmers(thing);
        play.Step();
        Assert.True(near == null && far != null);

        static SceneObject Shimmer(float x)
        {
            var made = Objects.New("Shimmer");
            made.Transform.Position = new(x, 0, 0);
            made.Add<BoxCollider>().Size = new(1.1f);
            ShimmerTags.Shimmer.Add(made);
            return made;
        }
    }

    [Fact]
    public void What_lies_on_the_ground_sinks_and_rises_from_wherever_it_is()
    {
        var container = Objects.New("Trails").Add<GroundShimmerManager>();
        container.SetFloorShimmerVisibility(false);
        play.StepFor(0.4f);
        container.SetFloorShimmerVisibility(true);
        Assert.InRange(container.Transform.Position.Y, -2.9f, -1);
        play.StepFor(1.1f);
        Assert.Equal(0, container.Transform.Position.Y);
        container.SetFloorShimmerVisibility(false);
        play.StepFor(1.1f);
        Assert.True(container.Transform.Position.Y <= -3);
    }
}
