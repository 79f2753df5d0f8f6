namespace Engine;

/// <summary>A mesh that is deformed by bones. The bones are separate objects, which are found by their names.</summary>
/// <remarks>
/// Manes and clothes that are attached to a body follow the bones of this body. Without a body, they keep their shape.
/// </remarks>
public sealed class SkinnedRenderer : Renderer
{
    private Mesh? boundMesh;
    private Transform? searchedBelow;
    private Rig? rig;

    [Authored] public Mesh? Mesh { get; set; }
    /// <summary>The object that contains the bones.</summary>
    /// <remarks>If null, they are searched for below this object, and then below each of its parents.</remarks>
    [Authored] public Transform? Root { get; set; }

    public override Mesh? DrawnMesh => Mesh is { IsGone: false } mesh ? mesh : null;

    /// <summary>The bone objects that the mesh follows, in the order of <see cref="Mesh.Bones"/>.</summary>
    /// <remarks>Empty if it follows none.</remarks>
    public IReadOnlyList<Transform?> Bones => Rig?.Objects ?? [];

    /// <summary>Null if the mesh follows no bones.</summary>
    internal Rig? Rig
    {
        get
        {
            if (rig is not null && ReferenceEquals(boundMesh, Mesh) && !rig.Root.IsGone && (Root is not null || Transform.IsChildOf(rig.Root))) return rig;
            if (rig is null && ReferenceEquals(boundMesh, Mesh) && ReferenceEquals(searchedBelow, Transform.Root))
                return null;
            (boundMesh, searchedBelow) = (Mesh, Transform.Root);
            return rig = Mesh is { Bones.Length: > 0 } mesh ? Bind(mesh.Bones) : null;
        }
    }

    private Rig? Bind(Bone[] bones)
    {
        var root = IsMissing(Root) ? Transform : Root;
        while (root is not null && root.FindBelow(bones[0].Name) is null) root = IsMissing(Root) ? root.Parent : null;
        if (root is null) return null;
        foreach (var other in root.Object.AllInChildren<SkinnedRenderer>(inactive: true))
            if (other.rig is { } existing && ReferenceEquals(existing.Root, root) && existing.Fits(bones))
                return existing;
        return new Rig(root, bones);
    }
}

/// <summary>The bones of a body. Their matrices are computed once per frame for all meshes that follow them.</summary>
internal sealed class Rig
{
    private readonly Bone[] bones;
    private readonly Vector4[] pose;
    private int posedFrame = -1;

    public Transform Root { get; }
    public Transform?[] Objects { get; }

    public Rig(Transform root, Bone[] bones)
    {
        (Root, this.bones) = (root, bones);
        Objects = Array.ConvertAll(bones, bone => root.FindBelow(bone.Name));
        pose = new Vector4[bones.Length * 3];
    }

    public bool Fits(Bone[] others)
    {
        if (others.Length != bones.Length) return false;
        for (int i = 0; i < bones.Length; i++)
            if (bones[i].Name != others[i].Name || !bones[i].InverseBindMatrix.Translation.IsAbout(others[i].InverseBindMatrix.Translation)) return false;
        return true;
    }

    /// <summary>
    /// Returns a matrix for each bone, which converts from the bind pose to world space. A matrix consists of three
    /// elements of the array: the rows to multiply with a point (x, y, z, 1).
    /// </summary>
    public Vector4[] Pose(int frame)
    {
        if (frame == posedFrame) return pose;
        posedFrame = frame;
        for (int i = 0; i < bones.Length; i++)
        {
            var m = Objects[i] is { IsGone: false } bone ? bones[i].InverseBindMatrix * bone.LocalToWorld : Root.LocalToWorld;
            pose[i * 3] = new(m.M11, m.M21, m.M31, m.M41);
            pose[i * 3 + 1] = new(m.M12, m.M22, m.M32, m.M42);
            pose[i * 3 + 2] = new(m.M13, m.M23, m.M33, m.M43);
        }
        return pose;
    }
}
