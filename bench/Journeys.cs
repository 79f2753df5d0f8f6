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

/// <summary>The game itself without a window: from the town to the beach and back by the map, and into the flight show.</summary>
public static class Journeys
{
    [Measure]
    public static void Into_the_town() => InTheTown(static () => { });

    [Measure]
    public static void By_the_map() => InTheTown(Measure);

    [Measure]
    public static void To_the_flight_show() => InTheTown(MeasureShows);

    private static void InTheTown(Action measure)
    {
        Game.Start();
        Measurements.Report("journey: work on the way into the town", Measurements.Work(static () =>
        {
            FlowManager.Instance.TriggerAction("GO_TO_SALTMEREBAY_STAGE");
            AwaitPlace("SaltmereBay");
        }, times: 1) / 1000, "s", double.NaN);
        measure();
    }

    private static void Measure()
    {
        Kestry.Vellox.Stages.StageCharacterManager.LastSelectedCharacterId = "Tansy";
        Measurements.Report("journey: the first one to the beach", Travel("Beach"), "ms", 1500);
        Measurements.Report("journey: the first one home", Travel("SaltmereBay"), "ms", 1500);
        var (frame, bytes) = Measurements.Time(static () => FrameLoop.Step(1 / 60f), times: 600, warmUp: 300);
        Measurements.Report("journey: a frame in the town, undrawn", frame, "ms", 2);
        Measurements.Report("journey: garbage of that frame", bytes, "bytes", 500);          // now and then somebody speaks, or a way out comes into view; all other frames leave none
        Things.CarryThroughTown();
        for (int i = 0; i < 20; i++) Return();                 // by then the child has seen each layout
        double longest = 0, left = Measurements.HeapGrowth(() => longest = Math.Max(longest, Return()));
        Measurements.Report("journey: the longest of 60", longest, "ms", 1500);
        Measurements.Report("journey: left behind by 20 there and back", left, "KB", 200);
    }

    private static void MeasureShows()
    {
        Kestry.Vellox.Stages.StageCharacterManager.LastSelectedCharacterId = "Tansy";
        Travel("Beach");
        Travel("SaltmereBay");
        for (int i = 0; i < 10; i++) See();
        double longest = 0, left = Measurements.HeapGrowth(() => longest = Math.Max(longest, See()));
        Measurements.Report("flight show: from the star to the tray", longest, "s", 1.5);
        Measurements.Report("flight show: left behind by 20", left, "KB", 200);
    }

    /// <summary>Steps on the star, and leaves by the button as soon as the tray is there. Seconds until then, as the child sees them, with the work of each frame.</summary>
    private static double See()
    {
        for (int i = 0; i < 50; i++) FrameLoop.Step(0.1f);   // who has just seen one first walks about: the star leads nobody in
        Kestry.Vellox.Stages.Stage.SetCharacterPosition(Kestry.Vellox.Stages.Stage.GetActiveCharacter()!, Objects.FindActive<MinigameHotspot>().Single().Transform.Position);
        double seconds = 0;
        while (!Objects.FindActive<MovesTray>().Any())
        {
            if (seconds > 60) throw new TimeoutException("the star leads into no show");
            long begin = Stopwatch.GetTimestamp();
            FrameLoop.Step(1 / 60f);
            seconds += Math.Max(1 / 60.0, Stopwatch.GetElapsedTime(begin).TotalSeconds);
        }
        Press("Quit(Clone)");
        Press("Leave");
        AwaitPlace("SaltmereBay");
        return seconds;

        static void Press(string name)
        {
            UIButton? button = null;
            Measurements.StepUntil(() => (button = Objects.Find(name)?.InChildren<UIButton>()) is not null);
            button!.OnButtonFire();
        }
    }

    private static double Return() => Math.Max(Travel("Beach"), Travel("SaltmereBay"));

    /// <summary>Milliseconds of work from the choice until the loading screen has left.</summary>
    internal static double Travel(string place)
    {
        FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        Game.AwaitView("WorldMap");
        Objects.Find("WorldMap")!.Transform.FindBelow(place)!.Object.Need<WorldMapButton>().OnButtonPressed();
        long begin = Stopwatch.GetTimestamp();
        AwaitPlace(place);
        return Stopwatch.GetElapsedTime(begin).TotalMilliseconds;
    }

    private static void AwaitPlace(string place)
    {
        bool isCovered = true;
        CoreServices.Get<ILoadingScreensService>()!.LoadingScreenHidden += OnHidden;
        Measurements.StepUntil(() => !isCovered);

        void OnHidden(ILoadingScreensService screens, ILoadingScreen? screen)
        {
            if (CoreServices.Get<ITheatreService>()!.ActiveStage is not Stage { IsLoaded: true } stage || stage.Name != place) return;
            screens.LoadingScreenHidden -= OnHidden;
            isCovered = false;
        }
    }
}
