using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.Vellox.Beach;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Stages;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Tests;

[Trait("Process", "3")]
public sealed class TravelTests
{
    [Fact]
    public void Player_can_travel_from_the_landing_page_to_the_town_and_the_beach()
    {
        using var play = new Play();
        play.Start();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.Travel("Beach");
        play.Travel("SaltmereBay");
    }

    [Fact]
    public void Looping_sounds_are_paused_on_the_map_but_not_after_the_journey()
    {
        using var play = new Play();
        play.StartIn("Beach");
        play.OpenMap();
        Assert.True(AudioPause.IsPaused(Sounds.Loops));
        play.TapOnMap("Garden");
        play.Arrive("Garden");
        Assert.False(AudioPause.IsPaused(Sounds.Loops));
    }

    /// <summary>Normally, the loading screen is hidden by the stage that has been loaded.</summary>
    [Theory, InlineData("GO_TO_SLMBEACH_STAGE", "Beach_Stage"), InlineData("GO_TO_SETTINGS", "Settings")]
    public void Loading_screen_is_hidden_after_a_journey_that_loads_no_stage(string action, string view)
    {
        using var play = new Play();
        play.StartIn("Beach");
        Assert.True(Journey.Begin(action, startPosition: null));
        play.StepFor(3);
        play.AwaitView(view);
        Assert.False(Game.IsCovered);
    }

