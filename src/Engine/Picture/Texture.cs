using SkiaSharp;

namespace Engine;

public enum TextureFormat { Default, Argb32, Rgb24, Alpha8, Rgb565 }
public enum TextureWrap { Clamp, Repeat }

/// <summary>
/// A picture in memory, its first pixel in the lower left corner. Who draws it looks at <see cref="Version"/> for changes. One that was
/// destroyed is drawn white.
/// </summary>
/// <remarks>
/// Once the graphics card has its copy, the pixels of a file are let go; whoever asks for them has them read again, and then they stay. Of a large
/// picture that nobody has seen for a while the card's copy goes, too, until it is drawn again.
/// </remarks>
public class Texture : Asset
{
    private const int Large = 1 << 16;                       // pixels

    private static readonly List<WeakReference<Texture>> large = [];

    private Color32[]? pixels;
    private Func<DecodedImage>? file;                      // as long as nobody can have changed them
    private BitArray? solid;

    static Texture() => Statics.Resetting += large.Clear;

    public int Width { get; private set; }
    public int Height { get; private set; }
    public TextureFormat Format { get; }
    [Authored] public TextureWrap Wrap { get; set; }
    public int Version { get; private set; }

    /// <summary>Row by row from below. After writing call <see cref="Apply"/>.</summary>
    public Span<Color32> Pixels
    {
        get
        {
            _ = ReadOnlyPixels;
            (file, solid) = (null, null);
            return pixels;
        }
    }

    /// <summary>For those who promise not to write.</summary>
    internal ReadOnlySpan<Color32> ReadOnlyPixels
    {
        get
        {
            if (pixels is null && file?.Invoke() is { } again) (Width, Height, pixels) = (again.Width, again.Height, again.Pixels);
            return pixels ??= new Color32[Width * Height];
        }
    }

    public Texture() : this(1, 1) { }

    public Texture(int width, int height, TextureFormat format = TextureFormat.Default)
    {
        (Width, Height, Format) = (Math.Max(0, width), Math.Max(0, height), format);
    }

    public void Resize(int width, int height)
    {
        (Width, Height, pixels, file, solid) = (width, height, null, null, null);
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

    /// <summary>Whether there is more to be seen than to be seen through.</summary>
    public bool IsOpaque(float u, float v)
    {
        if (Width == 0 || Height == 0) return true;
        int place = PlaceOf((int)MathF.Floor(u * Width), (int)MathF.Floor(v * Height));
        if (solid is not null) return solid[place];
        return file is not null || ReadOnlyPixels[place].A > 127;      // a file without clear parts
    }

    private Color At(int x, int y) => Pixels[PlaceOf(x, y)];

    private int PlaceOf(int x, int y)
    {
        (x, y) = Wrap == TextureWrap.Repeat
            ? ((x % Width + Width) % Width, (y % Height + Height) % Height)
            : (Math.Clamp(x, 0, Width - 1), Math.Clamp(y, 0, Height - 1));
        return y * Width + x;
    }

    // ---- Picture files ----

    /// <summary>Takes over a PNG, JPEG or WebP picture with its size. Of what is none, one white pixel stays.</summary>
    public bool Decode(ReadOnlySpan<byte> file)
    {
        var read = DecodedImage.Read(file);
        (this.file, solid) = (null, null);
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
        for (int y = 0; y < Height; y++) ReadOnlyPixels.Slice(y * Width, Width).CopyTo(to[((Height - 1 - y) * Width)..]);
        using var pixmap = bitmap.PeekPixels();
        using var data = pixmap.Encode(new SKPngEncoderOptions(SKPngEncoderFilterFlags.Sub, 1));
        return data!.ToArray();
    }

    protected internal override Asset MakeCopy()
    {
        var copy = new Texture(Width, Height, Format) { Name = Name, Wrap = Wrap };
        copy.SetPixels(ReadOnlyPixels);
        return copy;
    }

    /// <param name="again">Reads the same once more.</param>
    internal void SetImage(DecodedImage read, Func<DecodedImage>? again = null)
    {
        (Width, Height, pixels, solid, file) = (read.Width, read.Height, read.Pixels, read.OpaquePixels, again);
        if (again is not null && Width * Height >= Large) large.Add(new(this));
        Apply();
    }

    internal void ReleasePixels()
    {
        if (file is not null) pixels = null;
    }

    /// <summary>Whoever draws it says so.</summary>
    internal bool WasDrawn { private get; set; } = true;

    /// <summary>Lets go of large pictures that can be read again and were not seen since the last call. True when there were some.</summary>
    internal static bool ReleaseUndrawn()
    {
        bool some = false;
        for (int i = large.Count - 1; i >= 0; i--)
        {
            if (!large[i].TryGetTarget(out var texture) || texture is { IsGone: true } or { file: null }) large.RemoveAt(i);
            else if (texture.WasDrawn) texture.WasDrawn = false;
            else if (texture.pixels is not null || texture.GpuResource is not null)
            {
                some = true;
                texture.pixels = null;
                texture.GpuResource?.Dispose();
                texture.GpuResource = null;
            }
        }
        return some;
    }
}

/// <summary>A picture file's pixels, read on any thread.</summary>
/// <param name="OpaquePixels">Those that are to be seen, where others are clear: a touch asks for it long after the pixels are gone.</param>
internal sealed record DecodedImage(int Width, int Height, Color32[] Pixels, BitArray? OpaquePixels = null)
{
    /// <summary>What says that it has more pixels is not even begun: a small file can claim any size.</summary>
    internal const int MaxPixels = 16_000_000;

