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
    private readonly Play _play = new();

    public GameTabsTests() => Panel.Allow();

    public void Dispose() => _play.Dispose();

    private void JumpTo(Tag spawnPoint, string location)
    {
        _play.OpenPanel();
        _play.ShowTab("Spawn Points");
        _play.Tap(spawnPoint.Value);
        Assert.False(Panel.IsOpen);
        _play.Step(3);
        _play.Arrive(location);
    }

    private static float DistanceTo(Tag spawnPoint)
    {
        var character = Stages.Stage.GetActiveCharacter()!.SceneObject!.Transform;
        var target = new TaggedGameObjectLocator().GetNearest(spawnPoint, Vector3.Zero)!.Transform;
        return Vector3.Distance(character.Position, target.Position);
    }

    [Fact]
    public void Spawn_point_buttons_work_within_a_stage_between_stages_and_on_the_map()
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        _play.StepFor(1);
        JumpTo(SaltmereBayTags.GardenAccessSpawnPoint, "SaltmereBay");
        Assert.InRange(DistanceTo(SaltmereBayTags.GardenAccessSpawnPoint), 0, 3);
        _play.OpenMap();
        JumpTo(SaltmereBayTags.TownCenterSpawnPoint, "SaltmereBay");
        Assert.InRange(DistanceTo(SaltmereBayTags.TownCenterSpawnPoint), 0, 3);
        _play.OpenMap();
        JumpTo(BeachTags.BeachTownAccessSpawnPoint, "Beach");
        Assert.InRange(DistanceTo(BeachTags.BeachTownAccessSpawnPoint), 0, 3);
        JumpTo(new("CrystalLumenhall"), "CrystalLumenhall");
    }

    [Fact]
    public void Locked_dashboard_does_not_block_the_game_and_can_hide_its_UI()
    {
        _play.Start();
        _play.OpenPanel();
        _play.Tap("LockPanel");
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        Assert.True(Panel.IsOpen);
        // Unlocks the dashboard, but the clicks also reach the game and open the map.
        _play.ClickCorner();
        _play.ShowTab("Marketing");
        _play.Tap("HideUI");
        _play.StepUntil(static () => !IsMapButtonVisible);
        _play.Tap("ShowUI");
        _play.StepUntil(static () => IsMapButtonVisible);
    }

    private static bool IsMapButtonVisible => Play.PointOf(Objects.Find("MapButton")!).Y < Display.Main.RenderingSize.Y;

    [Fact]
    public void Each_spawn_point_has_a_button()
    {
        _play.StartIn("SaltmereBay");
        _play.OpenPanel();
        _play.ShowTab("Spawn Points");
        var tab = Objects.Find("SpawnTab(Clone)")!;
        Assert.Equal(
            [
                "TownCenterSpawnPoint", "FtuxSpawnPoint", "SaltmereBayGazeboSpawnPoint", "BeachAccessSpawnPoint", "GardenAccessSpawnPoint", "NimbrelHeightsAccessSpawnPoint", "CrystalLumenhallPalaceSpawnPoint", "FlightShowSpawnPoint",
                "BeachCenterSpawnPoint", "BeachTownAccessSpawnPoint", "GardenCenterSpawnPoint", "GardenTownAccessSpawnPoint", "NimbrelHeightsCenterSpawnPoint", "NimbrelHeightsTownAccessSpawnPoint", "CrystalLumenhall"
            ], tab.AllInChildren<Button>().Select(static button => button.Object.Name));
    }

    [Fact]
    public void Added_points_earn_a_gift_that_the_player_receives()
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        _play.StepFor(1);
        _play.OpenPanel();
        _play.ShowTab("Progression");
        int before = Objects.FindActive<Shimmer>().Length;
        _play.Tap("SpawnShimmer");
        _play.StepUntil(() => Objects.FindActive<Shimmer>().Length >= before + 6);

        Assert.Equal("0/20", Read("Value"));
        _play.Tap("AddPoints");
        Assert.Equal("0/20", Read("Value"));
        var (reward, items) = CoreServices.Get<IRewardsService>()!.EarnedRewardsToItems.Single();
        Assert.Equal($"[{reward}] {items[0].ID}", Read(items[0].ID!));
        _play.Tap("ClosePanel");
        // A gift opens by itself if it is not tapped.
        _play.StepUntil(() => GiftsProvider.IsOwned(items[0]), seconds: 30);

        static string Read(string name) => Objects.Find("ProgressionTab(Clone)")!.Transform.FindBelow(name)!.Get<Text>()!.Value;
    }
}
