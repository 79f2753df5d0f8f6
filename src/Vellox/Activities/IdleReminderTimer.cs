using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Activities;

/// <summary>Triggers a reminder each time the player character has been idle for some seconds.</summary>
/// <remarks>
/// The delay doubles with each reminder, up to four times the original delay. When the character moves, the original delay is used again.
/// </remarks>
internal sealed class IdleReminderTimer : ReminderTimer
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
