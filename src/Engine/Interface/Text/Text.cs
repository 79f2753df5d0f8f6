namespace Engine;

/// <summary>Shows a text in its rectangle. If <see cref="RichText"/> is true, the text can contain tags.</summary>
public class Text : Graphic
{
    private readonly FontData _data = new();
    private readonly TextLayout _layout = new();
    // X: width in a single line. Y: height when wrapped at _widthForHeight. NaN if not measured yet.
    private Vector2 _measuredSize = new(float.NaN);
    private float _widthForHeight;

    [Authored] public virtual string Value { get; set => Change(ref field, value ?? ""); } = "";

    /// <summary>Null for the game's default font.</summary>
    [Authored] public virtual Font? Font { get => _data.Font; set => Change(ref _data.Font, value); }
    [Authored] public virtual int Size { get => _data.Size; set => Change(ref _data.Size, value); }
    [Authored] public virtual FontStyle Style { get => _data.Style; set => Change(ref _data.Style, value); }
    [Authored] public virtual Alignment Alignment { get => _data.Alignment; set => Change(ref _data.Alignment, value); }
    /// <summary>
    /// Aligns the visible shapes of the letters, and ignores the empty margins that they have in the font.
    /// </summary>
    [Authored] public virtual bool AlignByGeometry { get => _data.AlignByGeometry; set => Change(ref _data.AlignByGeometry, value); }
    /// <summary>
    /// Uses the largest size from <see cref="MinSize"/> to <see cref="MaxSize"/> at which the text fits into its
    /// rectangle, and ignores <see cref="Size"/>.
    /// </summary>
    [Authored] public virtual bool BestFit { get => _data.BestFit; set => Change(ref _data.BestFit, value); }
    [Authored] public virtual int MinSize { get => _data.MinSize; set => Change(ref _data.MinSize, value); }
    [Authored] public virtual int MaxSize { get => _data.MaxSize; set => Change(ref _data.MaxSize, value); }
    [Authored] public virtual bool RichText { get => _data.RichText; set => Change(ref _data.RichText, value); }
    [Authored] public virtual HorizontalOverflow HorizontalOverflow { get => _data.HorizontalOverflow; set => Change(ref _data.HorizontalOverflow, value); }
    [Authored] public virtual VerticalOverflow VerticalOverflow { get => _data.VerticalOverflow; set => Change(ref _data.VerticalOverflow, value); }
    [Authored] public virtual float LineSpacing { get => _data.LineSpacing; set => Change(ref _data.LineSpacing, value); }

    public override Texture? Texture => GlyphAtlas.Shared.Texture;

    internal override bool HasText => true;

    private void Change<T>(ref T current, T value)
    {
        if (EqualityComparer<T>.Default.Equals(current, value)) return;
        current = value;
        _measuredSize = new(float.NaN);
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
        if (_layout.Generate(Value, SettingsFor(Rect.Size) with { ScaleFactor = Canvas?.PixelsPerUnit ?? 1 }))
            _layout.Build(into);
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
        if (float.IsNaN(_measuredSize[axis]) || axis == 1 && width != _widthForHeight)
        {
            var settings = SettingsFor(new(width, float.PositiveInfinity)) with
            {
                BestFit = false,
                Size = BestFit ? MaxSize : Size
            };
            _measuredSize[axis] = TextLayout.Measure(Value, settings)[axis];
            if (axis == 1) _widthForHeight = width;
        }
        // Round up, or the last word could move to the next line.
        return new LayoutSizes(0, MathF.Ceiling(_measuredSize[axis]), -1);
    }
}
