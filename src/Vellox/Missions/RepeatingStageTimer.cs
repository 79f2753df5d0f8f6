namespace Kestry.Vellox.Activities;

/// <summary>Comes again and again until it is stopped. One of 0 seconds never comes.</summary>
public class RepeatingStageTimer(object? owner, float seconds) : StageTimer(owner, seconds)
{
    protected override bool IsHeld => Duration <= 0 || base.IsHeld;

    protected override void OnTimerComplete()
    {
        base.OnTimerComplete();
        if (IsCompleted) Start();                           // unless whoever was reminded has stopped it, or begun it anew
    }
}
