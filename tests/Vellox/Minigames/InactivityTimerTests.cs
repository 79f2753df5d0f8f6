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
}
