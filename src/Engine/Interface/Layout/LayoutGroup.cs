namespace Engine;

/// <summary>Free space inside the edges of a rectangle.</summary>
public readonly record struct Padding(float Left, float Right, float Top, float Bottom)
{
    public Padding(float all) : this(all, all, all, all) { }

    public float Along(int axis) => axis == 0 ? Left + Right : Top + Bottom;
    /// <summary>The padding before the first child, at the left or at the top.</summary>
    public float Before(int axis) => axis == 0 ? Left : Top;
}

/// <summary>
/// Base class of components that arrange their children. Derived groups compute how much space they need, and set the
/// position of each child, one axis after the other.
/// </summary>
public abstract class LayoutGroup : Component, ILayoutSource, ILayoutController
{
    private readonly List<LayoutRect> _children = [];
    private readonly LayoutSizes[] _sizes = [LayoutSizes.Unset, LayoutSizes.Unset];
    private Vector2 _lastSize;

    [Authored] public virtual Padding Padding { get; set => Change(ref field, value); }
    [Authored] public virtual Alignment ChildAlignment { get; set => Change(ref field, value); }

    /// <summary>All active children that don't ignore the layout.</summary>
    /// <remarks>Updated at the beginning of each layout update, when widths are calculated.</remarks>
    protected IReadOnlyList<LayoutRect> Children => _children;

    protected LayoutRect Rect => (LayoutRect)Transform;

    public virtual int LayoutPriority => 0;
    public bool DrivesChildren => true;
    public virtual LayoutSizes SizesAlong(int axis) => _sizes[axis];

    // ---- Layout callbacks ----

    /// <summary>Collects the children. Derived groups must call it first.</summary>
    public virtual void CalculateLayoutInputHorizontal()
    {
        _children.Clear();
        for (int i = 0; i < Transform.ChildCount; i++)
            if (Transform.Child(i) is LayoutRect { Object.ActiveSelf: true } child && !Ignores(child))
                _children.Add(child);

        static bool Ignores(LayoutRect child)
        {
            var components = child.Object.Components;
            for (int i = 0; i < components.Count; i++)
                if (components[i] is ILayoutIgnorer { IgnoresLayout: true } && components[i].Enabled) return true;
            return false;
        }
    }

    public abstract void CalculateLayoutInputVertical();
    public abstract void SetLayoutHorizontal();
    public abstract void SetLayoutVertical();

    // ---- For derived groups ----

    /// <summary>Sets the sizes that the group itself requests along an axis, including its padding.</summary>
    protected void SetInput(float min, float preferred, float flexible, int axis) =>
        _sizes[axis] = new LayoutSizes(min, preferred, flexible);

    /// <summary>Sets the distance of a child from the left or upper edge, and its size.</summary>
    protected void SetChild(LayoutRect child, int axis, float position, float size)
    {
        var (corner, anchoredPosition, extent) = (new Vector2(0, 1), child.AnchoredPosition, child.SizeDelta);
        var (min, max) = (child.AnchorMin, child.AnchorMax);
        (min[axis], max[axis]) = (corner[axis], corner[axis]);
        extent[axis] = size;
        anchoredPosition[axis] = axis == 0 ? position + size * child.Pivot.X : -position - size * (1 - child.Pivot.Y);
        child.Set(min, max, anchoredPosition, extent);
    }

    protected void SetChild(LayoutRect child, int axis, float position) =>
        SetChild(child, axis, position, child.Size[axis]);

    /// <summary>Returns where content of this size begins, depending on the alignment of the children.</summary>
    protected float StartOf(int axis, float size)
    {
        float free = Rect.Size[axis] - Padding.Along(axis) - size;
        return Padding.Before(axis) + free * PartBefore(axis);
    }

    /// <summary>Returns the fraction of the free space that is to the left of the children, or above them.</summary>
    /// <remarks>From 0 to 1.</remarks>
    protected float PartBefore(int axis) => axis == 0 ? ChildAlignment.ToFactors().X : 1 - ChildAlignment.ToFactors().Y;

    protected void Change<T>(ref T current, T value)
    {
        if (EqualityComparer<T>.Default.Equals(current, value)) return;
        current = value;
        MarkLayout();
    }

    protected void MarkLayout()
    {
        if (HasOwner && Transform is LayoutRect rect) Layout.Mark(rect);
    }

    protected internal override void OnEnabled() => MarkLayout();
    protected internal override void OnDisabled() => MarkLayout();

    /// <summary>Only updates the layout if the size has changed.</summary>
    /// <remarks>If the rectangle has only moved, the children have moved with it.</remarks>
    protected internal override void OnRectChanged()
    {
        if (Transform is not LayoutRect rect || rect.Size == _lastSize) return;
        _lastSize = rect.Size;
        Layout.MarkResized(rect);
    }
}
