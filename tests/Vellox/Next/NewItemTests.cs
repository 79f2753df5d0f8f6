using Kestry.Core;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Saving;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

/// <summary>Adds an item, its gift, its tray, and a room for it, as described in "src/Vellox/README.md".</summary>
public sealed class NewItemTests
{
    private const string ItemID = "Loft_Globe";

    [Fact]
    public void Item_added_as_in_the_guide_comes_from_a_gift_into_its_tray()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Follow("Add an item", ("Attic", "Loft"));
        content.Follow("Add a room to furnish", ("Garret", "Cabin"));
        using var play = new Play();
        // The next gift is filled from the pack that contains the new item. A developer who is following the guide has
        // added other packs before it.
        var packs = Files.At("Configs/ItemPacks").Select(static file => file.ToString());
        int earlierFiles = packs.TakeWhile(static path => !path.StartsWith("loft", StringComparison.Ordinal)).Count();
        SaveManager.Instance.Save("LastUsedPackIndex", 2 + earlierFiles);
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepFor(1);
        var points = CoreServices.Get<IRewardsService>()!.GetCounter("Shimmer")!;
        points.Value = points.Threshold;
        var loft = CoreServices.Get<IInventoryService>()!.GetCollection("Loft");
        // Untouched gifts open automatically.
        play.StepUntil(
            () => loft.Get(ItemID) is { IsNew: true }
                && CoreServices.Get<IShimmerPayoffService>() is { IsPayoffRunning: false },
            seconds: 60);
        play.StepFor(2);

        play.Travel("Cabin");
        play.StepFor(1);
        play.Tap("LoftTab");
        play.StepFor(3);
        var tray = (KUICarousel)CoreServices.Get<ICarouselService>()!.GetCarousel("Loft")!;
        play.Hand.Tap(Play.PointOf(tray.Items.Single(static card => card.Id == ItemID).Object));
        play.StepUntil(IsInRoom);
        play.StepFor(2);

        play.Travel("CrystalLumenhall");
        play.StepFor(1);
        Assert.False(IsInRoom());
        play.Travel("Cabin");
        play.StepUntil(IsInRoom);

        static bool IsInRoom() => Objects.FindActive<EditModeProp>().Any(static prop => prop.Id == ItemID);
    }
}
