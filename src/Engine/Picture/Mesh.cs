namespace Engine;

/// <summary>
/// Triangles to be drawn; their front is clockwise. Arrays may be empty, but for the vertices. After changing one in place call
/// <see cref="Apply"/>. Each part is drawn with the material of its number.
/// </summary>
public class Mesh : Asset
{
    private Box? bounds;

    public Vector3[] Vertices { get; set { field = value; Apply(); } } = [];
    public Vector3[] Normals { get; set { field = value; Apply(); } } = [];
    public Color32[] Colors { get; set { field = value; Apply(); } } = [];
    /// <summary>Texture coordinates; models keep surface and dye slot in the second set, outlines their smoothed normals in the fourth.</summary>
    public Vector2[] Uv { get; set { field = value; Apply(); } } = [];
    public Vector2[] Uv2 { get; set { field = value; Apply(); } } = [];
    public Vector2[] Uv3 { get; set { field = value; Apply(); } } = [];
    public Vector3[] Uv4 { get; set { field = value; Apply(); } } = [];
    public int[] Triangles { get; set { field = value; Apply(); } } = [];

    /// <summary>The same with fewer triangles, for creatures that look small; none where nobody has worked it out.</summary>
    public Mesh? LowDetail { get; set; }
    /// <summary>Its outline alone, with fewer still, for shadows.</summary>
    public Mesh? Silhouette { get; set; }

    /// <summary>Up to four bones each, as indices into <see cref="Bones"/>, with their shares.</summary>
    public Vector4[] BoneIndices { get; set { field = value; Apply(); } } = [];
    public Vector4[] BoneWeights { get; set { field = value; Apply(); } } = [];
    public Bone[] Bones { get; set; } = [];

    /// <summary>Where each part ends in <see cref="Triangles"/>; empty for a mesh in one part.</summary>
    public int[] PartEnds { get; set; } = [];
    public int PartCount => Math.Max(1, PartEnds.Length);

    public int VertexCount => Vertices.Length;
    public int Version { get; private set; }
    public Box Bounds { get => bounds ??= Measure(); set => bounds = value; }

    public void Apply()
    {
        Version++;
        bounds = null;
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

    private Mesh MemberwiseCopy() => new() { Name = Name, BoneIndices = BoneIndices, BoneWeights = BoneWeights, Bones = Bones, PartEnds = PartEnds, LowDetail = LowDetail, Silhouette = Silhouette };

    private Box Measure()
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

/// <summary>A bone by its name, and the way from the mesh's space into its own at rest.</summary>
public readonly record struct Bone(string Name, Matrix4x4 InverseBindMatrix);
