namespace Engine;

internal enum ClipFit { Inside, Across, Outside }

/// <summary>
/// Cuts triangles at the edges of masks. Doing this on the CPU lets masked graphics share batches with all others, and
/// also works on a rotated canvas.
/// </summary>
internal sealed class Clipper
{
    /// <summary>
    /// Edges of the area to which graphics are clipped at the moment. A point p is on the inner side of an edge if X *
    /// p.X + Y * p.Y + Z is at least 0.
    /// </summary>
    private readonly List<Vector3> _edges = [];
    private readonly Vertex[] _polygon = new Vertex[64], _cut = new Vertex[64];
    private Canvas _canvas = null!;
    private ClippingArea? _area;
    private Image? _shape;

    public void Begin(Canvas target) => (_canvas, _area, _shape) = (target, null, null);

    /// <summary>
    /// The texture whose alpha channel defines the shape of the area to which graphics are clipped. Null if the area is
    /// only limited by straight edges.
    /// </summary>
    public Texture? Shape => _shape?.Texture;

    /// <summary>
    /// Returns whether a rectangle is inside a clipping area, across its edge or outside. The next calls of
    /// <see cref="Append"/> clip to the same area.
    /// </summary>
    public ClipFit Compare(ClippingArea? within, Rect rect)
    {
        if (_area != within) SetArea(within);
        if (within is null) return ClipFit.Inside;
        var fit = _shape is null ? ClipFit.Inside : ClipFit.Across;
        foreach (var edge in _edges)
        {
            // The clipping area lies on one side of this edge. Check only the rectangle's corners that are farthest
            // inside and farthest outside.
            var innermost = new Vector2(edge.X > 0 ? rect.XMax : rect.XMin, edge.Y > 0 ? rect.YMax : rect.YMin);
            var outermost = new Vector2(edge.X > 0 ? rect.XMin : rect.XMax, edge.Y > 0 ? rect.YMin : rect.YMax);
            if (Side(edge, innermost) <= 0) return ClipFit.Outside;
            if (Side(edge, outermost) < 0) fit = ClipFit.Across;
        }
        return fit;
    }

    public void Append(VertexList mesh, in Matrix4x4 toCanvas, VertexList into)
    {
        if (_shape is null) Cut(mesh, toCanvas, into);
        else AppendShaped(_shape, mesh, toCanvas, into);
    }

    /// <summary>
    /// Clips to the shape of an image. A sliced image stretches each of its nine parts differently, so triangles are
    /// also cut along the edges of these parts.
    /// </summary>
    private void AppendShaped(Image shape, VertexList mesh, in Matrix4x4 toCanvas, VertexList into)
    {
        var fromShape = shape.Transform.LocalToWorld * _canvas.Transform.WorldToLocal;
        var toShape = _canvas.Transform.LocalToWorld * shape.Transform.WorldToLocal;
        var parts = shape.Mesh;
        Span<Vector3> corners = stackalloc Vector3[4];
        for (int part = 0; part < parts.Count; part += 4)
        {
            for (int i = 0; i < 4; i++) corners[i] = Vector3.Transform(parts[part + i].Position, fromShape);
            AddEdges(corners);
            int first = into.Count;
            Cut(mesh, toCanvas, into);
            _edges.RemoveRange(_edges.Count - 4, 4);
            var (low, high) = (parts[part], parts[part + 2]);
            var size = (high.Position - low.Position).XY();
            foreach (ref var vertex in into.Vertices[first..])
            {
                var offset = (Vector3.Transform(vertex.Position, toShape) - low.Position).XY();
                vertex.MaskUV = low.UV + offset / size * (high.UV - low.UV);
            }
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
                _polygon[corner] = vertex with { Position = Vector3.Transform(vertex.Position, toCanvas) };
            }
            int count = 3;
            foreach (var edge in _edges)
            {
                count = Cut(edge, count);
                if (count < 3) break;
            }
            if (count < 3) continue;
            int first = into.Count;
            for (int corner = 0; corner < count; corner++) into.Add(_polygon[corner]);
            for (int corner = 2; corner < count; corner++) into.AddTriangle(first, first + corner - 1, first + corner);
        }
    }

    private void SetArea(ClippingArea? within)
    {
        _area = within;
        _shape = null;
        _edges.Clear();
        Span<Vector3> corners = stackalloc Vector3[4];
        // The limit of 40 edges keeps polygons within the size of their arrays, because each edge can add a corner.
        for (var mask = within; mask is not null && _edges.Count < 40; mask = mask.Outer)
        {
            if (mask.Transform is not LayoutRect rect) continue;
            _shape ??= (mask as Mask)?.Shape;
            rect.Corners(corners);
            for (int i = 0; i < 4; i++) corners[i] = _canvas.Transform.ToLocal(corners[i]);
            AddEdges(corners);
        }
    }

    private void AddEdges(ReadOnlySpan<Vector3> corners)
    {
        // The corners are in clockwise order, or in the opposite order if the rectangle is seen from behind.
        float orientation = Math.Sign(Cross(corners[1] - corners[0], corners[2] - corners[1]));
        for (int i = 0; i < 4; i++)
        {
            var along = corners[(i + 1) % 4] - corners[i];
            var inwards = new Vector2(-along.Y, along.X) * orientation;
            _edges.Add(new Vector3(inwards, -Vector2.Dot(inwards, corners[i].XY())));
        }
    }

    private int Cut(Vector3 edge, int count)
    {
        int kept = 0;
        for (int i = 0; i < count; i++)
        {
            ref readonly var a = ref _polygon[i];
            ref readonly var b = ref _polygon[(i + 1) % count];
            float sideA = Side(edge, a.Position.XY()), sideB = Side(edge, b.Position.XY());
            if (sideA >= 0) _cut[kept++] = a;
            if (sideA < 0 != sideB < 0) _cut[kept++] = Interpolate(a, b, sideA / (sideA - sideB));
        }
        _cut.AsSpan(0, kept).CopyTo(_polygon);
        return kept;
    }

    private static Vertex Interpolate(in Vertex a, in Vertex b, float t) => new(
        Vector3.Lerp(a.Position, b.Position, t),
        a.Color == b.Color ? a.Color : Color.Lerp(a.Color, b.Color, t),
        Vector2.Lerp(a.UV, b.UV, t));

    private static float Side(Vector3 edge, Vector2 point) => edge.X * point.X + edge.Y * point.Y + edge.Z;
    private static float Cross(Vector3 a, Vector3 b) => a.X * b.Y - a.Y * b.X;
}
