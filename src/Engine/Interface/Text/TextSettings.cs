namespace Engine;

[Flags]
public enum FontStyle { Normal = 0, Bold = 1, Italic = 2, BoldAndItalic = 3 }

/// <summary>Where content sits in a rectangle: rows from the top, in each row from the left.</summary>
public enum Alignment { UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, MiddleRight, LowerLeft, LowerCenter, LowerRight }

public enum HorizontalOverflow { Wrap, Overflow }
public enum VerticalOverflow { Truncate, Overflow }

public static class Alignments
{
    /// <summary>How much of the free room lies to its left and below it, each from 0 to 1.</summary>
    public static Vector2 ToFactors(this Alignment alignment) => new((int)alignment % 3 / 2f, 1 - (int)alignment / 3 / 2f);
}

/// <summary>How a text is to look: what a text widget and a pool of such widgets are set up with.</summary>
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

/// <summary>All that decides how a text is laid out. Equal settings give equal layouts.</summary>
public record struct TextSettings()
{
    public Font? Font;
    public Color Color = Color.White;
    public int Size = 28;
    public float LineSpacing = 1;
    public bool RichText = true;
    /// <summary>Pixels of the screen to a unit of the layout: letters are drawn at the size in which they are seen.</summary>
    public float ScaleFactor = 1;
    public FontStyle Style;
    public Alignment Alignment;
    /// <summary>Places by what is drawn, not by the room that letters take up.</summary>
    public bool AlignByGeometry;
    public bool BestFit;
    public int MinSize = 10;
    public int MaxSize = 40;
    /// <summary>The extents take on the size of the text.</summary>
    public bool UpdateBounds;
    public HorizontalOverflow HorizontalOverflow;
    public VerticalOverflow VerticalOverflow;
    /// <summary>The size of the rectangle.</summary>
    public Vector2 Extents;
    public Vector2 Pivot;
    /// <summary>Letters that lie wholly outside the rectangle are laid out, too.</summary>
    public bool GenerateOutOfBounds;
}
