using Jitter2.Collision.Shapes;

namespace Engine;

/// <summary>A box along the axes of its object. It may be flat: rays then hit it from both sides.</summary>
public sealed class BoxCollider : Collider
{
    private readonly BoxShape _boxShape = new(1);
    private ConvexShape? _convexShape;

    [Authored] public Vector3 Center { get; set { field = value; MarkShapeDirty(); } }
    [Authored] public Vector3 Size { get; set { field = value; MarkShapeDirty(); } } = Vector3.One;

    private protected override Box ComputeBounds() =>
        new Box(Center, Vector3.Abs(Size)).Transformed(Transform.LocalToWorld);

    internal override IShape UpdateShape(Body body)
    {
        _convexShape ??= new ConvexShape(this, _boxShape);
        _boxShape.Size = Vector3.Max(Vector3.Abs(Size * Transform.WorldScale), new Vector3(ConvexShape.MinThickness));
        _convexShape.Place(body, Transform.ToWorld(Center), Transform.VisualRotation);
        return _convexShape;
    }

    internal override bool Intersects(Ray ray, out float distance, out Vector3 normal)
    {
        // Calculates in the local space of the box, because world coordinates can be too imprecise for a box directly
        // in front of a camera.
        var from = Transform.DirectionToLocal(ray.Origin - Transform.ToWorld(Center));
        var direction = Transform.DirectionToLocal(ray.Direction);
        var half = Vector3.Abs(Size * Transform.WorldScale) / 2;

        float enter = float.MinValue, leave = float.MaxValue;
        int hitAxis = -1;
        distance = 0;
        normal = default;
        for (int i = 0; i < 3; i++)
        {
            if (Math.Abs(direction[i]) < 1e-9f)
            {
                if (Math.Abs(from[i]) > half[i]) return false;
                continue;
            }
            float middle = -from[i] / direction[i], reach = half[i] / Math.Abs(direction[i]);
            if (middle - reach > enter)
            {
                enter = middle - reach;
                hitAxis = i;
            }
            leave = Math.Min(leave, middle + reach);
        }
        if (hitAxis < 0 || enter > leave || enter < -ConvexShape.Epsilon) return false;
        distance = Math.Max(0, enter);
        var outward = Vector3.Zero;
        outward[hitAxis] = -Math.Sign(direction[hitAxis]);
        normal = Transform.DirectionToWorld(outward);
        return true;
    }
}
