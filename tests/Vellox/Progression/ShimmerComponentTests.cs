using Kestry.Vellox.Locations;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Tests;

public sealed class ShimmerComponentTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    [Theory, InlineData(0, 0), InlineData(0.02f, 0.094f), InlineData(0.5f, 0.45f), InlineData(0.999f, 0.82f), InlineData(1, 1)]
    public void Partly_filled_shimmer_bar_never_looks_empty_or_full(float ratio, float displayedRatio) =>
        Assert.Equal(displayedRatio, ShimmerBarFilling.GetRatioForVisual(ratio), 0.001f);

    /// <summary>
    /// This includes items of collections that were added later, whose IDs have a prefix of their own.
    /// </summary>
    [Theory, InlineData("Decor_Globe"), InlineData("Kitchen_Kettle")]
    public void Gift_shows_the_preview_mesh_of_any_item(string id)
    {
        var shown = Objects.Copy(Resources.Load<SceneObject>("Gifts/Reveal")!);
        shown.SetActive(true);
        var previewMesh = AssetReference.To("Models/Room/Decor_Globe").AssetGUID;
        shown.Get<ShimmerPayoffRewardVisuals>()!.SetVisuals(new OrderedItem { ID = id, PreviewMeshGuid = previewMesh });
        _play.StepUntil(() => shown.AllInChildren<MeshRenderer>().Length > 0, seconds: 3);
    }

    /// <summary>Box colliders have no margin. Other colliders have a margin as wide as a shimmer.</summary>
    [Theory, InlineData(true, 1.55f), InlineData(false, 2.05f)]
    public void Shimmers_that_overlap_an_object_are_removed(bool isBox, float reach)
    {
        var service = new ShimmerService(ELocationID.Beach);
        var target = Objects.New("Thing");
        target.Transform.Position = new(5, 0, 0);
        if (isBox) target.Add<BoxCollider>().Size = new(2);
        else target.Add<SphereCollider>().Radius = 0.4f;
        SceneObject near = CreateShimmer(5 + reach - 0.1f), far = CreateShimmer(5 + reach + 0.1f);
        service.HandleIntersectingShimmers(target);
        _play.Step();
        Assert.True(near == null && far != null);

        static SceneObject CreateShimmer(float x)
        {
            var shimmer = Objects.New("Shimmer");
            shimmer.Transform.Position = new(x, 0, 0);
            shimmer.Add<BoxCollider>().Size = new(1.1f);
            ShimmerTags.Shimmer.Add(shimmer);
            return shimmer;
        }
    }

    [Fact]
    public void Ground_shimmers_rise_from_their_current_height_when_revealed_while_sinking()
    {
        var container = Objects.New("Trails").Add<GroundShimmerManager>();
        container.SetFloorShimmerVisibility(false);
        _play.StepFor(0.4f);
        container.SetFloorShimmerVisibility(true);
        Assert.InRange(container.Transform.Position.Y, -2.9f, -1);
        _play.StepFor(1.1f);
        Assert.Equal(0, container.Transform.Position.Y);
        container.SetFloorShimmerVisibility(false);
        _play.StepFor(1.1f);
        Assert.True(container.Transform.Position.Y <= -3);
    }
}
