using SkiaSharp;

namespace Engine;

public enum TextureFormat { Default, Argb32, Rgb24, Alpha8, Rgb565 }
public enum TextureWrap { Clamp, Repeat }

/// <summary>
/// An image in memory, whose first pixel is the lower left one. Renderers check <see cref="Version"/> for changes. A
/// destroyed texture is drawn white.
/// </summary>
/// <remarks>
/// The pixels of an image file are released as soon as the GPU has a copy. Accessing <see cref="Pixels"/> reads the
/// file again, and then keeps the pixels in memory.
/// </remarks>
public class Texture : Asset
{
    private const int LargeSize = 1 << 16;                  // pixels; larger textures are released when not drawn

    private static readonly List<WeakReference<Texture>> s_largeTextures = [];

    private Color32[]? _pixels;
    /// <summary>Reads the image file again.</summary>
    /// <remarks>Null without a file, or if the pixels may have been changed.</remarks>
    private Func<DecodedImage>? _reload;
    private BitArray? _opaquePixels;

    static Texture() => Statics.Resetting += s_largeTextures.Clear;

    public Texture() : this(1, 1) { }

    public Texture(int width, int height, TextureFormat format = TextureFormat.Default)
    {
        (Width, Height, Format) = (Math.Max(0, width), Math.Max(0, height), format);
    }

    public int Width { get; private set; }
    public int Height { get; private set; }
    public TextureFormat Format { get; }
    [Authored] public TextureWrap Wrap { get; set; }
    public int Version { get; private set; }

    /// <summary>The pixels row by row, beginning at the bottom. Call <see cref="Apply"/> after changing them.</summary>
    public Span<Color32> Pixels
    {
        get
        {
            _ = ReadOnlyPixels;
            (_reload, _opaquePixels) = (null, null);
            return _pixels;
        }
    }

    /// <summary>The pixels, only for reading.</summary>
    /// <remarks>Unlike <see cref="Pixels"/>, this allows the texture to release them again later.</remarks>
    internal ReadOnlySpan<Color32> ReadOnlyPixels
    {
        get
        {
            if (_pixels is null && _reload?.Invoke() is { } image)
            {
                Width = image.Width;
                Height = image.Height;
                _pixels = image.Pixels;
            }
            return _pixels ??= new Color32[Width * Height];
        }
    }

    public void Resize(int width, int height)
    {
        (Width, Height, _pixels, _reload, _opaquePixels) = (width, height, null, null, null);
        Apply();
    }

    /// <summary>Marks the pixels as changed, so that the next frame shows the change.</summary>
    public void Apply() => Version++;

    public void SetPixels(ReadOnlySpan<Color32> all)
    {
        all.CopyTo(Pixels);
        Apply();
    }

    /// <summary>
    /// Returns the colour at a texture coordinate from 0 to 1, interpolated from the four nearest pixels.
    /// </summary>
    public Color Sample(float u, float v)
    {
        if (Width == 0 || Height == 0) return Color.White;
        float x = u * Width - 0.5f, y = v * Height - 0.5f;
        int left = (int)MathF.Floor(x), low = (int)MathF.Floor(y);
        var lower = Color.Lerp(At(left, low), At(left + 1, low), x - left);
        var upper = Color.Lerp(At(left, low + 1), At(left + 1, low + 1), x - left);
        return Color.Lerp(lower, upper, y - low);
    }

    /// <summary>Returns whether the pixel at a texture coordinate is more opaque than transparent.</summary>
    public bool IsOpaque(float u, float v)
    {
        if (Width == 0 || Height == 0) return true;
        int index = IndexOf((int)MathF.Floor(u * Width), (int)MathF.Floor(v * Height));
        if (_opaquePixels is not null) return _opaquePixels[index];
        // If the pixels come from an image file that has no "opaquePixels", all of them are opaque.
        return _reload is not null || ReadOnlyPixels[index].A > 127;
    }

    private Color At(int x, int y) => ReadOnlyPixels[IndexOf(x, y)];

    private int IndexOf(int x, int y)
    {
        (x, y) = Wrap == TextureWrap.Repeat
            ? ((x % Width + Width) % Width, (y % Height + Height) % Height)
            : (Math.Clamp(x, 0, Width - 1), Math.Clamp(y, 0, Height - 1));
        return y * Width + x;
    }

    // ---- Image files ----

    /// <summary>
    /// Replaces the pixels by those of a PNG, JPEG or WebP image, and adapts the size. If the image is invalid, returns
    /// false, and the texture is one white pixel.
    /// </summary>
    public bool Decode(ReadOnlySpan<byte> file)
    {
        var read = DecodedImage.Read(file);
        _reload = null;
        _opaquePixels = null;
        Width = read?.Width ?? 1;
        Height = read?.Height ?? 1;
        _pixels = read?.Pixels ?? [new Color32(255, 255, 255, 255)];
        if (Format == TextureFormat.Alpha8) _pixels = AsMask(_pixels);
        Apply();
        return read is not null;
    }

    /// <summary>Turns brightness into opacity, unless the image already has transparent pixels.</summary>
    private static Color32[] AsMask(Color32[] pixels)
    {
        if (Array.Exists(pixels, static pixel => pixel.A < 255)) return pixels;
        foreach (ref var pixel in pixels.AsSpan())
            pixel = pixel with { A = (byte)((pixel.R * 3 + pixel.G * 6 + pixel.B) / 10) };
        return pixels;
    }

