using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// A collider with the shape of <see cref="Mesh"/> or, if that is null, of all meshes on its object and the children.
/// </summary>
/// <remarks>
/// Normally, only the front of the triangles can be hit, and the collider has no inside. A trigger or a falling object
/// uses the convex hull instead.
/// </remarks>
public sealed class MeshCollider : Collider
{
    private MeshShape? _shape;
    private Surface? _surface;
    private ConvexShape? _hull;
    private Vector3 _hullScale;

    /// <summary>After modifying the mesh itself, assign it again to update the collider.</summary>
    [Authored]
    public Mesh? Mesh
    {
        get;
        set
        {
            field = value;
            (_shape, _surface, _hull) = (null, null, null);
            MarkShapeDirty();
        }
    }

    [Authored] public bool Convex { get; set { field = value; MarkShapeDirty(); } }

    private MeshShape SharedShape => _shape ??= Mesh is null ? MeshShape.Of(GetParts()) : MeshShape.Of(Mesh);

    // Starts to build the shape in the background.
    protected internal override void OnFieldsRestored() => _ = SharedShape;

    private protected override Box ComputeBounds() => SharedShape.Triangles.Bounds.Transformed(Transform.LocalToWorld);

    internal override IShape UpdateShape(Body body)
    {
        if (!Convex && !IsTrigger && !body.IsDynamic)
        {
            _surface ??= new Surface(this, SharedShape.Triangles);
            _surface.Place(Transform.LocalToWorld);
            return _surface;
        }
        var scale = Transform.WorldScale;
        if (_hull is null || Vector3.DistanceSquared(scale, _hullScale) > 1e-8f * scale.LengthSquared())
        {
            _hullScale = scale;
            _hull = new ConvexShape(this, BuildHull(SharedShape.Hull, scale));
        }
        _hull.Place(body, Transform.VisualPosition, Transform.VisualRotation);
        return _hull;
    }

    internal override bool Intersects(Ray ray, out float distance, out Vector3 normal)
    {
        if (Shape is Surface) return _surface!.Intersects(ray, out distance, out normal);
        bool isHit = _hull!.RayCast(ray.Origin, ray.Direction, out var outward, out distance) && distance > 0;
        normal = outward;
        return isHit;
    }

    private (Mesh, int, Matrix4x4)[] GetParts()
    {
        var parts = Object.AllInChildren<MeshFilter>(inactive: true).Where(part => part.SharedMesh is not null);
        return [.. parts.Select(part => (part.SharedMesh!, part.SharedMesh!.Version, MatrixOf(part.Transform)))];
    }

    /// <summary>
    /// Returns the matrix from a part of the model to this collider. It is calculated from local values only, so that
    /// all copies of a model have exactly the same matrix.
    /// </summary>
    private Matrix4x4 MatrixOf(Transform part)
    {
        var matrix = Matrix4x4.Identity;
        for (var t = part; !ReferenceEquals(t, Transform); t = t.Parent!)
        {
            matrix *= Matrix4x4.CreateScale(t.LocalScale)
                * Matrix4x4.CreateFromQuaternion(t.LocalRotation)
                * Matrix4x4.CreateTranslation(t.LocalPosition);
        }
        return matrix;
    }

    private static PointCloudShape BuildHull(Vector3[] points, Vector3 scale)
    {
        var scaled = points.Select(point => point * scale).DefaultIfEmpty().ToList();
        var size = scaled.Aggregate(Vector3.Max) - scaled.Aggregate(Vector3.Min);
        // The solver does not support flat shapes, so a flat mesh gets a minimum thickness.
        if (Math.Min(size.X, Math.Min(size.Y, size.Z)) < ConvexShape.MinThickness)
            foreach (var point in scaled.ToArray())
                for (int corner = 0; corner < 8; corner++)
                {
                    var outwards = new Vector3(corner % 2 * 2 - 1, corner / 2 % 2 * 2 - 1, corner / 4 * 2 - 1);
                    scaled.Add(point + ConvexShape.MinThickness / 2 * outwards);
                }
        return new PointCloudShape(scaled.Select(static point => (JVector)point));
    }
}
