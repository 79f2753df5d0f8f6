namespace Engine;

/// <summary>A corner of something flat: where it is, what colour it has, and which point of the texture lies there.</summary>
public record struct Vertex(Vector3 Position, Color32 Color, Vector2 UV)
{
    /// <summary>The point of the mask's texture there, when it lies within one.</summary>
    internal Vector2 MaskUV;
}

/// <summary>The triangles of a widget under construction, in its own space. Its owner keeps it, so that building anew leaves no garbage.</summary>
public sealed class VertexList
{
    private Vertex[] vertices = new Vertex[64];
    private int[] triangles = new int[96];

    public int Count { get; private set; }
    public int TriangleCount { get; private set; }

    public ref Vertex this[int index] => ref vertices[index];
    public Span<Vertex> Vertices => vertices.AsSpan(0, Count);
    /// <summary>Three indices for each triangle, clockwise as seen.</summary>
    public ReadOnlySpan<int> Triangles => triangles.AsSpan(0, TriangleCount * 3);

    public void Clear() => Count = TriangleCount = 0;

    /// <summary>The box that holds all corners.</summary>
    public Box Measure()
    {
        if (Count == 0) return default;
        Vector3 min = vertices[0].Position, max = min;
        foreach (ref readonly var vertex in vertices.AsSpan(1, Count - 1))
        {
            min = Vector3.Min(min, vertex.Position);
            max = Vector3.Max(max, vertex.Position);
        }
        return Box.Between(min, max);
    }

    public void Add(in Vertex vertex)
    {
        if (Count == vertices.Length) Array.Resize(ref vertices, Count * 2);
        vertices[Count++] = vertex;
    }

    public void AddTriangle(int a, int b, int c)
    {
        if (TriangleCount * 3 + 3 > triangles.Length) Array.Resize(ref triangles, triangles.Length * 2);
        int at = TriangleCount++ * 3;
        (triangles[at], triangles[at + 1], triangles[at + 2]) = (a, b, c);
    }

    public void AddQuad(Rect place, Rect uv, Color32 color)
    {
        int first = Count;
        Add(new Vertex(new(place.XMin, place.YMin, 0), color, uv.Min));
        Add(new Vertex(new(place.XMin, place.YMax, 0), color, new(uv.XMin, uv.YMax)));
        Add(new Vertex(new(place.XMax, place.YMax, 0), color, uv.Max));
        Add(new Vertex(new(place.XMax, place.YMin, 0), color, new(uv.XMax, uv.YMin)));
        AddTriangle(first, first + 1, first + 2);
        AddTriangle(first, first + 2, first + 3);
    }
}
