using Jitter2.Collision.Shapes;

namespace Engine;

/// <summary>A box along the axes of its object. It may be flat: then rays meet it from both sides.</summary>
public sealed class BoxCollider : Collider
{
    private readonly BoxShape form = new(1);
    private ConvexShape? solid;

    [Authored] public Vector3 Center { get; set { field = value; Change(); } }
    [Authored] public Vector3 Size { get; set { field = value; Change(); } } = Vector3.One;

    private protected override Box Measure() => new Box(Center, Vector3.Abs(Size)).Transformed(Transform.LocalToWorld);

    internal override IShape Fit(Body body)
    {
        solid ??= new ConvexShape(this, form);
        form.Size = Vector3.Max(Vector3.Abs(Size * Transform.WorldScale), new Vector3(ConvexShape.MinThickness));
        solid.Place(body, Transform.ToWorld(Center), Transform.VisualRotation);
        return solid;
    }

    internal override bool Intersects(Ray ray, out float distance, out Vector3 normal)
    {
        // In the box's own place and turn, since the world's numbers may be too coarse for a box that lies just before a camera.
        var from = Transform.DirectionToLocal(ray.Origin - Transform.ToWorld(Center));
        var way = Transform.DirectionToLocal(ray.Direction);
        var half = Vector3.Abs(Size * Transform.WorldScale) / 2;

        float enter = float.MinValue, leave = float.MaxValue;
        int side = -1;
        distance = 0;
        normal = default;
        for (int i = 0; i < 3; i++)
        {
            if (Math.Abs(way[i]) < 1e-9f)
            {
                if (Math.Abs(from[i]) > half[i]) return false;
                continue;
            }
            float middle = -from[i] / way[i], reach = half[i] / Math.Abs(way[i]);
            if (middle - reach > enter)
            {
                enter = middle - reach;
                side = i;
            }
            leave = Math.Min(leave, middle + reach);
        }
        if (side < 0 || enter > leave || enter < -ConvexShape.Epsilon) return false;
        distance = Math.Max(0, enter);
        var outward = Vector3.Zero;
        outward[side] = -Math.Sign(way[side]);
        normal = Transform.DirectionToWorld(outward);
        return true;
    }
}
