namespace Engine;

public enum GridConstraint { Flexible, FixedColumnCount, FixedRowCount }

/// <summary>Children in cells of one size, row by row from the upper left; without a fixed count as many to a row as fit.</summary>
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
            GridConstraint.FixedRowCount => RowsOf(count, ConstraintCount),
            _ => (int)MathF.Ceiling(MathF.Sqrt(count))                          // a square, when it may choose
        };
        int least = Constraint == GridConstraint.Flexible ? Math.Min(1, count) : columns;
        SetInput(Room(least, 0), Room(columns, 0), -1, 0);
    }

    public override void CalculateLayoutInputVertical()
    {
        float height = Room(RowsOf(Children.Count, Columns), 1);
        SetInput(height, height, -1, 1);
    }

    /// <summary>Cells keep their size: both axes are set once the rectangle has its final one.</summary>
    public override void SetLayoutHorizontal()
    {
        foreach (var child in Children) SetChild(child, 0, Padding.Left, CellSize.X);
    }

    public override void SetLayoutVertical()
    {
        int columns = Columns, rows = RowsOf(Children.Count, columns);
        var start = new Vector2(StartOf(0, Room(Math.Min(columns, Children.Count), 0) - Padding.Along(0)), StartOf(1, Room(rows, 1) - Padding.Along(1)));
        for (int i = 0; i < Children.Count; i++)
        {
            SetChild(Children[i], 0, start.X + i % columns * (CellSize.X + Spacing.X), CellSize.X);
            SetChild(Children[i], 1, start.Y + i / columns * (CellSize.Y + Spacing.Y), CellSize.Y);
        }
    }

    private int Columns => Constraint switch
    {
        GridConstraint.FixedColumnCount => ConstraintCount,
        GridConstraint.FixedRowCount => Math.Max(1, RowsOf(Children.Count, ConstraintCount)),
        _ => CellSize.X + Spacing.X <= 0 ? Math.Max(1, Children.Count)
            : Math.Clamp((int)((Rect.Size.X - Padding.Along(0) + Spacing.X + 0.001f) / (CellSize.X + Spacing.X)), 1, Math.Max(1, Children.Count))
    };

    private static int RowsOf(int count, int columns) => (count + columns - 1) / columns;

    private float Room(int cells, int axis) => Padding.Along(axis) + cells * CellSize[axis] + Math.Max(0, cells - 1) * Spacing[axis];
}
