using Kestry.Vellox.Activities;

namespace Kestry.Vellox.Tests;

public sealed class RepeatingStageTimerTests
{
    [Theory]
    [InlineData(1, 100, "1 2 3 4 5")]
    [InlineData(1, 2, "1 2")]
    [InlineData(0, 100, "")]
    public void A_reminder_comes_again_until_whoever_hears_it_has_heard_enough(float seconds, int enough, string heard)
    {
        using var play = new Play();
        using var reminder = new RepeatingStageTimer(this, seconds);
        List<double> times = [];
        reminder.Completed += timer =>
        {
            times.Add(Math.Round(Clock.Time));
            if (times.Count == enough) timer.Stop();
        };
        reminder.Start();
        play.StepFor(5.5f);
        Assert.Equal(heard, string.Join(" ", times));
    }
}
