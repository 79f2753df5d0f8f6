namespace Engine;

public enum GridConstraint { Flexible, FixedColumnCount, FixedRowCount }

/// <summary>
/// Arranges children in cells of equal size, row by row from the upper left. Without a fixed number of columns or rows,
/// each row contains as many cells as fit.
/// </summary>
public class GridLayoutGroup : LayoutGroup
{
    [Authored] public virtual Vector2 CellSize { get; set => Change(ref field, value); } = new(100);
    [Authored] public virtual Vector2 Spacing { get; set => Change(ref field, value); }
    [Authored] public virtual GridConstraint Constraint { get; set => Change(ref field, value); }
    [Authored] public virtual int ConstraintCount { get; set => Change(ref field, Math.Max(1, value)); } = 2;

    public override void CalculateLayoutInputHorizontal()
    {
        base.CalculateLayoutInputHorizontal();
        int count = Children.Count;
        int columns = Constraint switch
        {
            GridConstraint.FixedColumnCount => ConstraintCount,
            GridConstraint.FixedRowCount => DivideRoundingUp(count, ConstraintCount),
            _ => (int)MathF.Ceiling(MathF.Sqrt(count))                          // about as many columns as rows
        };
        int minColumns = Constraint == GridConstraint.Flexible ? Math.Min(1, count) : columns;
        SetInput(LengthOf(minColumns, 0), LengthOf(columns, 0), -1, 0);
    }

    public override void CalculateLayoutInputVertical()
    {
        float height = LengthOf(DivideRoundingUp(Children.Count, Columns), 1);
        SetInput(height, height, -1, 1);
    }

    /// <summary>
    /// Sets only the widths. <see cref="SetLayoutVertical"/> positions the cells, because the group has its final size
    /// by then.
    /// </summary>
    public override void SetLayoutHorizontal()
    {
        foreach (var child in Children) SetChild(child, 0, Padding.Left, CellSize.X);
    }

    public override void SetLayoutVertical()
    {
        int columns = Columns, rows = DivideRoundingUp(Children.Count, columns);
        float width = LengthOf(Math.Min(columns, Children.Count), 0) - Padding.Along(0);
        float height = LengthOf(rows, 1) - Padding.Along(1);
        var start = new Vector2(StartOf(0, width), StartOf(1, height));
        for (int i = 0; i < Children.Count; i++)
        {
            SetChild(Children[i], 0, start.X + i % columns * (CellSize.X + Spacing.X), CellSize.X);
            SetChild(Children[i], 1, start.Y + i / columns * (CellSize.Y + Spacing.Y), CellSize.Y);
        }
    }

    private int Columns => Constraint switch
    {
        GridConstraint.FixedColumnCount => ConstraintCount,
        GridConstraint.FixedRowCount => Math.Max(1, DivideRoundingUp(Children.Count, ConstraintCount)),
        _ => FittingColumns
    };

    private int FittingColumns
    {
        get
        {
            int max = Math.Max(1, Children.Count);
            float step = CellSize.X + Spacing.X;
            if (step <= 0) return max;
            float width = Rect.Size.X - Padding.Along(0) + Spacing.X + 0.001f;
            return Math.Clamp((int)(width / step), 1, max);
        }
    }

    private static int DivideRoundingUp(int count, int divisor) => (count + divisor - 1) / divisor;

    private float LengthOf(int cells, int axis) =>
        Padding.Along(axis) + cells * CellSize[axis] + Math.Max(0, cells - 1) * Spacing[axis];
}
