namespace Engine;

/// <summary>
/// Computes how a text fills a rectangle, without drawing it. An instance can be used for any number of texts, which
/// avoids allocating new lists.
/// </summary>
public sealed class TextLayout
{
    private static readonly TextLayout s_measuring = new();
    private readonly List<TextLine> _lines = [];
    private readonly List<int> _lineStarts = [];
    private ShapedText? _shaped;
    private TextSettings _settings;
    private Vector2 _corner;                                // upper left corner of the text, relative to the pivot

    /// <summary>For each line, the index of its first character in the text.</summary>
    /// <remarks>The characters of formatting tags are counted, too.</remarks>
    public IReadOnlyList<int> LineStarts => _lineStarts;
    public Vector2 Size { get; private set; }
    /// <summary>The font size. With <c>BestFit</c>, this is the largest size that fits.</summary>
    public int FittedSize { get; private set; }

    /// <summary>The size of the text, including the spaces at the ends of its lines.</summary>
    public Vector2 FullSize
    {
        get
        {
            float widest = 0;
            foreach (var line in _lines) widest = Math.Max(widest, _shaped!.FullWidthOf(line));
            return new Vector2(widest * FittedSize, Size.Y);
        }
    }

    private float LineHeight => (_shaped!.Ascent + _shaped.Descent) * FittedSize;

    /// <summary>Lays out a text. Returns false if the text is empty.</summary>
    public bool Generate(string text, TextSettings with)
    {
        _settings = with;
        var font = with.Font ?? Font.Default;
        _shaped = ShapedText.Of(text, font, with.Style, with.RichText);
        FittedSize = with.BestFit ? LargestThatFits() : Math.Max(1, with.Size);
        Wrap(FittedSize);
        if (with is { VerticalOverflow: VerticalOverflow.Truncate, GenerateOutOfBounds: false }) Truncate();

        _lineStarts.Clear();
        float widest = 0;
        foreach (var line in _lines)
        {
            _lineStarts.Add(line.FirstCharacter);
            widest = Math.Max(widest, line.Width);
        }
        Size = new Vector2(widest * FittedSize, HeightOf(_lines.Count, FittedSize));
        if (with.UpdateBounds) _settings.Extents = Size;
        var free = _settings.Extents - Size;
        var factors = with.Alignment.ToFactors();
        float left = -_settings.Pivot.X * _settings.Extents.X, low = -_settings.Pivot.Y * _settings.Extents.Y;
        _corner = new Vector2(left, low + Size.Y + free.Y * factors.Y);
        return text.Length > 0;
    }

    /// <summary>Returns the size that a text needs if its height is not limited.</summary>
    /// <remarks>
    /// Lines are wrapped at the width in the settings. With an infinite width, the text is measured in a single line.
    /// </remarks>
    public static Vector2 Measure(string text, TextSettings with)
    {
        s_measuring.Generate(text, with with { VerticalOverflow = VerticalOverflow.Overflow, UpdateBounds = false });
        return s_measuring.Size;
    }

    // ---- Fitting ----

    private void Wrap(float size)
    {
        bool isWrapped = _settings.HorizontalOverflow == HorizontalOverflow.Wrap;
        _shaped!.Wrap(isWrapped ? Math.Max(0, _settings.Extents.X) / size : float.MaxValue, _lines);
    }

    private float HeightOf(int count, float size)
    {
        float line = (_shaped!.Ascent + _shaped.Descent) * size;
        return line + (count - 1) * line * _settings.LineSpacing;
    }

    /// <summary>
    /// Finds the largest font size that fits, with a binary search: a larger size never needs less space.
    /// </summary>
    private int LargestThatFits()
    {
        int low = Math.Max(1, _settings.MinSize), high = Math.Max(low, _settings.MaxSize);
        while (low < high)
        {
            int middle = (low + high + 1) / 2;
            Wrap(middle);
            if (Fits(middle)) low = middle;
            else high = middle - 1;
        }
        return low;
    }

