namespace Engine;

/// <summary>
/// Whatever is drawn: a mesh, its materials, a place, and what lies over what. The drawing floor walks over all that are on.
/// </summary>
public abstract class Renderer : Component
{
    private static readonly List<Renderer> all = [];

    private Material[]? own;
    private PropertyBlock? block;
    private (int, int, int) boundsOf;
    private Box bounds;

    static Renderer() => Statics.Resetting += all.Clear;

    /// <summary>All that are on. Removing leaves the order of the others.</summary>
    public static IReadOnlyList<Renderer> All => all;

    [Authored] public int SortingLayer { get; set; }
    [Authored] public int SortingOrder { get; set; }
    [Authored] private Material?[] materials { get => SharedMaterials; set => SharedMaterials = value!; }

    /// <summary>What is drawn now; none for nothing.</summary>
    public abstract Mesh? DrawnMesh { get; }

    /// <summary>Lies over the pictures of all cameras, in pixels from the lower left corner of the screen. No camera sees it.</summary>
    public virtual bool IsOverlay => false;

    /// <summary>In the world's space. Null leaves the whole mesh; otherwise what lies outside is cut away, as in a scroll view.</summary>
    public virtual Rect? Clip => null;

    /// <summary>Empty while it is inactive.</summary>
    public virtual Box WorldBounds
    {
        get
        {
            if (!IsActiveAndEnabled || DrawnMesh is not { } mesh) return new(Transform.Position, Vector3.Zero);
            var key = (Transform.Version, mesh.Id, mesh.Version);
            if (key == boundsOf) return bounds;
            boundsOf = key;
            return bounds = mesh.Bounds.Transformed(Transform.LocalToWorld);
        }
    }

    // ---- Materials ----

    /// <summary>Those of everybody who uses them: writing one changes all.</summary>
    public Material[] SharedMaterials { get; set { field = value; own = null; } } = [];
    public Material? SharedMaterial { get => SharedMaterials.FirstOrDefault(); set => SharedMaterials = value is null ? [] : [value, .. SharedMaterials.Skip(1)]; }

    /// <summary>Its own, copied when first asked for.</summary>
    public Material[] Materials
    {
        get
        {
            if (own is not null) return own;
            Material[] copies = [.. SharedMaterials.Select(material => material.Copy())];
            SharedMaterials = copies;
            return own = copies;
        }
        set
        {
            SharedMaterials = value;
            own = value;
        }
    }
    public Material? Material { get => Materials.FirstOrDefault(); set => Materials = value is null ? [] : [value, .. SharedMaterials.Skip(1)]; }

    public PropertyBlock GetBlock()
    {
        var copy = new PropertyBlock();
        foreach (var (property, value) in block?.Values ?? []) copy.Set(property, value);
        return copy;
    }

    /// <summary>Null takes all of them back.</summary>
    public void SetBlock(PropertyBlock? values) => block = values is null or { IsEmpty: true } ? null : values;

    internal PropertyBlock? Block => block;

    protected internal override void OnEnabled() => all.Add(this);
    protected internal override void OnDisabled() => all.Remove(this);
}

/// <summary>Holds the mesh that a <see cref="MeshRenderer"/> beside it draws.</summary>
public sealed class MeshFilter : Component
{
    [Authored] public Mesh? Mesh { get; set; }
}

public class MeshRenderer : Renderer
{
    private MeshFilter? filter;

    public override Mesh? DrawnMesh => (filter ??= Get<MeshFilter>()) is { } found && found != null ? found.Mesh : null;
}

/// <summary>Follows bones: objects of these names somewhere below the rig that it hangs in.</summary>
public sealed class SkinnedRenderer : Renderer
{
    private Transform?[]? bones;

    [Authored] public Mesh? Mesh { get; set; }
    /// <summary>Where to look for the bones; without one, below the nearest parent that has them.</summary>
    [Authored] public Transform? Root { get; set; }

    public override Mesh? DrawnMesh => Mesh;

    /// <summary>Its clothes may have been hung on another body: the bones are looked up anew.</summary>
    public void Rebind() => bones = null;

    /// <summary>The way of each bone from the mesh's space into the world.</summary>
    public int Pose(Span<Matrix4x4> into)
    {
        if (Mesh == null) return 0;
        var rig = Mesh!.Bones;
        bones ??= Bind(rig);
        int count = Math.Min(rig.Length, into.Length);
        for (int i = 0; i < count; i++)
            into[i] = bones[i] is { } bone && !bone.IsGone ? rig[i].AtRest * bone.LocalToWorld : Transform.LocalToWorld;
        return count;
    }

    private Transform?[] Bind(Bone[] rig)
    {
        var from = Root;
        if (from == null && rig.Length > 0)
            for (from = Transform; from is not null && from.FindBelow(rig[0].Name) is null;) from = from.Parent;
        return [.. rig.Select(bone => from?.FindBelow(bone.Name))];
    }
}

/// <summary>A flat picture.</summary>
public sealed class SpriteRenderer : Renderer
{
    private Mesh? mesh;
    private Sprite? builtFor;

    [Authored] public Sprite? Sprite { get; set; }
    [Authored] public Color Color { get; set; } = Color.White;

    public override Mesh? DrawnMesh
    {
        get
        {
            if (Sprite == null) return null;
            if (ReferenceEquals(builtFor, Sprite) && mesh is not null) return mesh;
            builtFor = Sprite;
            return mesh = Build(Sprite!);
        }
    }

    private static Mesh Build(Sprite sprite)
    {
        var size = sprite.Rect.Size / sprite.PixelsPerUnit;
        var low = -size * sprite.Pivot;
        var high = low + size;
        var whole = new Vector2(Math.Max(1, sprite.Texture?.Width ?? 1), Math.Max(1, sprite.Texture?.Height ?? 1));
        Vector2 uvLow = sprite.Rect.Min / whole, uvHigh = sprite.Rect.Max / whole;
        return new Mesh
        {
            Name = sprite.Name,
            Vertices = [new(low, 0), new(low.X, high.Y, 0), new(high, 0), new(high.X, low.Y, 0)],
            Uv = [uvLow, new(uvLow.X, uvHigh.Y), uvHigh, new(uvHigh.X, uvLow.Y)],
            Triangles = [0, 1, 2, 0, 2, 3]
        };
    }
}
