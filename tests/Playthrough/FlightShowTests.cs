namespace Playthrough.Tests;

/// <summary>Plays the first figure of a flight show, and leaves the show in the middle of the second one.</summary>
public sealed class FlightShowTests : IDisposable
{
    private readonly string _userFolder = GameProcess.CreatePlayerFolder();

    public void Dispose() => Directory.Delete(_userFolder, true);

    [Fact]
    public void Player_draws_a_flight_figure_and_leaves_the_show_early()
    {
        using var game = new GameProcess(_userFolder);
        game.EnterTownWith("Tansy");
        game.Tap("MapButton");
        game.AwaitView("WORLD_MAP");
        game.Tap("WorldMap/FlightShow");                     // the map leads to the hotspot of the show from anywhere
        game.AwaitView("SALTMEREBAY_STAGE");
        game.WalkTo("WaysOut/FlightShow", until: "screen: FLIGHT_SHOW");

        game.TapUntil("Upper1", () => game.IsVisible("Slots(Clone)/First/Icon"));
        game.TapUntil("Upper2", () => game.IsVisible("Slots(Clone)/Second/Icon"));
        game.TapUntil("Upper3", () => game.IsVisible("Slots(Clone)/Third/Icon"));
        game.SaveScreenshot("show-chosen");
        game.Tap("Yes(Clone)/Button");
        game.AwaitStill("Clock(Clone)/Ring");
        game.DrawLine(Circle());
        game.AwaitHidden("Clock(Clone)/Ring");
        game.SaveScreenshot("show-flown");

        game.AwaitStill("Clock(Clone)/Ring");                // the timer for the second figure that the player draws
        game.LeaveShow();
        game.AwaitPathTo("Around");
        game.CheckForErrors();
    }

    /// <summary>
    /// Points on a circle, counter-clockwise from its lowest point and exactly once around. The stage is 13.34 metres
    /// wide and 7.5 metres high.
    /// </summary>
    private static IEnumerable<(double X, double Y)> Circle()
    {
        for (int i = 0; i <= 40; i++)
        {
            double angle = i * Math.Tau / 40;
            double x = 0.5 + (0.35 + 2.25 * Math.Sin(angle)) / 13.34;
            double y = 0.5 - (0.3 - 2.25 * Math.Cos(angle)) / 7.5;
            yield return (x, y);
        }
    }
}
