using System.Runtime.InteropServices;
using SkiaSharp;

namespace Engine;

/// <summary>The picture of a glyph: its place in the atlas in pixels, and its lower left corner as seen from the pen; y points up.</summary>
internal readonly record struct GlyphImage(int X, int Y, int Width, int Height, int Left, int Bottom, bool HasColors);

/// <summary>
/// Pictures of letters, drawn when first needed, all in one texture, so that the texts of a whole screen are drawn at once. When it is full it
/// begins anew, larger; <see cref="Version"/> tells those who hold places in it.
/// </summary>
internal sealed class GlyphAtlas
{
    public const int Smallest = 6, Largest = 200;
    private const int FirstSide = 1024, LargestSide = 4096;

    private readonly record struct Key(int Face, ushort Glyph, short Size, byte Quarter);

    /// <summary>A row of pictures that are nearly equally high.</summary>
    private sealed record Shelf(int Y, int Height)
    {
        public int End { get; set; }
    }

    private readonly Dictionary<Key, GlyphImage> pictures = [];
    private readonly Dictionary<(int Face, int Size), SKFont> sized = [];
    private readonly List<Shelf> shelves = [];
    private readonly SKPaint paint = new() { IsAntialias = true, Color = SKColors.Black, StrokeJoin = SKStrokeJoin.Round };

    public Texture Texture { get; } = new() { Name = "Letters" };
    public static GlyphAtlas Shared { get; } = new();

    /// <summary>Changes when places that were given out are no longer right.</summary>
    public int Version { get; private set; }
    public int Side { get; private set; } = FirstSide / 2;

    private GlyphAtlas() => BeginAnew();

    public GlyphImage Find(FontFace face, ushort glyph, int size, int quarter)
    {
        var key = new Key(face.Id, glyph, (short)size, (byte)quarter);
        if (pictures.TryGetValue(key, out var known)) return known;
        var made = Draw(face, glyph, size, quarter);
        return pictures[key] = made;
    }

    public Rect RectOf(in GlyphImage picture) =>
        new((float)picture.X / Side, (float)picture.Y / Side, (float)picture.Width / Side, (float)picture.Height / Side);

    /// <summary>Whoever shows letters builds them again: they may come from other fonts now.</summary>
    public void InvalidateGlyphs() => Version++;

    private void BeginAnew()
    {
        Version++;
        Side = Math.Min(LargestSide, Side * 2);
        pictures.Clear();
        shelves.Clear();
        Texture.Resize(Side, Side);
    }

    // ---- Drawing ----

    private GlyphImage Draw(FontFace face, ushort glyph, int size, int quarter)
    {
        var font = Sized(face, size);
        using var outline = face.Outline(font, glyph);
        paint.StrokeWidth = face.Thicken(size);
        paint.Style = paint.StrokeWidth > 0 ? SKPaintStyle.StrokeAndFill : SKPaintStyle.Fill;
        var bounds = outline?.Bounds ?? BoundsOf(font, glyph);
        if (bounds.Width <= 0 || bounds.Height <= 0) return default;
        bounds.Inflate(paint.StrokeWidth / 2, paint.StrokeWidth / 2);

        // One clear pixel around it keeps neighbours out when it is drawn between pixels.
        int left = (int)MathF.Floor(bounds.Left) - 1, top = (int)MathF.Floor(bounds.Top) - 1;
        int width = (int)MathF.Ceiling(bounds.Right + quarter / 4f) + 1 - left, height = (int)MathF.Ceiling(bounds.Bottom) + 1 - top;
        using var bitmap = new SKBitmap(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul));
        bitmap.Erase(SKColors.Transparent);
        using (var canvas = new SKCanvas(bitmap))
        {
            canvas.Translate(quarter / 4f - left, -top);
            if (outline is not null) canvas.DrawPath(outline, paint);
            else DrawColored(canvas, font, glyph);
        }
        return Keep(MemoryMarshal.Cast<byte, Color32>(bitmap.GetPixelSpan()), width, height, left, -(top + height), outline is null);
    }

    private SKFont Sized(FontFace face, int size)
    {
        if (!sized.TryGetValue((face.Id, size), out var font))
            sized[(face.Id, size)] = font = new SKFont(face.Typeface, size) { Subpixel = true, Hinting = SKFontHinting.None, LinearMetrics = true, Edging = SKFontEdging.Antialias };
        return font;
    }

    private static SKRect BoundsOf(SKFont font, ushort glyph)
    {
        Span<float> widths = stackalloc float[1];
        Span<SKRect> bounds = stackalloc SKRect[1];
        font.GetGlyphWidths([glyph], widths, bounds);
        return bounds[0];
    }

    /// <summary>Emoji are pictures, not outlines.</summary>
    private void DrawColored(SKCanvas canvas, SKFont font, ushort glyph)
    {
        using var builder = new SKTextBlobBuilder();
        builder.AddPositionedRun([glyph], font, [SKPoint.Empty]);
        using var blob = builder.Build();
        if (blob is not null) canvas.DrawText(blob, 0, 0, paint);
    }

    // ---- Keeping ----

    private GlyphImage Keep(ReadOnlySpan<Color32> drawn, int width, int height, int left, int bottom, bool hasColors)
    {
        var shelf = FindShelf(width, height);
        if (shelf is null)
        {
            BeginAnew();
            shelf = FindShelf(width, height)!;
        }
        int x = shelf.End;
        shelf.End += width;
        var to = Texture.Pixels;
        for (int row = 0; row < height; row++)
        {
            // The atlas begins at its lower left corner, as textures do here.
            var line = to.Slice((shelf.Y + height - 1 - row) * Side + x, width);
            for (int i = 0; i < width; i++) line[i] = hasColors ? Straight(drawn[row * width + i]) : new Color32(255, 255, 255, drawn[row * width + i].A);
        }
        Texture.Apply();
        return new GlyphImage(x, shelf.Y, width, height, left, bottom, hasColors);
    }

    private Shelf? FindShelf(int width, int height)
    {
        foreach (var shelf in shelves)
            if (shelf.Height >= height && shelf.Height <= height * 1.25f + 2 && shelf.End + width <= Side) return shelf;
        int y = shelves.Count == 0 ? 0 : shelves[^1].Y + shelves[^1].Height;
        if (y + height > Side || width > Side) return null;
        var made = new Shelf(y, Math.Min(Side - y, height + height / 8));
        shelves.Add(made);
        return made;
    }

    /// <summary>Colours that are not multiplied by their alpha, as everywhere here.</summary>
    private static Color32 Straight(Color32 c) =>
        c.A is 0 or 255 ? c : new Color32((byte)Math.Min(255, c.R * 255 / c.A), (byte)Math.Min(255, c.G * 255 / c.A), (byte)Math.Min(255, c.B * 255 / c.A), c.A);
}
