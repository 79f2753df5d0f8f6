using System.Runtime.InteropServices;
using System.Threading;
using HarfBuzzSharp;
using SkiaSharp;

namespace Engine;

/// <summary>A face of a font, such as the bold one.</summary>
/// <remarks>Its measurements are in em, so a text has to be shaped only once for all font sizes.</remarks>
internal sealed class FontFace
{
    private const float Slope = 0.2f, Thickening = 0.045f;
    // For fonts that are already bold: thicker strokes would fill the gaps in dense characters.
    private const float BoldThickening = 0.02f;

    private static int s_lastId;

    private readonly HarfBuzzSharp.Font _shaper;
    private readonly SKFont _measure;
    private readonly Dictionary<ushort, SKRect> _inkBounds = [];

    public FontFace(SKTypeface typeface, FontStyle faked = FontStyle.Normal)
    {
        Typeface = typeface;
        Faked = faked;
        UnitsPerEm = Math.Max(1, typeface.UnitsPerEm);
        _measure = new SKFont(typeface, UnitsPerEm) { Hinting = SKFontHinting.None, LinearMetrics = true };
        var metrics = _measure.Metrics;
        Ascent = -metrics.Ascent / UnitsPerEm;
        Descent = (metrics.Descent + metrics.Leading) / UnitsPerEm;

        // Load only the tables that are needed, because font files can be large: a collection of Chinese fonts has 18
        // MB.
        var face = new Face((_, tag) =>
        {
            if (!typeface.TryGetTableData(tag, out var data) || data is null) return Blob.Empty;
            var handle = GCHandle.Alloc(data, GCHandleType.Pinned);
            return new Blob(handle.AddrOfPinnedObject(), data.Length, MemoryMode.ReadOnly, handle.Free);
        })
        { UnitsPerEm = (int)UnitsPerEm };
        _shaper = new HarfBuzzSharp.Font(face);
        _shaper.SetScale((int)UnitsPerEm, (int)UnitsPerEm);
        _shaper.SetFunctionsOpenType();
        if (typeface.VariationDesignPosition is { Length: > 0 } axes)
        {
            var variations = axes.Select(axis => new Variation { Tag = (uint)axis.Axis, Value = axis.Value });
            _shaper.SetVariations([.. variations]);
        }
    }

    public int Id { get; } = Interlocked.Increment(ref s_lastId);
    public SKTypeface Typeface { get; }
    /// <summary>Bold or italic, if this style has to be imitated because the font has no face for it.</summary>
    public FontStyle Faked { get; }
    public float Ascent { get; }
    public float Descent { get; }
    public float UnitsPerEm { get; }

    public bool Has(int codepoint) => _measure.GetGlyph(codepoint) != 0;

    public void Shape(HarfBuzzSharp.Buffer run) => _shaper.Shape(run);

    /// <summary>Returns the outline of a glyph, in pixels with y pointing down.</summary>
    /// <remarks>Null if the glyph has no outline, such as a colour emoji.</remarks>
    public SKPath? Outline(SKFont sized, ushort glyph)
    {
        var path = sized.GetGlyphPath(glyph);
        if (path is null || path.IsEmpty) return null;
        if (Faked.HasFlag(FontStyle.Italic)) path.Transform(SKMatrix.CreateSkew(-Slope, 0));
        // Merge overlapping contours. Otherwise, dots would be visible along their edges.
        return path.Simplify() ?? path;
    }

    /// <summary>Returns by how many pixels the strokes of an imitated bold face are thickened.</summary>
    public float Thicken(float size) =>
        !Faked.HasFlag(FontStyle.Bold) ? 0 : size * (Typeface.IsBold ? BoldThickening : Thickening);

    /// <summary>Returns the bounding box of the visible part of a glyph, in em with y pointing up.</summary>
    public Rect InkOf(ushort glyph)
    {
        if (!_inkBounds.TryGetValue(glyph, out var bounds))
        {
            Span<float> widths = stackalloc float[1];
            Span<SKRect> results = stackalloc SKRect[1];
            _measure.GetGlyphWidths([glyph], widths, results);
            _inkBounds[glyph] = bounds = results[0];
        }
        float width = bounds.Width / UnitsPerEm, height = bounds.Height / UnitsPerEm;
        return new Rect(bounds.Left / UnitsPerEm, -bounds.Bottom / UnitsPerEm, width, height);
    }
}
