using System.Runtime.InteropServices;
using System.Threading;
using HarfBuzzSharp;
using SkiaSharp;

namespace Engine;

/// <summary>
/// One cut of letters, such as the bold one of a font. Its measures are parts of an em, so that a text is shaped once for all sizes.
/// </summary>
internal sealed class FontFace
{
    private const float Slope = 0.2f, Thickening = 0.045f;

    private static int lastId;

    private readonly HarfBuzzSharp.Font shaper;
    private readonly SKFont measure;
    private readonly Dictionary<ushort, SKRect> ink = [];

    public int Id { get; } = Interlocked.Increment(ref lastId);
    public SKTypeface Typeface { get; }
    /// <summary>Made bold or slanted here, since the font has no such cut.</summary>
    public FontStyle Faked { get; }
    public float Ascent { get; }
    public float Descent { get; }
    public float UnitsPerEm { get; }

    public FontFace(SKTypeface typeface, FontStyle faked = FontStyle.Normal)
    {
        Typeface = typeface;
        Faked = faked;
        UnitsPerEm = Math.Max(1, typeface.UnitsPerEm);
        measure = new SKFont(typeface, UnitsPerEm) { Hinting = SKFontHinting.None, LinearMetrics = true };
        var metrics = measure.Metrics;
        Ascent = -metrics.Ascent / UnitsPerEm;
        Descent = (metrics.Descent + metrics.Leading) / UnitsPerEm;

        // Tables are handed over one by one: a collection of Chinese fonts has 18 MB.
        var face = new Face((_, tag) =>
        {
            if (!typeface.TryGetTableData(tag, out var data) || data is null) return Blob.Empty;
            var held = GCHandle.Alloc(data, GCHandleType.Pinned);
            return new Blob(held.AddrOfPinnedObject(), data.Length, MemoryMode.ReadOnly, held.Free);
        }) { UnitsPerEm = (int)UnitsPerEm };
        shaper = new HarfBuzzSharp.Font(face);
        shaper.SetScale((int)UnitsPerEm, (int)UnitsPerEm);
        shaper.SetFunctionsOpenType();
        if (typeface.VariationDesignPosition is { Length: > 0 } axes)
            shaper.SetVariations([.. axes.Select(axis => new Variation { Tag = (uint)axis.Axis, Value = axis.Value })]);
    }

    public bool Has(int codepoint) => measure.GetGlyph(codepoint) != 0;

    public void Shape(HarfBuzzSharp.Buffer run) => shaper.Shape(run);

    /// <summary>The picture of a glyph as an outline, in pixels with y down; null when it has none, as colour emoji do.</summary>
    public SKPath? Outline(SKFont sized, ushort glyph)
    {
        var path = sized.GetGlyphPath(glyph);
        if (path is null || path.IsEmpty) return null;
        if (Faked.HasFlag(FontStyle.Italic)) path.Transform(SKMatrix.CreateSkew(-Slope, 0));
        // Contours that overlap would show dots along their edges.
        return path.Simplify() ?? path;
    }

    /// <summary>How much a made-up bold cut thickens its strokes, in pixels.</summary>
    public float Thicken(float size) => Faked.HasFlag(FontStyle.Bold) ? size * Thickening : 0;

    /// <summary>Where a glyph draws something, as parts of an em with y up.</summary>
    public Rect InkOf(ushort glyph)
    {
        if (!ink.TryGetValue(glyph, out var box))
        {
            Span<float> widths = stackalloc float[1];
            Span<SKRect> bounds = stackalloc SKRect[1];
            measure.GetGlyphWidths([glyph], widths, bounds);
            ink[glyph] = box = bounds[0];
        }
        return new Rect(box.Left / UnitsPerEm, -box.Bottom / UnitsPerEm, box.Width / UnitsPerEm, box.Height / UnitsPerEm);
    }
}
