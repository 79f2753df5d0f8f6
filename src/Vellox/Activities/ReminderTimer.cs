using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Activities;

/// <summary>Triggers reminders at regular intervals. Pauses when several of them had no effect, until the player touches the screen or presses a key.</summary>
internal class ReminderTimer(object owner, float seconds) : RepeatingStageTimer(owner, seconds)
{
    protected override bool IsHeld => ReminderLimit.IsReached || base.IsHeld;

    protected override void OnTimerComplete()
    {
        ReminderLimit.Count();
        base.OnTimerComplete();
    }
}
