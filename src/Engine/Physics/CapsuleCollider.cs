using Jitter2.Collision.Shapes;

namespace Engine;

/// <summary>A rod with round ends along one axis of its object.</summary>
public sealed class CapsuleCollider : Collider
{
    private readonly CapsuleShape form = new();
    private ConvexShape? solid;

    [Authored] public Vector3 Center { get; set { field = value; Change(); } }
    [Authored] public float Radius { get; set { field = value; Change(); } } = 0.5f;
    /// <summary>From end to end, the round ends included.</summary>
    [Authored] public float Height { get; set { field = value; Change(); } } = 2;
    /// <summary>0 lies along x, 1 stands along y, 2 lies along z.</summary>
    [Authored] public int Axis { get; set { field = value; Change(); } } = 1;

    private (Vector3 Center, Vector3 HalfRod, float Radius) InWorld
    {
        get
        {
            int axis = Math.Clamp(Axis, 0, 2);
            var scale = Vector3.Abs(Transform.WorldScale);
            float radius = Math.Abs(Radius) * Math.Max(scale[(axis + 1) % 3], scale[(axis + 2) % 3]);
            var along = axis switch { 0 => Vector3.UnitX, 1 => Vector3.UnitY, _ => Vector3.UnitZ };
            return (Transform.ToWorld(Center), Transform.DirectionToWorld(along) * Math.Max(0, Math.Abs(Height) * scale[axis] / 2 - radius), radius);
        }
    }

    private protected override Box Measure()
    {
        var (center, halfRod, radius) = InWorld;
        return new Box(center, (Vector3.Abs(halfRod) + new Vector3(radius)) * 2);
    }

    internal override IShape Fit(Body body)
    {
        solid ??= new ConvexShape(this, form);
        var (center, halfRod, radius) = InWorld;
        form.Radius = Math.Max(radius, ConvexShape.MinThickness / 2);
        form.Length = halfRod.Length() * 2;
        var upright = Axis switch { <= 0 => Maths.Rotation(-90, Vector3.UnitZ), 1 => Quaternion.Identity, _ => Maths.Rotation(90, Vector3.UnitX) };
        solid.Place(body, center, Transform.VisualRotation * upright);
        return solid;
    }

    internal override bool Intersects(Ray ray, out float distance, out Vector3 normal)
    {
        var (center, halfRod, radius) = InWorld;
        bool meets = ConvexShape.IntersectsCapsule(ray, center - halfRod, center + halfRod, radius, out distance);
        var point = ray.At(distance);
        float along = halfRod == Vector3.Zero ? 0 : Math.Clamp(Vector3.Dot(point - center, halfRod) / halfRod.LengthSquared(), -1, 1);
        normal = (point - center - halfRod * along).Normalized();
        return meets;
    }
}
