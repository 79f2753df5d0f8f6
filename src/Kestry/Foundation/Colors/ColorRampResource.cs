namespace Kestry.Colors;

/// <summary>A texture with the colours of a gradient, used by shaders as a lookup table.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ColorRampResource : SettingsAsset
{
    [Authored] private Gradient? _gradient;
    [Authored] private int _textureWidth = 256;
    [Authored] private int _textureHeight = 1;
    private Texture? _texture;

    public Gradient? Gradient { get => _gradient; set => _gradient = value; }
    public int Width { get => _textureWidth; set => _textureWidth = value; }
    public int Height { get => _textureHeight; set => _textureHeight = value; }
    public Texture? Texture => GetTexture();

    /// <summary>Updates the texture from the gradient on each call. Null without a gradient.</summary>
    public Texture? GetTexture()
    {
        if (_gradient is null) return null;
        if (_texture == null || (_texture.Width, _texture.Height) != (_textureWidth, _textureHeight))
            _texture = new Texture(_textureWidth, _textureHeight) { Name = Name };
        return GradientToTexture(_gradient, _texture);
    }

    public static Texture? GradientToTexture(Gradient? gradient, Texture? texture)
    {
        if (gradient is null || texture == null) return null;
        texture.SetPixels(ExtrudeColors(RasterizeGradient(gradient, texture.Width), texture.Height));
        return texture;
    }

    /// <summary>Samples the gradient at evenly spaced positions, including its start but not its end.</summary>
    public static Color32[] RasterizeGradient(Gradient? gradient, int width)
    {
        var colors = new Color32[width];
        if (gradient is null) return colors;
        float time = 0;
        do
        {
            int index = (int)MathF.Round(time * width, MidpointRounding.ToEven);
            colors[Math.Clamp(index, 0, width - 1)] = gradient.At(time);
            time += 1f / width;
        }
        while (time < 1);
        return colors;
    }

    /// <summary>Repeats a row of colours <paramref name="height"/> times.</summary>
    public static Color32[] ExtrudeColors(Color32[] colors, int height)
    {
        var all = new Color32[colors.Length * height];
        for (int row = 0; row < height; row++) colors.CopyTo(all, row * colors.Length);
        return all;
    }
}
