using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Activities;

/// <summary>Triggers reminders at the increasing intervals of <see cref="ReminderLimit"/>.</summary>
/// <remarks>
/// The duration is the wait for the first reminder. Restart the timer when the player makes progress.
/// </remarks>
internal class ReminderTimer(object owner, float seconds) : RepeatingStageTimer(owner, seconds)
{
    private int _reminderCount;

    protected override bool IsHeld => ReminderLimit.IsReached || base.IsHeld;

    public override void Start()
    {
        base.Start();
        _reminderCount = 0;
    }

    public override void UpdateTime()
    {
        if (IsStarted && !IsPaused && ReminderLimit.IsReached) Start();        // a player who returns is reminded soon
        base.UpdateTime();
    }

    protected override void OnTimerComplete()
    {
        ReminderLimit.Count();
        base.OnTimerComplete();
    }

    protected override void Repeat()
    {
        int count = _reminderCount + 1;
        Start();
        _reminderCount = count;
        TimeRemaining = ReminderLimit.GetWait(Duration, count);
    }
}
