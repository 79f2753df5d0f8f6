using System.Runtime.CompilerServices;
using System.Threading.Tasks;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>The geometry of a model, as colliders need it. All copies of the model share one instance.</summary>
internal sealed class MeshShape
{
    private static readonly ConditionalWeakTable<Mesh, List<MeshShape>> s_cache = [];

    private readonly (Mesh Mesh, int Version, Matrix4x4 Matrix)[] _parts;
    // Built in the background while a scene loads; the first access waits for it.
    private readonly Task<TriangleTree> _tree;

    private MeshShape((Mesh, int, Matrix4x4)[] parts)
    {
        _parts = parts;
        _tree = Task.Run(BuildTree);
    }

    public TriangleTree Triangles => _tree.GetAwaiter().GetResult();
    // True in tests, which wait for the tree instead.
    public bool IsReady => _tree.IsCompleted || FrameLoop.WaitsForWork;
    /// <summary>
    /// The outermost point of the model in each of many directions. Together they approximate the convex hull with far
    /// fewer points than the model has.
    /// </summary>
    public Vector3[] Hull => field ??= FindHull();

    private TriangleTree BuildTree()
    {
        var points = new Vector3[_parts.Sum(static part => part.Mesh.Vertices.Length)];
        var corners = new int[_parts.Sum(static part => part.Mesh.Triangles.Length)];
        int firstPoint = 0, firstCorner = 0;
        foreach (var (mesh, _, matrix) in _parts)
        {
            for (int i = 0; i < mesh.Vertices.Length; i++)
                points[firstPoint + i] = Vector3.Transform(mesh.Vertices[i], matrix);
            for (int i = 0; i < mesh.Triangles.Length; i++) corners[firstCorner + i] = firstPoint + mesh.Triangles[i];
            if (matrix.GetDeterminant() < 0)
                for (int i = firstCorner; i < firstCorner + mesh.Triangles.Length; i += 3)
                    (corners[i], corners[i + 1]) = (corners[i + 1], corners[i]);
            firstPoint += mesh.Vertices.Length;
            firstCorner += mesh.Triangles.Length;
        }
        return new TriangleTree(points, corners);
    }

    /// <summary>Returns the shape of a single mesh.</summary>
    /// <remarks>Line of sight checks call this for many meshes in each frame, so it allocates nothing.</remarks>
    public static MeshShape Of(Mesh mesh)
    {
        var part = (mesh, mesh.Version, Matrix4x4.Identity);
        if (s_cache.TryGetValue(mesh, out var shapes))
            foreach (var shape in shapes)
                if (shape._parts.Length == 1 && shape._parts[0].Equals(part)) return shape;
        return Of([part]);
    }

    public static MeshShape Of((Mesh Mesh, int Version, Matrix4x4 Matrix)[] parts)
    {
        if (parts.Length == 0) return new MeshShape(parts);
        var shapes = s_cache.GetValue(parts[0].Mesh, static _ => []);
        shapes.RemoveAll(static old => old._parts.Any(static part => part.Version != part.Mesh.Version));
        if (shapes.Find(shape => shape._parts.AsSpan().SequenceEqual(parts)) is { } found) return found;
        shapes.Add(new MeshShape(parts));
        return shapes[^1];
    }

    private Vector3[] FindHull()
    {
        var points = _parts.SelectMany(static part => PointsOf(part.Mesh, part.Matrix)).ToArray();
        if (points.Length == 0) return [];
        var hull = ShapeHelper.SampleHull(points).Distinct();
        return [.. hull.Select(static point => (Vector3)point)];

        static IEnumerable<JVector> PointsOf(Mesh mesh, Matrix4x4 matrix) =>
            mesh.Vertices.Select(point => (JVector)Vector3.Transform(point, matrix));
    }
}
