using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// The shape of a mesh, or, if none is given, of the whole model on its object and below it. As ground it is met from the front of its triangles
/// only and has no inside. What falls, or is a trigger, must be convex: then it is taken as if it were wrapped in paper.
/// </summary>
public sealed class MeshCollider : Collider
{
    private MeshShape? shape;
    private Surface? surface;
    private ConvexShape? hull;
    private Vector3 hullScale;

    /// <summary>After changing a mesh in place, set it anew.</summary>
    [Authored] public Mesh? Mesh
    {
        get;
        set
        {
            field = value;
            (shape, surface, hull) = (null, null, null);
            Change();
        }
    }

    [Authored] public bool Convex { get; set { field = value; Change(); } }

    private MeshShape Form => shape ??= Mesh is null ? MeshShape.Of(Parts()) : MeshShape.Of(Mesh);

    protected internal override void OnFieldsRestored() => _ = Form;

    private protected override Box Measure() => Form.Triangles.Bounds.Transformed(Transform.LocalToWorld);

    internal override IShape Fit(Body body)
    {
        if (!Convex && !IsTrigger && !body.IsDynamic)
        {
            surface ??= new Surface(this, Form.Triangles);
            surface.Place(Transform.LocalToWorld);
            return surface;
        }
        var scale = Transform.WorldScale;
        if (hull is null || Vector3.DistanceSquared(scale, hullScale) > 1e-8f * scale.LengthSquared())
        {
            hullScale = scale;
            hull = new ConvexShape(this, Wrap(Form.Hull, scale));
        }
        hull.Place(body, Transform.VisualPosition, Transform.VisualRotation);
        return hull;
    }

    internal override bool Intersects(Ray ray, out float distance, out Vector3 normal)
    {
        if (Shape is Surface) return surface!.Intersects(ray, out distance, out normal);
        bool meets = hull!.RayCast(ray.Origin, ray.Direction, out var outward, out distance) && distance > 0;
        normal = outward;
        return meets;
    }

    private (Mesh, int, Matrix4x4)[] Parts() =>
        [.. Object.AllInChildren<MeshFilter>(inactive: true).Where(part => part.SharedMesh is not null).Select(part => (part.SharedMesh!, part.SharedMesh!.Version, PlaceOf(part.Transform)))];

    /// <summary>From local values alone, so that it is exactly the same for all copies of a model.</summary>
    private Matrix4x4 PlaceOf(Transform part)
    {
        var place = Matrix4x4.Identity;
        for (var t = part; !ReferenceEquals(t, Transform); t = t.Parent!)
            place *= Matrix4x4.CreateScale(t.LocalScale) * Matrix4x4.CreateFromQuaternion(t.LocalRotation) * Matrix4x4.CreateTranslation(t.LocalPosition);
        return place;
    }

    private static PointCloudShape Wrap(Vector3[] points, Vector3 scale)
    {
        var scaled = points.Select(point => point * scale).DefaultIfEmpty().ToList();
        var size = scaled.Aggregate(Vector3.Max) - scaled.Aggregate(Vector3.Min);
        // What is flat gets a little of a body.
        if (Math.Min(size.X, Math.Min(size.Y, size.Z)) < ConvexShape.MinThickness)
            foreach (var point in scaled.ToArray())
                for (int corner = 0; corner < 8; corner++)
                    scaled.Add(point + ConvexShape.MinThickness / 2 * new Vector3(corner % 2 * 2 - 1, corner / 2 % 2 * 2 - 1, corner / 4 * 2 - 1));
        return new PointCloudShape(scaled.Select(static point => (JVector)point));
    }
}
