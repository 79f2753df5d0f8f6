namespace Engine;

/// <summary>Flat triangles that share a texture and a material.</summary>
internal sealed class Batch
{
    private Material? drawn, original;
    private int originalVersion;

    public VertexList Triangles { get; } = new();
    /// <summary>What each graphic in it covers.</summary>
    public List<Rect> Rects { get; } = [];
    public Texture? Texture { get; private set; }
    public Material? Material { get; private set; }
    public Texture? Mask { get; private set; }

    public void Begin(Texture? texture, Material? material, Texture? mask)
    {
        (Texture, Material, Mask) = (texture, material, mask);
        Triangles.Clear();
        Rects.Clear();
    }

    /// <summary>
    /// Several pictures may share a material of their own, each with its own texture in it. One that has its texture already is drawn as it is, and
    /// follows all changes.
    /// </summary>
    public Material Drawn
    {
        get
        {
            if (Material is not null && Texture is not null && ReferenceEquals(Material.MainTexture, Texture)) return Material;
            if (drawn is null || !ReferenceEquals(original, Material) || Material is not null && Material.Version != originalVersion)
            {
                drawn = Material?.Copy() ?? new Material();
                (original, originalVersion) = (Material, Material?.Version ?? 0);
            }
            if (Material is null)
            {
                var shader = Mask is null ? Shader.Flat : Shader.MaskedWidget;
                if (drawn.Shader != shader) drawn.Shader = shader;
                if (Mask is not null && !ReferenceEquals(drawn.Get<Texture>("_MaskTex"), Mask)) drawn.Set("_MaskTex", Mask);
            }
            if (!ReferenceEquals(drawn.MainTexture, Texture)) drawn.MainTexture = Texture;
            return drawn;
        }
    }
}

/// <summary>The mesh of a renderer that draws batches one after the other, each as a part with a material of its own.</summary>
internal sealed class BatchMesh(Renderer renderer)
{
    private readonly Mesh mesh = new() { Name = renderer.GetType().Name };
    private int parts;

    /// <summary>None while there is nothing to draw.</summary>
    public Mesh? Drawn => parts == 0 ? null : mesh;

    /// <summary>The arrays are larger than needed, so that a moving picture leaves no garbage; the parts end where the triangles do.</summary>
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
        MakeRoom(vertices, indices, isMasked);
        var (places, colors, uv, masks, triangles) = (mesh.Vertices, mesh.Colors, mesh.Uv, mesh.Uv2, mesh.Triangles);
        Vector3 min = new(float.MaxValue), max = new(float.MinValue);
        int vertex = 0, index = 0;
        for (int part = 0; part < parts; part++)
        {
            int first = vertex;
            foreach (ref readonly var corner in batches[part].Triangles.Vertices)
            {
                (places[vertex], colors[vertex], uv[vertex]) = (corner.Position, corner.Color, corner.UV);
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

    private void MakeRoom(int vertices, int indices, bool isMasked)
    {
        if (mesh.Vertices.Length < vertices || mesh.Vertices.Length > vertices * 4 + 256)
        {
            int room = vertices + vertices / 2;
            (mesh.Vertices, mesh.Colors, mesh.Uv) = (new Vector3[room], new Color32[room], new Vector2[room]);
        }
        int maskRoom = isMasked ? mesh.Vertices.Length : 0;
        if (mesh.Uv2.Length != maskRoom) mesh.Uv2 = new Vector2[maskRoom];
        if (mesh.Triangles.Length < indices || mesh.Triangles.Length > indices * 4 + 384) mesh.Triangles = new int[indices + indices / 2];
        if (mesh.PartEnds.Length != parts) mesh.PartEnds = new int[parts];
        if (renderer.SharedMaterials.Length != parts) renderer.SharedMaterials = new Material[parts];
    }
}
