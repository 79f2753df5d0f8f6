using System.Runtime.CompilerServices;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.Theatre;

namespace Kestry.Vellox.Tests;

/// <summary>Runs the whole game without a window, from its first scene on.</summary>
internal static class Game
{
    /// <summary>ID under which the graphics benchmark saves its result.</summary>
    /// <remarks>A saved result keeps the benchmark from running in each test.</remarks>
    private const string BenchmarkResultKey = "5f0c2f6e-3d57-4a0b-9a53-2b7b8f0c61de";

    /// <summary>
    /// Hundreds of tests start the whole game. To make this faster, decoded models and images are kept between tests,
    /// and no garbage collections are requested.
    /// </summary>
    [ModuleInitializer]
    internal static void SpeedUpTests()
    {
        (DecodedCache.IsEnabled, Memory.CollectsGarbage) = (true, false);
        StoredRecords.Register();                            // the game calls this when it starts, but not all tests start the game
    }

    /// <summary>All outdoor locations. A test that uses this list also checks locations that are added later.</summary>
    public static TheoryData<string> OutdoorLocations => [.. Locations.LocationInfo.All.Select(static location => location.ID.Value).Where(static name => Resources.Exists($"Scenery/{name}/Ways"))];

    public static Stages.Stage? ActiveStage => CoreServices.Get<ITheatreService>()?.ActiveStage as Stages.Stage;

