using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Activities;

/// <summary>Triggers reminders while the player character is idle. Each movement restarts the timer.</summary>
internal sealed class IdleReminderTimer(object owner, float seconds) : ReminderTimer(owner, seconds)
{
    private const float MinMoveDistance = 0.3f;

    private Vector3 _position;

    public override void UpdateTime()
    {
        if (IsStarted && !IsPaused && HasCharacterMoved()) Start();
        base.UpdateTime();
    }

    private bool HasCharacterMoved()
    {
        if (CharacterUtilities.ActiveCharacter?.SceneObject is not { } character) return false;
        var position = character.Transform.Position;
        if (Vector3.Distance(position, _position) <= MinMoveDistance) return false;
        _position = position;
        return true;
    }
}
