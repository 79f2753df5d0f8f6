using Kestry.KestryNetwork.Hub.Button.Textures;

namespace Kestry.Tests.KestryNetwork;

public sealed class BicubicTexture2DProcessorTests
{
    private static readonly Color32 s_sand = new(200, 120, 40, 255), s_sea = new(10, 60, 220, 128);

    /// <summary>The left half has the colour of sand, the right half that of the sea.</summary>
    /// <remarks>A texture with a width of 1 is all sand.</remarks>
    private static Texture CreateTexture(int width, int height)
    {
        var texture = new Texture(width, height);
        for (int i = 0; i < width * height; i++) texture.Pixels[i] = i % width < (width + 1) / 2 ? s_sand : s_sea;
        return texture;
    }

    [Theory, InlineData(1, 1, 2, 2), InlineData(1, 5, 7, 3), InlineData(1, 1, 64, 1)]
    public void Resizing_a_plain_texture_keeps_its_colour(int width, int height, int newWidth, int newHeight)
    {
        var processor = new BicubicTexture2DProcessor { Size = new(newWidth, newHeight) };
        var resized = processor.Process(CreateTexture(width, height));
        Assert.Equal((newWidth, newHeight), (resized.Width, resized.Height));
        Assert.All(resized.Pixels.ToArray(), static pixel => Assert.Equal(s_sand, pixel));
    }

    [Theory, InlineData(64, 32, 32, 16), InlineData(8, 8, 40, 24)]
    public void Resizing_blends_two_colours_only_near_their_border(int width, int height, int newWidth, int newHeight)
    {
        var texture = BicubicTexture2DProcessor.SampleBicubic(CreateTexture(width, height), new(newWidth, newHeight));
        var resized = texture.Pixels.ToArray();
        for (int i = 0; i < resized.Length; i++)
        {
            int distanceToBorder = i % newWidth - newWidth / 2;
            if (Math.Abs(distanceToBorder) <= newWidth / 5) continue;
            Assert.Equal(distanceToBorder < 0 ? s_sand : s_sea, resized[i]);
        }
        Assert.Throws<ArgumentNullException>("texture", static () => new BicubicTexture2DProcessor().Process(null!));
    }
}
