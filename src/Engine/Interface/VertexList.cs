namespace Engine;

/// <summary>
/// A vertex of a UI mesh. The texture coordinates are (0, 0) at the lower left corner of the texture, and (1, 1) at the
/// upper right one.
/// </summary>
public record struct Vertex(Vector3 Position, Color32 Color, Vector2 UV)
{
    /// <summary>Texture coordinates in the image of the mask that clips the graphic. Not used without a mask.</summary>
    internal Vector2 MaskUV;
}

/// <summary>The triangles of a graphic, in its local space.</summary>
/// <remarks>The list is cleared and refilled, so that rebuilding a mesh allocates nothing.</remarks>
public sealed class VertexList
{
    private Vertex[] _vertices = new Vertex[64];
    private int[] _triangles = new int[96];

    public int Count { get; private set; }
    public int TriangleCount { get; private set; }

    public ref Vertex this[int index] => ref _vertices[index];
    public Span<Vertex> Vertices => _vertices.AsSpan(0, Count);
    /// <summary>Three vertex indices for each triangle, in clockwise order.</summary>
    public ReadOnlySpan<int> Triangles => _triangles.AsSpan(0, TriangleCount * 3);

    public void Clear() => Count = TriangleCount = 0;

    /// <summary>Returns the bounding box of all vertices, or an empty box at the origin if there are none.</summary>
    public Box Measure()
    {
        if (Count == 0) return default;
        Vector3 min = _vertices[0].Position, max = min;
        foreach (ref readonly var vertex in _vertices.AsSpan(1, Count - 1))
        {
            min = Vector3.Min(min, vertex.Position);
            max = Vector3.Max(max, vertex.Position);
        }
        return Box.Between(min, max);
    }

    public void Add(in Vertex vertex)
    {
        if (Count == _vertices.Length) Array.Resize(ref _vertices, Count * 2);
        _vertices[Count++] = vertex;
    }

    public void AddTriangle(int a, int b, int c)
    {
        if (TriangleCount * 3 + 3 > _triangles.Length) Array.Resize(ref _triangles, _triangles.Length * 2);
        int index = TriangleCount++ * 3;
        (_triangles[index], _triangles[index + 1], _triangles[index + 2]) = (a, b, c);
    }

    public void AddQuad(Rect rect, Rect uv, Color32 color)
    {
        int first = Count;
        Add(new Vertex(new(rect.XMin, rect.YMin, 0), color, uv.Min));
        Add(new Vertex(new(rect.XMin, rect.YMax, 0), color, new(uv.XMin, uv.YMax)));
        Add(new Vertex(new(rect.XMax, rect.YMax, 0), color, uv.Max));
        Add(new Vertex(new(rect.XMax, rect.YMin, 0), color, new(uv.XMax, uv.YMin)));
        AddTriangle(first, first + 1, first + 2);
        AddTriangle(first, first + 2, first + 3);
    }
}