    /// <summary>Null when there is no whole picture in it.</summary>
    public static DecodedImage? Read(ReadOnlySpan<byte> file)
    {
        using var data = SKData.CreateCopy(file);
        using var codec = SKCodec.Create(data);
        if (codec is null) return null;
        var info = new SKImageInfo(codec.Info.Width, codec.Info.Height, SKColorType.Rgba8888, SKAlphaType.Unpremul);
        if ((long)info.Width * info.Height > MaxPixels) return null;
        var pixels = new Color32[info.Width * info.Height];
        unsafe
        {
            fixed (Color32* to = pixels)
                if (codec.GetPixels(info, (nint)to) != SKCodecResult.Success) return null;
        }
        var (width, height) = (info.Width, info.Height);
        if (codec.EncodedOrigin != SKEncodedOrigin.TopLeft) (width, height) = SetUpright(ref pixels, width, height, codec.EncodedOrigin);
        TurnOver(pixels, width);
        return new(width, height, pixels, codec.Info.IsOpaque ? null : SolidOf(pixels));
    }

    /// <summary>A telephone writes down what it sees, and how it was held.</summary>
    private static (int Width, int Height) SetUpright(ref Color32[] pixels, int width, int height, SKEncodedOrigin held)
    {
        bool isOnItsSide = held >= SKEncodedOrigin.LeftTop;
        bool isFromRight = held is SKEncodedOrigin.TopRight or SKEncodedOrigin.BottomRight or SKEncodedOrigin.RightBottom or SKEncodedOrigin.LeftBottom;
        bool isFromBelow = held is SKEncodedOrigin.BottomRight or SKEncodedOrigin.BottomLeft or SKEncodedOrigin.RightTop or SKEncodedOrigin.RightBottom;
        var upright = new Color32[pixels.Length];
        for (int i = 0; i < upright.Length; i++)
        {
            var (y, x) = Math.DivRem(i, isOnItsSide ? height : width);
            if (isOnItsSide) (x, y) = (y, x);
            upright[i] = pixels[(isFromBelow ? height - 1 - y : y) * width + (isFromRight ? width - 1 - x : x)];
        }
        pixels = upright;
        return isOnItsSide ? (height, width) : (width, height);
    }

    private static BitArray SolidOf(Color32[] pixels)
    {
        var words = new int[(pixels.Length + 31) / 32];
        for (int i = 0; i < pixels.Length; i++) words[i / 32] |= (pixels[i].A >> 7) << i;
        return new BitArray(words);
    }

    /// <summary>Files begin with the uppermost row. In place: large pictures are garbage for long.</summary>
    private static void TurnOver(Span<Color32> pixels, int width)
    {
        var row = new Color32[width];
        for (; pixels.Length >= 2 * width; pixels = pixels[width..^width])
        {
            Span<Color32> first = pixels[..width], last = pixels[^width..];
            first.CopyTo(row);
            last.CopyTo(first);
            row.CopyTo(last);
        }
    }
}
