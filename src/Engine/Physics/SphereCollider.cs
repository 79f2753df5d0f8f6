using Jitter2.Collision.Shapes;

namespace Engine;

/// <summary>
/// A sphere. If the scale differs between the axes, the largest one is used for all, so that the sphere stays round.
/// </summary>
public sealed class SphereCollider : Collider
{
    private readonly SphereShape _sphereShape = new();
    private ConvexShape? _convexShape;

    [Authored] public Vector3 Center { get; set { field = value; MarkShapeDirty(); } }
    [Authored] public float Radius { get; set { field = value; MarkShapeDirty(); } } = 0.5f;

    private float WorldRadius
    {
        get
        {
            var scale = Vector3.Abs(Transform.WorldScale);
            return Math.Abs(Radius) * Math.Max(scale.X, Math.Max(scale.Y, scale.Z));
        }
    }

    private protected override Box ComputeBounds() => new(Transform.ToWorld(Center), new Vector3(WorldRadius * 2));

    internal override IShape UpdateShape(Body body)
    {
        _convexShape ??= new ConvexShape(this, _sphereShape);
        _sphereShape.Radius = Math.Max(WorldRadius, ConvexShape.MinThickness / 2);
        _convexShape.Place(body, Transform.ToWorld(Center), Transform.VisualRotation);
        return _convexShape;
    }

    internal override bool Intersects(Ray ray, out float distance, out Vector3 normal)
    {
        var center = Transform.ToWorld(Center);
        bool isHit = ConvexShape.IntersectsSphere(ray, center, WorldRadius, out distance);
        normal = (ray.At(distance) - center).Normalized();
        return isHit;
    }
}
