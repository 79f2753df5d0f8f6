using Kestry.Core;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Saving;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

/// <summary>Whoever follows "src/Vellox/README.md" has another thing, the gift that brings it, the tray in which it lies, and another room to put it into.</summary>
public sealed class NextRoomTests
{
    private const string Thing = "Loft_Globe";

    [Fact]
    public void A_thing_comes_out_of_a_gift_into_its_tray_and_stays_in_the_room_into_which_it_is_put()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Follow("A new thing", ("Attic", "Loft"));
        content.Follow("A room to furnish", ("Garret", "Cabin"));
        using var play = new Play();
        SaveManager.Instance.Save("LastUsedPackIndex", 3);   // its pack is the next one
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepFor(1);
        var points = CoreServices.Get<IRewardsService>()!.GetCounter("Shimmer")!;
        points.Value = points.Threshold;
        var loft = CoreServices.Get<IInventoryService>()!.GetCollection("Loft");
        play.StepUntil(() => loft.Get(Thing) is { IsNew: true } && CoreServices.Get<IShimmerPayoffService>() is { IsPayoffRunning: false }, seconds: 60);      // a gift that nobody taps opens by itself
        play.StepFor(2);

        play.Travel("Cabin");
        play.StepFor(1);
        play.Tap("LoftTab");
        play.StepFor(3);
        play.Hand.Tap(Play.PointOf(((KUICarousel)CoreServices.Get<ICarouselService>()!.GetCarousel("Loft")!).Items.Single(static card => card.Id == Thing).Object));
        play.StepUntil(IsThere);
        play.StepFor(2);

        play.Travel("CrystalLumenhall");
        play.StepFor(1);
        Assert.False(IsThere());
        play.Travel("Cabin");
        play.StepUntil(IsThere);

        static bool IsThere() => Objects.FindActive<EditModeProp>().Any(static thing => thing.Id == Thing);
    }
}
