namespace Kestry.UI;

/// <summary>Arranges children in rows like words in a text: a child that does not fit starts a new row.</summary>
/// <remarks>
/// Not used by this app. If the children are aligned to the bottom, the rows are filled from the bottom upwards,
/// beginning with the last child.
/// </remarks>
public class FlowLayoutGroup : LayoutGroup
{
    [Authored] private Vector2 _spacing = default;
    [Authored] private bool _expandHorizontalSpacing = false;
    [Authored] private bool _childForceExpandWidth = false, _childForceExpandHeight = false;
    private readonly List<LayoutRect> _rowList = [];
    private float _layoutHeight;

    protected bool IsCenterAligned =>
        ChildAlignment is Alignment.UpperCenter or Alignment.MiddleCenter or Alignment.LowerCenter;
    protected bool IsRightAligned =>
        ChildAlignment is Alignment.UpperRight or Alignment.MiddleRight or Alignment.LowerRight;
    protected bool IsMiddleAligned =>
        ChildAlignment is Alignment.MiddleLeft or Alignment.MiddleCenter or Alignment.MiddleRight;
    protected bool IsLowerAligned =>
        ChildAlignment is Alignment.LowerLeft or Alignment.LowerCenter or Alignment.LowerRight;

    // ---- Layout passes ----

    public override void CalculateLayoutInputHorizontal()
    {
        base.CalculateLayoutInputHorizontal();
        SetInput(GetMaxMinChildWidth() + Padding.Along(0), -1, -1, 0);
    }

    public override void CalculateLayoutInputVertical() =>
        _layoutHeight = SetLayout(Rect.Size.X, axis: 1, layoutInput: true);
    public override void SetLayoutHorizontal() => SetLayout(Rect.Size.X, axis: 0, layoutInput: false);
    public override void SetLayoutVertical() => SetLayout(Rect.Size.X, axis: 1, layoutInput: false);

    public float GetMaxMinChildWidth()
    {
        float widest = 0;
        foreach (var child in Children) widest = Math.Max(widest, Layout.SizesOf(child, 0).Min);
        return widest;
    }

    /// <summary>Arranges the children in rows and returns the total height.</summary>
    /// <remarks>If <paramref name="layoutInput"/> is true, it only measures them.</remarks>
    /// <param name="width">Ignored: the rows always use the width of the group.</param>
    public float SetLayout(float width, int axis, bool layoutInput)
    {
        float groupHeight = Rect.Size.Y, maxWidth = Rect.Size.X - Padding.Along(0);
        float y = IsLowerAligned ? Padding.Bottom : Padding.Top, rowWidth = 0, rowHeight = 0;
        _rowList.Clear();
        for (int i = 0; i < Children.Count; i++)
        {
            var child = Children[IsLowerAligned ? Children.Count - 1 - i : i];
            float childWidth = Math.Min(Layout.SizesOf(child, 0).Preferred, maxWidth);
            if (rowWidth + childWidth > maxWidth)
            {
                if (!layoutInput) EndRow(maxWidth);
                _rowList.Clear();
                y += rowHeight + _spacing.Y;
                rowWidth = rowHeight = 0;
            }
            _rowList.Add(child);
            rowWidth += childWidth;
            rowHeight = Math.Max(rowHeight, Layout.SizesOf(child, 1).Preferred);
            if (i < Children.Count - 1) rowWidth += _spacing.X;
        }
        if (!layoutInput) EndRow(_rowList.Count > 1 ? maxWidth - _spacing.X : maxWidth);
        _rowList.Clear();
        float height = y + rowHeight + (IsLowerAligned ? Padding.Top : Padding.Bottom);
        if (layoutInput && axis == 1) SetInput(height, height, -1, 1);
        return height;

        void EndRow(float width)
        {
            float top = CalculateRowVerticalOffset(groupHeight, y, rowHeight);
            LayoutRow(_rowList, rowWidth - _spacing.X, rowHeight, width, Padding.Left, top, axis);
        }
    }

    public float CalculateRowVerticalOffset(float groupHeight, float yOffset, float currentRowHeight) =>
        IsLowerAligned ? groupHeight - yOffset - currentRowHeight
        : IsMiddleAligned ? groupHeight / 2 - _layoutHeight / 2 + yOffset
        : yOffset;

    public void LayoutRow(
        IList<LayoutRect> contents,
        float rowWidth,
        float rowHeight,
        float maxWidth,
        float xOffset,
        float yOffset,
        int axis)
    {
        float x = xOffset, extraWidth = 0, extraSpacing = 0, free = maxWidth - rowWidth;
        if (_childForceExpandWidth) extraWidth = free / Math.Max(1, contents.Count);
        else
        {
            float leadingShare = IsCenterAligned ? 0.5f : IsRightAligned ? 1 : 0;
            x += free * leadingShare;
            if (_expandHorizontalSpacing && contents.Count > 1)
            {
                extraSpacing = free / (contents.Count - 1);
                x -= free * leadingShare;
            }
        }
        for (int i = 0; i < contents.Count; i++)
        {
            var child = contents[IsLowerAligned ? contents.Count - 1 - i : i];
            float width = Math.Min(Layout.SizesOf(child, 0).Preferred + extraWidth, maxWidth);
            float height = _childForceExpandHeight ? rowHeight : Layout.SizesOf(child, 1).Preferred;
            if (i > 0) x += extraSpacing;
            float offset = 0;
            if (IsMiddleAligned) offset = (rowHeight - height) / 2;
            else if (IsLowerAligned) offset = rowHeight - height;
            if (axis == 0) SetChild(child, 0, x, width);
            else SetChild(child, 1, yOffset + offset, height);
            x += width + _spacing.X;
        }
    }
}
