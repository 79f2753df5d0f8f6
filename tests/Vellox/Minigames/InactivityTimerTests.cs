using Kestry.TouchInput;
using Kestry.Vellox.Utilities;

namespace Kestry.Vellox.Tests;

public sealed class InactivityTimerTests
{
    [Fact]
    public void It_tells_when_nobody_has_touched_the_screen_for_a_while_and_when_somebody_does_again()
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
        play.StepFor(3);                                    // a finger that stays is no rest
        play.Hand.Lift();
        play.StepFor(1.5f);
        Assert.Equal((0, 0), (detected, stopped));
        play.StepFor(1);
        Assert.Equal((1, 0), (detected, stopped));
        play.Hand.Tap(new(10, 10));
        Assert.Equal((1, 1), (detected, stopped));
    }

    /// <summary>It has taken the finger with it.</summary>
    [Fact]
    public void It_counts_on_after_a_screen_that_opened_under_a_finger()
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
        play.Hand.Tap(new(10, 10));                         // whoever hears of it may have had enough
        play.StepFor(3);
        Assert.Equal(1, detected);
    }
}
