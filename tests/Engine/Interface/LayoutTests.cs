namespace Engine.Tests;

public sealed class LayoutTests
{
    private static LayoutRect New(string name, Transform? parent = null, float width = 100, float height = 100)
    {
        var rect = (LayoutRect)Objects.New(name, parent, layoutRectangle: true).Transform;
        rect.SizeDelta = new(width, height);
        return rect;
    }

    private static LayoutElement Element(LayoutRect rect, float min = -1, float preferred = -1, float flexible = -1)
    {
        var element = rect.Object.Add<LayoutElement>();
        (element.MinWidth, element.PreferredWidth, element.FlexibleWidth) = (min, preferred, flexible);
        return element;
    }

    private static Vector2 LeftAndWidth(LayoutRect child)
    {
        Span<Vector3> corners = stackalloc Vector3[4];
        child.Corners(corners);
        float parentLeft = child.ParentRect!.ToWorld(new(child.ParentRect.Rect.XMin, 0, 0)).X;
        return new(corners[0].X - parentLeft, corners[3].X - corners[0].X);
    }

    private sealed class RectChangeRecorder : Component
    {
        public int Calls;
        public Action? OnCall;
        protected override void OnRectChanged()
        {
            Calls++;
            OnCall?.Invoke();
        }
    }

    [Fact]
    public void Child_keeps_its_distances_from_its_anchors()
    {
        using var play = new Play();
        var parent = New("Parent", null, 400, 300);
        parent.Pivot = Vector2.Zero;
        var corner = New("Corner", parent, 50, 20);
        (corner.AnchorMin, corner.AnchorMax, corner.AnchoredPosition) = (Vector2.One, Vector2.One, new(-30, -10));
        var stretched = New("Filling", parent);
        (stretched.AnchorMin, stretched.AnchorMax) = (Vector2.Zero, Vector2.One);
        (stretched.OffsetMin, stretched.OffsetMax) = (new(10, 20), new(-30, -40));

        Assert.Equal(new Vector3(370, 290, 0), corner.Position);
        Assert.Equal(new Vector2(360, 240), stretched.Size);
        Assert.Equal(new Vector3(10 + 180, 20 + 120, 0), stretched.Position);

        parent.SizeDelta = new(800, 300);
        Assert.Equal(new Vector3(770, 290, 0), corner.Position);
        Assert.Equal(new Vector2(760, 240), stretched.Size);
        Assert.Equal((new Vector2(10, 20), new Vector2(-30, -40)), (stretched.OffsetMin, stretched.OffsetMax));
    }

    [Fact]
    public void Changing_the_pivot_moves_the_rectangle_but_not_its_anchored_position()
    {
        using var play = new Play();
        var panel = New("Panel", New("Screen", null, 1000, 500), 200, 100);
        panel.AnchoredPosition = new(5, 0);
        panel.Pivot = new(0, 0.5f);
        Assert.Equal(new Vector2(5, 0), panel.AnchoredPosition);
        Assert.Equal(new Rect(0, -50, 200, 100), panel.Rect);
        panel.LocalPosition = new(0, 0, -4);
        Assert.Equal((new Vector2(0, 0), -4f), (panel.AnchoredPosition, panel.Position.Z));
    }

    [Fact]
    public void Component_can_resize_its_rectangle_again_when_notified_of_a_new_size()
    {
        using var play = new Play();
        var parent = New("Parent", null, 400, 300);
        var child = New("Child", parent);
        (child.AnchorMin, child.AnchorMax, child.SizeDelta) = (Vector2.Zero, Vector2.One, Vector2.Zero);
        var recorder = child.Object.Add<RectChangeRecorder>();
        recorder.Calls = 0;
        parent.AnchoredPosition = new(3, 3);
        Assert.Equal(0, recorder.Calls);
        parent.SetSize(0, 500);
        Assert.Equal(1, recorder.Calls);

        recorder.OnCall = () => child.SetSize(1, 80);
        parent.SetSize(0, 600);
        Assert.Equal((3, new Vector2(600, 80)), (recorder.Calls, child.Size));

        // Each notification changes the size again. The layout has to stop this endless loop, and logs it.
        recorder.OnCall = () => child.SetSize(1, child.Size.Y + 1);
        parent.SetSize(0, 700);
        Assert.InRange(recorder.Calls, 4, 30);
        Assert.Contains(play.LogLines, line => line.Contains("Child"));
    }

    [Theory]
    [InlineData(100, "0 20|20 40|60 40")]           // minimum widths
    [InlineData(160, "0 50|50 40|90 70")]           // half way between the minimum and the preferred widths
    [InlineData(220, "0 80|80 40|120 100")]
    [InlineData(300, "0 80|80 40|120 180")]         // the flexible child gets the remaining width
    public void HorizontalLayoutGroup_distributes_its_width_by_min_preferred_and_flexible_sizes(
        float width,
        string expected)
    {
        using var play = new Play();
        var row = New("Row", null, width, 50);
        row.Object.Add<HorizontalLayoutGroup>();
        LayoutRect[] children = [New("A", row), New("B", row), New("C", row)];
        Element(children[0], 20, 80);
        Element(children[1], 40, 40);
        Element(children[2], 40, 100, 1);
        play.Step();
        Assert.Equal(expected, string.Join('|', children.Select(LeftAndWidth).Select(v => $"{v.X:0.#} {v.Y:0.#}")));
    }

