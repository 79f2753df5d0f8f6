namespace Kestry.KestryNetwork.Hub.Button.Textures;

public interface ITexture2DProcessor
{
    Texture Process(Texture texture);
}

/// <summary>Makes a small picture larger or smaller: half of each pixel is the nearest one, half a cubic mixture of its neighbours.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class BicubicTexture2DProcessor : ITexture2DProcessor
{
    /// <summary>Of the result, in pixels.</summary>
    public Vector2 Size { get; set; }

    public Texture Process(Texture texture) => SampleBicubic(texture, Size);

    public static Texture SampleBicubic(Texture texture, Vector2 size)
    {
        ArgumentNullException.ThrowIfNull(texture);
        int width = (int)size.X, height = (int)size.Y;
        var result = new Texture(width, height);
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
            {
                var at = new Vector2((float)x / width, (float)y / height);
                var nearest = texture.Pixels[(int)(at.Y * texture.Height) * texture.Width + (int)(at.X * texture.Width)];
                result.Pixels[y * width + x] = Bytes((new Vector4(nearest.R, nearest.G, nearest.B, nearest.A) / 255 + Cubic(texture, size, at * size)) / 2);
            }
        return result;
    }

    // Four soft lookups in place of sixteen hard ones.
    private static Vector4 Cubic(Texture texture, Vector2 size, Vector2 at)
    {
        var (left, right, shareX) = Taps(at.X, size.X);
        var (low, high, shareY) = Taps(at.Y, size.Y);
        return Vector4.Lerp(Vector4.Lerp(Soft(texture, left, low), Soft(texture, right, low), shareX), Vector4.Lerp(Soft(texture, left, high), Soft(texture, right, high), shareX), shareY);
    }

    private static (float First, float Second, float Share) Taps(float at, float size)
    {
        float center = MathF.Floor(at - 0.5f) + 0.5f, f = at - center, f2 = f * f, f3 = f2 * f;
        float w0 = f2 - 0.5f * (f + f3), w1 = 1 + 1.5f * f3 - 2.5f * f2, w3 = 0.5f * (f3 - f2), w2 = 1 - w0 - w1 - w3;
        float second = w2 + w3;
        return ((center - 1 + w1 / (w0 + w1)) / size, second == 0 ? center / size : (center + 1 + w3 / second) / size, second);
    }

    // At the edges as the texture wraps.
    private static Vector4 Soft(Texture texture, float u, float v) => texture.Sample(u, v).AsVector;

    private static Color32 Bytes(Vector4 color)
    {
        static byte Byte(float channel) => (byte)MathF.Round(Math.Clamp(channel, 0, 1) * 255);
        return new(Byte(color.X), Byte(color.Y), Byte(color.Z), Byte(color.W));
    }
}
