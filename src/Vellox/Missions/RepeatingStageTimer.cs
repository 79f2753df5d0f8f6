namespace Kestry.Vellox.Activities;

/// <summary>A timer that restarts each time it completes, until it is stopped.</summary>
/// <remarks>With a duration of 0 seconds it never completes.</remarks>
public class RepeatingStageTimer(object? owner, float seconds) : StageTimer(owner, seconds)
{
    protected override bool IsHeld => Duration <= 0 || base.IsHeld;

    protected override void OnTimerComplete()
    {
        base.OnTimerComplete();
        if (IsCompleted) Repeat();    // false if an event handler has stopped or restarted the timer
    }

    protected virtual void Repeat() => Start();
}
