namespace Kestry.Vellox.Characters;

/// <summary>Turns the head towards somebody or something, as far as a neck can turn.</summary>
public sealed class Gaze : Component
{
    private const float Widest = 70, Highest = 25;          // degrees
    private const float HeadHeight = 1;
    private const float Rest = 0.01f;                       // degrees that nobody sees

    [Authored] private Transform? _neck = null, _head = null;

    private Turned neck, head;
    private float aside, up;

    /// <summary>Nothing lets the head go back to where the animation has it.</summary>
    public Transform? Goal { get; set; }

    /// <summary>After the animation, to which it is added.</summary>
    protected override void LateUpdate()
    {
        if (_neck == null || _head == null || Goal == null && Math.Abs(aside) + Math.Abs(up) < Rest) return;
        var (wantedAside, wantedUp) = Goal == null ? default : DirectionTo(Goal);
        float part = 1 - MathF.Exp(-6 * Clock.Delta);
        aside += (wantedAside - aside) * part;
        up += (wantedUp - up) * part;
        // A neck bends less than a head turns.
        var turn = Maths.Rotation(aside / 2, Vector3.UnitY) * Maths.Rotation(-up / 2, Transform.Right);
        neck.Add(_neck, turn);
        head.Add(_head, turn);
    }

    /// <summary>Degrees to the right and upwards.</summary>
    private (float Aside, float Up) DirectionTo(Transform other)
    {
        var towards = Transform.DirectionToLocal(other.Position + new Vector3(0, HeadHeight, 0) - _head!.Position);
        float heading = MathF.Atan2(towards.X, towards.Z) * Maths.ToDegrees, climb = MathF.Atan2(towards.Y, new Vector2(towards.X, towards.Z).Length()) * Maths.ToDegrees;
        return (Math.Clamp(heading, -Widest, Widest), Math.Clamp(climb, -Highest, Highest));
    }

    /// <summary>A bone that is turned further than its animation has it. An animation that rests leaves the bone as it was turned.</summary>
    private struct Turned
    {
        private Quaternion animated, turned;

        public void Add(Transform bone, Quaternion turn)
        {
            if (bone.LocalRotation != turned) animated = bone.LocalRotation;
            bone.LocalRotation = animated;
            bone.Rotation = Quaternion.Normalize(turn * bone.Rotation);
            turned = bone.LocalRotation;
        }
    }
}
