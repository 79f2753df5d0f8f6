namespace Playthrough.Tests;

/// <summary>A child sees the first figure of a show, and has seen enough in the middle of the second one.</summary>
public sealed class FlightShowTests : IDisposable
{
    private readonly string player = PlayedProgram.NewPlayer();

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void A_figure_is_drawn_by_the_mouse_and_flown()
    {
        using var play = new PlayedProgram(player);
        play.GoOutWith("Tansy");
        play.Tap("MapButton");
        play.AwaitScreen("WORLD_MAP");
        play.Tap("WorldMap/FlightShow");                     // to the star, from wherever one is
        play.AwaitScreen("SALTMEREBAY_STAGE");
        play.Walk("WaysOut/FlightShow", until: "screen: FLIGHT_SHOW");

        play.TapUntil("Upper1", () => play.Sees("Slots(Clone)/First/Icon"));
        play.TapUntil("Upper2", () => play.Sees("Slots(Clone)/Second/Icon"));
        play.TapUntil("Upper3", () => play.Sees("Slots(Clone)/Third/Icon"));
        play.Keep("show-chosen");
        play.Tap("Yes(Clone)/Button");
        play.AwaitStill("Clock(Clone)/Ring");
        play.Draw(Circle());
        play.AwaitGone("Clock(Clone)/Ring");
        play.Keep("show-flown");

        play.AwaitStill("Clock(Clone)/Ring");                // the next one
        play.LeaveShow();
        play.AwaitWay("Around");
        play.CheckForErrors();
    }

    /// <summary>From below to the right, and a little further than once round. The stage is 13.34 metres wide and 7.5 high.</summary>
    private static IEnumerable<(double X, double Y)> Circle() =>
        Enumerable.Range(0, 41).Select(static i => i * Math.Tau / 40).Select(static a => (0.5 + (0.35 + 2.25 * Math.Sin(a)) / 13.34, 0.5 - (0.3 - 2.25 * Math.Cos(a)) / 7.5));
}
