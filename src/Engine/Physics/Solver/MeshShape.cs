using System.Runtime.CompilerServices;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>What colliders need to know of a model. All copies of it share one.</summary>
internal sealed class MeshShape
{
    private static readonly ConditionalWeakTable<Mesh, List<MeshShape>> known = [];

    private readonly (Mesh Mesh, int Version, Matrix4x4 Place)[] parts;

    public TriangleTree Triangles { get; }
    /// <summary>The outermost points in many directions: enough to tell the shape, and far fewer than a model has.</summary>
    public Vector3[] Hull => field ??= FindHull();

    private MeshShape((Mesh, int, Matrix4x4)[] parts)
    {
        this.parts = parts;
        var points = new List<Vector3>();
        var corners = new List<int>();
        foreach (var (mesh, _, place) in this.parts)
        {
            bool isMirrored = place.GetDeterminant() < 0;
            for (int i = 0; i < mesh.Triangles.Length; i += 3)
                corners.AddRange([points.Count + mesh.Triangles[i], points.Count + mesh.Triangles[isMirrored ? i + 2 : i + 1], points.Count + mesh.Triangles[isMirrored ? i + 1 : i + 2]]);
            points.AddRange(place.IsIdentity ? mesh.Vertices : mesh.Vertices.Select(point => Vector3.Transform(point, place)));
        }
        Triangles = new TriangleTree([.. points], [.. corners]);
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
