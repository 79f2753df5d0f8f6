namespace Engine;

/// <summary>Triangles of a canvas that share a texture and a material, and are drawn together.</summary>
internal sealed class Batch
{
    private Material? _copy, _original;
    private int _originalVersion;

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

    public bool IsDrawnWith(Texture? texture, Material? material, Texture? mask) =>
        ReferenceEquals(Texture, texture) && ReferenceEquals(Material, material) && ReferenceEquals(Mask, mask);

    /// <summary>The material to draw with. It contains the texture of this batch.</summary>
    public Material Drawn
    {
        get
        {
            if (Material is not null && Texture is not null && ReferenceEquals(Material.MainTexture, Texture))
                return Material;
            // Another batch can use the same custom material with a different texture. So each batch draws with its own
            // copy.
            bool hasChanged = Material is not null && Material.Version != _originalVersion;
            if (_copy is null || !ReferenceEquals(_original, Material) || hasChanged)
            {
                _copy = Material?.Copy() ?? new Material();
                (_original, _originalVersion) = (Material, Material?.Version ?? 0);
            }
            if (Material is null)
            {
                var shader = Mask is null ? Shader.Flat : Shader.MaskedWidget;
                if (_copy.Shader != shader) _copy.Shader = shader;
                if (Mask is not null && !ReferenceEquals(_copy.Get<Texture>("_MaskTex"), Mask))
                    _copy.Set("_MaskTex", Mask);
            }
            if (!ReferenceEquals(_copy.MainTexture, Texture)) _copy.MainTexture = Texture;
            return _copy;
        }
    }
}

/// <summary>The mesh of a UI renderer.</summary>
/// <remarks>Each batch is a part of the mesh with its own material; the parts are drawn in order.</remarks>
internal sealed class BatchMesh(Renderer renderer)
{
    private readonly Mesh _mesh = new() { Name = renderer.GetType().Name };
    private int _parts;

    /// <summary>The mesh to draw, or null if there are no batches.</summary>
    public Mesh? Drawn => _parts == 0 ? null : _mesh;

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
        _parts = batches.Length;
        EnsureCapacity(vertices, indices, isMasked);
        var positions = _mesh.Vertices;
        var colors = _mesh.Colors;
        var uv = _mesh.Uv;
        var masks = _mesh.Uv2;
        var triangles = _mesh.Triangles;
        Vector3 min = new(float.MaxValue), max = new(float.MinValue);
        int vertex = 0, index = 0;
        for (int part = 0; part < _parts; part++)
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
            _mesh.PartEnds[part] = index;
            renderer.SharedMaterials[part] = batches[part].Drawn;
        }
        _mesh.Apply();
        _mesh.Bounds = vertex == 0 ? default : Box.Between(min, max);
    }

    private void EnsureCapacity(int vertices, int indices, bool isMasked)
    {
        if (_mesh.Vertices.Length < vertices || _mesh.Vertices.Length > vertices * 4 + 256)
        {
            // Larger than necessary, so that an animated UI does not allocate memory in each frame.
            int capacity = vertices + vertices / 2;
            _mesh.Vertices = new Vector3[capacity];
            _mesh.Colors = new Color32[capacity];
            _mesh.Uv = new Vector2[capacity];
        }
        int maskLength = isMasked ? _mesh.Vertices.Length : 0;
        if (_mesh.Uv2.Length != maskLength) _mesh.Uv2 = new Vector2[maskLength];
        if (_mesh.Triangles.Length < indices || _mesh.Triangles.Length > indices * 4 + 384)
            _mesh.Triangles = new int[indices + indices / 2];
        if (_mesh.PartEnds.Length != _parts) _mesh.PartEnds = new int[_parts];
        if (renderer.SharedMaterials.Length != _parts) renderer.SharedMaterials = new Material[_parts];
    }
}