    [Fact]
    public void HorizontalLayoutGroup_applies_padding_spacing_alignment_and_order()
    {
        using var play = new Play();
        var row = New("Row", null, 300, 50);
        var group = row.Object.Add<HorizontalLayoutGroup>();
        group.Padding = new(10, 30, 0, 0);
        group.Spacing = 5;
        group.ChildAlignment = Alignment.MiddleRight;
        group.ReverseArrangement = true;
        var (first, hidden, free, last) = (New("First", row), New("Hidden", row), New("Free", row), New("Last", row));
        Element(first, preferred: 50);
        Element(hidden, preferred: 50);
        Element(free, preferred: 50).IgnoresLayout = true;
        Element(last, preferred: 20);
        hidden.Object.SetActive(false);
        play.Step();
        Assert.Equal((new Vector2(220, 50), new Vector2(195, 20)), (LeftAndWidth(first), LeftAndWidth(last)));
        Assert.Equal(new LayoutSizes(45, 115, 0), Layout.SizesOf(row, 0));

        hidden.Object.SetActive(true);
        play.Step();
        Assert.Equal(new Vector2(140, 20), LeftAndWidth(last));
    }

    [Fact]
    public void ContentSizeFitter_resizes_a_column_with_its_content()
    {
        using var play = new Play();
        var column = New("Column", null, 200, 10);
        column.Object.Add<VerticalLayoutGroup>().Spacing = 10;
        column.Object.Add<ContentSizeFitter>().VerticalFit = Fit.PreferredSize;
        var inner = New("Inner", column);
        inner.Object.Add<VerticalLayoutGroup>();
        for (int i = 0; i < 3; i++) New("Line", inner).Object.Add<LayoutElement>().PreferredHeight = 30;
        New("Foot", column).Object.Add<LayoutElement>().PreferredHeight = 25;

        Layout.RebuildNow(column);
        Assert.Equal(3 * 30 + 10 + 25, column.Size.Y);
        inner.Child(1).Object.Get<LayoutElement>()!.PreferredHeight = 70;
        play.Step();
        Assert.Equal(3 * 30 + 40 + 10 + 25, column.Size.Y);
    }

    [Fact]
    public void Layout_can_be_calculated_for_hidden_texts_and_panels()
    {
        using var play = new Play();
        var panel = New("Panel", null, 300, 10);
        panel.Object.SetActive(false);
        panel.Object.Add<VerticalLayoutGroup>();
        panel.Object.Add<ContentSizeFitter>().VerticalFit = Fit.PreferredSize;
        var text = New("Text", panel).Object.Add<Text>();
        (text.Value, text.Size) = ("Will you help me light all of them, one after the other?", 30);
        float row = Layout.SizesOf(text.Rect, 0).Preferred;
        Assert.True(row > 300);
        Layout.RebuildNow(panel);
        Assert.InRange(panel.Size.Y, 60, 200);
        Assert.Equal(300, text.Rect.Size.X);
    }

    [Theory]
    [InlineData(GridConstraint.Flexible, 0, 2, 3)]
    [InlineData(GridConstraint.FixedColumnCount, 4, 4, 2)]
    [InlineData(GridConstraint.FixedRowCount, 1, 5, 1)]
    public void GridLayoutGroup_has_as_many_columns_as_fit_or_as_are_set(
        GridConstraint constraint,
        int count,
        int columns,
        int rows)
    {
        using var play = new Play();
        var grid = New("Grid", null, 115, 300);
        var group = grid.Object.Add<GridLayoutGroup>();
        group.CellSize = new(50, 40);
        group.Spacing = new(10, 5);
        group.Constraint = constraint;
        group.ConstraintCount = count;
        for (int i = 0; i < 5; i++) New("Cell", grid);
        play.Step();
        var positions = grid.Children.Cast<LayoutRect>().Select(cell => cell.AnchoredPosition).ToArray();
        int columnCount = positions.Select(p => p.X).Distinct().Count();
        int rowCount = positions.Select(p => p.Y).Distinct().Count();
        Assert.Equal((columns, rows), (columnCount, rowCount));
        Assert.Equal(rows * 40 + (rows - 1) * 5, Layout.SizesOf(grid, 1).Preferred);
    }

    [Theory]
    [InlineData(AspectMode.WidthControlsHeight, 100, 50)]
    [InlineData(AspectMode.HeightControlsWidth, 140, 70)]
    [InlineData(AspectMode.FitInParent, 400, 200)]
    [InlineData(AspectMode.EnvelopeParent, 600, 300)]
    public void AspectRatioFitter_keeps_the_proportions(AspectMode mode, float width, float height)
    {
        using var play = new Play();
        var picture = New("Picture", New("Parent", null, 400, 300), 100, 70);
        var fitter = picture.Object.Add<AspectRatioFitter>();
        (fitter.AspectRatio, fitter.Mode) = (2, mode);
        play.Step();
        Assert.Equal(new Vector2(width, height), picture.Size);
    }
}
