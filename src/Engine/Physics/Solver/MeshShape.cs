using System.Runtime.CompilerServices;
using System.Threading.Tasks;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>What colliders need to know of a model. All copies of it share one.</summary>
internal sealed class MeshShape
{
    private static readonly ConditionalWeakTable<Mesh, List<MeshShape>> known = [];

    private readonly (Mesh Mesh, int Version, Matrix4x4 Place)[] parts;
    private readonly Task<TriangleTree> tree;               // made elsewhere while a scene loads; the first to ask waits

    public TriangleTree Triangles => tree.GetAwaiter().GetResult();
    public bool IsThere => tree.IsCompleted || FrameLoop.WaitsForWork;
    /// <summary>The outermost points in many directions: enough to tell the shape, and far fewer than a model has.</summary>
    public Vector3[] Hull => field ??= FindHull();

    private MeshShape((Mesh, int, Matrix4x4)[] parts)
    {
        this.parts = parts;
        tree = Task.Run(MakeTree);
    }

    private TriangleTree MakeTree()
    {
        var points = new Vector3[parts.Sum(static part => part.Mesh.Vertices.Length)];
        var corners = new int[parts.Sum(static part => part.Mesh.Triangles.Length)];
        int firstPoint = 0, firstCorner = 0;
        foreach (var (mesh, _, place) in parts)
        {
            for (int i = 0; i < mesh.Vertices.Length; i++) points[firstPoint + i] = Vector3.Transform(mesh.Vertices[i], place);
            for (int i = 0; i < mesh.Triangles.Length; i++) corners[firstCorner + i] = firstPoint + mesh.Triangles[i];
            if (place.GetDeterminant() < 0)
                for (int i = firstCorner; i < firstCorner + mesh.Triangles.Length; i += 3) (corners[i], corners[i + 1]) = (corners[i + 1], corners[i]);
            firstPoint += mesh.Vertices.Length;
            firstCorner += mesh.Triangles.Length;
        }
        return new TriangleTree(points, corners);
    }

    /// <summary>Of one mesh alone. Whoever looks past many asks in each frame, and makes no garbage.</summary>
    public static MeshShape Of(Mesh mesh)
    {
        var whole = (mesh, mesh.Version, Matrix4x4.Identity);
        if (known.TryGetValue(mesh, out var shapes))
            foreach (var shape in shapes)
                if (shape.parts.Length == 1 && shape.parts[0].Equals(whole)) return shape;
        return Of([whole]);
    }

    public static MeshShape Of((Mesh Mesh, int Version, Matrix4x4 Place)[] parts)
    {
        if (parts.Length == 0) return new MeshShape(parts);
        var shapes = known.GetValue(parts[0].Mesh, static _ => []);
        shapes.RemoveAll(static old => old.parts.Any(static part => part.Version != part.Mesh.Version));
        if (shapes.Find(shape => shape.parts.AsSpan().SequenceEqual(parts)) is { } found) return found;
        shapes.Add(new MeshShape(parts));
        return shapes[^1];
    }

    private Vector3[] FindHull()
    {
        var points = parts.SelectMany(static part => part.Mesh.Vertices.Select(point => (JVector)Vector3.Transform(point, part.Place))).ToArray();
        return points.Length == 0 ? [] : [.. ShapeHelper.SampleHull(points).Distinct().Select(static point => (Vector3)point)];
    }
}
