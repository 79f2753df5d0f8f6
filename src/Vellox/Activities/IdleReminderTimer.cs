using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Activities;

/// <summary>Triggers reminders while the player character is idle.</summary>
/// <remarks>
/// The character has to be idle for the duration of the timer. But a movement doesn't shorten the wait for the next
/// reminder. Otherwise, players who walk around would hear the same reminder at each stop.
/// </remarks>
internal sealed class IdleReminderTimer(object owner, float seconds) : ReminderTimer(owner, seconds)
{
    private const float MinMoveDistance = 0.3f;

    private Vector3 _position;

    public override void UpdateTime()
    {
        if (IsStarted && !IsPaused && HasCharacterMoved()) Delay();
        base.UpdateTime();
    }

    /// <summary>Lets at least the duration of the timer pass until the next reminder.</summary>
    public void Delay() => TimeRemaining = Math.Max(TimeRemaining, Duration);

    private bool HasCharacterMoved()
    {
        if (CharacterUtilities.ActiveCharacter?.SceneObject is not { } character) return false;
        var position = character.Transform.Position;
        if (Vector3.Distance(position, _position) <= MinMoveDistance) return false;
        _position = position;
        return true;
    }
}
