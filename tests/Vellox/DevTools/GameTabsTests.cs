using Kestry.Core;
using Kestry.Rewards;
using Kestry.Tagging;
using Kestry.Vellox.Beach;
using Kestry.Vellox.DevTools;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Rewards;
using Kestry.Vellox.SaltmereBay;

namespace Kestry.Vellox.Tests.DevTools;

public sealed class GameTabsTests : IDisposable
{
    private readonly Play play = new();

    public GameTabsTests() => Panel.Allow();

    public void Dispose() => play.Dispose();

    private void Jump(Tag entry, string place)
    {
        play.OpenPanel();
        play.ShowTab("Spawn Points");
        play.Tap(entry.Value);
        Assert.False(Panel.IsOpen);
        play.Step(3);
        play.Arrive(place);
    }

    private static float DistanceTo(Tag entry) => Vector3.Distance(Stages.Stage.GetActiveCharacter()!.SceneObject!.Transform.Position, new TaggedGameObjectLocator().GetNearest(entry, Vector3.Zero)!.Transform.Position);

    [Fact]
    public void One_jumps_to_entries_of_this_place_and_of_others_also_from_the_map()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepFor(1);
        Jump(SaltmereBayTags.GardenAccessSpawnPoint, "SaltmereBay");
        Assert.InRange(DistanceTo(SaltmereBayTags.GardenAccessSpawnPoint), 0, 3);
        play.OpenMap();
        Jump(SaltmereBayTags.TownCenterSpawnPoint, "SaltmereBay");
        Assert.InRange(DistanceTo(SaltmereBayTags.TownCenterSpawnPoint), 0, 3);
        play.OpenMap();
        Jump(BeachTags.BeachTownAccessSpawnPoint, "Beach");
        Assert.InRange(DistanceTo(BeachTags.BeachTownAccessSpawnPoint), 0, 3);
        Jump(new("CrystalLumenhall"), "CrystalLumenhall");
    }

    [Fact]
    public void The_game_is_played_under_a_locked_panel_and_shows_nothing_but_itself_on_wish()
    {
        play.Start();
        play.OpenPanel();
        play.Tap("LockPanel");
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        Assert.True(Panel.IsOpen);
        play.ClickCorner();                                  // which opens the map, too
        play.ShowTab("Marketing");
        play.Tap("HideUI");
        play.StepUntil(static () => !IsMapButtonSeen);
        play.Tap("ShowUI");
        play.StepUntil(static () => IsMapButtonSeen);
    }

    private static bool IsMapButtonSeen => Play.PointOf(Objects.Find("MapButton")!).Y < Display.Main.RenderingSize.Y;

    [Fact]
    public void Each_entry_of_each_place_has_its_button()
    {
        play.StartIn("SaltmereBay");
        play.OpenPanel();
        play.ShowTab("Spawn Points");
        var tab = Objects.Find("SpawnTab(Clone)")!;
        Assert.Equal(
            [
                "TownCenterSpawnPoint", "FtuxSpawnPoint", "SaltmereBayGazeboSpawnPoint", "BeachAccessSpawnPoint", "GardenAccessSpawnPoint", "NimbrelHeightsAccessSpawnPoint", "CrystalLumenhallPalaceSpawnPoint", "FlightShowSpawnPoint",
                "BeachCenterSpawnPoint", "BeachTownAccessSpawnPoint", "GardenCenterSpawnPoint", "GardenTownAccessSpawnPoint", "NimbrelHeightsCenterSpawnPoint", "NimbrelHeightsTownAccessSpawnPoint", "CrystalLumenhall"
            ], tab.AllInChildren<Button>().Select(static button => button.Object.Name));
    }

    [Fact]
    public void Points_bring_a_gift_that_the_child_really_gets()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepFor(1);
        play.OpenPanel();
        play.ShowTab("Progression");
        int lying = Objects.FindActive<Shimmer>().Length;
        play.Tap("SpawnShimmer");
        play.StepUntil(() => Objects.FindActive<Shimmer>().Length >= lying + 6);

        Assert.Equal("0/20", Read("Value"));
        play.Tap("AddPoints");
        Assert.Equal("0/20", Read("Value"));
        var (reward, items) = CoreServices.Get<IRewardsService>()!.EarnedRewardsToItems.Single();
        Assert.Equal($"[{reward}] {items[0].ID}", Read(items[0].ID!));
        play.Tap("ClosePanel");
        play.StepUntil(() => GiftsProvider.IsOwned(items[0]), seconds: 30);     // a gift that nobody taps opens by itself

        static string Read(string name) => Objects.Find("ProgressionTab(Clone)")!.Transform.FindBelow(name)!.Get<Text>()!.Value;
    }
}
