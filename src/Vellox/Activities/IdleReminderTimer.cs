using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Activities;

/// <summary>
/// Completes each time the player character has been idle for some seconds, to trigger a reminder. While the character stays idle, the delay doubles
/// with each reminder, up to four times the original delay.
/// </summary>
internal sealed class IdleReminderTimer : RepeatingStageTimer
{
    private const float MinMoveDistance = 0.3f;
    private const int MaxDoublings = 2;

    private readonly float _seconds;
    private Vector3 _position;
    private int _completionCount;

    public IdleReminderTimer(object owner, float seconds) : base(owner, seconds) => _seconds = seconds;

    public override void UpdateTime()
    {
        if (IsStarted && !IsPaused && CharacterUtilities.ActiveCharacter?.SceneObject is { } character && Vector3.Distance(character.Transform.Position, _position) > MinMoveDistance)
        {
            (_position, _completionCount, Duration) = (character.Transform.Position, 0, _seconds);
            Start();
        }
        base.UpdateTime();
    }

    protected override void OnTimerComplete()
    {
        Duration = _seconds * (1 << Math.Min(++_completionCount, MaxDoublings));
        base.OnTimerComplete();
    }
}