    private bool Fits(int size)
    {
        if (HeightOf(_lines.Count, size) > _settings.Extents.Y + 0.01f) return false;
        foreach (var line in _lines)
            if (line.Width * size > _settings.Extents.X + 0.01f || _shaped!.BreaksWord(line)) return false;
        return true;
    }

    /// <summary>Removes the lines that don't fit.</summary>
    /// <remarks>The first line always stays, because a missing text would look like a bug.</remarks>
    private void Truncate()
    {
        int lineCount = _lines.Count;
        while (lineCount > 1 && HeightOf(lineCount, FittedSize) > _settings.Extents.Y + 0.5f) lineCount--;
        _lines.RemoveRange(lineCount, _lines.Count - lineCount);
    }

    // ---- Drawing ----

    /// <summary>
    /// Adds a quad for each glyph. If the pivot is aligned to the pixels of the screen, the quads are aligned, too,
    /// which keeps small text sharp.
    /// </summary>
    public void Build(VertexList into)
    {
        if (_shaped is null) return;
        var atlas = GlyphAtlas.Shared;
        float scale = Math.Max(1e-6f, _settings.ScaleFactor), pixelSize = FittedSize * scale;
        int drawnSize = Math.Clamp((int)MathF.Round(pixelSize), GlyphAtlas.Smallest, GlyphAtlas.Largest);
        // Glyphs that are larger or smaller than the atlas supports are scaled from the nearest supported size.
        float stretch = pixelSize <= GlyphAtlas.Largest && pixelSize >= GlyphAtlas.Smallest ? 1 : pixelSize / drawnSize;
        var factors = _settings.Alignment.ToFactors();
        float top = _corner.Y;
        foreach (var line in _lines)
        {
            var ink = _settings.AlignByGeometry ? _shaped.InkOf(line) : new Rect(0, 0, line.Width, 0);
            float free = _settings.Extents.X - ink.Width * FittedSize;
            float x = (_corner.X + free * factors.X - ink.X * FittedSize) * scale;
            float y = MathF.Round((top - _shaped.Ascent * FittedSize) * scale);
            for (int i = line.FirstGlyph; i < line.EndGlyph; i++)
            {
                var glyph = _shaped.Glyphs[i];
                if (_shaped.IsDrawn(glyph))
                {
                    float glyphX = x + glyph.X * pixelSize, glyphY = y + MathF.Round(glyph.Y * pixelSize);
                    Add(into, atlas, glyph, glyphX, glyphY, drawnSize, stretch, 1 / scale);
                }
                x += glyph.Advance * pixelSize;
            }
            top -= LineHeight * _settings.LineSpacing;
        }
    }

    private void Add(
        VertexList into,
        GlyphAtlas atlas,
        in ShapedGlyph glyph,
        float x,
        float y,
        int drawnSize,
        float stretch,
        float toUnits)
    {
        // Glyphs are positioned in steps of a quarter pixel. Smaller differences are invisible.
        float quarters = MathF.Floor(x * 4 + 0.5f), whole = MathF.Floor(quarters / 4);
        var glyphImage = atlas.Find(glyph.Face, glyph.Id, drawnSize, stretch == 1 ? (int)(quarters - whole * 4) : 0);
        if (glyphImage.Width == 0) return;
        var position = new Vector2(stretch == 1 ? whole : x, y);
        var min = (position + new Vector2(glyphImage.Left, glyphImage.Bottom) * stretch) * toUnits;
        var size = new Vector2(glyphImage.Width, glyphImage.Height) * stretch * toUnits;
        Color32 color = _settings.Color;
        if (glyph.Color is { } glyphColor) color = glyphColor with { A = (byte)(glyphColor.A * color.A / 255) };
        if (glyphImage.HasColors) color = new Color32(255, 255, 255, color.A);
        into.AddQuad(new Rect(min, size), atlas.RectOf(glyphImage), color);
    }
}
