using System.Runtime.InteropServices;
using SkiaSharp;

namespace Engine;

/// <summary>
/// A glyph in the atlas: its rectangle in pixels, and the offset of its lower left corner from the pen position. The y
/// axis points up.
/// </summary>
internal readonly record struct GlyphImage(int X, int Y, int Width, int Height, int Left, int Bottom, bool HasColors);

/// <summary>
/// A texture that contains the glyphs of all texts, so that the texts of a whole screen need only one draw call.
/// </summary>
/// <remarks>
/// Glyphs are rasterized when first needed. When the texture is full, it is cleared and enlarged. All texture
/// coordinates are then out of date.
/// </remarks>
internal sealed class GlyphAtlas
{
    // Font sizes in pixels; larger and smaller texts are scaled from these.
    public const int Smallest = 6, Largest = 200;
    private const int InitialSide = 1024, MaxSide = 4096;

    /// <param name="Quarter">Horizontal offset of the glyph within a pixel, in quarters.</param>
    private readonly record struct Key(int Face, ushort Glyph, short Size, byte Quarter);

    /// <summary>A row of glyphs of about the same height.</summary>
    private sealed record Shelf(int Y, int Height)
    {
        public int End { get; set; }
    }

    private readonly Dictionary<Key, GlyphImage> _images = [];
    private readonly Dictionary<(int Face, int Size), SKFont> _sized = [];
    private readonly List<Shelf> _shelves = [];
    private readonly SKPaint _paint = new()
    {
        IsAntialias = true,
        Color = SKColors.Black,
        StrokeJoin = SKStrokeJoin.Round
    };

    private GlyphAtlas() => ClearAndEnlarge();

    public Texture Texture { get; } = new() { Name = "Letters" };
    public static GlyphAtlas Shared { get; } = new();

    /// <summary>
    /// Increases when all texts have to find their glyphs again, because the atlas was cleared or the language has
    /// changed.
    /// </summary>
    public int Version { get; private set; }
    /// <summary>Width and height of the texture in pixels. The constructor doubles the initial value.</summary>
    public int Side { get; private set; } = InitialSide / 2;

    public GlyphImage Find(FontFace face, ushort glyph, int size, int quarter)
    {
        var key = new Key(face.Id, glyph, (short)size, (byte)quarter);
        if (_images.TryGetValue(key, out var cached)) return cached;
        var drawn = Draw(face, glyph, size, quarter);
        return _images[key] = drawn;
    }

    public Rect RectOf(in GlyphImage image) =>
        new((float)image.X / Side, (float)image.Y / Side, (float)image.Width / Side, (float)image.Height / Side);

    /// <summary>
    /// Makes all texts rebuild their meshes after a change of the language, because their characters may come from
    /// other fonts now.
    /// </summary>
    public void InvalidateGlyphs() => Version++;

    private void ClearAndEnlarge()
    {
        Version++;
        Side = Math.Min(MaxSide, Side * 2);
        _images.Clear();
        _shelves.Clear();
        Texture.Resize(Side, Side);
    }

    // ---- Drawing ----

    private GlyphImage Draw(FontFace face, ushort glyph, int size, int quarter)
    {
        var font = GetFont(face, size);
        using var outline = face.Outline(font, glyph);
        _paint.StrokeWidth = face.Thicken(size);
        _paint.Style = _paint.StrokeWidth > 0 ? SKPaintStyle.StrokeAndFill : SKPaintStyle.Fill;
        var bounds = outline?.Bounds ?? MeasureGlyph(font, glyph);
        if (bounds.Width <= 0 || bounds.Height <= 0) return default;
        bounds.Inflate(_paint.StrokeWidth / 2, _paint.StrokeWidth / 2);

        // Add a transparent border of one pixel. Without it, parts of neighbouring glyphs would be visible when the
        // glyph is drawn between pixels.
        int left = (int)MathF.Floor(bounds.Left) - 1, top = (int)MathF.Floor(bounds.Top) - 1;
        int width = (int)MathF.Ceiling(bounds.Right + quarter / 4f) + 1 - left;
        int height = (int)MathF.Ceiling(bounds.Bottom) + 1 - top;
        using var bitmap = new SKBitmap(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul));
        bitmap.Erase(SKColors.Transparent);
        using (var canvas = new SKCanvas(bitmap))
        {
            canvas.Translate(quarter / 4f - left, -top);
            if (outline is not null) canvas.DrawPath(outline, _paint);
            else DrawColored(canvas, font, glyph);
        }
        var drawn = MemoryMarshal.Cast<byte, Color32>(bitmap.GetPixelSpan());
        return Store(drawn, width, height, left, -(top + height), outline is null);
    }

    private SKFont GetFont(FontFace face, int size)
    {
        if (_sized.TryGetValue((face.Id, size), out var font)) return font;
        font = new SKFont(face.Typeface, size)
        {
            Subpixel = true,
            Hinting = SKFontHinting.None,
            LinearMetrics = true,
            Edging = SKFontEdging.Antialias
        };
        _sized[(face.Id, size)] = font;
        return font;
    }

    private static SKRect MeasureGlyph(SKFont font, ushort glyph)
    {
        Span<float> widths = stackalloc float[1];
        Span<SKRect> bounds = stackalloc SKRect[1];
        font.GetGlyphWidths([glyph], widths, bounds);
        return bounds[0];
    }

    /// <summary>Draws a glyph that is an image and has no outline, such as an emoji.</summary>
    private void DrawColored(SKCanvas canvas, SKFont font, ushort glyph)
    {
        using var builder = new SKTextBlobBuilder();
        builder.AddPositionedRun([glyph], font, [SKPoint.Empty]);
        using var blob = builder.Build();
        if (blob is not null) canvas.DrawText(blob, 0, 0, _paint);
    }

    // ---- Storage ----

    private GlyphImage Store(ReadOnlySpan<Color32> drawn, int width, int height, int left, int bottom, bool hasColors)
    {
        var shelf = FindShelf(width, height);
        if (shelf is null)
        {
            ClearAndEnlarge();
            shelf = FindShelf(width, height)!;
        }
        int x = shelf.End;
        shelf.End += width;
        var to = Texture.Pixels;
        for (int row = 0; row < height; row++)
        {
            // The first row of a texture is the lowest one, but the first row of the bitmap is the highest one.
            var line = to.Slice((shelf.Y + height - 1 - row) * Side + x, width);
            for (int i = 0; i < width; i++)
            {
                var color = drawn[row * width + i];
                line[i] = hasColors ? Unpremultiply(color) : new Color32(255, 255, 255, color.A);
            }
        }
        Texture.Apply();
        return new GlyphImage(x, shelf.Y, width, height, left, bottom, hasColors);
    }

    private Shelf? FindShelf(int width, int height)
    {
        foreach (var shelf in _shelves)
            if (shelf.Height >= height && shelf.Height <= height * 1.25f + 2 && shelf.End + width <= Side) return shelf;
        int y = _shelves.Count == 0 ? 0 : _shelves[^1].Y + _shelves[^1].Height;
        if (y + height > Side || width > Side) return null;
        var created = new Shelf(y, Math.Min(Side - y, height + height / 8));
        _shelves.Add(created);
        return created;
    }

    /// <summary>Divides a colour by its alpha.</summary>
    /// <remarks>The graphics library returns premultiplied colours, which the engine doesn't use.</remarks>
    private static Color32 Unpremultiply(Color32 c)
    {
        return c.A is 0 or 255 ? c : new Color32(Divide(c.R), Divide(c.G), Divide(c.B), c.A);

        byte Divide(byte value) => (byte)Math.Min(255, value * 255 / c.A);
    }
}
