namespace Engine;

/// <summary>Draws the developer's windows over everything else.</summary>
internal sealed class GuiPicture : Renderer
{
    private readonly VertexList triangles = new();
    private readonly List<(Texture? Texture, int End)> parts = [];
    private readonly Mesh mesh = new() { Name = "Developer's windows" };

    public override bool IsOverlay => true;
    public override Mesh? DrawnMesh => parts.Count == 0 ? null : mesh;

    public void Clear()
    {
        triangles.Clear();
        parts.Clear();
    }

    /// <summary>Rectangles have y up here, and are cut to the part of the screen that may be drawn on.</summary>
    public void Add(Rect place, Rect uv, Texture? texture, Color32 color, Rect clip)
    {
        var (min, max) = (Vector2.Max(place.Min, clip.Min), Vector2.Min(place.Max, clip.Max));
        if (max.X <= min.X || max.Y <= min.Y || place.Width <= 0 || place.Height <= 0) return;
        Vector2 from = (min - place.Min) / place.Size, to = (max - place.Min) / place.Size;
        triangles.AddQuad(Rect.Between(min, max), Rect.Between(uv.Min + uv.Size * from, uv.Min + uv.Size * to), color);
        if (parts.Count > 0 && ReferenceEquals(parts[^1].Texture, texture)) parts.RemoveAt(parts.Count - 1);
        parts.Add((texture, triangles.TriangleCount * 3));
    }

    public void Fill()
    {
        if (parts.Count == 0) return;
        var vertices = triangles.Vertices;
        if (mesh.Vertices.Length < vertices.Length)
            (mesh.Vertices, mesh.Colors, mesh.Uv) = (new Vector3[vertices.Length * 2], new Color32[vertices.Length * 2], new Vector2[vertices.Length * 2]);
        if (mesh.Triangles.Length < triangles.Triangles.Length) mesh.Triangles = new int[triangles.Triangles.Length * 2];
        for (int i = 0; i < vertices.Length; i++) (mesh.Vertices[i], mesh.Colors[i], mesh.Uv[i]) = (vertices[i].Position, vertices[i].Color, vertices[i].UV);
        triangles.Triangles.CopyTo(mesh.Triangles);
        if (mesh.PartEnds.Length != parts.Count)
        {
            mesh.PartEnds = new int[parts.Count];
            SharedMaterials = [.. parts.Select(_ => new Material(Shader.Flat))];
        }
        for (int i = 0; i < parts.Count; i++)
        {
            mesh.PartEnds[i] = parts[i].End;
            if (!ReferenceEquals(SharedMaterials[i].MainTexture, parts[i].Texture)) SharedMaterials[i].MainTexture = parts[i].Texture;
        }
        mesh.Apply();
        mesh.Bounds = Box.Between(Vector3.Zero, new(Display.Main.RenderingSize, 1));
    }
}
