namespace Engine;

internal enum ClipFit { Inside, Across, Outside }

/// <summary>
/// Cuts triangles along the edges of masks. Done here and not by the picture card, masked widgets are drawn together with all others, also on a
/// canvas that is turned.
/// </summary>
internal sealed class Clipper
{
    /// <summary>Points p with X * p.X + Y * p.Y + Z at 0 or above lie within.</summary>
    private readonly List<Vector3> edges = [];
    private readonly Vertex[] polygon = new Vertex[64], cut = new Vertex[64];
    private Canvas canvas = null!;
    private ClippingArea? area;
    private Image? shape;

    public void Begin(Canvas on) => (canvas, area, shape) = (on, null, null);

    /// <summary>The texture whose alpha gives the area its shape, beside its edges.</summary>
    public Texture? Shape => shape?.Texture;

    /// <summary>How something lies in an area, which the next call to <see cref="Append"/> then means.</summary>
    public ClipFit Compare(ClippingArea? within, Rect place)
    {
        if (area != within) Enter(within);
        if (within is null) return ClipFit.Inside;
        var fit = shape is null ? ClipFit.Inside : ClipFit.Across;
        foreach (var edge in edges)
        {
            // The corners that lie farthest within and farthest without tell for all.
            var most = new Vector2(edge.X > 0 ? place.XMax : place.XMin, edge.Y > 0 ? place.YMax : place.YMin);
            var least = new Vector2(edge.X > 0 ? place.XMin : place.XMax, edge.Y > 0 ? place.YMin : place.YMax);
            if (Side(edge, most) <= 0) return ClipFit.Outside;
            if (Side(edge, least) < 0) fit = ClipFit.Across;
        }
        return fit;
    }

    public void Append(VertexList mesh, in Matrix4x4 toCanvas, VertexList into)
    {
        if (shape is null) Cut(mesh, toCanvas, into);
        else AppendShaped(shape, mesh, toCanvas, into);
    }

    /// <summary>A stretched picture maps evenly within each of its parts only: what it masks is cut along them.</summary>
    private void AppendShaped(Image shape, VertexList mesh, in Matrix4x4 toCanvas, VertexList into)
    {
        var fromShape = shape.Transform.LocalToWorld * canvas.Transform.WorldToLocal;
        var toShape = canvas.Transform.LocalToWorld * shape.Transform.WorldToLocal;
        var parts = shape.Mesh;
        Span<Vector3> corners = stackalloc Vector3[4];
        for (int part = 0; part < parts.Count; part += 4)
        {
            for (int i = 0; i < 4; i++) corners[i] = Vector3.Transform(parts[part + i].Position, fromShape);
            AddEdges(corners);
            int first = into.Count;
            Cut(mesh, toCanvas, into);
            edges.RemoveRange(edges.Count - 4, 4);
            var (low, high) = (parts[part], parts[part + 2]);
            var size = (high.Position - low.Position).XY();
            foreach (ref var vertex in into.Vertices[first..])
                vertex.MaskUV = low.UV + (Vector3.Transform(vertex.Position, toShape) - low.Position).XY() / size * (high.UV - low.UV);
        }
    }

    private void Cut(VertexList mesh, in Matrix4x4 toCanvas, VertexList into)
    {
        var triangles = mesh.Triangles;
        for (int i = 0; i < triangles.Length; i += 3)
        {
            for (int corner = 0; corner < 3; corner++)
            {
                var vertex = mesh[triangles[i + corner]];
                polygon[corner] = vertex with { Position = Vector3.Transform(vertex.Position, toCanvas) };
            }
            int count = 3;
            foreach (var edge in edges)
            {
                count = Cut(edge, count);
                if (count < 3) break;
            }
            if (count < 3) continue;
            int first = into.Count;
            for (int corner = 0; corner < count; corner++) into.Add(polygon[corner]);
            for (int corner = 2; corner < count; corner++) into.AddTriangle(first, first + corner - 1, first + corner);
        }
    }

    private void Enter(ClippingArea? within)
    {
        area = within;
        shape = null;
        edges.Clear();
        Span<Vector3> corners = stackalloc Vector3[4];
        for (var mask = within; mask is not null && edges.Count < 40; mask = mask.Outer)
        {
            if (mask.Transform is not LayoutRect rect) continue;
            shape ??= (mask as Mask)?.Shape;
            rect.Corners(corners);
            for (int i = 0; i < 4; i++) corners[i] = canvas.Transform.ToLocal(corners[i]);
            AddEdges(corners);
        }
    }

    private void AddEdges(ReadOnlySpan<Vector3> corners)
    {
        // The corners run clockwise, unless the rectangle is seen from behind.
        float turn = Math.Sign(Cross(corners[1] - corners[0], corners[2] - corners[1]));
        for (int i = 0; i < 4; i++)
        {
            var along = corners[(i + 1) % 4] - corners[i];
            var inwards = new Vector2(-along.Y, along.X) * turn;
            edges.Add(new Vector3(inwards, -Vector2.Dot(inwards, corners[i].XY())));
        }
    }

    private int Cut(Vector3 edge, int count)
    {
        int kept = 0;
        for (int i = 0; i < count; i++)
        {
            ref readonly var a = ref polygon[i];
            ref readonly var b = ref polygon[(i + 1) % count];
            float sideA = Side(edge, a.Position.XY()), sideB = Side(edge, b.Position.XY());
            if (sideA >= 0) cut[kept++] = a;
            if (sideA < 0 != sideB < 0) cut[kept++] = Between(a, b, sideA / (sideA - sideB));
        }
        cut.AsSpan(0, kept).CopyTo(polygon);
        return kept;
    }

    private static Vertex Between(in Vertex a, in Vertex b, float t) =>
        new(Vector3.Lerp(a.Position, b.Position, t), a.Color == b.Color ? a.Color : Color.Lerp(a.Color, b.Color, t), Vector2.Lerp(a.UV, b.UV, t));

    private static float Side(Vector3 edge, Vector2 point) => edge.X * point.X + edge.Y * point.Y + edge.Z;
    private static float Cross(Vector3 a, Vector3 b) => a.X * b.Y - a.Y * b.X;
}