    [Fact]
    public void Loading_screen_shows_the_active_character()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Garrow");
        play.OpenMap();
        play.TapOnMap("Beach");
        play.StepUntil(static () => Objects.Find("LoadingBoat")?.Get<Image>() is { Sprite.Name: "LoadingBoatGarrow" });
        play.Arrive("Beach");
    }

    [Fact]
    public void Map_works_after_the_window_has_been_resized()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.OpenMap();
        Display.Main.RenderingSize = new(800, 1200);
        App.ChangeDisplays();
        play.StepFor(0.1f);
        play.TapOnMap("Back");
        play.AwaitView("SaltmereBay_Stage");
        play.StepFor(1);
        play.Travel("Beach");
    }

    [Fact]
    public void Choosing_the_current_stage_closes_the_map_when_nothing_has_to_be_loaded()
    {
        using var play = new Play();
        play.StartIn("Beach");
        foreach (var composition in Game.ActiveStage!.Compositions) Objects.DestroyNow(composition.Probe!.Object);
        play.OpenMap();
        play.TapOnMap("Beach");
        play.AwaitView("Beach_Stage");
    }

    [Fact]
    public void Journey_within_the_stage_moves_the_character_to_the_spawn_point()
    {
        using var play = new Play();
        play.StartIn("Beach", "Tansy");
        var stage = Game.ActiveStage;
        var locator = new TaggedGameObjectLocator();
        var spawnPoint = locator.GetNearest(BeachTags.BeachTownAccessSpawnPoint, default)!.Transform.Position;
        Assert.True(GetDistance() > 5);
        Journey.Begin("GO_TO_SLMBEACH_STAGE", BeachTags.BeachTownAccessSpawnPoint);
        play.StepUntil(() => GetDistance() < 1 && !Game.IsCovered);
        Assert.Same(stage, Game.ActiveStage);

        float GetDistance() => Vector3.Distance(spawnPoint, CharacterPosition);
    }

    private static Vector3 CharacterPosition => CharacterUtilities.ActiveCharacter!.SceneObject!.Transform.Position;

    /// <summary>The stages that are connected to the town by exits in both directions.</summary>
    private static IEnumerable<LocationInfo> StagesAroundTown => LocationInfo.All.Where(static location =>
        location.ID.Value is not ("SaltmereBay" or "CrystalLumenhall" or "FlightShow"));

    [Fact]
    public void Every_exit_leads_to_its_destination()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        var usedExits = new HashSet<string>();
        while (FindUnusedExit() is { } exit)
        {
            var destination = exit.DestinationLocationID.Value;
            CreatePlayer().Transform.Position = exit.Transform.Position;
            play.Arrive(destination);
        }
        var expectedExits = StagesAroundTown.SelectMany(static location =>
            (string[])[$"{location.ID} to SaltmereBay", $"SaltmereBay to {location.ID}"]);
        Assert.Equal(expectedExits.Append("SaltmereBay to CrystalLumenhall").Order(), usedExits.Order());

        StageHotspot? FindUnusedExit() => GetExits().FirstOrDefault(exit =>
            usedExits.Add($"{Game.ActiveStage!.Name} to {exit.DestinationLocationID}"));

        // Crystal Lumenhall is last, because the test cannot continue from there: players leave it through a door that
        // they touch, and not through an exit.
        static IEnumerable<StageHotspot> GetExits() => Objects.FindActive<StageHotspot>()
            .Where(static exit => exit.Transform.IsChildOf(Game.ActiveStage!.Transform))
            .OrderBy(static exit => exit.DestinationLocationID == ELocationID.CrystalLumenhall);
    }

    [Fact]
    public void All_exits_can_be_used_by_touch_and_a_moved_pumpkin_keeps_its_position()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Brisa");
        // The garden is last, because the test continues there with the pumpkin.
        foreach (var location in StagesAroundTown.OrderBy(static location => location.ID == ELocationID.Garden))
        {
            play.EnterDirectly(location.ID);
            WalkTo("SaltmereBay");
            WalkTo(location.ID);                            // through the exit where the character has just arrived
        }

        var oldPosition = Pumpkin.Position;
        play.LeadCharacter(() => oldPosition, until: () => Vector3.Distance(CharacterPosition, oldPosition) < 2);
        var pointer = new AutoplayPointer();
        Assert.True(pointer.Find(Objects.Find("GardenCenterSpawnPoint")!.Transform.Position));
        play.Hand.Drag(Play.PointOf(Pumpkin.Object), pointer.ScreenPoint, frames: 20);
        play.Hand.Lift();
        play.StepFor(1);
        var newPosition = Pumpkin.Position;
        Assert.True(Vector3.Distance(newPosition, oldPosition) > 0.7f, "the pumpkin was not moved, or has returned to its initial position");
        WalkTo("SaltmereBay");
        WalkTo("Garden");
        Assert.InRange(Vector3.Distance(Pumpkin.Position, newPosition), 0, 0.1f);

        void WalkTo(string stageName)
        {
            play.LeadCharacter(
                () => Objects.Find("WaysOut")?.Transform.FindBelow(stageName)?.Position,
                until: static () => Game.IsCovered);
            play.Arrive(stageName);
        }
    }

    private static Transform Pumpkin => Objects.Find("PumpkinHoney2")!.Transform.Child(0);

    /// <summary>Creates an object that the exits of the stage regard as the player character.</summary>
    private static SceneObject CreatePlayer()
    {
        var player = Objects.New("Player", Game.ActiveStage!.Transform);
        player.Add<GameObjectTags>().Add(StageTags.PlayerCharacter);
        return player;
    }

    /// <summary>The shortest path between these positions leads through an exit.</summary>
    [Theory, InlineData("Beach", -21.2f, 6.4f, -20.4f, -16), InlineData("Garden", -14.2f, -17.6f, 9.3f, -20), InlineData("Garden", -6, -19.6f, 4.6f, -19.6f)]
    public void Exit_ignores_a_passing_character_until_the_player_sends_it_there(
        string stageName, float fromX, float fromZ, float toX, float toZ)
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        play.Travel(stageName);
        var navigator = CharacterUtilities.ActiveNavigator!;
        var exit = Objects.FindActive<StageHotspot>().Single();
        foreach (bool stopsInExit in (bool[])[false, true])
        {
            navigator.SetPosition(new(fromX, 0, fromZ));
            play.StepFor(1);
            // A quest giver beside the path would stop the character.
            foreach (var hotspot in Objects.FindActive<Hotspots.Hotspot>())
                if (hotspot is not StageHotspot) hotspot.Object.SetActive(false);
            navigator.SetDestination(new(toX, 0, toZ), overrideControlLock: false);
            play.StepUntil(
                () => Game.IsCovered || !navigator.Agent!.HasPath || stopsInExit && IsInExit(),
                seconds: 15);
            Assert.False(Game.IsCovered, "the character left the stage");
            if (stopsInExit)
            {
                play.OpenMap();                             // also stops the character
                play.StepFor(3);
                play.TapOnMap("Back");
                play.AwaitView(stageName + "_Stage");
                play.StepFor(1);
                Assert.False(Game.IsCovered, "the character left the stage when the map was closed");
                navigator.SetDestination(exit.Transform.Position, overrideControlLock: false);
            }
            else Assert.InRange(Vector3.Distance(navigator.Agent!.Transform.Position, new(toX, 0, toZ)), 0, 0.5f);
        }
        play.Arrive("SaltmereBay");

        bool IsInExit()
        {
            float distance = Vector3.Distance(navigator.Agent!.Transform.Position, exit.Transform.Position);
            return distance < exit.StartVolume.Range - 0.2f;
        }
    }

    [Fact]
    public void Held_touch_leads_the_character_past_an_exit_and_leaves_the_stage_only_if_it_points_there()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Brisa");
        var character = CharacterUtilities.ActiveNavigator!.Agent!.Transform;
        var exits = Objects.FindActive<StageHotspot>();
        var exit = exits.Single(static exit => exit.DestinationLocationID == ELocationID.NimbrelHeights);
        var (start, goal) = (new Vector3(9, 0, 14), new Vector3(16.5f, 0, 13));
        CharacterUtilities.ActiveNavigator.SetPosition(start);
        play.StepFor(1);
        float nearest = float.PositiveInfinity;
        play.LeadCharacter(() => goal, until: () =>
        {
            nearest = Math.Min(nearest, Vector3.Distance(character.Position, exit.Transform.Position));
            return Game.IsCovered || Vector3.Distance(character.Position, goal) < 1;
        });
        Assert.InRange(nearest, 0, exit.StartVolume.Range);
        Assert.False(Game.IsCovered, "the character left the stage");

        play.LeadCharacter(() => exit.Transform.Position, until: static () => Game.IsCovered);
        play.Arrive("NimbrelHeights");
    }

    /// <summary>
    /// The ground in an exit reaches further back than that beside it, so it is often the nearest to a touched flower
    /// or lawn behind a fence. Near a wall or a grandstand, the character keeps some distance, which can bring it
    /// nearer to an exit.
    /// </summary>
    [Theory]
    [InlineData("SaltmereBay", 3.3f, 15.1f, 0.9f, 16.7f), InlineData("SaltmereBay", -10.4f, -15.9f, -13.3f, -13.5f)]
    [InlineData("SaltmereBay", -18, 16, -20.2f, 21.6f), InlineData("SaltmereBay", -15, 16, -11.5f, 22)]
    [InlineData("SaltmereBay", -3, 16, -5.4f, 23.5f), InlineData("SaltmereBay", 3, 16, 6.3f, 23.4f), InlineData("SaltmereBay", 15, -20, 16, -6)]
    [InlineData("Beach", -21, -14, -26.5f, -6.5f), InlineData("Garden", -3, -19.6f, 2.2f, -17.3f), InlineData("NimbrelHeights", -18, -14, -19.5f, -8.9f)]
    public void Tap_beside_an_exit_does_not_lead_into_it(string stageName, float standX, float standZ, float x, float z)
    {
        using var play = new Play();
        play.StartIn(stageName, "Tansy");
        StandAt(play, new(standX, 0, standZ));
        play.Hand.Tap(Camera.Main!.WorldToScreen(new(x, 0, z)).XY());
        play.StepFor(4);
        Assert.Equal((stageName, false), (Game.ActiveStage!.Name, Game.IsCovered));
        var position = CharacterUtilities.ActiveNavigator!.Agent!.Transform.Position;
        Assert.All(Objects.FindActive<StageHotspot>(), exit =>
            Assert.True(Vector3.Distance(exit.Transform.Position, position) > exit.StartVolume.Range));
    }

    /// <summary>Taps the gate or the stairs of an exit, or what is visible through the gate.</summary>
    [Theory]
    [InlineData("SaltmereBay", "Garden", -15, 15, -17.7f, 2, 18.2f), InlineData("SaltmereBay", "Garden", -15, 16, -16, 0, 23), InlineData("SaltmereBay", "CrystalLumenhall", 0, 14, 2.4f, 1.5f, 17)]
    [InlineData("SaltmereBay", "NimbrelHeights", 15, 13, 14.2f, 1.4f, 15.5f), InlineData("SaltmereBay", "Beach", 18, -14, 18.6f, 2, -11.2f)]
    [InlineData("SaltmereBay", "CrystalLumenhall", 0, 13, 0, 0, 19.5f), InlineData("SaltmereBay", "Beach", 16, -11, 20, 0, -9.8f)]         // the path behind the gate
    [InlineData("Beach", "SaltmereBay", -18, -8, -20.5f, 0, -5.8f)]         // just before the ground in the exit
    [InlineData("Beach", "SaltmereBay", -18, -8, -24.4f, 0, -2.2f), InlineData("Garden", "SaltmereBay", 0, -17, 1.2f, 0.8f, -20.5f), InlineData("NimbrelHeights", "SaltmereBay", -15, -12, -20.6f, 0, -12)]
    public void Tap_on_the_gate_of_an_exit_leads_into_it(
        string stageName, string destination, float standX, float standZ, float x, float y, float z)
    {
        using var play = new Play();
        play.StartIn(stageName, "Tansy");
        StandAt(play, new(standX, 0, standZ));
        play.Hand.Tap(Camera.Main!.WorldToScreen(new(x, y, z)).XY());
        play.Arrive(destination);
    }

    /// <summary>The character soon hides the ground in the exit. It used to stop there and laugh at each tap.</summary>
    /// <param name="pause">Seconds between two taps, which is too long for a series.</param>
    [Theory, InlineData(0, 18, 1), InlineData(-16, 19, 0.6f)]
    public void Slow_taps_on_the_same_exit_lead_into_it(float x, float z, float pause)
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        StandAt(play, new(x, 0, z - 4.5f));
        for (int taps = 0; taps < 4 && !Game.IsCovered; taps++)
        {
            play.Hand.Tap(Camera.Main!.WorldToScreen(new(x, 0, z)).XY());
            play.StepFor(pause);
        }
        Assert.True(Game.IsCovered);
    }

    [Fact]
    public void Character_that_is_tapped_on_its_way_to_an_exit_stops_before_it()
    {
        var exit = new Vector3(0, 0, 18);
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        StandAt(play, exit - new Vector3(0, 0, 4.5f));
        play.Hand.Tap(Camera.Main!.WorldToScreen(exit).XY());
        play.StepUntil(() => Vector3.Distance(CharacterPosition, exit) < 3);
        play.Hand.Tap(Camera.Main.WorldToScreen(CharacterPosition + new Vector3(0, 0.6f, 0)).XY());
        play.StepFor(3);
        Assert.False(Game.IsCovered);
    }

    /// <summary>At this position, the town has the gate to the garden.</summary>
    [Fact]
    public void Exits_of_the_last_location_have_no_effect_on_taps()
    {
        var lawn = new Vector3(-14.3f, 0, 18.4f);
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        play.Travel("Garden");
        StandAt(play, new(-14, 0, 15.5f));
        play.Hand.Tap(Camera.Main!.WorldToScreen(lawn).XY());
        play.StepFor(4);
        Assert.InRange(Vector3.Distance(lawn, CharacterUtilities.ActiveNavigator!.Agent!.Transform.Position), 0, 0.5f);
    }

    /// <summary>
    /// The ground behind a gate or beside the stairs can be reached, so the player means this ground.
    /// </summary>
    /// <param name="screenX">Where the finger touches the screen at last, as fractions of its size.</param>
    [Theory]
    [InlineData("Beach", -17.4f, -7.6f, false, 0.35f, 0.74f), InlineData("SaltmereBay", 15.4f, 13.2f, false, 0.45f, 0.62f), InlineData("SaltmereBay", 15.4f, 13.2f, false, 0.2f, 0.72f)]
    [InlineData("Beach", -20, 0, true, 0.5f, 0.1f), InlineData("SaltmereBay", -5, 12.5f, true, 0.8f, 0.55f)]
    public void Touch_behind_a_gate_leads_past_the_exit(
        string stageName, float standX, float standZ, bool isHeld, float screenX, float screenY)
    {
        using var play = new Play();
        play.StartIn(stageName, "Tansy");
        StandAt(play, new(standX, 0, standZ));
        Vector2 size = Display.Main.RenderingSize, end = new Vector2(screenX, screenY) * size;
        if (isHeld) play.Hand.Drag(new Vector2(0.5f, 0.3f) * size, end, frames: 40);
        else play.Hand.Press(end);
        play.StepFor(isHeld ? 3.5f : 0.1f);
        play.Hand.Lift();
        play.StepFor(5);
        Assert.Equal((stageName, false), (Game.ActiveStage!.Name, Game.IsCovered));
    }

    private static void StandAt(Play play, Vector3 position)
    {
        // An NPC could receive the tap.
        foreach (var npc in Objects.FindActive<Trotlings.Proxies.TrotlingProxy>()) Objects.Destroy(npc.Object);
        var character = CharacterUtilities.ActiveCharacter!;
        Stages.Stage.SetCharacterPosition(character, position);
        play.StepFor(0.5f);
        Stages.Stage.SnapToVirtualCamera(character);
        play.StepFor(1);
    }

    [Fact]
    public void Exit_ignores_a_character_that_enters_it_while_the_map_opens()
    {
        const float TapDistance = 0.1f;                     // metres that the character walks during a tap
        using var play = new Play();
        play.StartIn("Garden", "Tansy");
        var navigator = CharacterUtilities.ActiveNavigator!;
        var exit = Objects.FindActive<StageHotspot>().Single();
        navigator.SetPosition(exit.Transform.Position + new Vector3(0, 0, 4));
        play.StepFor(1);
        navigator.SetDestination(exit.Transform.Position, overrideControlLock: false);
        play.StepUntil(() => GetDistanceFromExit() < TapDistance, seconds: 5);
        play.OpenMap();
        Assert.True(GetDistanceFromExit() < 0);
        play.StepFor(2);
        play.TapOnMap("Back");
        play.AwaitView("Garden_Stage");
        navigator.SetDestination(exit.Transform.Position + new Vector3(0, 0, 2), overrideControlLock: false);
        play.StepFor(1);
        Assert.False(Game.IsCovered, "the character left the stage");
        navigator.SetDestination(exit.Transform.Position, overrideControlLock: false);
        play.Arrive("SaltmereBay");

        float GetDistanceFromExit() =>
            Vector3.Distance(navigator.Agent!.Transform.Position, exit.Transform.Position) - exit.StartVolume.Range;
    }

    /// <summary>
    /// If a new character appeared inside an exit, a tap on the exit's gate would only move it out of the exit, and not
    /// leave the stage.
    /// </summary>
    [Fact]
    public void New_characters_do_not_appear_inside_an_exit()
    {
        using var play = new Play();
        play.StartIn("Garden", "Tansy");
        var exit = Objects.FindActive<StageHotspot>().Single();
        foreach (var chosen in (string[])["Garrow", "Wrenna", "Coralie", "Brisa"])
        {
            var besideExit = exit.Transform.Position + new Vector3(0, 0, exit.StartVolume.Range + 0.3f);
            CharacterUtilities.ActiveNavigator!.SetPosition(besideExit);
            play.Step();
            new Characters.CharacterActivator().ActivateCharacter(chosen);
            play.StepUntil(() => CharacterUtilities.ActiveCharacter?.ID == chosen);
            var position = CharacterUtilities.ActiveNavigator!.Agent!.Transform.Position;
            Assert.InRange(Vector3.Distance(position, exit.Transform.Position), exit.StartVolume.Range, 4);
        }
    }

    [Fact]
    public void Exit_ignores_a_character_that_is_selected_while_standing_inside_it()
    {
        using var play = new Play();
        play.StartIn("Garden", "Tansy");
        var characters = CoreServices.Get<ICharactersService>()!;
        var tansy = characters.ActiveCharacter!;
        var exit = Objects.FindActive<StageHotspot>().Single().Transform.Position;
        Stages.Stage.SetCharacterPosition(tansy, exit + new Vector3(0, 0, 3));
        play.Step(3);
        new Characters.CharacterActivator().ActivateCharacter("Brisa");
        play.StepUntil(() => characters.ActiveCharacter?.ID == "Brisa");
        Stages.Stage.SetCharacterPosition(tansy, exit);
        play.StepFor(1);
        characters.ActiveCharacter = tansy;
        play.StepFor(1);
        Assert.False(Game.IsCovered, "the character left the stage");
        CharacterUtilities.ActiveNavigator!.SetDestination(exit + new Vector3(0, 0, 0.5f), overrideControlLock: false);
        play.Arrive("SaltmereBay");
    }

    [Fact]
    public void Exit_that_reappears_around_the_character_leads_to_its_destination_after_the_next_tap()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        var navigator = CharacterUtilities.ActiveNavigator!;
        var exits = Objects.FindActive<StageHotspot>();
        var exit = exits.First(static exit => exit.DestinationLocationID == ELocationID.CrystalLumenhall);
        Assert.NotNull(exit.Object.InChildren<MarkerTarget>());
        exit.ToggleHotspotVisibility(false);
        Assert.Null(exit.Object.InChildren<MarkerTarget>()); // no marker leads to a hidden exit
        navigator.SetPosition(exit.Transform.Position + new Vector3(0, 0, -2));
        navigator.SetDestination(exit.Transform.Position, overrideControlLock: false);
        play.StepFor(3);
        exit.ToggleHotspotVisibility(true);
        play.StepFor(1);
        Assert.Equal(("SaltmereBay", false), (Game.ActiveStage!.Name, Game.IsCovered));
        navigator.SetDestination(exit.Transform.Position, overrideControlLock: false);
        play.Arrive("CrystalLumenhall");
    }

    /// <summary>The player only wanted to pass the NPC that gives the mission.</summary>
    [Fact]
    public void Exit_stays_open_if_a_mission_begins_on_the_way_there()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        var navigator = CharacterUtilities.ActiveNavigator!;
        var exits = Objects.FindActive<StageHotspot>();
        var goal = exits.Single(static exit => exit.DestinationLocationID == ELocationID.CrystalLumenhall);
        navigator.SetDestination(goal.Transform.Position, overrideControlLock: false);
        play.StepFor(0.5f);
        CharacterUtilities.SetCharacterControlsLocked(true, this, stopCharacter: true);         // the NPC speaks
        ((AdventureStage)Game.ActiveStage!).HideStageHotspots();
        CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: false);
        play.StepFor(1);
        Assert.Equal([goal], exits.Where(static exit => exit.Object.InChildren<MarkerTarget>() is not null));
        navigator.SetDestination(goal.Transform.Position, overrideControlLock: false);
        play.Arrive("CrystalLumenhall");
    }

    [Fact]
    public void Journey_does_not_start_while_another_one_is_in_progress()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        Assert.True(Journey.Begin(LocationFlowActions.GetFlowAction(ELocationID.Beach), null));
        Assert.False(Journey.Begin(LocationFlowActions.GetFlowAction(ELocationID.SaltmereBay), null));
        Assert.False(Journey.Begin(LocationFlowActions.GetFlowAction(ELocationID.CrystalLumenhall), null));
        play.Arrive("Beach");
        play.StepFor(3);
        Assert.Equal("Beach", Game.ActiveStage!.Name);
    }

    [Fact]
    public void Game_starts_as_soon_as_another_loading_screen_has_disappeared()
    {
        using var play = new Play();
        play.Start();
        play.Tap("Play");
        var screens = CoreServices.Get<ILoadingScreensService>()!;
        screens.ShowScreen();
        play.StepFor(3);
        screens.HideScreen();
        play.Arrive("SaltmereBay");
    }

    [Fact]
    public void Destination_can_be_chosen_again_after_a_loading_screen_has_prevented_the_journey()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.OpenMap();
        var screens = CoreServices.Get<ILoadingScreensService>()!;
        screens.ShowScreen();
        // A tap that was accepted just before the loading screen appeared.
        Game.OnMap("Beach").Get<WorldMapButton>()!.OnButtonPressed();
        play.StepFor(1);
        screens.HideScreen();
        play.StepUntil(static () => !Game.IsCovered);
        play.TapOnMap("Beach");
        play.Arrive("Beach");
    }

    [Fact]
    public void Exception_in_an_Exited_handler_does_not_stop_the_journey()
    {
        using var play = new Play().ExpectErrors();
        play.StartIn("SaltmereBay");
        Game.ActiveStage!.Exited += static () => throw new InvalidOperationException("not yet");
        play.Travel("Beach");
        Assert.Contains("not yet", Assert.Single(play.LogErrors));
    }

    [Fact]
    public void Loading_screen_is_hidden_when_the_stage_cannot_be_loaded()
    {
        using var play = new Play().ExpectErrors();
        play.StartIn("SaltmereBay");
        FlowManager.Instance.Views["SLMBEACH_STAGE"] = new("SLMBEACH_STAGE", "Torn", null, true, null, true);
        play.OpenMap();
        play.TapOnMap("Beach");
        play.StepUntil(() => play.LogErrors.Count > 0);
        play.AwaitView("WorldMap");
        play.StepUntil(() => !Game.IsCovered);
        play.TapOnMap("SaltmereBay");
        play.Arrive("SaltmereBay");
    }

    // ---- The map ----

    [Fact]
    public void Choosing_the_current_stage_closes_the_map()
    {
        using var play = new Play();
        play.StartIn("Beach");
        var stage = Game.ActiveStage;
        play.OpenMap();
        play.TapOnMap("Beach");
        play.AwaitView("Beach_Stage");
        play.StepUntil(() => !Game.IsCovered);
        Assert.Same(stage, Game.ActiveStage);
        play.Travel("SaltmereBay");                         // no handler is left that would close the next stage
        play.StepFor(3);
        Assert.Equal("SaltmereBay_Stage", FlowManager.Instance.CurrentView!.Name);
    }

    /// <summary>
    /// Otherwise, the age gate or the question whether to quit would open over the map while the journey closes the
    /// map.
    /// </summary>
    [Theory, InlineData("Beach", "Gear"), InlineData("Beach", "Stop"), InlineData("SaltmereBay", "Gear")]
    public void Map_only_obeys_the_finger_that_is_lifted_first(string place, string button)
    {
        using var play = new Play();
        play.StartIn("Beach");
        foreach (bool isPlaceFirst in (bool[])[false, true])
        {
            play.OpenMap();
            play.StepFor(1);                                // until both players have seen the map
            Input.Devices.Touches[0] = Play.PointOf(Game.OnMap(isPlaceFirst ? place : button));
            Input.Devices.Touches[1] = Play.PointOf(Game.OnMap(isPlaceFirst ? button : place));
            play.Step(20);
            Input.Devices.EndTouch(0);
            play.Step(4);
            play.Hand.Lift();
            if (isPlaceFirst) continue;
            play.AwaitView(button == "Gear" ? "AgeGate" : "QuitPrompt");
            play.Hand.PressKey(Key.Escape);
            play.AwaitView("WorldMap");
            play.TapOnMap("Back");
            play.AwaitView("Beach_Stage");
            play.StepFor(1);
        }
        play.StepFor(1);
        play.Arrive(place);
    }

    /// <summary>A character that stopped right in front of a seat would receive the taps on this seat.</summary>
    [Fact]
    public void Character_sits_down_after_the_map_was_opened_on_its_last_steps_to_a_seat()
    {
        using var play = new Play();
        play.StartIn("Garden", "Tansy");
        var navigator = CharacterUtilities.ActiveNavigator!;
        var bench = Objects.Find("Bench1")!.Transform.Child(0).Object;
        StandAt(play, bench.Transform.Position + new Vector3(0.5f, 0, -3.7f));
        play.Hand.Tap(Play.PointOf(bench));
        play.StepUntil(() => navigator.Agent!.RemainingDistance < 0.8f);
        play.OpenMap();
        Assert.False(navigator.IsOnAnchor);
        play.TapOnMap("Back");
        play.AwaitView("Garden_Stage");
        play.StepUntil(() => navigator.IsOnAnchor, seconds: 2);
    }

    [Fact]
    public void Character_that_gets_up_starts_the_minigame_to_which_it_is_sent()
    {
        using var play = new Play();
        SitInTown(play);
        Game.SendCharacter(Objects.FindActive<Minigames.MinigameHotspot>().Single().Transform.Position);
        play.AwaitView("FlightShow");
    }

    /// <summary>The character used to walk into the exit after the map had closed, and to stay there.</summary>
    [Fact]
    public void Character_that_is_getting_up_stays_at_its_seat_when_the_map_opens()
    {
        using var play = new Play();
        var seat = SitInTown(play);
        Game.SendCharacter(new(0, 0, 18));
        play.OpenMap();
        play.TapOnMap("Back");
        play.AwaitView("SaltmereBay_Stage");
        play.StepFor(3);
        Assert.False(CharacterUtilities.ActiveNavigator!.IsOnAnchor);
        Assert.InRange(Vector3.Distance(CharacterPosition, seat), 0, 2);
    }

    private static Vector3 SitInTown(Play play)
    {
        play.StartIn("SaltmereBay", "Tansy");
        var bench = Objects.Find("SquareBench")!;
        play.Hand.Tap(Play.PointOf(bench));
        play.StepUntil(static () => CharacterUtilities.ActiveNavigator!.IsOnAnchor);
        play.StepFor(2);
        return bench.Transform.Position;
    }

    [Fact]
    public void Choosing_the_current_stage_closes_the_map_even_without_a_spawn_point()
    {
        using var play = new Play();
        play.StartIn("Beach");
        BeachTags.BeachCenterSpawnPoint.Clear();
        play.OpenMap();
        play.TapOnMap("Beach");
        play.AwaitView("Beach_Stage");
        play.StepFor(0.5f);                                  // until the map button has slid in
        play.Travel("SaltmereBay");
    }

    [Fact]
    public void Map_disables_unfinished_locations_and_the_log_names_what_is_missing()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        var flowAction = LocationFlowActions.GetFlowAction(ELocationID.Garden);
        FlowManager.Instance.FlowActions.Remove(flowAction);
        play.OpenMap();
        play.TapOnMap("Garden");
        play.StepFor(1);
        Assert.Equal("WorldMap", FlowManager.Instance.CurrentView!.Name);
        Assert.True(Game.OnMap("Garden").Transform.Find("Closed")!.Object.ActiveInHierarchy);
        Assert.False(Game.OnMap("Beach").Transform.Find("Closed")!.Object.ActiveInHierarchy);
        Assert.True(Game.OnMap("Beach").Transform.Find("News")!.Object.ActiveInHierarchy);
        Assert.False(Game.OnMap("SaltmereBay").Transform.Find("News")!.Object.ActiveInHierarchy);
        Assert.Contains(play.LogLines, line => line.StartsWith("Garden is closed") && line.Contains(flowAction));
        Assert.False(LocationFlowActions.IsOpen(ELocationID.LandingPage));
        Assert.Contains(play.LogLines, static line => line.StartsWith("LandingPage is closed") && line.Contains("LandingPage_Stage"));
    }

    [Fact]
    public void Exit_to_new_items_gets_one_of_the_two_exit_markers()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        var tansy = CharacterUtilities.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;
        tansy.SetPosition(new(9, 0, -13));                  // far away from the palace
        play.StepFor(3);
        Assert.Equal(2, GetMarkedExits().Length);
        Assert.DoesNotContain("CrystalLumenhall", GetMarkedExits());
        CoreServices.Get<IInventoryService>()!.GetCollection("Furniture").Get("Furniture_Sofa_01")!.IsNew = true;
        play.StepFor(1);
        Assert.Equal(2, GetMarkedExits().Length);
        Assert.Contains("CrystalLumenhall", GetMarkedExits());

        static string[] GetMarkedExits()
        {
            var markers = Objects.FindActive<StageHotspotMarker>();
            return [.. markers.Where(IsVisible).Select(static marker => marker.Name)];
        }

        static bool IsVisible(StageHotspotMarker marker) => marker.Object.InChildren<MarkerTarget>()
            is { OffMarker.MarkerActive: true } or { OnMarker.MarkerActive: true };
    }

    [Fact]
    public void Back_button_closes_the_map_unless_a_destination_was_chosen()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.OpenMap();
        play.TapOnMap("Back");
        play.AwaitView("SaltmereBay_Stage");
        play.Tap("MapButton");
        play.AwaitView("WorldMap");
        play.TapOnMap("Beach");
        play.TapOnMap("Back");
        play.Arrive("Beach");
    }

    // ---- Saved positions ----

    [Fact]
    public void Moved_props_keep_their_position_after_a_journey_and_a_restart()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        var position = new Vector3(1.5f, 0, -3);
        Ball().Position = position + new Vector3(0, 0.02f, 0);
        play.StepFor(1);
        play.Travel("Beach");
        play.Travel("SaltmereBay");
        Assert.InRange(Vector3.Distance(Ball().Position, position), 0, 0.1f);

        position = new Vector3(-1, 0, -3);
        Ball().Position = position + new Vector3(0, 0.02f, 0);
        play.StepFor(1);
        play.OpenMap();
        play.Restart();
        play.StartIn("SaltmereBay");
        Assert.InRange(Vector3.Distance(Ball().Position, position), 0, 0.1f);

        static Transform Ball() => Objects.Find("SquareBall")!.Transform.Child(0);
    }
}
