namespace Engine;

/// <summary>Free room within a rectangle's edges.</summary>
public readonly record struct Padding(float Left, float Right, float Top, float Bottom)
{
    public Padding(float all) : this(all, all, all, all) { }

    public float Along(int axis) => axis == 0 ? Left + Right : Top + Bottom;
    /// <summary>At the left or at the top, where children begin.</summary>
    public float Before(int axis) => axis == 0 ? Left : Top;
}

/// <summary>Arranges its children. Own kinds of groups say how much room they need and put each child in its place, axis by axis.</summary>
public abstract class LayoutGroup : Component, ILayoutSource, ILayoutController
{
    private readonly List<LayoutRect> children = [];
    private readonly LayoutSizes[] sizes = [LayoutSizes.Unset, LayoutSizes.Unset];
    private Vector2 sizeBefore;

    [Authored] public virtual Padding Padding { get; set => Change(ref field, value); }
    [Authored] public virtual Alignment ChildAlignment { get; set => Change(ref field, value); }

    /// <summary>Those that are active and do not ignore the layout, as they were when widths were last worked out.</summary>
    protected IReadOnlyList<LayoutRect> Children => children;

    protected LayoutRect Rect => (LayoutRect)Transform;

    public virtual int LayoutPriority => 0;
    public bool DrivesChildren => true;
    public virtual LayoutSizes SizesAlong(int axis) => sizes[axis];

    // ---- The steps of a layout ----

    /// <summary>Collects the children: own groups call it first.</summary>
    public virtual void CalculateLayoutInputHorizontal()
    {
        children.Clear();
        for (int i = 0; i < Transform.ChildCount; i++)
            if (Transform.Child(i) is LayoutRect { Object.ActiveSelf: true } child && !Ignores(child)) children.Add(child);

        static bool Ignores(LayoutRect child)
        {
            var parts = child.Object.Components;
            for (int i = 0; i < parts.Count; i++)
                if (parts[i] is ILayoutIgnorer { IgnoresLayout: true } && parts[i].Enabled) return true;
            return false;
        }
    }

    public abstract void CalculateLayoutInputVertical();
    public abstract void SetLayoutHorizontal();
    public abstract void SetLayoutVertical();

    // ---- For own groups ----

    /// <summary>What the group itself asks for along an axis, its padding included.</summary>
    protected void SetInput(float min, float preferred, float flexible, int axis) => sizes[axis] = new LayoutSizes(min, preferred, flexible);

    /// <summary>Puts a child so far from the left or upper edge, and gives it a size.</summary>
    protected void SetChild(LayoutRect child, int axis, float position, float size)
    {
        var (corner, place, extent) = (new Vector2(0, 1), child.AnchoredPosition, child.SizeDelta);
        var (min, max) = (child.AnchorMin, child.AnchorMax);
        (min[axis], max[axis]) = (corner[axis], corner[axis]);
        extent[axis] = size;
        place[axis] = axis == 0 ? position + size * child.Pivot.X : -position - size * (1 - child.Pivot.Y);
        child.Set(min, max, place, extent);
    }

    protected void SetChild(LayoutRect child, int axis, float position) => SetChild(child, axis, position, child.Size[axis]);

    /// <summary>Where content of that size begins, by the alignment of the children.</summary>
    protected float StartOf(int axis, float size)
    {
        float free = Rect.Size[axis] - Padding.Along(axis) - size;
        return Padding.Before(axis) + free * PartBefore(axis);
    }

    /// <summary>How much of the free room lies before the children.</summary>
    protected float PartBefore(int axis) => axis == 0 ? ChildAlignment.ToFactors().X : 1 - ChildAlignment.ToFactors().Y;

    protected void Change<T>(ref T part, T to)
    {
        if (EqualityComparer<T>.Default.Equals(part, to)) return;
        part = to;
        MarkLayout();
    }

    protected void MarkLayout()
    {
        if (HasOwner && Transform is LayoutRect rect) Layout.Mark(rect);
    }

    protected internal override void OnEnabled() => MarkLayout();
    protected internal override void OnDisabled() => MarkLayout();

    /// <summary>A panel that slides by its pivot takes its children along; only another size arranges them anew.</summary>
    protected internal override void OnRectChanged()
    {
        if (Transform is not LayoutRect rect || rect.Size == sizeBefore) return;
        sizeBefore = rect.Size;
        Layout.MarkResized(rect);
    }
}
