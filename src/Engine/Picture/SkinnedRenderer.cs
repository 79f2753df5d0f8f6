namespace Engine;

/// <summary>A mesh that is deformed by bones. The bones are separate objects, which are found by their names.</summary>
/// <remarks>
/// Manes and clothes that are attached to a body follow the bones of this body. Without a body, they keep their shape.
/// </remarks>
public sealed class SkinnedRenderer : Renderer
{
    /// <summary>Factor by which the mesh can be larger than in its bind pose.</summary>
    internal const float BoundsScale = 1.5f;

    private static readonly List<Vector3> s_posed = [];

    private Mesh? _boundMesh;
    private Transform? _searchedBelow;
    private Rig? _rig;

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
            if (IsRigValid) return _rig;
            (_boundMesh, _searchedBelow) = (Mesh, Transform.Root);
            return _rig = Mesh is { Bones.Length: > 0 } mesh ? Bind(mesh.Bones) : null;
        }
    }

    private bool IsRigValid
    {
        get
        {
            if (!ReferenceEquals(_boundMesh, Mesh)) return false;
            if (_rig is null) return ReferenceEquals(_searchedBelow, Transform.Root);
            return !_rig.Root.IsGone && (Root is not null || Transform.IsChildOf(_rig.Root));
        }
    }

    /// <summary>Finds where a ray hits the mesh in its current pose.</summary>
    /// <remarks>Uses the simplified shape that is drawn as a shadow, if there is one.</remarks>
    internal bool IsHitBy(Ray ray, out float distance)
    {
        distance = float.PositiveInfinity;
        var bounds = WorldBounds;
        bounds.Size *= BoundsScale;
        bool isNear = bounds.Intersects(ray, out float start) && start > 0;  // a ray that starts inside hits nothing
        if (!isNear || Rig is not { } rig) return false;
        var mesh = Mesh!.Silhouette ?? Mesh;
        rig.Deform(mesh, s_posed);
        for (int i = 0; i < mesh.Triangles.Length; i += 3)
        {
            var a = s_posed[mesh.Triangles[i]];
            var b = s_posed[mesh.Triangles[i + 1]];
            var c = s_posed[mesh.Triangles[i + 2]];
            if (TriangleTree.Intersects(a, b, c, ray.Origin, ray.Direction, out float hit))
                distance = Math.Min(distance, hit);
        }
        return distance < float.PositiveInfinity;
    }

    private Rig? Bind(Bone[] bones)
    {
        var root = IsMissing(Root) ? Transform : Root;
        while (root is not null && root.FindBelow(bones[0].Name) is null) root = IsMissing(Root) ? root.Parent : null;
        if (root is null) return null;
        foreach (var other in root.Object.AllInChildren<SkinnedRenderer>(inactive: true))
            if (other._rig is { } existing && ReferenceEquals(existing.Root, root) && existing.Fits(bones))
                return existing;
        return new Rig(root, bones);
    }
}

/// <summary>The bones of a body. Their matrices are computed once per frame for all meshes that follow them.</summary>
internal sealed class Rig
{
    private readonly Bone[] _bones;
    private readonly Vector4[] _pose;
    private Matrix4x4[]? _matrices;
    private int _posedFrame = -1;

    public Rig(Transform root, Bone[] bones)
    {
        (Root, _bones) = (root, bones);
        Objects = Array.ConvertAll(bones, bone => root.FindBelow(bone.Name));
        _pose = new Vector4[bones.Length * 3];
    }

    public Transform Root { get; }
    public Transform?[] Objects { get; }

    public bool Fits(Bone[] others)
    {
        if (others.Length != _bones.Length) return false;
        for (int i = 0; i < _bones.Length; i++)
        {
            Bone own = _bones[i], other = others[i];
            if (own.Name != other.Name) return false;
            if (!own.InverseBindMatrix.Translation.IsAbout(other.InverseBindMatrix.Translation)) return false;
        }
        return true;
    }

    /// <summary>
    /// Returns a matrix for each bone, which converts from the bind pose to world space. A matrix consists of three
    /// elements of the array: the rows to multiply with a point (x, y, z, 1).
    /// </summary>
    public Vector4[] Pose(int frame)
    {
        if (frame == _posedFrame) return _pose;
        _posedFrame = frame;
        for (int i = 0; i < _bones.Length; i++)
        {
            var m = MatrixOf(i);
            _pose[i * 3] = new(m.M11, m.M21, m.M31, m.M41);
            _pose[i * 3 + 1] = new(m.M12, m.M22, m.M32, m.M42);
            _pose[i * 3 + 2] = new(m.M13, m.M23, m.M33, m.M43);
        }
        return _pose;
    }

    /// <summary>Fills a list with the vertices of a mesh in world space, as the bones deform them now.</summary>
    /// <remarks>Doesn't use <see cref="Pose"/>, whose matrices are only up to date while a frame is drawn.</remarks>
    public void Deform(Mesh mesh, List<Vector3> into)
    {
        _matrices ??= new Matrix4x4[_bones.Length];
        for (int i = 0; i < _bones.Length; i++) _matrices[i] = MatrixOf(i);
        into.Clear();
        for (int i = 0; i < mesh.VertexCount; i++)
        {
            Vector4 weights = mesh.BoneWeights[i], indices = mesh.BoneIndices[i];
            var position = Vector3.Zero;
            for (int k = 0; k < 4; k++)
            {
                if (weights[k] == 0) continue;
                position += weights[k] * Vector3.Transform(mesh.Vertices[i], _matrices[(int)indices[k]]);
            }
            into.Add(position);
        }
    }

    /// <summary>Converts from the bind pose to world space.</summary>
    private Matrix4x4 MatrixOf(int index)
    {
        if (Objects[index] is not { IsGone: false } bone) return Root.LocalToWorld;
        return _bones[index].InverseBindMatrix * bone.LocalToWorld;
    }
}
