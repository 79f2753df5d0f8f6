namespace Engine;

[Flags]
public enum FontStyle { Normal = 0, Bold = 1, Italic = 2, BoldAndItalic = 3 }

/// <summary>
/// Alignment in a rectangle. <see cref="Alignments.ToFactors"/> relies on this order: rows from the top, each from left
/// to right.
/// </summary>
public enum Alignment
{
    UpperLeft, UpperCenter, UpperRight,
    MiddleLeft, MiddleCenter, MiddleRight,
    LowerLeft, LowerCenter, LowerRight
}

public enum HorizontalOverflow { Wrap, Overflow }
public enum VerticalOverflow { Truncate, Overflow }

public static class Alignments
{
    /// <summary>Returns how much of the free space is to the left of the content, and how much is below it.</summary>
    /// <remarks>Both are between 0 and 1.</remarks>
    public static Vector2 ToFactors(this Alignment alignment) =>
        new((int)alignment % 3 / 2f, 1 - (int)alignment / 3 / 2f);
}

/// <summary>
/// The text settings that content can define, either for a single text or for all texts that a pool creates.
/// </summary>
[Known]
public sealed class FontData
{
    [Authored] public Font? Font;
    [Authored] public int Size = 28;
    [Authored] public FontStyle Style;
    [Authored] public Alignment Alignment = Alignment.MiddleCenter;
    [Authored] public bool AlignByGeometry;
    [Authored] public bool BestFit;
    [Authored] public int MinSize = 10;
    [Authored] public int MaxSize = 40;
    [Authored] public bool RichText = true;
    [Authored] public HorizontalOverflow HorizontalOverflow;
    [Authored] public VerticalOverflow VerticalOverflow;
    [Authored] public float LineSpacing = 1;

    public static FontData Default => new();

    public FontData Copy() => (FontData)MemberwiseClone();
}

/// <summary>All settings that affect the layout of a text. Equal settings give equal layouts.</summary>
public record struct TextSettings()
{
    public Font? Font;
    public Color Color = Color.White;
    public int Size = 28;
    public float LineSpacing = 1;
    public bool RichText = true;
    /// <summary>Screen pixels per unit of the layout. Text is rasterized at this resolution.</summary>
    public float ScaleFactor = 1;
    public FontStyle Style;
    public Alignment Alignment;
    /// <summary>
    /// Aligns the text by the visible shapes of its letters, and ignores the empty margin that each letter has in the
    /// font.
    /// </summary>
    public bool AlignByGeometry;
    /// <summary>
    /// Uses the largest size from <see cref="MinSize"/> to <see cref="MaxSize"/> at which the text fits into the
    /// rectangle, and ignores <see cref="Size"/>.
    /// </summary>
    public bool BestFit;
    public int MinSize = 10;
    public int MaxSize = 40;
    /// <summary>
    /// If true, the lines are aligned within the bounds of the text itself. If false, they are aligned within a
    /// rectangle of the size <see cref="Extents"/>.
    /// </summary>
    public bool UpdateBounds;
    public HorizontalOverflow HorizontalOverflow;
    public VerticalOverflow VerticalOverflow;
    /// <summary>The size of the rectangle that the text has to fit into.</summary>
    public Vector2 Extents;
    public Vector2 Pivot;
    /// <summary>
    /// Keeps lines that don't fit into the rectangle, even if <see cref="VerticalOverflow"/> is set to truncate them.
    /// </summary>
    public bool GenerateOutOfBounds;
}
