using Kestry.Vellox.Activities;

namespace Kestry.Vellox.Tests;

public sealed class RepeatingStageTimerTests
{
    [Theory]
    [InlineData(1, 100, "1 2 3 4 5")]
    [InlineData(1, 2, "1 2")]
    [InlineData(0, 100, "")]
    public void Timer_completes_repeatedly_until_an_event_handler_stops_it(
        float seconds, int maxCompletions, string expectedTimes)
    {
        using var play = new Play();
        using var repeatingTimer = new RepeatingStageTimer(this, seconds);
        List<double> times = [];
        repeatingTimer.Completed += timer =>
        {
            times.Add(Math.Round(Clock.Time));
            if (times.Count == maxCompletions) timer.Stop();
        };
        repeatingTimer.Start();
        play.StepFor(5.5f);
        Assert.Equal(expectedTimes, string.Join(" ", times));
    }
}
