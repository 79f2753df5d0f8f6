namespace Engine;

/// <summary>Shows a text in its rectangle. If <see cref="RichText"/> is true, the text can contain tags.</summary>
public class Text : Graphic
{
    private readonly FontData data = new();
    private readonly TextLayout layout = new();
    // X: width in a single line. Y: height when wrapped at widthForHeight. NaN if not measured yet.
    private Vector2 measuredSize = new(float.NaN);
    private float widthForHeight;

    [Authored] public virtual string Value { get; set => Change(ref field, value ?? ""); } = "";

    /// <summary>Null for the game's default font.</summary>
    [Authored] public virtual Font? Font { get => data.Font; set => Change(ref data.Font, value); }
    [Authored] public virtual int Size { get => data.Size; set => Change(ref data.Size, value); }
    [Authored] public virtual FontStyle Style { get => data.Style; set => Change(ref data.Style, value); }
    [Authored] public virtual Alignment Alignment { get => data.Alignment; set => Change(ref data.Alignment, value); }
    /// <summary>
    /// Aligns the visible shapes of the letters, and ignores the empty margins that they have in the font.
    /// </summary>
    [Authored] public virtual bool AlignByGeometry { get => data.AlignByGeometry; set => Change(ref data.AlignByGeometry, value); }
    /// <summary>
    /// Uses the largest size from <see cref="MinSize"/> to <see cref="MaxSize"/> at which the text fits into its
    /// rectangle, and ignores <see cref="Size"/>.
    /// </summary>
    [Authored] public virtual bool BestFit { get => data.BestFit; set => Change(ref data.BestFit, value); }
    [Authored] public virtual int MinSize { get => data.MinSize; set => Change(ref data.MinSize, value); }
    [Authored] public virtual int MaxSize { get => data.MaxSize; set => Change(ref data.MaxSize, value); }
    [Authored] public virtual bool RichText { get => data.RichText; set => Change(ref data.RichText, value); }
    [Authored] public virtual HorizontalOverflow HorizontalOverflow { get => data.HorizontalOverflow; set => Change(ref data.HorizontalOverflow, value); }
    [Authored] public virtual VerticalOverflow VerticalOverflow { get => data.VerticalOverflow; set => Change(ref data.VerticalOverflow, value); }
    [Authored] public virtual float LineSpacing { get => data.LineSpacing; set => Change(ref data.LineSpacing, value); }

    public override Texture? Texture => GlyphAtlas.Shared.Texture;

    internal override bool HasText => true;

    private void Change<T>(ref T current, T value)
    {
        if (EqualityComparer<T>.Default.Equals(current, value)) return;
        current = value;
        measuredSize = new(float.NaN);
        MarkDirty();
        MarkLayout();
    }

    /// <summary>
    /// Returns the settings for laying out this text in a rectangle of the given size, at one pixel per unit.
    /// </summary>
    public TextSettings SettingsFor(Vector2 size) => new()
    {
        Font = Font, Size = Size, Style = Style, Alignment = Alignment, AlignByGeometry = AlignByGeometry, BestFit = BestFit, MinSize = MinSize, MaxSize = MaxSize,
        RichText = RichText, HorizontalOverflow = HorizontalOverflow, VerticalOverflow = VerticalOverflow, LineSpacing = LineSpacing,
        Color = Color, Extents = size, Pivot = HasOwner && Transform is LayoutRect rect ? rect.Pivot : new Vector2(0.5f)
    };

    public override void BuildMesh(VertexList into)
    {
        if (layout.Generate(Value, SettingsFor(Rect.Size) with { ScaleFactor = Canvas?.PixelsPerUnit ?? 1 }))
            layout.Build(into);
    }

    /// <summary>Returns the distance from the start of a single-line text to one of its characters.</summary>
    /// <remarks>Spaces count as characters, too.</remarks>
    internal float WidthBefore(int character) =>
        ShapedText.Of(Value, Font ?? Engine.Font.Default, Style, RichText).WidthBefore(character) * Size;

    /// <summary>
    /// Returns the width that the text needs in a single line, or the height that it needs at its current width.
    /// </summary>
    public override LayoutSizes SizesAlong(int axis)
    {
        float width = axis == 0 ? float.PositiveInfinity : Rect.Size.X;
        if (float.IsNaN(measuredSize[axis]) || axis == 1 && width != widthForHeight)
        {
            var settings = SettingsFor(new(width, float.PositiveInfinity)) with { BestFit = false, Size = BestFit ? MaxSize : Size };
            measuredSize[axis] = TextLayout.Measure(Value, settings)[axis];
            if (axis == 1) widthForHeight = width;
        }
        // Round up, or the last word could move to the next line.
        return new LayoutSizes(0, MathF.Ceiling(measuredSize[axis]), -1);
    }
}