    public byte[] EncodePng()
    {
        using var bitmap = new SKBitmap(new SKImageInfo(Width, Height, SKColorType.Rgba8888, SKAlphaType.Unpremul));
        var to = System.Runtime.InteropServices.MemoryMarshal.Cast<byte, Color32>(bitmap.GetPixelSpan());
        for (int y = 0; y < Height; y++)
            ReadOnlyPixels.Slice(y * Width, Width).CopyTo(to[((Height - 1 - y) * Width)..]);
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

    /// <param name="reloadImage">
    /// Reads the image again when its pixels are needed after they were released. If null, they are never released.
    /// </param>
    internal void SetImage(DecodedImage read, Func<DecodedImage>? reloadImage = null)
    {
        Width = read.Width;
        Height = read.Height;
        _pixels = read.Pixels;
        _opaquePixels = read.OpaquePixels;
        _reload = reloadImage;
        if (reloadImage is not null && Width * Height >= LargeSize) s_largeTextures.Add(new(this));
        Apply();
    }

    internal void ReleasePixels()
    {
        if (_reload is not null) _pixels = null;
    }

    private bool IsReleased => !IsGone && _reload is not null && _pixels is null && GpuResource is null;

    /// <summary>Reads the pixels of those textures that have released them and have no GPU copy either.</summary>
    /// <remarks>The next frame can then draw them immediately.</remarks>
    /// <param name="done">
    /// Called on the main thread in a later frame, or immediately if there is nothing to read.
    /// </param>
    public static void ReadReleased(IEnumerable<Texture> textures, Action done)
    {
        Texture[] released = [.. textures.Where(static texture => texture.IsReleased).Distinct()];
        if (released.Length == 0)
        {
            done();
            return;
        }
        Func<DecodedImage>[] reloads = [.. released.Select(static texture => texture._reload!)];
        FrameLoop.Work(() => reloads.AsParallel().AsOrdered().Select(static reload => reload()).ToArray(), images =>
        {
            foreach (var (texture, image) in released.Zip(images))
            {
                if (texture is not { _reload: not null, _pixels: null }) continue;
                texture.Width = image.Width;
                texture.Height = image.Height;
                texture._pixels = image.Pixels;
                texture.WasDrawn = true;
            }
            done();
        }, priority: int.MaxValue);
    }

    /// <summary>True if the texture was drawn since the last call of <see cref="ReleaseUndrawn"/>.</summary>
    internal bool WasDrawn { private get; set; } = true;

    /// <summary>
    /// Releases the pixels of large textures that can be loaded from their files again and were not drawn since the
    /// last call. Returns whether there were any.
    /// </summary>
    internal static bool ReleaseUndrawn()
    {
        bool any = false;
        for (int i = s_largeTextures.Count - 1; i >= 0; i--)
        {
            if (!s_largeTextures[i].TryGetTarget(out var texture) || texture.IsGone || texture._reload is null)
                s_largeTextures.RemoveAt(i);
            else if (texture.WasDrawn)
                texture.WasDrawn = false;
            else if (texture._pixels is not null || texture.GpuResource is not null)
            {
                any = true;
                texture._pixels = null;
                texture.GpuResource?.Dispose();
                texture.GpuResource = null;
            }
        }
        return any;
    }
}

/// <summary>The pixels of an image file. Can be read on any thread.</summary>
/// <param name="OpaquePixels">
/// Defines for each pixel whether it is more opaque than transparent. Null if all are opaque. Hit tests need this even
/// after the pixels have been released.
/// </param>
internal sealed record DecodedImage(int Width, int Height, Color32[] Pixels, BitArray? OpaquePixels = null)
{
    /// <summary>
    /// Larger images are rejected before memory is allocated, because a small file can claim any size.
    /// </summary>
    internal const int MaxPixels = 16_000_000;

    /// <summary>Returns null if the data isn't a complete image.</summary>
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
        if (codec.EncodedOrigin != SKEncodedOrigin.TopLeft)
            (width, height) = SetUpright(ref pixels, width, height, codec.EncodedOrigin);
        FlipVertically(pixels, width);
        return new(width, height, pixels, codec.Info.IsOpaque ? null : FindOpaquePixels(pixels));
    }

    /// <summary>Rotates and flips a photo so that it is upright.</summary>
    /// <remarks>Phones don't rotate the pixels of a photo, but store how they were held.</remarks>
    private static (int Width, int Height) SetUpright(
        ref Color32[] pixels, int width, int height, SKEncodedOrigin orientation)
    {
        bool isRotated = orientation >= SKEncodedOrigin.LeftTop;
        bool flipsX = orientation
            is SKEncodedOrigin.TopRight
            or SKEncodedOrigin.BottomRight
            or SKEncodedOrigin.RightBottom
            or SKEncodedOrigin.LeftBottom;
        bool flipsY = orientation
            is SKEncodedOrigin.BottomRight
            or SKEncodedOrigin.BottomLeft
            or SKEncodedOrigin.RightTop
            or SKEncodedOrigin.RightBottom;
        var upright = new Color32[pixels.Length];
        for (int i = 0; i < upright.Length; i++)
        {
            var (y, x) = Math.DivRem(i, isRotated ? height : width);
            if (isRotated) (x, y) = (y, x);
            upright[i] = pixels[(flipsY ? height - 1 - y : y) * width + (flipsX ? width - 1 - x : x)];
        }
        pixels = upright;
        return isRotated ? (height, width) : (width, height);
    }

    private static BitArray FindOpaquePixels(Color32[] pixels)
    {
        var words = new int[(pixels.Length + 31) / 32];
        for (int i = 0; i < pixels.Length; i++) words[i / 32] |= (pixels[i].A >> 7) << i;
        return new BitArray(words);
    }

    /// <summary>
    /// Flips the image, because files begin with the top row. Works in place, because a second large array would remain
    /// in memory for a long time.
    /// </summary>
    private static void FlipVertically(Span<Color32> pixels, int width)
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
