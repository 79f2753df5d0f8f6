namespace Engine;

/// <summary>Which way a mesh turns: as it lies, each quad to the viewer, or a band about its own way.</summary>
internal enum Facing { None, Billboard, Band }

/// <summary>
/// Whatever is drawn: a mesh, its materials, a place, and what lies over what. The drawing floor walks over all that are on.
/// </summary>
public abstract class Renderer : Component
{
    private const double Settling = 1;                       // seconds

    private static readonly List<Renderer> all = [];

    private bool isStatic;
    private double restsFrom;
    private Material[]? own;
    private PropertyBlock? block;
    private (int Place, int Mesh, int Shape) boundsOf;
    private Box bounds;
    private int place;

    static Renderer() => Statics.Resetting += all.Clear;

    /// <summary>All that are on, in no order that anybody may count on.</summary>
    public static IReadOnlyList<Renderer> All => all;
    internal static List<Renderer> List => all;

    [Authored] public int SortingLayer { get; set; }
    [Authored] public int SortingOrder { get; set; }
    [Authored] private Material?[] materials { get => SharedMaterials; set => SharedMaterials = value!; }

    /// <summary>What is drawn now; none for nothing.</summary>
    public abstract Mesh? DrawnMesh { get; }

    /// <summary>Lies over the pictures of all cameras, in pixels from the lower left corner of the screen. No camera sees it.</summary>
    public virtual bool IsOverlay => false;

    /// <summary>In the world's space. Null leaves the whole mesh; otherwise what lies outside is cut away, as in a scroll view.</summary>
    public virtual Rect? Clip => null;

    /// <summary>Dyes all of it, over the colours of mesh and material.</summary>
    internal virtual Color Tint => Color.White;

    /// <summary>Stands in where neither block nor material has a main texture.</summary>
    internal virtual Texture? OwnTexture => null;

    internal virtual Facing Facing => Facing.None;

    /// <summary>Its mesh lies in the world's space already.</summary>
    internal virtual bool IsInWorldSpace => false;

    /// <summary>Its shadow is kept: it, or something that it belongs to, is marked as never moving.</summary>
    internal virtual bool HasStaticShadow => isStatic;

    /// <summary>It has not changed for a while, as far as its bounds were looked at.</summary>
    private protected bool IsAtRest => Clock.Time >= restsFrom;

    /// <summary>Empty while it is inactive.</summary>
    public virtual Box WorldBounds
    {
        get
        {
            if (!IsActiveAndEnabled || DrawnMesh is not { } mesh) return new(Transform.VisualPosition, Vector3.Zero);
            if (IsInWorldSpace) return mesh.Bounds;
            var key = (Transform.Version, mesh.Id, mesh.Version);
            if (key == boundsOf) return bounds;
            boundsOf = key;
            Stir();
            return bounds = mesh.Bounds.Transformed(Transform.LocalToWorld);
        }
    }

    /// <summary>
    /// Of clear things in one picture the nearer one is drawn over the others, unless its layer or order says otherwise; of equal ones the younger.
    /// </summary>
    /// <param name="viewer">None for what lies over all cameras.</param>
    internal bool IsOver(Renderer other, Camera? viewer)
    {
        return (SortingLayer, SortingOrder, -Far(this), Id).CompareTo((other.SortingLayer, other.SortingOrder, -Far(other), other.Id)) > 0;

        float Far(Renderer one)
        {
            var middle = one.WorldBounds.Center;
            return viewer is null ? middle.Z : viewer.Orthographic ? Vector3.Dot(middle - viewer.Eye, viewer.ViewDirection) : Vector3.Distance(middle, viewer.Eye);
        }
    }

    // ---- Materials ----

    /// <summary>Those of everybody who uses them: writing one changes all. What stands beyond the mesh's parts draws the whole mesh once more.</summary>
    public Material[] SharedMaterials
    {
        get;
        set
        {
            (field, own) = (value, null);
            Stir();
        }
    } = [];
    public Material? SharedMaterial
    {
        get => SharedMaterials.Length > 0 ? SharedMaterials[0] : null;
        set => SharedMaterials = WithFirst(value);
    }

    /// <summary>Its own, copied when first asked for.</summary>
    public Material[] Materials
    {
        get
        {
            if (own is not null) return own;
            var copies = Array.ConvertAll(SharedMaterials, static material => IsMissing(material) ? material : material.Copy());
            SharedMaterials = copies;
            return own = copies;
        }
        set
        {
            SharedMaterials = value;
            own = value;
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
        copy.CopyFrom(block);
        return copy;
    }

    /// <summary>Takes the values over; null or none takes all back.</summary>
    public void SetBlock(PropertyBlock? values)
    {
        if (values is null or { IsEmpty: true }) block = null;
        else (block ??= new()).CopyFrom(values);
    }

    internal PropertyBlock? Block => block;

    private Material[] WithFirst(Material? first) => first is null ? [] : [first, .. SharedMaterials.AsSpan(Math.Min(1, SharedMaterials.Length))];

    // ---- Life ----

    protected internal override void OnEnabled()
    {
        place = all.Count;
        all.Add(this);
        Stir();
        isStatic = false;
        for (var t = Transform; t is not null && !isStatic; t = t.Parent) isStatic = t.Object.IsStatic;
    }

    private void Stir() => restsFrom = Clock.Time + Settling;

    protected internal override void OnDisabled()
    {
        if (place >= all.Count || all[place] != this) return;
        var last = all[^1];
        all[place] = last;
        last.place = place;
        all.RemoveAt(all.Count - 1);
    }
}

/// <summary>Holds the mesh that a <see cref="MeshRenderer"/> beside it draws.</summary>
public sealed class MeshFilter : Component
{
    private Mesh? own;

    /// <summary>The one of everybody who uses it.</summary>
    [Authored] public Mesh? SharedMesh { get; set { field = value; own = null; } }

    /// <summary>Its own, copied when first asked for.</summary>
    public Mesh? Mesh
    {
        get => own ??= SharedMesh is { IsGone: false } shared ? SharedMesh = (Mesh)shared.MakeCopy() : null;
        set
        {
            SharedMesh = value;
            own = value;
        }
    }
}

public class MeshRenderer : Renderer
{
    private MeshFilter? filter;

    public override Mesh? DrawnMesh => (filter ??= Get<MeshFilter>()) is { IsGone: false, SharedMesh: { IsGone: false } mesh } ? mesh : null;

    /// <summary>Or it lies at rest, as most things do that a child could push.</summary>
    internal override bool HasStaticShadow => base.HasStaticShadow || IsAtRest;
}