    public static bool IsCovered => CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true };

    /// <summary>Starts the game and waits for the landing page.</summary>
    /// <remarks>The player has already seen the intro and completed the tutorials.</remarks>
    public static void Start(this Play play)
    {
        foreach (var seen in (string[])["FtuxCompleted", "FtuxDollhouseCompleted", "Intro_WasShown", "MapNotification_CrystalLumenhall"]) Preferences.Set(seen, 1);
        play.Begin();
        play.AwaitView("LandingPage");
    }

    /// <summary>Starts the game. First-time players see the intro video before the landing page.</summary>
    public static void Begin(this Play play)
    {
        Preferences.Set(BenchmarkResultKey, "20000000");
        Features.Register();
        StartHooks.Add();
        play.Load("0");
    }

    /// <summary>Starts the game and enters a location.</summary>
    /// <remarks>The town is entered from the landing page, as players do, and other locations directly.</remarks>
    public static void StartIn(this Play play, string location)
    {
        play.Start();
        if (location == "SaltmereBay")
        {
            play.Tap("Play");
            play.Arrive(location);
        }
        else play.EnterDirectly(location);
    }

    /// <summary>Starts the game, enters a location, and chooses the player character there.</summary>
    public static void StartIn(this Play play, string location, string character)
    {
        play.StartIn(location);
        play.Tap(character);
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
    }

    /// <summary>Removes the NPCs that walk around in the current location, even those that are not loaded yet.</summary>
    /// <remarks>
    /// Call this if an NPC must not be in the way or greet the player character. Where NPCs walk depends on everything
    /// in the location, so the test would fail after an unrelated change.
    /// </remarks>
    public static void RemoveStrollers(this Play play)
    {
        string?[] strollers = [GuidOf("StrollingMare"), GuidOf("StrollingStallion")];
        foreach (var proxy in Objects.FindActive<Trotlings.Proxies.TrotlingProxy>())
            if (strollers.Contains(proxy.AssetReference?.AssetGUID)) Objects.Destroy(proxy.Object);
        play.Step();
        Assert.Empty(Objects.FindActive<Trotlings.WanderingNpc>());

        static string? GuidOf(string npc) => AssetReference.To("Townsfolk/" + npc).AssetGUID;
    }

    /// <summary>Enters a location directly, without an exit or the map.</summary>
    public static void EnterDirectly(this Play play, string location)
    {
        Tag.TryGetValue(location + "CenterSpawnPoint", out var middle);          // the room has no such spawn point
        Stages.Journey.Begin(Locations.LocationInfo.ByName(location)!.FlowAction, middle, isByExit: false);
        play.Arrive(location);
    }

    public static void Travel(this Play play, string location)
    {
        play.OpenMap();
        play.TapOnMap(location);
        play.Arrive(location);
    }

    /// <summary>Sends the character in the town onto the star.</summary>
    public static void EnterFlightShow(this Play play)
    {
        var star = Objects.FindActive<Minigames.MinigameHotspot>().Single().Transform.Position;
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, star + new Vector3(-2.1f, 0, 0));
        play.StepFor(0.5f);
        Characters.CharacterUtilities.ActiveNavigator!.SetDestination(star, overrideControlLock: false);
        play.AwaitView("FlightShow");
    }

    /// <summary>Sends the character in the town to the bubble machine.</summary>
    public static void EnterBubbles(this Play play)
    {
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, new(13.6f, 0, -4.4f));
        play.StepUntil(static () => Objects.FindActive<Minigames.Bubbles.BubbleMakerMachine>().Length == 1);
        play.StepFor(2);
        var ring = Objects.FindActive<Minigames.Bubbles.BubbleMakerProximityHotspot>().Single().Transform.Position;
        var destination = ring + new Vector3(-0.5f, 0, -0.2f);
        Characters.CharacterUtilities.ActiveNavigator!.SetDestination(destination, overrideControlLock: false);
        play.StepUntil(static () => Objects.FindActive<Minigames.Bubbles.BubbleDisk>().Length > 0);
    }

    public static void OpenMap(this Play play)
    {
        play.Tap("MapButton");
        play.AwaitView("WorldMap");
    }

    public static void TapOnMap(this Play play, string name) => play.Tap(OnMap(name));
    public static SceneObject OnMap(string name) => Objects.Find("WorldMap")!.Transform.FindBelow(name)!.Object;

    public static void AwaitView(this Play play, string name)
    {
        play.StepUntil(() => !FlowManager.IsInstanceNull && FlowManager.Instance is { IsBusy: false } flow && flow.CurrentView?.Name == name, seconds: 30);
        play.StepFor(0.15f);                                // players do not react faster than this
    }

    /// <summary>Waits until the stage has loaded and nothing covers it.</summary>
    public static void Arrive(this Play play, string location)
    {
        play.StepUntil(() => ActiveStage is { IsLoaded: true } stage && stage.Name == location, seconds: 30);
        play.StepUntil(() => FlowManager.Instance is { IsBusy: false, CurrentView: StageView } && !IsCovered);
        play.Step(3);
    }

    /// <summary>Chooses another character in the tray. The tray may open or close by itself in the meantime.</summary>
    public static void ChangeCharacter(this Play play, string character)
    {
        var tray = Objects.Find("FriendTray")!.Transform;
        play.StepUntil(() =>
        {
            var active = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.ID;
            if (active == character) return true;
            play.Hand.Tap(Play.PointOf(tray.FindBelow(Objects.Find("CloseArea") is null ? active : character)!.Object));
            play.StepFor(1.5f);
            return false;
        });
    }

    /// <summary>Leads the player character with a held touch, as children do.</summary>
    /// <param name="to">Returns the current target, or null while there is none.</param>
    public static void LeadCharacter(this Play play, Func<Vector3?> to, Func<bool> until, float seconds = 60)
    {
        var pointer = new AutoplayPointer();
        double end = Clock.Time + seconds;
        for (int i = 0; !until(); i++)
        {
            if (Clock.Time > end) Assert.Fail($"the character did not reach {to()} within {seconds} s, {pointer.RemainingDistance:0.0} m are left");
            if (i % 60 == 0)                             // starts a new touch once in a while, because another object may have received the current one
            {
                play.Hand.Lift();
                play.StepFor(0.25f);                     // a finger that lands again sooner has not been lifted on purpose
                continue;                                // the character may have arrived in the meantime
            }
            if (to() is { } target && pointer.Find(target)) play.Hand.Press(pointer.ScreenPoint);
            play.Step(2);
        }
        play.Hand.Lift();
        play.StepFor(0.25f);
    }
}
