using SkiaSharp;

namespace Engine;

public enum TextureFormat { Default, Argb32, Rgb24, Alpha8, Rgb565 }
public enum TextureWrap { Clamp, Repeat }

/// <summary>
/// A picture in memory, its first pixel in the lower left corner. Who draws it looks at <see cref="Version"/> for changes. One that was
/// destroyed is drawn white.
/// </summary>
public class Texture : Asset
{
    private Color32[]? pixels;

    public int Width { get; private set; }
    public int Height { get; private set; }
    public TextureFormat Format { get; }
    [Authored] public TextureWrap Wrap { get; set; }
    public int Version { get; private set; }

    /// <summary>Row by row from below. After writing call <see cref="Apply"/>.</summary>
    public Span<Color32> Pixels => pixels ??= new Color32[Width * Height];

    public Texture() : this(1, 1) { }

    public Texture(int width, int height, TextureFormat format = TextureFormat.Default)
    {
        (Width, Height, Format) = (Math.Max(0, width), Math.Max(0, height), format);
    }

    public void Resize(int width, int height)
    {
        (Width, Height, pixels) = (width, height, null);
        Apply();
    }

    /// <summary>The pixels were changed: the next picture shows it.</summary>
    public void Apply() => Version++;

    public void SetPixels(ReadOnlySpan<Color32> all)
    {
        all.CopyTo(Pixels);
        Apply();
    }

    /// <summary>The colour at a point from 0 to 1, mixed from the four pixels around it.</summary>
    public Color Sample(float u, float v)
    {
        if (Width == 0 || Height == 0) return Color.White;
        float x = u * Width - 0.5f, y = v * Height - 0.5f;
        int left = (int)MathF.Floor(x), low = (int)MathF.Floor(y);
        return Color.Lerp(Color.Lerp(At(left, low), At(left + 1, low), x - left), Color.Lerp(At(left, low + 1), At(left + 1, low + 1), x - left), y - low);
    }

    private Color At(int x, int y)
    {
        (x, y) = Wrap == TextureWrap.Repeat
            ? ((x % Width + Width) % Width, (y % Height + Height) % Height)
            : (Math.Clamp(x, 0, Width - 1), Math.Clamp(y, 0, Height - 1));
        return Pixels[y * Width + x];
    }

    // ---- Picture files ----

    /// <summary>Takes over a PNG, JPEG or WebP picture with its size. Of what is none, one white pixel stays.</summary>
    public bool Decode(ReadOnlySpan<byte> file)
    {
        var read = DecodedPicture.Read(file);
        if (read is null) (Width, Height, pixels) = (1, 1, [new Color32(255, 255, 255, 255)]);
        else (Width, Height, pixels) = (read.Width, read.Height, Format == TextureFormat.Alpha8 ? AsMask(read.Pixels) : read.Pixels);
        Apply();
        return read is not null;
    }

    /// <summary>Of a picture without anything clear in it the brightness tells what is masked.</summary>
    private static Color32[] AsMask(Color32[] picture)
    {
        if (!Array.Exists(picture, static pixel => pixel.A < 255))
            foreach (ref var pixel in picture.AsSpan()) pixel = pixel with { A = (byte)((pixel.R * 3 + pixel.G * 6 + pixel.B) / 10) };
        return picture;
    }

    public byte[] EncodePng()
    {
        using var bitmap = new SKBitmap(new SKImageInfo(Width, Height, SKColorType.Rgba8888, SKAlphaType.Unpremul));
        var to = System.Runtime.InteropServices.MemoryMarshal.Cast<byte, Color32>(bitmap.GetPixelSpan());
        for (int y = 0; y < Height; y++) Pixels.Slice(y * Width, Width).CopyTo(to[((Height - 1 - y) * Width)..]);
        using var pixmap = bitmap.PeekPixels()!;
        using var data = pixmap.Encode(new SKPngEncoderOptions(SKPngEncoderFilterFlags.Sub, 1));
        return data!.ToArray();
    }

    protected internal override Asset MakeCopy()
    {
        var copy = new Texture(Width, Height, Format) { Name = Name, Wrap = Wrap };
        copy.SetPixels(Pixels);
        return copy;
    }

    internal void Take(DecodedPicture read)
    {
        (Width, Height, pixels) = (read.Width, read.Height, read.Pixels);
        Apply();
    }
}

/// <summary>A picture file's pixels, read on any thread.</summary>
internal sealed record DecodedPicture(int Width, int Height, Color32[] Pixels)
{
    public static DecodedPicture? Read(ReadOnlySpan<byte> file)
    {
        using var data = SKData.CreateCopy(file);
        using var codec = SKCodec.Create(data);
        if (codec is null) return null;
        var info = new SKImageInfo(codec.Info.Width, codec.Info.Height, SKColorType.Rgba8888, SKAlphaType.Unpremul);
        var topDown = new Color32[info.Width * info.Height];
        unsafe
        {
            fixed (Color32* to = topDown)
                if (codec.GetPixels(info, (nint)to) is not (SKCodecResult.Success or SKCodecResult.IncompleteInput)) return null;
        }
        var pixels = new Color32[topDown.Length];
        for (int y = 0; y < info.Height; y++) topDown.AsSpan(y * info.Width, info.Width).CopyTo(pixels.AsSpan((info.Height - 1 - y) * info.Width));
        return new(info.Width, info.Height, pixels);
    }
}
