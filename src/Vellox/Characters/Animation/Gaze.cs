namespace Kestry.Vellox.Characters;

/// <summary>Turns the head towards a point, as far as the neck allows.</summary>
public sealed class Gaze : Component
{
    /// <summary>Metres from the position of a character to its eyes.</summary>
    public const float EyeHeight = 1;

    private const float MaxYaw = 70, MaxPitch = 25;         // degrees
    private const float MinVisibleAngle = 0.01f;            // degrees; smaller rotations are not visible

    [Authored] private Transform? _neck = null, _head = null;

    private AnimatedRotation _neckRotation, _headRotation;
    private float _yaw, _pitch;

    /// <summary>The point to look at. If null, the head returns to the pose of the animation.</summary>
    /// <remarks>
    /// In each frame, this is set by <c>PlayerCharacterTouch</c> for the player character, by <c>Attention</c> for
    /// NPCs, and by <c>Onlooker</c> for the character that watches a gift or a show.
    /// </remarks>
    public Vector3? Goal { get; set; }

    /// <summary>Sets the body whose head is turned. Not necessary if the template sets the bones.</summary>
    public void SetBody(Transform body) => (_neck, _head) = (body.FindBelow("neck"), body.FindBelow("head"));

    /// <summary>Runs after the animation, because the rotation is added to the animated pose.</summary>
    protected override void LateUpdate()
    {
        if (_neck == null || _head == null) return;
        if (Goal is null && Math.Abs(_yaw) + Math.Abs(_pitch) < MinVisibleAngle) return;
        var (targetYaw, targetPitch) = Goal is { } goal ? AnglesTo(goal) : default;
        float share = 1 - MathF.Exp(-6 * Clock.Delta);
        _yaw += (targetYaw - _yaw) * share;
        _pitch += (targetPitch - _pitch) * share;
        // Both bones turn by half of the angle. The head is attached to the neck, so altogether it turns by the whole
        // angle.
        var turn = Maths.Rotation(_yaw / 2, Vector3.UnitY) * Maths.Rotation(-_pitch / 2, Transform.Right);
        Turn(_neck, turn, ref _neckRotation);
        Turn(_head, turn, ref _headRotation);
    }

    /// <summary>Returns the angles from the head to a point, in degrees: yaw to the right, and pitch upwards.</summary>
    private (float Yaw, float Pitch) AnglesTo(Vector3 point)
    {
        var direction = Transform.DirectionToLocal(point - _head!.Position);
        float distance = new Vector2(direction.X, direction.Z).Length();
        float heading = MathF.Atan2(direction.X, direction.Z) * Maths.ToDegrees;
        float elevation = MathF.Atan2(direction.Y, distance) * Maths.ToDegrees;
        return (Math.Clamp(heading, -MaxYaw, MaxYaw), Math.Clamp(elevation, -MaxPitch, MaxPitch));
    }

    private static void Turn(Transform bone, Quaternion turn, ref AnimatedRotation rotation)
    {
        rotation.Restore(bone);
        bone.Rotation = Quaternion.Normalize(turn * bone.Rotation);
        rotation.Keep(bone);
    }
}
