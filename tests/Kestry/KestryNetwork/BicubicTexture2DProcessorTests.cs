using Kestry.KestryNetwork.Hub.Button.Textures;

namespace Kestry.Tests.Network;

public sealed class BicubicTexture2DProcessorTests
{
    private static readonly Color32 s_sand = new(200, 120, 40, 255), s_sea = new(10, 60, 220, 128);

    /// <summary>Left half sand, right half sea.</summary>
    private static Texture Coast(int width, int height)
    {
        var picture = new Texture(width, height);
        for (int i = 0; i < width * height; i++) picture.Pixels[i] = i % width < (width + 1) / 2 ? s_sand : s_sea;
        return picture;
    }

    [Theory, InlineData(1, 1, 2, 2), InlineData(1, 5, 7, 3), InlineData(1, 1, 64, 1)]
    public void One_colour_stays_that_colour(int width, int height, int newWidth, int newHeight)
    {
        var made = new BicubicTexture2DProcessor { Size = new(newWidth, newHeight) }.Process(Coast(width, height));
        Assert.Equal((newWidth, newHeight), (made.Width, made.Height));
        Assert.All(made.Pixels.ToArray(), static pixel => Assert.Equal(s_sand, pixel));
    }

    [Theory, InlineData(64, 32, 32, 16), InlineData(8, 8, 40, 24)]
    public void A_picture_keeps_its_sides_and_only_the_border_between_them_mixes(int width, int height, int newWidth, int newHeight)
    {
        var made = BicubicTexture2DProcessor.SampleBicubic(Coast(width, height), new(newWidth, newHeight)).Pixels.ToArray();
        for (int i = 0; i < made.Length; i++)
        {
            int fromBorder = i % newWidth - newWidth / 2;
            if (Math.Abs(fromBorder) > newWidth / 5) Assert.Equal(fromBorder < 0 ? s_sand : s_sea, made[i]);
        }
        Assert.Throws<ArgumentNullException>("texture", static () => new BicubicTexture2DProcessor().Process(null!));
    }
}
