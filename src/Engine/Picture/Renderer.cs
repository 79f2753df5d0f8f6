namespace Engine;

/// <summary>
/// How a mesh turns towards the camera: not at all, each quad separately, or as a band that only rotates around its
/// long axis.
/// </summary>
internal enum Facing { None, Billboard, Band }

/// <summary>Base class of everything visible: a mesh with materials, a position and a sorting order.</summary>
/// <remarks>All enabled renderers are drawn.</remarks>
public abstract class Renderer : Component
{
    // Seconds without a change, after which a renderer is at rest.
    private const double RestDelay = 1;

    private static readonly List<Renderer> s_all = [];

    private bool _isStatic;
    private double _restTime;
    private Material[]? _ownMaterials;
    private PropertyBlock? _block;
    private (int TransformVersion, int MeshId, int MeshVersion) _boundsKey;
    private Box _bounds;
    private int _listIndex;

    static Renderer() => Statics.Resetting += s_all.Clear;

    /// <summary>All enabled renderers, in no particular order.</summary>
    public static IReadOnlyList<Renderer> All => s_all;
    internal static List<Renderer> List => s_all;

    [Authored] public int SortingLayer { get; set; }
    [Authored] public int SortingOrder { get; set; }
    [Authored] private Material?[] materials { get => SharedMaterials; set => SharedMaterials = value!; }

    /// <summary>The mesh to draw now, or null for nothing.</summary>
    public abstract Mesh? DrawnMesh { get; }

    /// <summary>
    /// Overlays are drawn over the images of all cameras, at positions in pixels from the lower left corner of the
    /// screen.
    /// </summary>
    public virtual bool IsOverlay => false;

    /// <summary>A clipping rectangle in world space, as for scroll views: nothing outside of it is drawn.</summary>
    /// <remarks>Null draws the whole mesh.</remarks>
    public virtual Rect? Clip => null;

    /// <summary>The colours of the mesh and the material are multiplied by this colour.</summary>
    internal virtual Color Tint => Color.White;

    /// <summary>The texture to use if neither the property block nor the material has a main texture.</summary>
    internal virtual Texture? OwnTexture => null;

    internal virtual Facing Facing => Facing.None;

    /// <summary>Whether the vertices are already in world space.</summary>
    internal virtual bool IsInWorldSpace => false;

    /// <summary>True if the object or one of its parents is marked as static.</summary>
    /// <remarks>Its shadow is then kept, and only drawn again after a change.</remarks>
    internal virtual bool HasStaticShadow => _isStatic;

    /// <summary>
    /// True if nothing has changed for a while. Read <see cref="WorldBounds"/> first, because a movement of the object
    /// is only detected when that property is read.
    /// </summary>
    private protected bool IsAtRest => Clock.Time >= _restTime;

    /// <summary>Bounds in world space. They have no size while the renderer is disabled.</summary>
    public virtual Box WorldBounds
    {
        get
        {
            if (!IsActiveAndEnabled || DrawnMesh is not { } mesh) return new(Transform.VisualPosition, Vector3.Zero);
            if (IsInWorldSpace) return mesh.Bounds;
            var key = (Transform.Version, mesh.Id, mesh.Version);
            if (key == _boundsKey) return _bounds;
            _boundsKey = key;
            MarkChanged();
            return _bounds = mesh.Bounds.Transformed(Transform.LocalToWorld);
        }
    }

    /// <summary>Returns whether this renderer is drawn over another transparent one in the same image.</summary>
    /// <remarks>
    /// Compares the sorting layers first, then the sorting orders. If both are equal, the renderer that is nearer to
    /// the camera is drawn on top. At the same distance, the renderer that was created later is drawn on top.
    /// </remarks>
    /// <param name="viewer">The camera, or null for overlays.</param>
    internal bool IsOver(Renderer other, Camera? viewer)
    {
        var order = (SortingLayer, SortingOrder, -DistanceOf(this), Id);
        return order.CompareTo((other.SortingLayer, other.SortingOrder, -DistanceOf(other), other.Id)) > 0;

        float DistanceOf(Renderer renderer)
        {
            var center = renderer.WorldBounds.Center;
            if (viewer is null) return center.Z;
            return viewer.Orthographic
                ? Vector3.Dot(center - viewer.Eye, viewer.ViewDirection)
                : Vector3.Distance(center, viewer.Eye);
        }
    }

