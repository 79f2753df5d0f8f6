namespace Engine;

/// <summary>The look of a box, a label or a button in a developer window.</summary>
/// <remarks>To change it, copy a style of the skin and modify the copy.</remarks>
public sealed class GuiStyle
{
    public GuiStyle() { }

    public GuiStyle(GuiStyle other)
    {
        Background = other.Background;
        BackgroundColor = other.BackgroundColor;
        TextColor = other.TextColor;
        Alignment = other.Alignment;
        FontSize = other.FontSize;
        FontStyle = other.FontStyle;
        RichText = other.RichText;
        WordWrap = other.WordWrap;
        StretchWidth = other.StretchWidth;
        StretchHeight = other.StretchHeight;
        Padding = other.Padding;
    }

    public Texture? Background { get; set; }
    public Color BackgroundColor { get; set; } = Color.White;
    public Color TextColor { get; set; } = Color.White;
    public Alignment Alignment { get; set; }
    public int FontSize { get; set; } = 16;
    public FontStyle FontStyle { get; set; }
    public bool RichText { get; set; } = true;
    public bool WordWrap { get; set; }
    /// <summary>True if the element is widened to fill the free space of its group.</summary>
    public bool StretchWidth { get; set; }
    public bool StretchHeight { get; set; }
    public Padding Padding { get; set; } = new(6, 6, 3, 3);

    internal TextSettings SettingsFor(Vector2 size) => new()
    {
        Size = FontSize, Style = FontStyle, RichText = RichText, Color = TextColor, Alignment = Alignment, Extents = size, Pivot = new(0, 1),
        HorizontalOverflow = WordWrap ? HorizontalOverflow.Wrap : HorizontalOverflow.Overflow, VerticalOverflow = VerticalOverflow.Overflow
    };

    /// <summary>Returns the size that a text needs, including the padding.</summary>
    /// <remarks>Without a width, the text is measured in a single line.</remarks>
    public Vector2 SizeOf(string text, float width = float.PositiveInfinity)
    {
        var padding = new Vector2(Padding.Along(0), Padding.Along(1));
        float maxWidth = WordWrap ? Math.Max(1, width - padding.X) : float.PositiveInfinity;
        var size = TextLayout.Measure(text, SettingsFor(new(maxWidth, float.PositiveInfinity)));
        return new Vector2(MathF.Ceiling(size.X), MathF.Ceiling(size.Y)) + padding;
    }
}

/// <summary>The styles of all elements for which code does not specify a style.</summary>
public sealed class GuiSkin
{
    private static readonly Color s_darkBackground = new(0.16f, 0.14f, 0.2f, 0.82f);

    public GuiStyle Label { get; set; } = new() { Padding = new(2) };

    public GuiStyle Box { get; set; } = new()
    {
        BackgroundColor = s_darkBackground,
        Background = Plain,
        Alignment = Alignment.UpperCenter
    };

    public GuiStyle Button { get; set; } = new()
    {
        BackgroundColor = new Color(0.24f, 0.56f, 0.52f),
        Background = Plain,
        Alignment = Alignment.MiddleCenter
    };

    public GuiStyle TextArea { get; set; } = new()
    {
        BackgroundColor = s_darkBackground,
        Background = Plain,
        WordWrap = true
    };

    public GuiStyle Window { get; set; } = new()
    {
        BackgroundColor = s_darkBackground,
        Background = Plain,
        Alignment = Alignment.UpperCenter,
        Padding = new(10, 10, 26, 10)
    };

    private static Texture Plain
    {
        get
        {
            var pixel = new Texture(1, 1) { Name = "Plain" };
            pixel.SetPixels([new Color32(255, 255, 255, 255)]);
            return pixel;
        }
    }
}
