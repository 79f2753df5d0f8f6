using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Activities;

/// <summary>
/// Comes when the friend has stood for some seconds: whoever is on the way needs no word. As long as she stands on, each time takes twice as long
/// as the one before, up to four times.
/// </summary>
internal sealed class IdleReminderTimer : RepeatingStageTimer
{
    private const float Step = 0.3f;
    private const int MostDoublings = 2;

    private readonly float _seconds;
    private Vector3 _place;
    private int _times;

    public IdleReminderTimer(object owner, float seconds) : base(owner, seconds) => _seconds = seconds;

    public override void UpdateTime()
    {
        if (IsStarted && !IsPaused && CharacterUtilities.ActiveCharacter?.SceneObject is { } friend && Vector3.Distance(friend.Transform.Position, _place) > Step)
        {
            (_place, _times, Duration) = (friend.Transform.Position, 0, _seconds);
            Start();
        }
        base.UpdateTime();
    }

    protected override void OnTimerComplete()
    {
        Duration = _seconds * (1 << Math.Min(++_times, MostDoublings));
        base.OnTimerComplete();
    }
}
