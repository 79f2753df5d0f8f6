namespace Kestry.KestryNetwork.Hub.Button.Textures;

public interface ITexture2DProcessor
{
    Texture Process(Texture texture);
}

/// <summary>
/// Resizes a texture. Each pixel is the average of the nearest source pixel and a bicubic interpolation of its
/// neighbours.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class BicubicTexture2DProcessor : ITexture2DProcessor
{
    /// <summary>Size of the texture that <see cref="Process"/> returns, in pixels.</summary>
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
                int row = (int)(at.Y * texture.Height), column = (int)(at.X * texture.Width);
                var nearest = texture.Pixels[row * texture.Width + column];
                var sharp = new Vector4(nearest.R, nearest.G, nearest.B, nearest.A) / 255;
                var smooth = Cubic(texture, size, at * size);
                result.Pixels[y * width + x] = ToColor32((sharp + smooth) / 2);
            }
        return result;
    }

    // Takes 4 bilinear samples instead of reading 16 pixels.
    private static Vector4 Cubic(Texture texture, Vector2 size, Vector2 at)
    {
        var (left, right, weightX) = GetSamplePositions(at.X, size.X);
        var (low, high, weightY) = GetSamplePositions(at.Y, size.Y);
        var lower = Vector4.Lerp(SampleBilinear(texture, left, low), SampleBilinear(texture, right, low), weightX);
        var upper = Vector4.Lerp(SampleBilinear(texture, left, high), SampleBilinear(texture, right, high), weightX);
        return Vector4.Lerp(lower, upper, weightY);
    }

    private static (float First, float Second, float Weight) GetSamplePositions(float at, float size)
    {
        float center = MathF.Floor(at - 0.5f) + 0.5f, f = at - center, f2 = f * f, f3 = f2 * f;
        float w0 = f2 - 0.5f * (f + f3), w1 = 1 + 1.5f * f3 - 2.5f * f2, w3 = 0.5f * (f3 - f2), w2 = 1 - w0 - w1 - w3;
        float weight = w2 + w3;
        float first = (center - 1 + w1 / (w0 + w1)) / size;
        float second = weight == 0 ? center / size : (center + 1 + w3 / weight) / size;
        return (first, second, weight);
    }

    // Beyond the edges, the wrap mode of the texture applies.
    private static Vector4 SampleBilinear(Texture texture, float u, float v) => texture.Sample(u, v).AsVector;

    private static Color32 ToColor32(Vector4 color)
    {
        static byte ToByte(float channel) => (byte)MathF.Round(Math.Clamp(channel, 0, 1) * 255);
        return new(ToByte(color.X), ToByte(color.Y), ToByte(color.Z), ToByte(color.W));
    }
}
