using System.Diagnostics;
using Kestry.Vellox.Minigames.FlightShow;

namespace Bench;

/// <summary>
/// Trips between locations in the real game, without a window: from the town to the beach and back by the map, and into
/// the flight show.
/// </summary>
public static class Travel
{
    /// <summary>In KB. The random layouts of the town change the heap size by this much.</summary>
    private const double MaxHeapGrowth = 1000;

    [Measure]
    public static void Into_town()
    {
        var driver = new Driver();
        driver.Start();
        driver.Press(Objects.Find("Play")!);
        double milliseconds = Measurements.CpuTime(() => ReleaseAndArrive(driver, "SaltmereBay"), times: 1);
        Measurements.Report("travel: from the landing page to town, CPU time", milliseconds / 1000, "s", double.NaN);
    }

    [Measure]
    public static void By_map()
    {
        var driver = new Driver();
        driver.StartIn("SaltmereBay", "Tansy");
        Measurements.Report("travel: first trip to the beach", TravelTo(driver, "Beach"), "ms", 1500);
        Measurements.Report("travel: first trip back to town", TravelTo(driver, "SaltmereBay"), "ms", 1500);
        var (frame, bytes) = Measurements.Time(static () => FrameLoop.Step(1 / 60f), times: 600, warmUp: 300);
        Measurements.Report("town: frame without rendering", frame, "ms", 2);
        // Most frames allocate nothing, but some start speech or show an exit that has come into view.
        Measurements.Report("town: frame without rendering, allocated", bytes, "bytes", 500);
        Props.DragThroughTown(driver);
        // Loads each of the random layouts before the heap is measured.
        for (int i = 0; i < Measurements.Times(20); i++) MakeRoundTrip(driver);
        double longest = 0, growth = Measurements.HeapGrowth(() => longest = Math.Max(longest, MakeRoundTrip(driver)));
        Measurements.Report("travel: longest of 60 trips", longest, "ms", 1500);
        Measurements.Report("travel: 20 round trips, heap growth", growth, "KB", MaxHeapGrowth);
    }

    [Measure]
    public static void To_flight_show()
    {
        var driver = new Driver();
        driver.StartIn("SaltmereBay", "Tansy");
        for (int i = 0; i < Measurements.Times(10); i++) VisitFlightShow(driver);
        double longest = 0;
        double growth = Measurements.HeapGrowth(() => longest = Math.Max(longest, VisitFlightShow(driver)));
        Measurements.Report("flight show: longest wait for its tray", longest, "s", 1.5);
        Measurements.Report("flight show: 20 visits, heap growth", growth, "KB", MaxHeapGrowth);
    }

    /// <summary>
    /// Sends the character into the flight show, and leaves the show as soon as its tray is visible. Returns the
    /// seconds that the player waits for the tray after the character has arrived: each frame counts at least 1/60 s,
    /// and more if it takes longer.
    /// </summary>
    private static double VisitFlightShow(Driver driver)
    {
        // For some seconds after a show, the hotspot ignores the character.
        driver.StepFor(5, delta: 0.1f);
        driver.SendToFlightShow();
        driver.StepUntil(static () => Game.IsCovered);
        double seconds = 0;
        while (!Objects.FindActive<MovesTray>().Any())
        {
            if (seconds > 60) throw new TimeoutException("The tray of the flight show did not appear.");
            long start = Stopwatch.GetTimestamp();
            FrameLoop.Step(1 / 60f);
            seconds += Math.Max(1 / 60.0, Stopwatch.GetElapsedTime(start).TotalSeconds);
        }
        driver.AwaitView("FlightShow");
        driver.LeaveMinigame();
        return seconds;
    }

    private static double MakeRoundTrip(Driver driver) =>
        Math.Max(TravelTo(driver, "Beach"), TravelTo(driver, "SaltmereBay"));

    /// <summary>Travels by the map.</summary>
    /// <remarks>Returns the milliseconds from choosing the location until the player can play there.</remarks>
    internal static double TravelTo(Driver driver, string location)
    {
        driver.OpenMap();
        driver.Press(Game.OnMap(location));
        long start = Stopwatch.GetTimestamp();
        ReleaseAndArrive(driver, location);
        return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }

    /// <summary>Lifts the finger from a button that leads to the location.</summary>
    private static void ReleaseAndArrive(Driver driver, string location)
    {
        driver.Hand.Lift();
        driver.StepUntil(() => Game.IsIn(location), seconds: 30);
    }
}
