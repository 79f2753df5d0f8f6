using SkiaSharp;

namespace Atlas;

/// <summary>Operations on images before and after they are packed.</summary>
internal static class Pixels
{
    /// <summary>Scales an image.</summary>
    /// <remarks>
    /// Each pixel becomes the average of the pixels that it replaces, and transparent pixels do not affect its colour.
    /// </remarks>
    public static Texture Scaled(Texture from, float scale)
    {
        if (scale == 1) return from;
        int width = Math.Max(1, (int)MathF.Round(from.Width * scale));
        int height = Math.Max(1, (int)MathF.Round(from.Height * scale));
        var to = new Texture(width, height);
        for (int y = 0; y < to.Height; y++)
            for (int x = 0; x < to.Width; x++)
            {
                int left = x * from.Width / to.Width, right = Math.Max(left + 1, (x + 1) * from.Width / to.Width);
                int bottom = y * from.Height / to.Height, top = Math.Max(bottom + 1, (y + 1) * from.Height / to.Height);
                var (sum, alpha) = (Vector4.Zero, 0f);
                for (int row = bottom; row < top; row++)
                    foreach (var pixel in from.Pixels[(row * from.Width + left)..(row * from.Width + right)])
                    {
                        sum += ((Color)pixel).AsVector * pixel.A;
                        alpha += pixel.A;
                    }
                if (alpha <= 0) continue;
                int replacedPixels = (right - left) * (top - bottom);
                to.Pixels[y * to.Width + x] = Color.From(sum / alpha).WithAlpha(alpha / 255 / replacedPixels);
            }
        return to;
    }

    public static void Discard(Texture texture, Color32 color, Color32 tolerance)
    {
        foreach (ref var pixel in texture.Pixels)
            if (IsDiscarded(pixel)) pixel = default;

        bool IsDiscarded(Color32 pixel) =>
            IsNear(pixel.R, color.R, tolerance.R)
            && IsNear(pixel.G, color.G, tolerance.G)
            && IsNear(pixel.B, color.B, tolerance.B)
            && IsNear(pixel.A, color.A, tolerance.A);

        static bool IsNear(int a, int b, int distance) => Math.Abs(a - b) <= distance;
    }

    /// <summary>Returns the part of an area that is not transparent, or its first pixel if everything is.</summary>
    public static Area VisibleArea(Texture texture, Area within)
    {
        int left = within.Right, right = within.X, bottom = within.Top, top = within.Y;
        for (int y = within.Y; y < within.Top; y++)
            for (int x = within.X; x < within.Right; x++)
            {
                if (texture.Pixels[y * texture.Width + x].A == 0) continue;
                left = Math.Min(left, x);
                right = Math.Max(right, x + 1);
                bottom = Math.Min(bottom, y);
                top = Math.Max(top, y + 1);
            }
        return right <= left ? new(within.X, within.Y, 1, 1) : new(left, bottom, right - left, top - bottom);
    }

    public static bool IsTransparent(Texture texture, Area area)
    {
        for (int y = area.Y; y < area.Top; y++)
        {
            var row = texture.Pixels.Slice(y * texture.Width + area.X, area.Width);
            if (row.ContainsAnyExcept(default(Color32))) return false;
        }
        return true;
    }

    /// <summary>Compares two areas.</summary>
    /// <remarks>The tolerances are the largest difference of a colour channel and of alpha, from 0 to 1.</remarks>
    public static bool AreSimilar(
        Texture a, Area areaA, Texture b, Area areaB, float colorTolerance, float alphaTolerance)
    {
        if (areaA.Width != areaB.Width || areaA.Height != areaB.Height) return false;
        for (int y = 0; y < areaA.Height; y++)
        {
            var first = a.Pixels.Slice((areaA.Y + y) * a.Width + areaA.X, areaA.Width);
            var second = b.Pixels.Slice((areaB.Y + y) * b.Width + areaB.X, areaB.Width);
            for (int x = 0; x < first.Length; x++)
            {
                if (Math.Abs(first[x].A - second[x].A) > alphaTolerance * 255) return false;
                if (first[x].A == 0 && second[x].A == 0) continue;
                int red = Math.Abs(first[x].R - second[x].R);
                int green = Math.Abs(first[x].G - second[x].G);
                int blue = Math.Abs(first[x].B - second[x].B);
                if (Math.Max(red, Math.Max(green, blue)) > colorTolerance * 255) return false;
            }
        }
        return true;
    }

    /// <summary>
    /// Spreads colours into the transparent pixels around them. Otherwise, texture filtering would mix them with black
    /// at the edges of an image.
    /// </summary>
    public static void BleedColors(Texture page, int distance)
    {
        for (int pass = 0; pass < distance; pass++)
        {
            var before = page.Pixels.ToArray();
            for (int y = 0; y < page.Height; y++)
                for (int x = 0; x < page.Width; x++)
                {
                    if (before[y * page.Width + x] != default) continue;
                    int r = 0, g = 0, b = 0, count = 0;
                    for (int row = Math.Max(0, y - 1); row <= Math.Min(page.Height - 1, y + 1); row++)
                        for (int column = Math.Max(0, x - 1); column <= Math.Min(page.Width - 1, x + 1); column++)
                        {
                            var neighbour = before[row * page.Width + column];
                            if (neighbour == default) continue;
                            r += neighbour.R;
                            g += neighbour.G;
                            b += neighbour.B;
                            count++;
                        }
                    if (count == 0) continue;
                    var average = new Color32((byte)(r / count), (byte)(g / count), (byte)(b / count), 0);
                    page.Pixels[y * page.Width + x] = average;
                }
        }
    }

    /// <summary>Reduces each channel to four bits. Dithering makes the reduction less visible.</summary>
    public static void ReduceColors(Texture page, bool useDithering)
    {
        ReadOnlySpan<int> pattern = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5];
        for (int i = 0; i < page.Pixels.Length; i++)
        {
            int threshold = useDithering ? pattern[i / page.Width % 4 * 4 + i % page.Width % 4] : 8;
            var p = page.Pixels[i];
            page.Pixels[i] = new(ToFourBits(p.R), ToFourBits(p.G), ToFourBits(p.B), ToFourBits(p.A));

            byte ToFourBits(byte part) => (byte)((part * 15 + threshold * 255 / 16) / 255 * 17);
        }
    }

    public static byte[] EncodeWebp(Texture page)
    {
        var info = new SKImageInfo(page.Width, page.Height, SKColorType.Rgba8888, SKAlphaType.Unpremul);
        using var bitmap = SKBitmap.Decode(page.EncodePng(), info);
        using var data = bitmap.Encode(SKEncodedImageFormat.Webp, 90);
        return data.ToArray();
    }
}
