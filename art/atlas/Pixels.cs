using SkiaSharp;

namespace Atlas;

/// <summary>What is done to pictures before and after they come onto a page.</summary>
internal static class Pixels
{
    /// <summary>Each pixel becomes the mean of those that it stands for; clear ones have no say in its colour.</summary>
    public static Texture Scaled(Texture from, float scale)
    {
        if (scale == 1) return from;
        var to = new Texture(Math.Max(1, (int)MathF.Round(from.Width * scale)), Math.Max(1, (int)MathF.Round(from.Height * scale)));
        for (int y = 0; y < to.Height; y++)
            for (int x = 0; x < to.Width; x++)
            {
                int left = x * from.Width / to.Width, right = Math.Max(left + 1, (x + 1) * from.Width / to.Width);
                int low = y * from.Height / to.Height, high = Math.Max(low + 1, (y + 1) * from.Height / to.Height);
                var (sum, alpha) = (Vector4.Zero, 0f);
                for (int row = low; row < high; row++)
                    foreach (var pixel in from.Pixels[(row * from.Width + left)..(row * from.Width + right)])
                    {
                        sum += ((Color)pixel).AsVector * pixel.A;
                        alpha += pixel.A;
                    }
                if (alpha > 0) to.Pixels[y * to.Width + x] = Color.From(sum / alpha).WithAlpha(alpha / 255 / ((right - left) * (high - low)));
            }
        return to;
    }

    public static void Discard(Texture of, Color32 color, Color32 tolerance)
    {
        foreach (ref var pixel in of.Pixels)
            if (Near(pixel.R, color.R, tolerance.R) && Near(pixel.G, color.G, tolerance.G) && Near(pixel.B, color.B, tolerance.B) && Near(pixel.A, color.A, tolerance.A)) pixel = default;

        static bool Near(int a, int b, int distance) => Math.Abs(a - b) <= distance;
    }

    /// <summary>What there is to see within an area; its first pixel, if that is nothing.</summary>
    public static Area Seen(Texture of, Area within)
    {
        int left = within.Right, right = within.X, low = within.Top, high = within.Y;
        for (int y = within.Y; y < within.Top; y++)
            for (int x = within.X; x < within.Right; x++)
                if (of.Pixels[y * of.Width + x].A > 0)
                    (left, right, low, high) = (Math.Min(left, x), Math.Max(right, x + 1), Math.Min(low, y), Math.Max(high, y + 1));
        return right <= left ? new(within.X, within.Y, 1, 1) : new(left, low, right - left, high - low);
    }

    public static bool IsClear(Texture of, Area area)
    {
        for (int y = area.Y; y < area.Top; y++)
            if (of.Pixels.Slice(y * of.Width + area.X, area.Width).ContainsAnyExcept(default(Color32))) return false;
        return true;
    }

    /// <param name="color">How far the parts of a colour may lie apart, of 1; and so for alpha.</param>
    public static bool AreAlike(Texture a, Area ofA, Texture b, Area ofB, float color, float alpha)
    {
        if (ofA.Width != ofB.Width || ofA.Height != ofB.Height) return false;
        for (int y = 0; y < ofA.Height; y++)
        {
            var first = a.Pixels.Slice((ofA.Y + y) * a.Width + ofA.X, ofA.Width);
            var second = b.Pixels.Slice((ofB.Y + y) * b.Width + ofB.X, ofB.Width);
            for (int x = 0; x < first.Length; x++)
            {
                if (Math.Abs(first[x].A - second[x].A) > alpha * 255) return false;
                if (first[x].A == 0 && second[x].A == 0) continue;
                if (Math.Max(Math.Abs(first[x].R - second[x].R), Math.Max(Math.Abs(first[x].G - second[x].G), Math.Abs(first[x].B - second[x].B))) > color * 255) return false;
            }
        }
        return true;
    }

    /// <summary>Colours run on into what is clear beside them, or edges would turn dark when they are drawn between two pixels.</summary>
    public static void RunOn(Texture page, int pixels)
    {
        for (int pass = 0; pass < pixels; pass++)
        {
            var before = page.Pixels.ToArray();
            for (int y = 0; y < page.Height; y++)
                for (int x = 0; x < page.Width; x++)
                {
                    if (before[y * page.Width + x] != default) continue;
                    int r = 0, g = 0, b = 0, count = 0;
                    for (int row = Math.Max(0, y - 1); row <= Math.Min(page.Height - 1, y + 1); row++)
                        for (int column = Math.Max(0, x - 1); column <= Math.Min(page.Width - 1, x + 1); column++)
                            if (before[row * page.Width + column] is var near && near != default) (r, g, b, count) = (r + near.R, g + near.G, b + near.B, count + 1);
                    if (count > 0) page.Pixels[y * page.Width + x] = new((byte)(r / count), (byte)(g / count), (byte)(b / count), 0);
                }
        }
    }

    /// <summary>Four bits for each part of a colour; dithered, they still look like more.</summary>
    public static void Reduce(Texture page, bool dithers)
    {
        ReadOnlySpan<int> pattern = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5];
        for (int i = 0; i < page.Pixels.Length; i++)
        {
            int up = dithers ? pattern[i / page.Width % 4 * 4 + i % page.Width % 4] : 8;
            var p = page.Pixels[i];
            page.Pixels[i] = new(Four(p.R), Four(p.G), Four(p.B), Four(p.A));

            byte Four(byte part) => (byte)((part * 15 + up * 255 / 16) / 255 * 17);
        }
    }

    public static byte[] EncodeWebp(Texture page)
    {
        using var bitmap = SKBitmap.Decode(page.EncodePng(), new SKImageInfo(page.Width, page.Height, SKColorType.Rgba8888, SKAlphaType.Unpremul));
        using var data = bitmap.Encode(SKEncodedImageFormat.Webp, 90);
        return data.ToArray();
    }
}
