using System.Runtime.CompilerServices;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// The shape of a mesh. As ground it is met from the front of its triangles only and has no inside. What falls, or is a trigger, must be
/// convex: then the mesh is taken as if it were wrapped in paper.
/// </summary>
public sealed class MeshCollider : Collider
{
    private static readonly ConditionalWeakTable<Mesh, TriangleTree> trees = [];
    private static readonly ConditionalWeakTable<Mesh, Vector3[]> hulls = [];

    private Surface? surface;
    private Solid? hull;
    private Mesh? shaped;                                   // what the two were made from
    private Vector3 hullScale;

    [Authored] public Mesh? Mesh { get; set { field = value; Change(); } }
    [Authored] public bool Convex { get; set { field = value; Change(); } }

    private protected override Box Measure() => Mesh is null ? default : Mesh.Bounds.Transformed(Transform.LocalToWorld);

    internal override IShape Fit(Body body)
    {
        if (!ReferenceEquals(shaped, Mesh)) (surface, hull, shaped) = (null, null, Mesh);
        if (!Convex && !IsTrigger && !body.IsDynamic && Mesh is not null)
        {
            surface ??= new Surface(this, trees.GetValue(Mesh, static mesh => new TriangleTree(mesh.Vertices, mesh.Triangles)));
            surface.Place(Transform.LocalToWorld);
            return surface;
        }
        var scale = Transform.WorldScale;
        if (hull is null || Vector3.DistanceSquared(scale, hullScale) > 1e-8f * scale.LengthSquared())
        {
            hullScale = scale;
            hull = new Solid(this, Wrap(Mesh is null ? [] : hulls.GetValue(Mesh, FindHull), scale));
        }
        hull.Place(body, Transform.Position, Transform.Rotation);
        return hull;
    }

    internal override bool Meets(Ray ray, out float distance, out Vector3 normal)
    {
        if (Shape is Surface) return surface!.Meets(ray, out distance, out normal);
        bool meets = hull!.RayCast(ray.Origin, ray.Direction, out var outward, out distance) && distance > 0;
        normal = outward;
        return meets;
    }

    /// <summary>The outermost points in many directions: enough to tell the shape, and far fewer than a model has.</summary>
    private static Vector3[] FindHull(Mesh mesh)
    {
        var points = new JVector[mesh.Vertices.Length];
        for (int i = 0; i < points.Length; i++) points[i] = mesh.Vertices[i];
        return points.Length == 0 ? [] : [.. ShapeHelper.SampleHull(points).Distinct().Select(point => (Vector3)point)];
    }

    private static PointCloudShape Wrap(Vector3[] points, Vector3 scale)
    {
        var scaled = new List<JVector>();
        Vector3 min = Vector3.Zero, max = Vector3.Zero;
        foreach (var point in points)
        {
            var at = point * scale;
            (min, max) = scaled.Count == 0 ? (at, at) : (Vector3.Min(min, at), Vector3.Max(max, at));
            scaled.Add(at);
        }
        // What is flat gets a little of a body in that direction.
        var half = new Vector3(Solid.Thinnest / 2);
        if (scaled.Count == 0 || Math.Min(max.X - min.X, Math.Min(max.Y - min.Y, max.Z - min.Z)) < Solid.Thinnest)
            foreach (var at in scaled.Count == 0 ? [JVector.Zero] : scaled.ToArray())
                for (int corner = 0; corner < 8; corner++)
                    scaled.Add(at + (JVector)(half * new Vector3(corner % 2 * 2 - 1, corner / 2 % 2 * 2 - 1, corner / 4 * 2 - 1)));
        return new PointCloudShape(scaled);
    }
}
