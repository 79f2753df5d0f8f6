using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.Theatre;

namespace Kestry.Vellox.Tests;

/// <summary>
/// Plays the whole game, from its first scene on. The benchmarks and the Gallery compile this file, too, without the
/// test framework.
/// </summary>
internal static partial class Game
{
    /// <summary>ID under which the graphics benchmark saves its result.</summary>
    /// <remarks>A saved result keeps the benchmark from running at each start.</remarks>
    private const string BenchmarkResultKey = "5f0c2f6e-3d57-4a0b-9a53-2b7b8f0c61de";

    /// <summary>
    /// Makes it faster to start the game several times: decoded models and images are kept, and no garbage collections
    /// are requested.
    /// </summary>
    public static void SpeedUp() => (DecodedCache.IsEnabled, Memory.CollectsGarbage) = (true, false);

    public static Stages.Stage? ActiveStage => CoreServices.Get<ITheatreService>()?.ActiveStage as Stages.Stage;

    public static bool IsCovered => CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true };

    /// <summary>Starts the game and waits for the landing page.</summary>
    /// <remarks>The player has already seen the intro and completed the tutorials.</remarks>
    public static void Start(this Driver play)
    {
        Preferences.Set("Intro_WasShown", 1);
        CompleteTutorials();
        play.Begin();
        play.AwaitView("LandingPage");
    }

    public static void CompleteTutorials()
    {
        foreach (var seen in (string[])["FtuxCompleted", "FtuxDollhouseCompleted", "MapNotification_CrystalLumenhall"]) Preferences.Set(seen, 1);
    }

    /// <summary>Starts the game. First-time players see the intro video before the landing page.</summary>
    public static void Begin(this Driver play)
    {
        Preferences.Set(BenchmarkResultKey, "20000000");
        Preferences.Set("Benchmark graphics card", $"{Device.GraphicsCard}");    // the result of another card is ignored
        Features.Register();
        StartHooks.Add();
        play.Load("0");
    }

    /// <summary>Starts the game and enters a location.</summary>
    /// <remarks>The town is entered from the landing page, as players do, and other locations directly.</remarks>
    public static void StartIn(this Driver play, string location)
    {
        play.Start();
        if (location == "SaltmereBay") play.EnterTown();
        else play.EnterDirectly(location);
    }

    /// <summary>Enters the town from the landing page.</summary>
    public static void EnterTown(this Driver play)
    {
        play.Tap("Play");
        play.Arrive("SaltmereBay");
    }

    /// <summary>Starts the game, enters a location, and chooses the player character there.</summary>
    public static void StartIn(this Driver play, string location, string character)
    {
        play.StartIn(location);
        play.Tap(character);
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
    }

    /// <summary>Enters a location directly, without an exit or the map.</summary>
    public static void EnterDirectly(this Driver play, string location)
    {
        Tag.TryGetValue(location + "CenterSpawnPoint", out var middle);          // the room has no such spawn point
        Stages.Journey.Begin(Locations.LocationInfo.ByName(location)!.FlowAction, middle, isByExit: false);
        play.Arrive(location);
    }

    public static void Travel(this Driver play, string location)
    {
        play.OpenMap();
        play.TapOnMap(location);
        play.Arrive(location);
    }

    public static void EnterFlightShow(this Driver play)
    {
        play.SendToFlightShow();
        play.AwaitView("FlightShow");
    }

    /// <summary>Sends the character in the town onto the star.</summary>
    public static void SendToFlightShow(this Driver play)
    {
        var star = Objects.FindActive<Minigames.MinigameHotspot>().Single().Transform.Position;
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, star + new Vector3(-2.1f, 0, 0));
        play.StepFor(0.5f);
        SendCharacter(star);
    }

    /// <summary>Sends the character in the town to the bubble machine.</summary>
    public static void EnterBubbles(this Driver play)
    {
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, new(13.6f, 0, -4.4f));
        play.StepUntil(static () => Objects.FindActive<Minigames.Bubbles.BubbleMakerMachine>().Length == 1);
        play.StepFor(2);
        var ring = Objects.FindActive<Minigames.Bubbles.BubbleMakerProximityHotspot>().Single().Transform.Position;
        SendCharacter(ring + new Vector3(-0.5f, 0, -0.2f));
        play.StepUntil(static () => Objects.FindActive<Minigames.Bubbles.BubbleDisk>().Length > 0);
    }

    /// <summary>Opens the question whether to leave the minigame.</summary>
    public static void PressQuit(this Driver play)
    {
        play.Tap(Objects.Find("Quit(Clone)")!.Transform.FindBelow("Panel")!.Object);
        play.StepUntil(static () => Objects.Find("Leave") is not null);
    }

    public static void LeaveMinigame(this Driver play)
    {
        play.StepFor(1);                                     // until the quit button has appeared
        play.PressQuit();
        play.Tap("Leave");
        play.Arrive("SaltmereBay");
    }

    /// <summary>Sends the player character to a position, as a tap on the ground there does.</summary>
    /// <remarks>Has no effect before a character has been chosen.</remarks>
    public static void SendCharacter(Vector3 position) =>
        Characters.CharacterUtilities.ActiveNavigator?.SetDestination(position, overrideControlLock: false);

    public static void OpenMap(this Driver play)
    {
        play.Tap("MapButton");
        play.AwaitView("WorldMap");
    }

    public static void TapOnMap(this Driver play, string name) => play.Tap(OnMap(name));
    public static SceneObject OnMap(string name) => Objects.Find("WorldMap")!.Transform.FindBelow(name)!.Object;

    public static void AwaitView(this Driver play, string name)
    {
        play.StepUntil(IsViewOpen, seconds: 30);
        play.StepFor(0.15f);                                // players do not react faster than this

        bool IsViewOpen()
        {
            if (FlowManager.IsInstanceNull || FlowManager.Instance is not { IsBusy: false } flow) return false;
            return flow.CurrentView?.Name == name;
        }
    }

    /// <summary>Waits until the stage has loaded and nothing covers it.</summary>
    public static void Arrive(this Driver play, string location)
    {
        play.StepUntil(() => IsIn(location), seconds: 30);
        play.Step(3);
    }

    public static bool IsIn(string location) =>
        ActiveStage is { IsLoaded: true } stage && stage.Name == location
        && FlowManager.Instance is { IsBusy: false, CurrentView: StageView } && !IsCovered;

    /// <summary>Chooses another character in the tray. The tray may open or close by itself in the meantime.</summary>
    public static void ChangeCharacter(this Driver play, string character)
    {
        var tray = Objects.Find("FriendTray")!.Transform;
        play.StepUntil(() =>
        {
            var active = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.ID;
            if (active == character) return true;
            play.Hand.Tap(Driver.PointOf(tray.FindBelow(Objects.Find("CloseArea") is null ? active : character)!.Object));
            play.StepFor(1.5f);
            return false;
        });
    }

    /// <summary>Leads the player character with a held touch, as children do.</summary>
    /// <param name="to">Returns the current target, or null while there is none.</param>
    public static void LeadCharacter(this Driver play, Func<Vector3?> to, Func<bool> until, float seconds = 60)
    {
        var pointer = new AutoplayPointer();
        double end = Clock.Time + seconds;
        for (int i = 0; !until(); i++)
        {
            if (Clock.Time > end) throw new TimeoutException($"The character did not reach {to()} within {seconds} s, {pointer.RemainingDistance:0.0} m are left");
            // Starts a new touch once in a while, because another object may have received the current one.
            if (i % 60 == 0)
            {
                play.Hand.Lift();
                // A finger that lands again sooner has not been lifted on purpose.
                play.StepFor(0.25f);
                continue;                                // the character may have arrived in the meantime
            }
            if (to() is { } target && pointer.Find(target)) play.Hand.Press(pointer.ScreenPoint);
            play.Step(2);
        }
        play.Hand.Lift();
        play.StepFor(0.25f);
    }
}