    // ---- Materials ----

    /// <summary>The materials, which can be shared with other renderers: changing one affects all of them.</summary>
    /// <remarks>
    /// If there are more materials than mesh parts, each additional material draws the whole mesh once more.
    /// </remarks>
    public Material[] SharedMaterials
    {
        get;
        set
        {
            (field, _ownMaterials) = (value, null);
            MarkChanged();
        }
    } = [];
    public Material? SharedMaterial
    {
        get => SharedMaterials.Length > 0 ? SharedMaterials[0] : null;
        set => SharedMaterials = WithFirst(value);
    }

    /// <summary>The renderer's own materials. They are copied from the shared ones on first access.</summary>
    public Material[] Materials
    {
        get
        {
            if (_ownMaterials is not null) return _ownMaterials;
            var copies = Array.ConvertAll(SharedMaterials, static shared => IsMissing(shared) ? shared : shared.Copy());
            SharedMaterials = copies;
            return _ownMaterials = copies;
        }
        set
        {
            SharedMaterials = value;
            _ownMaterials = value;
        }
    }
    public Material? Material
    {
        get => Materials.Length > 0 ? Materials[0] : null;
        set => Materials = WithFirst(value);
    }

    public PropertyBlock GetBlock()
    {
        var copy = new PropertyBlock();
        copy.CopyFrom(_block);
        return copy;
    }

    /// <summary>Copies the values of a property block, which then override those of the materials.</summary>
    /// <remarks>Null or an empty block removes them.</remarks>
    public void SetBlock(PropertyBlock? values)
    {
        if (values is null or { IsEmpty: true }) _block = null;
        else (_block ??= new()).CopyFrom(values);
    }

    internal PropertyBlock? Block => _block;

    private Material[] WithFirst(Material? first) =>
        first is null ? [] : [first, .. SharedMaterials.AsSpan(Math.Min(1, SharedMaterials.Length))];

    // ---- Lifecycle ----

    protected internal override void OnEnabled()
    {
        _listIndex = s_all.Count;
        s_all.Add(this);
        MarkChanged();
        _isStatic = false;
        for (var t = Transform; t is not null && !_isStatic; t = t.Parent) _isStatic = t.Object.IsStatic;
    }

    private void MarkChanged() => _restTime = Clock.Time + RestDelay;

    protected internal override void OnDisabled()
    {
        if (_listIndex >= s_all.Count || s_all[_listIndex] != this) return;
        var last = s_all[^1];
        s_all[_listIndex] = last;
        last._listIndex = _listIndex;
        s_all.RemoveAt(s_all.Count - 1);
    }
}

/// <summary>Contains the mesh for the <see cref="MeshRenderer"/> on the same object.</summary>
public sealed class MeshFilter : Component
{
    private Mesh? _ownMesh;

    /// <summary>The mesh, which can be shared with other objects: changing it affects all of them.</summary>
    [Authored] public Mesh? SharedMesh { get; set { field = value; _ownMesh = null; } }

    /// <summary>The object's own mesh. It is copied from the shared one on first access.</summary>
    public Mesh? Mesh
    {
        get => _ownMesh ??= SharedMesh is { IsGone: false } shared ? SharedMesh = (Mesh)shared.MakeCopy() : null;
        set
        {
            SharedMesh = value;
            _ownMesh = value;
        }
    }
}

public class MeshRenderer : Renderer
{
    private MeshFilter? _filter;

    public override Mesh? DrawnMesh =>
        (_filter ??= Get<MeshFilter>()) is { IsGone: false, SharedMesh: { IsGone: false } mesh } ? mesh : null;

    /// <summary>
    /// Also true for objects that are not marked as static, but haven't moved for a while. That applies to most props,
    /// even if the player can push them.
    /// </summary>
    internal override bool HasStaticShadow => base.HasStaticShadow || IsAtRest;
}
