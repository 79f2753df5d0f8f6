namespace Engine;

/// <summary>
/// Triangles to draw. Their front faces are clockwise. After changing elements of an array, call <see cref="Apply"/>.
/// </summary>
/// <remarks>
/// All arrays except <see cref="Vertices"/> may be empty. Each part is drawn with the renderer's material of the same
/// index.
/// </remarks>
public class Mesh : Asset
{
    private Box? _bounds;

    public Vector3[] Vertices { get; set { field = value; Apply(); } } = [];
    public Vector3[] Normals { get; set { field = value; Apply(); } } = [];
    public Color32[] Colors { get; set { field = value; Apply(); } } = [];
    public Vector2[] Uv { get; set { field = value; Apply(); } } = [];
    /// <summary>
    /// Not used as texture coordinates in models: X is the type of the surface, and Y selects the dye colour of the
    /// shader, or 0 for none.
    /// </summary>
    public Vector2[] Uv2 { get; set { field = value; Apply(); } } = [];
    public Vector2[] Uv3 { get; set { field = value; Apply(); } } = [];
    /// <summary>Smoothed normals for outlines.</summary>
    public Vector3[] Uv4 { get; set { field = value; Apply(); } } = [];
    public int[] Triangles { get; set { field = value; Apply(); } } = [];

    /// <summary>The same shape with fewer triangles, drawn when a character appears small on the screen.</summary>
    /// <remarks>Null if none was generated.</remarks>
    public Mesh? LowDetail { get; set; }
    /// <summary>A shape with the same outline, but with even fewer triangles than <see cref="LowDetail"/>.</summary>
    /// <remarks>Used to draw shadows.</remarks>
    public Mesh? Silhouette { get; set; }

    /// <summary>Up to four bones per vertex, as indices into <see cref="Bones"/>, and their weights.</summary>
    public Vector4[] BoneIndices { get; set { field = value; Apply(); } } = [];
    public Vector4[] BoneWeights { get; set { field = value; Apply(); } } = [];
    public Bone[] Bones { get; set; } = [];

    /// <summary>The index in <see cref="Triangles"/> at which each part ends.</summary>
    /// <remarks>Empty for a mesh with a single part.</remarks>
    public int[] PartEnds { get; set; } = [];
    public int PartCount => Math.Max(1, PartEnds.Length);

    public int VertexCount => Vertices.Length;
    public int Version { get; private set; }
    public Box Bounds { get => _bounds ??= ComputeBounds(); set => _bounds = value; }

    public void Apply()
    {
        Version++;
        _bounds = null;
    }

    public void Clear()
    {
        Vertices = Normals = Uv4 = [];
        Colors = [];
        Uv = Uv2 = Uv3 = [];
        Triangles = PartEnds = [];
        LowDetail = Silhouette = null;
    }

    protected internal override Asset MakeCopy()
    {
        var copy = (Mesh)MemberwiseCopy();
        copy.Vertices = [.. Vertices];
        copy.Normals = [.. Normals];
        copy.Colors = [.. Colors];
        copy.Uv = [.. Uv];
        copy.Uv2 = [.. Uv2];
        copy.Uv3 = [.. Uv3];
        copy.Uv4 = [.. Uv4];
        copy.Triangles = [.. Triangles];
        return copy;
    }

    private Mesh MemberwiseCopy() => new()
    {
        Name = Name,
        BoneIndices = BoneIndices,
        BoneWeights = BoneWeights,
        Bones = Bones,
        PartEnds = PartEnds,
        LowDetail = LowDetail,
        Silhouette = Silhouette
    };

    private Box ComputeBounds()
    {
        if (Vertices.Length == 0) return default;
        Vector3 min = Vertices[0], max = min;
        foreach (var vertex in Vertices)
        {
            min = Vector3.Min(min, vertex);
            max = Vector3.Max(max, vertex);
        }
        return Box.Between(min, max);
    }
}

/// <summary>A bone of a mesh. The matrix converts from mesh space to the bone's local space in the bind pose.</summary>
public readonly record struct Bone(string Name, Matrix4x4 InverseBindMatrix);
