using System.Threading;
using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>An engine's texture in the graphics card's memory.</summary>
internal sealed unsafe class GpuTexture : IDisposable
{
    private const int WrapX = 0x2802, WrapY = 0x2803, Repeat = 0x2901, ClampToEdge = 0x812F;
    private const int Smaller = 0x2801, Larger = 0x2800, Linear = 0x2601, NearestMipmapNearest = 0x2700, LinearMipmapLinear = 0x2703;

    private static int count;

    private readonly int window = Gpu.Window;
    private int version, width, height, releases;
    private TextureWrap wrap;
    private uint id;
    private GpuTarget? target;

    /// <summary>Those on the card now.</summary>
    public static int Count => count;
    private long Bytes => 4L * width * height;

    private GpuTexture() { }
    ~GpuTexture() => End();

    /// <summary>White for none, and for one that was destroyed.</summary>
    public static uint Get(Texture? texture)
    {
        if (texture is not { IsGone: false, Width: > 0, Height: > 0 }) return Rlgl.GetTextureIdDefault();
        texture.WasDrawn = true;
        var known = Of(texture);
        if (texture is RenderTexture drawn) return known.TargetFor(drawn).Color;
        if (known.version != texture.Version || known.wrap != texture.Wrap || known.id == 0) known.Load(texture);
        return known.id;
    }

    public static GpuTarget TargetOf(RenderTexture texture) => Of(texture).TargetFor(texture);

    public static void Filter(uint id, bool repeats, bool hasSmaller)
    {
        Rlgl.TextureParameters(id, WrapX, repeats ? Repeat : ClampToEdge);
        Rlgl.TextureParameters(id, WrapY, repeats ? Repeat : ClampToEdge);
        Rlgl.TextureParameters(id, Smaller, hasSmaller ? LinearMipmapLinear : Linear);
        Rlgl.TextureParameters(id, Larger, Linear);
    }

    /// <summary>Looked at everywhere: it jumps from size to size and from texel to texel, which costs the least.</summary>
    public static void SetPattern(Texture pattern)
    {
        uint id = Get(pattern);
        Gpu.BeginLoading();
        Rlgl.TextureParameters(id, Smaller, NearestMipmapNearest);
        Gpu.ForgetBindings();
    }

    private static GpuTexture Of(Texture texture)
    {
        if (texture.GpuResource is GpuTexture known && known.window == Gpu.Window) return known;
        var made = new GpuTexture();
        texture.GpuResource = made;
        return made;
    }

    private void Load(Texture from)
    {
        Gpu.BeginLoading();
        bool repeats = from.Wrap == TextureWrap.Repeat;      // patterns: they are seen from afar
        var content = repeats ? WithSmaller(from) : from.ReadOnlyPixels;
        fixed (Color32* pixels = content)
            if (id != 0 && !repeats && (width, height) == (from.Width, from.Height)) Rlgl.UpdateTexture(id, 0, 0, width, height, PixelFormat.UncompressedR8G8B8A8, pixels);
            else
            {
                End();
                Interlocked.Increment(ref count);
                (width, height) = (from.Width, from.Height);
                GpuStats.CountTexture(Bytes);
                id = Rlgl.LoadTexture(pixels, width, height, PixelFormat.UncompressedR8G8B8A8, repeats ? 1 + BitOperations.Log2((uint)Math.Max(width, height)) : 1);
            }
        from.ReleasePixels();
        (version, wrap) = (from.Version, from.Wrap);
        Filter(id, repeats, repeats);
        Gpu.ForgetBindings();
    }

    /// <summary>The picture, and behind it itself at half of the size, and so on down to one pixel. Without a real card the driver takes long to begin with this.</summary>
    private static Span<Color32> WithSmaller(Texture picture)
    {
        var all = new List<Color32>(picture.Width * picture.Height * 3 / 2);
        all.AddRange(picture.ReadOnlyPixels);
        for (int width = picture.Width, height = picture.Height, first = 0; width > 1 || height > 1;)
        {
            int smallWidth = Math.Max(1, width / 2), smallHeight = Math.Max(1, height / 2), next = all.Count;
            for (int y = 0; y < smallHeight; y++)
                for (int x = 0; x < smallWidth; x++)
                {
                    int left = x * 2, right = Math.Min(left + 1, width - 1), low = y * 2 * width, high = Math.Min(y * 2 + 1, height - 1) * width;
                    Color32 a = all[first + low + left], b = all[first + low + right], c = all[first + high + left], d = all[first + high + right];
                    all.Add(new((byte)((a.R + b.R + c.R + d.R + 2) / 4), (byte)((a.G + b.G + c.G + d.G + 2) / 4), (byte)((a.B + b.B + c.B + d.B + 2) / 4), (byte)((a.A + b.A + c.A + d.A + 2) / 4)));
                }
            (width, height, first) = (smallWidth, smallHeight, next);
        }
        return System.Runtime.InteropServices.CollectionsMarshal.AsSpan(all);
    }

    private GpuTarget TargetFor(RenderTexture texture)
    {
        if (target is null || (target.Width, target.Height) != (texture.Width, texture.Height) || releases != texture.Releases)
        {
            target?.Dispose();
            target = new GpuTarget(texture.Width, texture.Height);
            (releases, version) = (texture.Releases, 0);
        }
        if (version != texture.Version)                      // somebody has written its pixels
        {
            Gpu.BeginLoading();
            version = texture.Version;
            fixed (Color32* pixels = texture.Pixels) Rlgl.UpdateTexture(target.Color, 0, 0, target.Width, target.Height, PixelFormat.UncompressedR8G8B8A8, pixels);
            Gpu.ForgetBindings();
        }
        return target;
    }

    public void Dispose()
    {
        End();
        target?.Dispose();
        GC.SuppressFinalize(this);
    }

    private void End()
    {
        if (id == 0) return;
        Interlocked.Decrement(ref count);
        GpuStats.CountTexture(-Bytes);
        Gpu.End(Rlgl.UnloadTexture, id, window);
        id = 0;
    }
}
