using System.Diagnostics;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Theatre;
using Kestry.UI.Components;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.WorldMap;

namespace Bench;

/// <summary>
/// Trips between locations in the real game, without a window: from the town to the beach and back by the map, and into
/// the flight show.
/// </summary>
public static class Travel
{
    [Measure]
    public static void Into_town()
    {
        Game.Start();
        Measurements.Report("travel: from the landing page to town, CPU time", Measurements.CpuTime(EnterTown, times: 1) / 1000, "s", double.NaN);
    }

    private static void EnterTown()
    {
        FlowManager.Instance.TriggerAction("GO_TO_SALTMEREBAY_STAGE");
        AwaitLocation("SaltmereBay");
    }

    [Measure]
    public static void By_map()
    {
        Game.Start();
        EnterTown();
        Kestry.Vellox.Stages.StageCharacterManager.LastSelectedCharacterId = "Tansy";
        Measurements.Report("travel: first trip to the beach", TravelTo("Beach"), "ms", 1500);
        Measurements.Report("travel: first trip back to town", TravelTo("SaltmereBay"), "ms", 1500);
        var (frame, bytes) = Measurements.Time(static () => FrameLoop.Step(1 / 60f), times: 600, warmUp: 300);
        Measurements.Report("town: frame without rendering", frame, "ms", 2);
        // Most frames allocate nothing, but some start speech or show an exit that has come into view.
        Measurements.Report("town: frame without rendering, allocated", bytes, "bytes", 500);
        Props.DragThroughTown();
        for (int i = 0; i < 20; i++) MakeRoundTrip();                 // loads each of the random layouts before the heap is measured
        double longest = 0, growth = Measurements.HeapGrowth(() => longest = Math.Max(longest, MakeRoundTrip()));
        Measurements.Report("travel: longest of 60 trips", longest, "ms", 1500);
        Measurements.Report("travel: 20 round trips, heap growth", growth, "KB", 200);
    }

    [Measure]
    public static void To_flight_show()
    {
        Game.Start();
        EnterTown();
        Kestry.Vellox.Stages.StageCharacterManager.LastSelectedCharacterId = "Tansy";
        TravelTo("Beach");
        TravelTo("SaltmereBay");
        for (int i = 0; i < 10; i++) VisitFlightShow();
        double longest = 0, growth = Measurements.HeapGrowth(() => longest = Math.Max(longest, VisitFlightShow()));
        Measurements.Report("flight show: longest wait for its tray", longest, "s", 1.5);
        Measurements.Report("flight show: 20 visits, heap growth", growth, "KB", 200);
    }

    /// <summary>
    /// Moves the character onto the hotspot of the flight show, and leaves the show as soon as its tray is visible.
    /// Returns the seconds that the player waits for the tray: each frame counts at least 1/60 s, and more if it takes
    /// longer.
    /// </summary>
    private static double VisitFlightShow()
    {
        for (int i = 0; i < 50; i++) FrameLoop.Step(0.1f);   // for some seconds after a show, the hotspot ignores the character
        Kestry.Vellox.Stages.Stage.SetCharacterPosition(Kestry.Vellox.Stages.Stage.GetActiveCharacter()!, Objects.FindActive<MinigameHotspot>().Single().Transform.Position);
        double seconds = 0;
        while (!Objects.FindActive<MovesTray>().Any())
        {
            if (seconds > 60) throw new TimeoutException("The flight show did not open within 60 s of game time.");
            long start = Stopwatch.GetTimestamp();
            FrameLoop.Step(1 / 60f);
            seconds += Math.Max(1 / 60.0, Stopwatch.GetElapsedTime(start).TotalSeconds);
        }
        Press("Quit(Clone)");
        Press("Leave");
        AwaitLocation("SaltmereBay");
        return seconds;

        static void Press(string name)
        {
            UIButton? button = null;
            Measurements.StepUntil(() => (button = Objects.Find(name)?.InChildren<UIButton>()) is not null);
            button!.OnButtonFire();
        }
    }

    private static double MakeRoundTrip() => Math.Max(TravelTo("Beach"), TravelTo("SaltmereBay"));

    /// <summary>Travels by the map.</summary>
    /// <remarks>Returns the milliseconds from choosing the location until the loading screen is hidden.</remarks>
    internal static double TravelTo(string location)
    {
        FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        Game.AwaitView("WorldMap");
        Objects.Find("WorldMap")!.Transform.FindBelow(location)!.Object.Need<WorldMapButton>().OnButtonPressed();
        long start = Stopwatch.GetTimestamp();
        AwaitLocation(location);
        return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }

    private static void AwaitLocation(string location)
    {
        bool isLoading = true;
        CoreServices.Get<ILoadingScreensService>()!.LoadingScreenHidden += OnLoadingScreenHidden;
        Measurements.StepUntil(() => !isLoading);

        void OnLoadingScreenHidden(ILoadingScreensService loadingScreens, ILoadingScreen? loadingScreen)
        {
            if (CoreServices.Get<ITheatreService>()!.ActiveStage is not Stage { IsLoaded: true } stage || stage.Name != location) return;
            loadingScreens.LoadingScreenHidden -= OnLoadingScreenHidden;
            isLoading = false;
        }
    }
}
