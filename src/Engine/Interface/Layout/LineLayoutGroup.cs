namespace Engine;

/// <summary>Arranges its children in a row or a column.</summary>
/// <remarks>
/// The space is distributed in three steps: each child gets its minimum size, then the children grow up to their
/// preferred sizes, and then the flexible children share the rest.
/// </remarks>
public abstract class LineLayoutGroup : LayoutGroup
{
    // One list for each axis, in the order of the children.
    private readonly List<LayoutSizes>[] _childSizes = [[], []];

    [Authored] public virtual float Spacing { get; set => Change(ref field, value); }

    /// <summary>True if the group resizes its children along this axis. Otherwise it only moves them.</summary>
    [Authored] public virtual bool ControlWidth { get; set => Change(ref field, value); } = true;
    [Authored] public virtual bool ControlHeight { get; set => Change(ref field, value); } = true;

    /// <summary>True if all children share the free space along this axis, even those that are not flexible.</summary>
    /// <remarks>
    /// By default, a horizontal group only expands the heights of its children, and a vertical group only their widths.
    /// </remarks>
    [Authored] public virtual bool ExpandWidth { get; set => Change(ref field, value); }
    [Authored] public virtual bool ExpandHeight { get; set => Change(ref field, value); }

    /// <summary>True if the last child is placed first, at the left or at the top.</summary>
    [Authored] public virtual bool ReverseArrangement { get; set => Change(ref field, value); }

    /// <summary>The axis along which the children are arranged.</summary>
    protected abstract int LineAxis { get; }

    public override void CalculateLayoutInputHorizontal()
    {
        base.CalculateLayoutInputHorizontal();
        Calculate(0);
    }

    public override void CalculateLayoutInputVertical() => Calculate(1);
    public override void SetLayoutHorizontal() => Place(0);
    public override void SetLayoutVertical() => Place(1);

    private bool Controls(int axis) => axis == 0 ? ControlWidth : ControlHeight;
    private bool Expands(int axis) => axis == 0 ? ExpandWidth : ExpandHeight;

    private LayoutSizes SizesOf(LayoutRect child, int axis)
    {
        var sizes = Controls(axis)
            ? Layout.SizesOf(child, axis)
            : new LayoutSizes(child.Size[axis], child.Size[axis], 0);
        return Expands(axis) ? sizes with { Flexible = Math.Max(1, sizes.Flexible) } : sizes;
    }

    private void Calculate(int axis)
    {
        float min = 0, preferred = 0, flexible = 0;
        _childSizes[axis].Clear();
        foreach (var child in Children)
        {
            var sizes = SizesOf(child, axis);
            _childSizes[axis].Add(sizes);
            if (axis == LineAxis)
            {
                min += sizes.Min;
                preferred += sizes.Preferred;
                flexible += sizes.Flexible;
            }
            else
            {
                min = Math.Max(min, sizes.Min);
                preferred = Math.Max(preferred, sizes.Preferred);
                flexible = Math.Max(flexible, sizes.Flexible);
            }
        }
        float fixedPart = Padding.Along(axis) + (axis == LineAxis ? Spacing * Math.Max(0, Children.Count - 1) : 0);
        SetInput(min + fixedPart, preferred + fixedPart, flexible, axis);
    }

    private void Place(int axis)
    {
        if (axis == LineAxis) PlaceAlong(axis);
        else PlaceAcross(axis);
    }

    private void PlaceAlong(int axis)
    {
        var (min, preferred, flexible) = SizesAlong(axis);
        float groupSize = Rect.Size[axis];
        float preferredShare = preferred > min ? Math.Clamp((groupSize - min) / (preferred - min), 0, 1) : 0;
        float free = Math.Max(0, groupSize - preferred);
        float share = flexible > 0 ? free / flexible : 0;
        // Without flexible children, some space stays free. The alignment then determines where the line begins.
        float position = Padding.Before(axis) + (flexible > 0 ? 0 : free * PartBefore(axis));
        for (int i = 0; i < Children.Count; i++)
        {
            int index = ReverseArrangement ? Children.Count - 1 - i : i;
            var (child, sizes) = (Children[index], _childSizes[axis][index]);
            float size = sizes.Min + (sizes.Preferred - sizes.Min) * preferredShare + sizes.Flexible * share;
            if (Controls(axis)) SetChild(child, axis, position, size);
            else SetChild(child, axis, position + (size - child.Size[axis]) * PartBefore(axis));
            position += size + Spacing;
        }
    }

    private void PlaceAcross(int axis)
    {
        float available = Rect.Size[axis] - Padding.Along(axis);
        for (int i = 0; i < Children.Count; i++)
        {
            var (child, sizes) = (Children[i], _childSizes[axis][i]);
            float size = Math.Max(sizes.Min, sizes.Flexible > 0 ? available : Math.Min(available, sizes.Preferred));
            if (Controls(axis)) SetChild(child, axis, StartOf(axis, size), size);
            else SetChild(child, axis, StartOf(axis, child.Size[axis]));
        }
    }
}

public class HorizontalLayoutGroup : LineLayoutGroup
{
    public HorizontalLayoutGroup() => ExpandHeight = true;

    protected override int LineAxis => 0;
}

public class VerticalLayoutGroup : LineLayoutGroup
{
    public VerticalLayoutGroup() => ExpandWidth = true;

    protected override int LineAxis => 1;
}
