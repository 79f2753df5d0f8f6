using Jitter2.Collision.Shapes;

namespace Engine;

/// <summary>A cylinder with round ends, along one axis of its object.</summary>
public sealed class CapsuleCollider : Collider
{
    private readonly CapsuleShape _capsuleShape = new();
    private ConvexShape? _convexShape;

    [Authored] public Vector3 Center { get; set { field = value; MarkShapeDirty(); } }
    [Authored] public float Radius { get; set { field = value; MarkShapeDirty(); } } = 0.5f;
    /// <summary>Total length, including the round ends.</summary>
    [Authored] public float Height { get; set { field = value; MarkShapeDirty(); } } = 2;
    /// <summary>0 for x, 1 for y, 2 for z.</summary>
    [Authored] public int Axis { get; set { field = value; MarkShapeDirty(); } } = 1;

    private (Vector3 Center, Vector3 HalfAxis, float Radius) InWorld
    {
        get
        {
            int axis = Math.Clamp(Axis, 0, 2);
            var scale = Vector3.Abs(Transform.WorldScale);
            float radius = Math.Abs(Radius) * Math.Max(scale[(axis + 1) % 3], scale[(axis + 2) % 3]);
            var along = axis switch { 0 => Vector3.UnitX, 1 => Vector3.UnitY, _ => Vector3.UnitZ };
            float halfLength = Math.Max(0, Math.Abs(Height) * scale[axis] / 2 - radius);
            return (Transform.ToWorld(Center), Transform.DirectionToWorld(along) * halfLength, radius);
        }
    }

    private protected override Box ComputeBounds()
    {
        var (center, halfAxis, radius) = InWorld;
        return new Box(center, (Vector3.Abs(halfAxis) + new Vector3(radius)) * 2);
    }

    internal override IShape UpdateShape(Body body)
    {
        _convexShape ??= new ConvexShape(this, _capsuleShape);
        var (center, halfAxis, radius) = InWorld;
        _capsuleShape.Radius = Math.Max(radius, ConvexShape.MinThickness / 2);
        _capsuleShape.Length = halfAxis.Length() * 2;
        var alongAxis = Axis switch
        {
            <= 0 => Maths.Rotation(-90, Vector3.UnitZ),
            1 => Quaternion.Identity,
            _ => Maths.Rotation(90, Vector3.UnitX)
        };
        _convexShape.Place(body, center, Transform.VisualRotation * alongAxis);
        return _convexShape;
    }

    internal override bool Intersects(Ray ray, out float distance, out Vector3 normal)
    {
        var (center, halfAxis, radius) = InWorld;
        bool isHit = ConvexShape.IntersectsCapsule(ray, center - halfAxis, center + halfAxis, radius, out distance);
        var point = ray.At(distance);
        float along = 0;
        if (halfAxis != Vector3.Zero)
            along = Math.Clamp(Vector3.Dot(point - center, halfAxis) / halfAxis.LengthSquared(), -1, 1);
        normal = (point - center - halfAxis * along).Normalized();
        return isHit;
    }
}
