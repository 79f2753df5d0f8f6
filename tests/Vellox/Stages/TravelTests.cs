using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.Tagging;
using Kestry.Vellox.Beach;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

[Trait("Length", "Medium")]
public sealed class TravelTests
{
    [Fact]
    public void The_child_travels_from_the_landing_page_to_the_town_to_the_beach_and_back()
    {
        using var play = new Play();
        play.Start();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.Travel("Beach");
        play.Travel("SaltmereBay");
    }

    /// <summary>No place comes that would take the loading screen away.</summary>
    [Theory, InlineData("GO_TO_SLMBEACH_STAGE", "Beach_Stage"), InlineData("GO_TO_SETTINGS", "Settings")]
    public void Whose_way_leads_to_where_she_is_or_to_no_place_is_seen_again(string action, string screen)
    {
        using var play = new Play();
        play.StartIn("Beach");
        Assert.True(Journey.Begin(action, startPosition: null));
        play.StepFor(3);
        play.AwaitScreen(screen);
        Assert.False(Game.IsCovered);
    }

    [Fact]
    public void The_friend_whom_the_child_plays_sails_along()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Garrow");
        play.StepUntil(static () => Stages.Stage.GetActiveCharacter() is not null);
        play.OpenMap();
        play.TapOnMap("Beach");
        play.StepUntil(static () => Objects.Find("LoadingBoat")?.Get<Image>() is { Sprite.Name: "LoadingBoatGarrow" });
        play.Arrive("Beach");
    }

    [Fact]
    public void The_way_to_the_map_is_found_again_after_the_window_got_another_shape()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.OpenMap();
        Display.Main.RenderingSize = new(800, 1200);
        App.ChangeDisplays();
        play.StepFor(0.1f);
        play.TapOnMap("Back");
        play.AwaitScreen("SaltmereBay_Stage");
        play.StepFor(1);
        play.Travel("Beach");
    }

    [Fact]
    public void Who_chooses_where_she_is_on_the_map_is_back_at_once_when_nothing_has_to_load_there()
    {
        using var play = new Play();
        play.StartIn("Beach");
        foreach (var things in Game.Place!.Compositions) Objects.DestroyNow(things.Probe!.Object);
        play.OpenMap();
        play.TapOnMap("Beach");
        play.AwaitScreen("Beach_Stage");
    }

    [Fact]
    public void A_way_to_another_spot_of_the_place_leads_the_friend_there()
    {
        using var play = new Play();
        play.StartIn("Beach");
        play.Tap("Tansy");
        play.StepUntil(static () => CharacterUtilities.ActiveCharacter?.SceneObject is not null);
        var place = Game.Place;
        var spot = new TaggedGameObjectLocator().GetNearest(BeachTags.BeachTownAccessSpawnPoint, default)!.Transform.Position;
        Assert.True(Far() > 5);
        Journey.Begin("GO_TO_SLMBEACH_STAGE", BeachTags.BeachTownAccessSpawnPoint);
        play.StepUntil(() => Far() < 1 && !Game.IsCovered);
        Assert.Same(place, Game.Place);

        float Far() => Vector3.Distance(spot, CharacterUtilities.ActiveCharacter!.SceneObject!.Transform.Position);
    }

    /// <summary>A road leads from the town to each of them, and back.</summary>
    private static IEnumerable<LocationInfo> AroundTheTown => LocationInfo.All.Where(static place => place.ID.Value is not ("SaltmereBay" or "CrystalLumenhall" or "FlightShow"));

    [Fact]
    public void Every_place_has_its_roads_and_each_leads_to_where_it_promises()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        var taken = new HashSet<string>();
        while (Roads().FirstOrDefault(road => taken.Add($"{Game.Place!.Name} to {road.DestinationLocationID}")) is { } road)
        {
            var destination = road.DestinationLocationID.Value;
            Player().Transform.Position = road.Transform.Position;
            play.Arrive(destination);
        }
        var roads = AroundTheTown.SelectMany(static place => (string[])[$"{place.ID} to SaltmereBay", $"SaltmereBay to {place.ID}"]);
        Assert.Equal(roads.Append("SaltmereBay to CrystalLumenhall").Order(), taken.Order());

        static IEnumerable<StageHotspot> Roads() => Objects.FindActive<StageHotspot>().Where(static road => road.Transform.IsChildOf(Game.Place!.Transform))
            .OrderBy(static road => road.DestinationLocationID == ELocationID.CrystalLumenhall);      // out of the hall leads no road, but a door that is touched
    }

    [Fact]
    public void A_finger_leads_over_each_road_there_and_back_and_a_pumpkin_lies_where_it_was_put()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Brisa");
        play.StepUntil(static () => CharacterUtilities.ActiveCharacter?.SceneObject is not null);
        foreach (var place in AroundTheTown.OrderBy(static place => place.ID == ELocationID.Garden))         // where the pumpkin lies
        {
            play.GoStraightTo(place.ID);
            WalkTo("SaltmereBay");
            WalkTo(place.ID);                                // the road begins where the other one ended
        }

        var before = Pumpkin.Position;
        play.Lead(() => before, until: () => Vector3.Distance(CharacterUtilities.ActiveCharacter!.SceneObject!.Transform.Position, before) < 2);
        var way = new AutoplayPointer();
        Assert.True(way.Find(Objects.Find("GardenCenterSpawnPoint")!.Transform.Position));
        play.Hand.Drag(Play.PointOf(Pumpkin.Object), way.ScreenPoint, frames: 20);
        play.Hand.Lift();
        play.StepFor(1);
        var put = Pumpkin.Position;
        Assert.True(Vector3.Distance(put, before) > 0.7f, "the pumpkin is back at its first place");
        WalkTo("SaltmereBay");
        WalkTo("Garden");
        Assert.InRange(Vector3.Distance(Pumpkin.Position, put), 0, 0.1f);

        void WalkTo(string place)
        {
            play.Lead(() => Objects.Find("WaysOut")?.Transform.FindBelow(place)?.Position, until: static () => Game.IsCovered);
            play.Arrive(place);
        }
    }

    private static Transform Pumpkin => Objects.Find("PumpkinHoney2")!.Transform.Child(0);

    /// <summary>Somebody in a place for whom its roads wait.</summary>
    private static SceneObject Player()
    {
        var player = Objects.New("Player", Game.Place!.Transform);
        player.Add<GameObjectTags>().Add(StageTags.PlayerCharacter);
        return player;
    }

    /// <summary>The shortest way lies along the edge of the place.</summary>
    [Theory, InlineData("Beach", -21.2f, 6.4f, -20.4f, -16), InlineData("Garden", -14.2f, -17.6f, 9.3f, -20), InlineData("Garden", -6, -19.6f, 4.6f, -19.6f)]
    public void Who_is_sent_past_a_road_does_not_take_it_unless_she_stops_there(string place, float fromX, float fromZ, float toX, float toZ)
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(static () => CharacterUtilities.ActiveCharacter?.SceneObject is not null);
        play.Travel(place);
        var friend = CharacterUtilities.ActiveNavigator!;
        var road = Objects.FindActive<StageHotspot>().Single();
        foreach (bool stops in (bool[])[false, true])
        {
            friend.SetPosition(new(fromX, 0, fromZ));
            play.StepFor(1);
            friend.SetDestination(new(toX, 0, toZ), overrideControlLock: false);
            play.StepUntil(() => Game.IsCovered || !friend.Agent!.HasPath || stops && Vector3.Distance(friend.Agent.Transform.Position, road.Transform.Position) < road.StartVolume.Range - 0.2f, seconds: 15);
            Assert.False(Game.IsCovered, "she leaves");
            if (stops)
            {
                play.OpenMap();                              // which halts her, too
                play.StepFor(3);
                play.TapOnMap("Back");
                play.AwaitScreen(place + "_Stage");
                play.StepFor(1);
                Assert.False(Game.IsCovered, "the map has her leave");
                friend.SetDestination(road.Transform.Position, overrideControlLock: false);
            }
            else Assert.InRange(Vector3.Distance(friend.Agent!.Transform.Position, new(toX, 0, toZ)), 0, 0.5f);
        }
        play.Arrive("SaltmereBay");
    }

    [Fact]
    public void Whose_last_step_ends_in_a_road_while_the_map_opens_leaves_only_when_she_is_sent_there()
    {
        const float TwoSteps = 0.1f;                         // metres: the finger comes down and is lifted
        using var play = new Play();
        play.StartIn("Garden");
        play.Tap("Tansy");
        play.StepUntil(static () => CharacterUtilities.ActiveCharacter?.SceneObject is not null);
        var friend = CharacterUtilities.ActiveNavigator!;
        var road = Objects.FindActive<StageHotspot>().Single();
        friend.SetPosition(road.Transform.Position + new Vector3(0, 0, 4));
        play.StepFor(1);
        friend.SetDestination(road.Transform.Position, overrideControlLock: false);
        play.StepUntil(() => FromRoad() < TwoSteps, seconds: 5);
        play.OpenMap();
        Assert.True(FromRoad() < 0);
        play.StepFor(2);
        play.TapOnMap("Back");
        play.AwaitScreen("Garden_Stage");
        friend.SetDestination(road.Transform.Position + new Vector3(0, 0, 2), overrideControlLock: false);
        play.StepFor(1);
        Assert.False(Game.IsCovered, "she leaves");
        friend.SetDestination(road.Transform.Position, overrideControlLock: false);
        play.Arrive("SaltmereBay");

        float FromRoad() => Vector3.Distance(friend.Agent!.Transform.Position, road.Transform.Position) - road.StartVolume.Range;
    }

    /// <summary>A tap on its gate would lead her out of it.</summary>
    [Fact]
    public void Who_appears_close_to_a_road_does_not_stand_in_it()
    {
        using var play = new Play();
        play.StartIn("Garden");
        play.Tap("Tansy");
        play.StepUntil(static () => CharacterUtilities.ActiveCharacter is not null);
        var road = Objects.FindActive<StageHotspot>().Single();
        foreach (var chosen in (string[])["Garrow", "Wrenna", "Coralie", "Brisa"])
        {
            CharacterUtilities.ActiveNavigator!.SetPosition(road.Transform.Position + new Vector3(0, 0, road.StartVolume.Range + 0.3f));
            play.Step();
            new Characters.CharacterActivator().ActivateCharacter(chosen);
            play.StepUntil(() => CharacterUtilities.ActiveCharacter?.ID == chosen);
            Assert.InRange(Vector3.Distance(CharacterUtilities.ActiveNavigator!.Agent!.Transform.Position, road.Transform.Position), road.StartVolume.Range, 4);
        }
    }

    [Fact]
    public void Who_is_chosen_in_a_road_leaves_only_when_she_is_sent_there()
    {
        using var play = new Play();
        play.StartIn("Garden");
        play.Tap("Tansy");
        play.StepUntil(static () => CharacterUtilities.ActiveCharacter is not null);
        var friends = CoreServices.Get<ICharactersService>()!;
        var (tansy, road) = (friends.ActiveCharacter!, Objects.FindActive<StageHotspot>().Single().Transform.Position);
        Stages.Stage.SetCharacterPosition(tansy, road + new Vector3(0, 0, 3));
        play.Step(3);
        new Characters.CharacterActivator().ActivateCharacter("Brisa");
        play.StepUntil(() => friends.ActiveCharacter?.ID == "Brisa");
        Stages.Stage.SetCharacterPosition(tansy, road);
        play.StepFor(1);
        friends.ActiveCharacter = tansy;
        play.StepFor(1);
        Assert.False(Game.IsCovered, "she leaves");
        CharacterUtilities.ActiveNavigator!.SetDestination(road + new Vector3(0, 0, 0.5f), overrideControlLock: false);
        play.Arrive("SaltmereBay");
    }

    [Fact]
    public void Who_stands_in_a_road_that_is_closed_leaves_once_it_opens()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        var road = Objects.FindActive<StageHotspot>().First(static road => road.DestinationLocationID == ELocationID.CrystalLumenhall);
        Assert.NotNull(road.Object.InChildren<MarkerTarget>());
        road.ToggleHotspotVisibility(false);
        Assert.Null(road.Object.InChildren<MarkerTarget>()); // nobody is sent there meanwhile
        Player().Transform.Position = road.Transform.Position;
        play.StepFor(2);
        Assert.Equal("SaltmereBay", Game.Place!.Name);
        road.ToggleHotspotVisibility(true);
        play.Arrive("CrystalLumenhall");
    }

    [Fact]
    public void Who_walks_into_a_road_while_the_map_leads_elsewhere_ends_up_at_one_place()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        Assert.True(Journey.Begin(LocationFlowActions.GetFlowAction(ELocationID.Beach), null));
        Assert.False(Journey.Begin(LocationFlowActions.GetFlowAction(ELocationID.SaltmereBay), null));
        play.Arrive("Beach");
        play.StepFor(3);
        Assert.Equal("Beach", Game.Place!.Name);
    }

    [Fact]
    public void Somebody_who_fails_to_say_goodbye_holds_nobody_up()
    {
        using var play = new Play().ExpectErrors();
        play.StartIn("SaltmereBay");
        Game.Place!.Exited += static () => throw new InvalidOperationException("not yet");
        play.Travel("Beach");
        Assert.Contains("not yet", Assert.Single(play.LogErrors));
    }

    [Fact]
    public void A_place_that_cannot_be_read_leaves_nobody_on_the_loading_sea()
    {
        using var play = new Play().ExpectErrors();
        play.StartIn("SaltmereBay");
        FlowManager.Instance.Views["SLMBEACH_STAGE"] = new("SLMBEACH_STAGE", "Torn", null, true, null, true);
        play.OpenMap();
        play.TapOnMap("Beach");
        play.StepUntil(() => play.LogErrors.Count > 0);
        play.AwaitScreen("WorldMap");
        play.StepUntil(() => !Game.IsCovered);
        play.TapOnMap("SaltmereBay");
        play.Arrive("SaltmereBay");
    }

    // ---- The map ----

    [Fact]
    public void Who_chooses_the_place_where_they_are_stays_there_and_the_map_closes()
    {
        using var play = new Play();
        play.StartIn("Beach");
        var here = Game.Place;
        play.OpenMap();
        play.TapOnMap("Beach");
        play.AwaitScreen("Beach_Stage");
        play.StepUntil(() => !Game.IsCovered);
        Assert.Same(here, Game.Place);
        play.Travel("SaltmereBay");                         // nothing of the move is left that could close the next place
        play.StepFor(3);
        Assert.Equal("SaltmereBay_Stage", FlowManager.Instance.CurrentView!.Name);
    }

    [Fact]
    public void Nobody_is_caught_on_the_map_when_the_entry_of_the_place_is_missing()
    {
        using var play = new Play();
        play.StartIn("Beach");
        BeachTags.BeachCenterSpawnPoint.Clear();
        play.OpenMap();
        play.TapOnMap("Beach");
        play.AwaitScreen("Beach_Stage");
        play.Travel("SaltmereBay");
    }

    [Fact]
    public void A_place_that_is_not_built_yet_sleeps_on_the_map_and_the_log_tells_what_it_lacks()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        var way = LocationFlowActions.GetFlowAction(ELocationID.Garden);
        FlowManager.Instance.FlowActions.Remove(way);
        play.OpenMap();
        play.TapOnMap("Garden");
        play.StepFor(1);
        Assert.Equal("WorldMap", FlowManager.Instance.CurrentView!.Name);
        Assert.True(Game.OnMap("Garden").Transform.Find("Closed")!.Object.ActiveInHierarchy);
        Assert.False(Game.OnMap("Beach").Transform.Find("Closed")!.Object.ActiveInHierarchy);
        Assert.True(Game.OnMap("Beach").Transform.Find("News")!.Object.ActiveInHierarchy);
        Assert.False(Game.OnMap("SaltmereBay").Transform.Find("News")!.Object.ActiveInHierarchy);
        Assert.Contains(play.LogLines, line => line.StartsWith("Garden is closed") && line.Contains(way));
        Assert.False(LocationFlowActions.IsOpen(ELocationID.LandingPage));
        Assert.Contains(play.LogLines, static line => line.StartsWith("LandingPage is closed") && line.Contains("LandingPage_Stage"));
    }

    [Fact]
    public void Two_ways_are_marked_from_afar_and_first_the_one_to_something_new()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(static () => CharacterUtilities.ActiveCharacter?.SceneObject is not null);
        var tansy = CharacterUtilities.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;
        tansy.SetPosition(new(9, 0, -13));                   // far away from the palace
        play.StepFor(3);
        Assert.Equal(2, Marked().Length);
        Assert.DoesNotContain("CrystalLumenhall", Marked());
        CoreServices.Get<IInventoryService>()!.GetCollection("Furniture").Get("Furniture_Sofa_01")!.IsNew = true;
        play.StepFor(1);
        Assert.Equal(2, Marked().Length);
        Assert.Contains("CrystalLumenhall", Marked());

        static string[] Marked() =>
            [.. Objects.FindActive<StageHotspotMarker>().Where(static way => way.Object.InChildren<MarkerTarget>() is { OffMarker.MarkerActive: true } or { OnMarker.MarkerActive: true }).Select(static way => way.Name)];
    }

    [Fact]
    public void Back_closes_the_map_but_not_once_a_place_was_chosen()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.OpenMap();
        play.TapOnMap("Back");
        play.AwaitScreen("SaltmereBay_Stage");
        play.Tap("MapButton");
        play.AwaitScreen("WorldMap");
        play.TapOnMap("Beach");
        play.TapOnMap("Back");
        play.Arrive("Beach");
    }

    // ---- What stays ----

    [Fact]
    public void What_the_child_has_moved_is_found_again_after_a_journey_and_after_a_restart()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        var spot = new Vector3(1.5f, 0, -3);
        Ball().Position = spot + new Vector3(0, 0.02f, 0);
        play.StepFor(1);
        play.Travel("Beach");
        play.Travel("SaltmereBay");
        Assert.InRange(Vector3.Distance(Ball().Position, spot), 0, 0.1f);

        spot = new Vector3(-1, 0, -3);
        Ball().Position = spot + new Vector3(0, 0.02f, 0);
        play.StepFor(1);
        play.OpenMap();
        play.Restart();
        play.StartIn("SaltmereBay");
        Assert.InRange(Vector3.Distance(Ball().Position, spot), 0, 0.1f);

        static Transform Ball() => Objects.Find("SquareBall")!.Transform.Child(0);
    }
}
