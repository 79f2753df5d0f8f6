namespace Engine;

/// <summary>Triangles of a canvas that share a texture and a material, and are drawn together.</summary>
internal sealed class Batch
{
    private Material? copy, original;
    private int originalVersion;

    public VertexList Triangles { get; } = new();
    /// <summary>The areas that the graphics of this batch cover, in canvas units.</summary>
    public List<Rect> Rects { get; } = [];
    public Texture? Texture { get; private set; }
    public Material? Material { get; private set; }
    /// <summary>The texture whose alpha channel cuts the triangles to the shape of a mask.</summary>
    /// <remarks>Null without such a mask.</remarks>
    public Texture? Mask { get; private set; }

    public void Begin(Texture? texture, Material? material, Texture? mask)
    {
        (Texture, Material, Mask) = (texture, material, mask);
        Triangles.Clear();
        Rects.Clear();
    }

    /// <summary>The material to draw with. It contains the texture of this batch.</summary>
    public Material Drawn
    {
        get
        {
            if (Material is not null && Texture is not null && ReferenceEquals(Material.MainTexture, Texture))
                return Material;
            // Another batch can use the same custom material with a different texture. So each batch draws with its own
            // copy.
            if (copy is null || !ReferenceEquals(original, Material) || Material is not null && Material.Version != originalVersion)
            {
                copy = Material?.Copy() ?? new Material();
                (original, originalVersion) = (Material, Material?.Version ?? 0);
            }
            if (Material is null)
            {
                var shader = Mask is null ? Shader.Flat : Shader.MaskedWidget;
                if (copy.Shader != shader) copy.Shader = shader;
                if (Mask is not null && !ReferenceEquals(copy.Get<Texture>("_MaskTex"), Mask))
                    copy.Set("_MaskTex", Mask);
            }
            if (!ReferenceEquals(copy.MainTexture, Texture)) copy.MainTexture = Texture;
            return copy;
        }
    }
}

/// <summary>The mesh of a UI renderer.</summary>
/// <remarks>Each batch is a part of the mesh with its own material; the parts are drawn in order.</remarks>
internal sealed class BatchMesh(Renderer renderer)
{
    private readonly Mesh mesh = new() { Name = renderer.GetType().Name };
    private int parts;

    /// <summary>The mesh to draw, or null if there are no batches.</summary>
    public Mesh? Drawn => parts == 0 ? null : mesh;

    /// <summary>Writes each batch into the mesh as a part of its own.</summary>
    public void Fill(ReadOnlySpan<Batch> batches)
    {
        int vertices = 0, indices = 0;
        bool isMasked = false;
        foreach (var batch in batches)
        {
            isMasked |= batch.Mask is not null;
            vertices += batch.Triangles.Count;
            indices += batch.Triangles.TriangleCount * 3;
        }
        parts = batches.Length;
        EnsureCapacity(vertices, indices, isMasked);
        var (positions, colors, uv, masks, triangles) = (mesh.Vertices, mesh.Colors, mesh.Uv, mesh.Uv2, mesh.Triangles);
        Vector3 min = new(float.MaxValue), max = new(float.MinValue);
        int vertex = 0, index = 0;
        for (int part = 0; part < parts; part++)
        {
            int first = vertex;
            foreach (ref readonly var corner in batches[part].Triangles.Vertices)
            {
                (positions[vertex], colors[vertex], uv[vertex]) = (corner.Position, corner.Color, corner.UV);
                if (isMasked) masks[vertex] = corner.MaskUV;
                min = Vector3.Min(min, corner.Position);
                max = Vector3.Max(max, corner.Position);
                vertex++;
            }
            foreach (int corner in batches[part].Triangles.Triangles) triangles[index++] = first + corner;
            mesh.PartEnds[part] = index;
            renderer.SharedMaterials[part] = batches[part].Drawn;
        }
        mesh.Apply();
        mesh.Bounds = vertex == 0 ? default : Box.Between(min, max);
    }

    private void EnsureCapacity(int vertices, int indices, bool isMasked)
    {
        if (mesh.Vertices.Length < vertices || mesh.Vertices.Length > vertices * 4 + 256)
        {
            // Larger than necessary, so that an animated UI does not allocate memory in each frame.
            int capacity = vertices + vertices / 2;
            (mesh.Vertices, mesh.Colors, mesh.Uv) = (new Vector3[capacity], new Color32[capacity], new Vector2[capacity]);
        }
        int maskLength = isMasked ? mesh.Vertices.Length : 0;
        if (mesh.Uv2.Length != maskLength) mesh.Uv2 = new Vector2[maskLength];
        if (mesh.Triangles.Length < indices || mesh.Triangles.Length > indices * 4 + 384)
            mesh.Triangles = new int[indices + indices / 2];
        if (mesh.PartEnds.Length != parts) mesh.PartEnds = new int[parts];
        if (renderer.SharedMaterials.Length != parts) renderer.SharedMaterials = new Material[parts];
    }
}
