using System.Runtime.CompilerServices;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.Theatre;

namespace Kestry.Vellox.Tests;

/// <summary>The whole game, from its first scene, without a window.</summary>
internal static class Game
{
    private const string MeasuredMachine = "5f0c2f6e-3d57-4a0b-9a53-2b7b8f0c61de";

    /// <summary>Some hundred tests begin it anew, and most of their time would go into the same models and pictures, and into clearing up.</summary>
    [ModuleInitializer]
    internal static void BeginQuickly()
    {
        (DecodedCache.IsEnabled, Memory.CollectsGarbage) = (true, false);
        StoredRecords.Register();                            // not every test starts the whole game
    }

    /// <summary>Whoever makes another one finds out whether children can play there.</summary>
    public static TheoryData<string> PlacesOutdoors => [.. Locations.LocationInfo.All.Select(static place => place.ID.Value).Where(static name => Resources.Exists($"Scenery/{name}/Ways"))];

    public static Stages.Stage? Place => CoreServices.Get<ITheatreService>()?.ActiveStage as Stages.Stage;

    /// <summary>By a loading screen, whichever it is.</summary>
    public static bool IsCovered => CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true };

    /// <summary>Up to the landing page, as somebody who knows the town and the room.</summary>
    public static void Start(this Play play)
    {
        foreach (var seen in (string[])["FtuxCompleted", "FtuxDollhouseCompleted", "Intro_WasShown", "MapNotification_CrystalLumenhall"]) Preferences.Set(seen, 1);
        play.Begin();
        play.AwaitScreen("LandingPage");
    }

    /// <summary>The program starts; somebody new first sees a film.</summary>
    public static void Begin(this Play play)
    {
        Preferences.Set(MeasuredMachine, "20000000");       // no time is spent on finding out how fast it is
        Features.Register();
        StartHooks.Add();
        play.Load("0");
    }

    /// <summary>Begins in the town, as children do, and elsewhere without the way through it.</summary>
    public static void StartIn(this Play play, string place)
    {
        play.Start();
        if (place == "SaltmereBay")
        {
            play.Tap("Play");
            play.Arrive(place);
        }
        else play.GoStraightTo(place);
    }

    /// <summary>By no road, and not by the map.</summary>
    public static void GoStraightTo(this Play play, string place)
    {
        Tag.TryGetValue(place + "CenterSpawnPoint", out var middle);          // the room has none
        Stages.Journey.Begin(Locations.LocationInfo.ByName(place)!.FlowAction, middle, isByExit: false);
        play.Arrive(place);
    }

    public static void Travel(this Play play, string place)
    {
        play.OpenMap();
        play.TapOnMap(place);
        play.Arrive(place);
    }

    public static void OpenMap(this Play play)
    {
        play.Tap("MapButton");
        play.AwaitScreen("WorldMap");
    }

    public static void TapOnMap(this Play play, string name) => play.Tap(OnMap(name));
    public static SceneObject OnMap(string name) => Objects.Find("WorldMap")!.Transform.FindBelow(name)!.Object;

    public static void AwaitScreen(this Play play, string name)
    {
        play.StepUntil(() => !FlowManager.IsInstanceNull && FlowManager.Instance is { IsBusy: false } flow && flow.CurrentView?.Name == name, seconds: 30);
        play.StepFor(0.15f);                                // no hand is faster
    }

    /// <summary>The place stands, and nothing covers it any more.</summary>
    public static void Arrive(this Play play, string place)
    {
        play.StepUntil(() => Place is { IsLoaded: true } stage && stage.Name == place, seconds: 30);
        play.StepUntil(() => FlowManager.Instance is { IsBusy: false, CurrentView: StageView } && !IsCovered);
        play.Step(3);
    }

    /// <summary>Takes another friend out of the tray, which opens and closes by itself, too.</summary>
    public static void Change(this Play play, string friend)
    {
        var tray = Objects.Find("FriendTray")!.Transform;
        play.StepUntil(() =>
        {
            var played = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.ID;
            if (played == friend) return true;
            play.Hand.Tap(Play.PointOf(tray.FindBelow(Objects.Find("CloseArea") is null ? played : friend)!.Object));
            play.StepFor(1.5f);
            return false;
        });
    }

    /// <summary>Leads the friend by a held finger, as children do.</summary>
    /// <param name="to">Where it is now; nowhere while there is nothing to go to.</param>
    public static void Lead(this Play play, Func<Vector3?> to, Func<bool> until, float seconds = 60)
    {
        var way = new AutoplayPointer();
        double end = Clock.Time + seconds;
        for (int looks = 0; !until(); looks++)
        {
            if (Clock.Time > end) Assert.Fail($"the friend did not come to {to()} within {seconds} s, {way.RemainingDistance:0.0} m are left");
            if (looks % 60 == 0) play.Hand.Lift();           // somebody may have come by and taken the finger
            if (to() is { } place && way.Find(place)) play.Hand.Press(way.ScreenPoint);
            play.Step(2);
        }
        play.Hand.Lift();
    }
}
