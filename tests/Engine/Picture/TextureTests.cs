using System.Buffers.Binary;
using SkiaSharp;

namespace Engine.Tests;

public sealed class TextureTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Encoded_image_decodes_to_the_same_pixels()
    {
        var texture = new Texture(3, 2);
        texture.Pixels[0] = new(10, 20, 30, 255);           // lower left
        texture.Pixels[5] = new(40, 50, 60, 128);           // upper right
        var decoded = new Texture(0, 0);
        Assert.True(decoded.Decode(texture.EncodePng()));
        Assert.Equal((3, 2), (decoded.Width, decoded.Height));
        Assert.Equal(texture.Pixels[0], decoded.Pixels[0]);
        Assert.Equal(texture.Pixels[5], decoded.Pixels[5]);
        Assert.False(decoded.Decode("no picture"u8));
        Assert.Equal((1, 1), (decoded.Width, decoded.Height));
    }

    /// <summary>The left half of the stored photo is blue, like a sky.</summary>
    /// <remarks>Each orientation is followed by the side of the sky in the rotated photo.</remarks>
    [Theory, InlineData(1, "left"), InlineData(2, "right"), InlineData(3, "right"), InlineData(4, "left"), InlineData(5, "top"), InlineData(6, "top"), InlineData(7, "bottom"), InlineData(8, "bottom")]
    public void Photo_is_rotated_by_the_orientation_in_its_file(byte orientation, string sky)
    {
        using var bitmap = new SKBitmap(32, 16);
        using (var canvas = new SKCanvas(bitmap))
        {
            canvas.Clear(SKColors.Red);
            canvas.DrawRect(0, 0, 16, 16, new SKPaint { Color = SKColors.Blue });
        }
        using var jpeg = bitmap.Encode(SKEncodedImageFormat.Jpeg, 95);
        var photo = new Texture(0, 0);
        byte[] header = [0xFF, 0xD8, 0xFF, 0xE1, 0, 34, .. "Exif\0\0MM\0*"u8];
        byte[] tags = [0, 0, 0, 8, 0, 1, 0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0];
        photo.Decode([.. header, .. tags, .. jpeg.AsSpan()[2..]]);
        Assert.Equal(orientation > 4 ? (16, 32) : (32, 16), (photo.Width, photo.Height));
        foreach (var (side, u, v) in new[] { ("left", 0.1f, 0.5f), ("right", 0.9f, 0.5f), ("top", 0.5f, 0.9f), ("bottom", 0.5f, 0.1f) })
            if (orientation > 4 == (side is "top" or "bottom")) Assert.Equal(side == sky, photo.Sample(u, v).B > 0.9f);
    }

    [Theory, InlineData(65535, 65535), InlineData(40000, 401)]
    public void Small_file_with_a_huge_image_size_is_rejected(ushort width, ushort height)
    {
        using var bitmap = new SKBitmap(8, 8);
        using var small = bitmap.Encode(SKEncodedImageFormat.Jpeg, 90);
        var file = small.ToArray();
        var size = file.AsSpan(file.AsSpan().IndexOf((ReadOnlySpan<byte>)[0xFF, 0xC0]) + 5);
        BinaryPrimitives.WriteUInt16BigEndian(size, height);
        BinaryPrimitives.WriteUInt16BigEndian(size[2..], width);
        Assert.False(new Texture(0, 0).Decode(file));
    }

    [Fact]
    public void Brightness_of_an_opaque_image_becomes_the_opacity_of_a_mask()
    {
        var grey = new Texture(2, 1);
        (grey.Pixels[0], grey.Pixels[1]) = (new(255, 255, 255, 255), new(0, 0, 0, 255));
        var mask = new Texture(0, 0, TextureFormat.Alpha8);
        mask.Decode(grey.EncodePng());
        Assert.Equal((255, 0), (mask.Pixels[0].A, mask.Pixels[1].A));
    }

    [Theory, InlineData(TextureWrap.Clamp, 0), InlineData(TextureWrap.Repeat, 0.5f)]
    public void Sampling_outside_a_texture_clamps_or_repeats(TextureWrap wrap, float red)
    {
        var texture = new Texture(2, 1) { Wrap = wrap };
        (texture.Pixels[0], texture.Pixels[1]) = (new(0, 0, 0, 255), new(255, 0, 0, 255));
        Assert.Equal(red, texture.Sample(0, 0.5f).R, 2);
        Assert.Equal(0.5f, texture.Sample(0.5f, 0.5f).R, 2);
    }
}
