using Kestry.Vellox.Minigames;

namespace Kestry.Vellox.Tests;

public sealed class TimerMeterTests
{
    [Fact]
    public void Timer_meter_empties_over_its_duration_and_then_raises_Completed()
    {
        using var play = new Play();
        var meter = Objects.New("Clock").Add<TimerMeter>();
        int completed = 0;
        meter.Completed += _ => completed++;
        meter.StartMeterTimer(2);
        play.StepFor(1);
        Assert.Equal(0.5f, meter.FillRatio, 0.02f);
        meter.PauseMeterTimer();
        play.StepFor(5);
        Assert.Equal(0.5f, meter.FillRatio, 0.02f);
        meter.ResumeMeterTimer();
        play.StepFor(1.1f);
        Assert.Equal((1, 0), (completed, meter.FillRatio));

        meter.StartMeterTimer(4);
        play.StepFor(1);
        Assert.Equal(0.75f, meter.FillRatio, 0.02f);
        play.StepFor(3.1f);
        Assert.Equal(2, completed);
    }
}
