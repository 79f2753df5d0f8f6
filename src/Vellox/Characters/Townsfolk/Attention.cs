using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Trotlings;

/// <summary>Turns the head to the child who comes near, as far as a neck can turn, and otherwise to whoever one is talking with.</summary>
public sealed class Attention : Component
{
    private const float Reach = 4.5f, LetsGo = 5.5f;        // metres
    private const float Widest = 70, Highest = 25;          // degrees
    private const float HeadHeight = 1;

    [Authored] private Transform? _neck = null, _head = null;

    private Turned neck, head;
    private float aside, up;

    /// <summary>Somebody to look at while no child is near.</summary>
    public Transform? Company { get; set; }
    public bool SeesChild { get; private set; }

    /// <summary>After the animation, to which it is added.</summary>
    protected override void LateUpdate()
    {
        if (_neck == null || _head == null) return;
        var child = CharacterUtilities.ActiveCharacter?.SceneObject?.Transform;
        SeesChild = child != null && Vector3.Distance(child.Position, Transform.Position) < (SeesChild ? LetsGo : Reach);
        var (wantedAside, wantedUp) = DirectionTo(SeesChild ? child : Company);
        float part = 1 - MathF.Exp(-6 * Clock.Delta);
        aside += (wantedAside - aside) * part;
        up += (wantedUp - up) * part;
        // A neck bends less than a head turns.
        var turn = Maths.Turn(aside / 2, Vector3.UnitY) * Maths.Turn(-up / 2, Transform.Right);
        neck.Add(_neck, turn);
        head.Add(_head, turn);
    }

    /// <summary>Degrees to the right and upwards. What is behind somebody is not looked at.</summary>
    private (float Aside, float Up) DirectionTo(Transform? other)
    {
        if (other == null) return default;
        var towards = Transform.DirectionToLocal(other.Position + new Vector3(0, HeadHeight, 0) - _head!.Position);
        float heading = MathF.Atan2(towards.X, towards.Z) * Maths.ToDegrees;
        if (Math.Abs(heading) > Widest * 1.8f) return default;
        float climb = MathF.Atan2(towards.Y, new Vector2(towards.X, towards.Z).Length()) * Maths.ToDegrees;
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
