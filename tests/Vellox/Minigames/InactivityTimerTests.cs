using Kestry.TouchInput;
using Kestry.Vellox.Utilities;

namespace Kestry.Vellox.Tests;

public sealed class InactivityTimerTests
{
    [Fact]
    public void Timer_reports_inactivity_and_the_next_touch()
    {
        using var play = new Play();
        TouchManager.Instance.AddCamera(Objects.New("Camera").Add<Camera>());
        using var timer = new InactivityTimer(2);
        int detected = 0, stopped = 0;
        timer.InactivityDetected += _ => detected++;
        timer.InactivityStopped += _ => stopped++;
        timer.StartInactivityDetection();

        play.StepFor(1.5f);
        play.Hand.Press(new(10, 10));
        play.StepFor(3);                                    // a held touch counts as activity
        play.Hand.Lift();
        play.StepFor(1.5f);
        Assert.Equal((0, 0), (detected, stopped));
        play.StepFor(1);
        Assert.Equal((1, 0), (detected, stopped));
        play.Hand.Tap(new(10, 10));
        Assert.Equal((1, 1), (detected, stopped));
    }

    /// <summary>The timer never receives an end of the touch, because the touch was cancelled.</summary>
    [Fact]
    public void Inactivity_timer_continues_after_its_touch_was_cancelled()
    {
        using var play = new Play();
        TouchManager.Instance.AddCamera(Objects.New("Camera").Add<Camera>());
        using var timer = new InactivityTimer(2);
        int detected = 0;
        timer.InactivityDetected += _ => detected++;
        timer.InactivityStopped += static timer => timer.StopInactivityDetection();
        timer.StartInactivityDetection();

        play.Hand.Press(new(10, 10));
        TouchManager.Instance.Block(this);
        play.StepFor(3);
        Assert.Equal(0, detected);
        play.Hand.Lift();
        TouchManager.Instance.Unblock(this);
        play.StepFor(2.1f);
        Assert.Equal(1, detected);
        play.Hand.Tap(new(10, 10));                         // the handler of InactivityStopped stops the detection
        play.StepFor(3);
        Assert.Equal(1, detected);
    }
}
