namespace Engine;

/// <summary>
/// A skin that follows bones: objects of these names below the nearest parent that has them. Manes and clothes are hung below a body and
/// follow its bones; alone they keep their shape.
/// </summary>
public sealed class SkinnedRenderer : Renderer
{
    private Mesh? boundMesh;
    private Transform? searchedBelow;
    private Rig? rig;

    [Authored] public Mesh? Mesh { get; set; }
    /// <summary>Where to look for the bones, if not in its own parents.</summary>
    [Authored] public Transform? Root { get; set; }

    public override Mesh? DrawnMesh => Mesh is { IsGone: false } mesh ? mesh : null;

    /// <summary>Those that it follows now, in the order of the mesh's; empty when it hangs on none.</summary>
    public IReadOnlyList<Transform?> Bones => Rig?.Objects ?? [];

    /// <summary>None when it hangs on no bones.</summary>
    internal Rig? Rig
    {
        get
        {
            if (rig is not null && ReferenceEquals(boundMesh, Mesh) && !rig.Root.IsGone && (Root is not null || Transform.IsChildOf(rig.Root))) return rig;
            if (rig is null && ReferenceEquals(boundMesh, Mesh) && ReferenceEquals(searchedBelow, Transform.Root)) return null;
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
            if (other.rig is { } known && ReferenceEquals(known.Root, root) && known.Fits(bones)) return known;
        return new Rig(root, bones);
    }
}

/// <summary>The bones of a body, worked out once a frame for all that hangs on them.</summary>
internal sealed class Rig
{
    private readonly Bone[] bones;
    private readonly Vector4[] pose;
    private int posedIn = -1;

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

    /// <summary>For each bone the way from the mesh's space at rest into the world: three rows, to be multiplied with a point and 1.</summary>
    public Vector4[] Pose(int frame)
    {
        if (frame == posedIn) return pose;
        posedIn = frame;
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
