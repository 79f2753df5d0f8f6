namespace Engine;

/// <summary>
/// Children in one line. Each gets the least that it needs; what is left goes to them up to what they would like, and the rest to the flexible
/// ones, or it stays free and the alignment places the line.
/// </summary>
public abstract class LineLayoutGroup : LayoutGroup
{
    private readonly List<LayoutSizes>[] asked = [[], []];          // by each child, along each axis

    [Authored] public virtual float Spacing { get; set => Change(ref field, value); }

    /// <summary>The group gives the children their sizes; otherwise they keep their own and are only moved.</summary>
    [Authored] public virtual bool ControlWidth { get; set => Change(ref field, value); } = true;
    [Authored] public virtual bool ControlHeight { get; set => Change(ref field, value); } = true;

    /// <summary>Children share free room, also those that do not ask for it; across the line they do so unless told otherwise.</summary>
    [Authored] public virtual bool ExpandWidth { get; set => Change(ref field, value); }
    [Authored] public virtual bool ExpandHeight { get; set => Change(ref field, value); }

    /// <summary>The first child comes last.</summary>
    [Authored] public virtual bool ReverseArrangement { get; set => Change(ref field, value); }

    /// <summary>The axis that the line runs along.</summary>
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
        var sizes = Controls(axis) ? Layout.SizesOf(child, axis) : new LayoutSizes(child.Size[axis], child.Size[axis], 0);
        return Expands(axis) ? sizes with { Flexible = Math.Max(1, sizes.Flexible) } : sizes;
    }

    private void Calculate(int axis)
    {
        float min = 0, preferred = 0, flexible = 0;
        asked[axis].Clear();
        foreach (var child in Children)
        {
            var sizes = SizesOf(child, axis);
            asked[axis].Add(sizes);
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
        float room = Rect.Size[axis];
        float wish = preferred > min ? Math.Clamp((room - min) / (preferred - min), 0, 1) : 0;
        float free = Math.Max(0, room - preferred);
        float share = flexible > 0 ? free / flexible : 0;
        float at = Padding.Before(axis) + (flexible > 0 ? 0 : free * PartBefore(axis));
        for (int i = 0; i < Children.Count; i++)
        {
            int place = ReverseArrangement ? Children.Count - 1 - i : i;
            var (child, sizes) = (Children[place], asked[axis][place]);
            float size = sizes.Min + (sizes.Preferred - sizes.Min) * wish + sizes.Flexible * share;
            if (Controls(axis)) SetChild(child, axis, at, size);
            else SetChild(child, axis, at + (size - child.Size[axis]) * PartBefore(axis));
            at += size + Spacing;
        }
    }

    private void PlaceAcross(int axis)
    {
        float room = Rect.Size[axis] - Padding.Along(axis);
        for (int i = 0; i < Children.Count; i++)
        {
            var (child, sizes) = (Children[i], asked[axis][i]);
            float size = Math.Max(sizes.Min, sizes.Flexible > 0 ? room : Math.Min(room, sizes.Preferred));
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
