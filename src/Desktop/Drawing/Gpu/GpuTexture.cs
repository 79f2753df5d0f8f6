using System.Threading;

namespace Desktop.Drawing;

/// <summary>The copy of a <see cref="Texture"/> in GPU memory.</summary>
/// <remarks>For a <see cref="RenderTexture"/>, the target to which cameras draw.</remarks>
internal sealed unsafe class GpuTexture : IDisposable
{
    private static int s_count;

    private readonly int _window = Gpu.Window;
    private int _version, _width, _height, _releases;
    private TextureWrap _wrap;
    private uint _id;
    private GpuTarget? _target;

    private GpuTexture() { }

    /// <summary>Number of textures in GPU memory. Render textures are not included.</summary>
    public static int Count => s_count;
    private long Bytes => 4L * _width * _height;

    ~GpuTexture() => End();

    /// <summary>Returns a white texture for null and for a destroyed texture.</summary>
    public static uint Get(Texture? texture)
    {
        if (texture is not { IsGone: false, Width: > 0, Height: > 0 }) return Gpu.White;
        texture.WasDrawn = true;
        var gpuTexture = Of(texture);
        if (texture is RenderTexture renderTexture) return gpuTexture.TargetFor(renderTexture).Color;
        if (gpuTexture._version != texture.Version || gpuTexture._wrap != texture.Wrap || gpuTexture._id == 0)
            gpuTexture.Load(texture);
        return gpuTexture._id;
    }

    public static GpuTarget TargetOf(RenderTexture texture) => Of(texture).TargetFor(texture);

    /// <summary>Creates a texture, and leaves it bound to the active slot.</summary>
    /// <param name="pixels">
    /// The pixels of the texture, followed by those of its mipmaps. If this is null, the contents are undefined.
    /// </param>
    public static uint Create(int width, int height, void* pixels, int levels = 1)
    {
        uint id = Gl.NewTexture();
        Gl.BindTexture(Gl.Texture2D, id);
        for (int level = 0; level < levels; level++)
        {
            Gl.TexImage2D(Gl.Texture2D, level, Gl.Rgba8, width, height, 0, Gl.Rgba, Gl.Byte, pixels);
            if (pixels != null) pixels = (Color32*)pixels + width * height;
            (width, height) = (Math.Max(1, width / 2), Math.Max(1, height / 2));
        }
        Gl.TexParameter(Gl.Texture2D, Gl.MaxLevel, levels - 1);
        return id;
    }

    public static void Filter(uint id, bool repeats, bool hasMipmaps)
    {
        Gl.BindTexture(Gl.Texture2D, id);
        Gl.TexParameter(Gl.Texture2D, Gl.WrapX, repeats ? Gl.Repeat : Gl.ClampToEdge);
        Gl.TexParameter(Gl.Texture2D, Gl.WrapY, repeats ? Gl.Repeat : Gl.ClampToEdge);
        Gl.TexParameter(Gl.Texture2D, Gl.MinFilter, hasMipmaps ? Gl.LinearMipmapLinear : Gl.Linear);
        Gl.TexParameter(Gl.Texture2D, Gl.MagFilter, Gl.Linear);
    }

    /// <summary>
    /// Selects the fastest filter, which doesn't interpolate, for a texture that is read for almost every pixel on the
    /// screen.
    /// </summary>
    public static void UseFastFilter(Texture pattern)
    {
        uint id = Get(pattern);
        Gpu.BeginLoading();
        Gl.BindTexture(Gl.Texture2D, id);
        Gl.TexParameter(Gl.Texture2D, Gl.MinFilter, Gl.NearestMipmapNearest);
        Gpu.ForgetBindings();
    }

    private static GpuTexture Of(Texture texture)
    {
        if (texture.GpuResource is GpuTexture existing && existing._window == Gpu.Window) return existing;
        var gpuTexture = new GpuTexture();
        texture.GpuResource = gpuTexture;
        return gpuTexture;
    }

    private void Load(Texture texture)
    {
        Gpu.BeginLoading();
        // Repeating textures are patterns on large surfaces, which are also seen from far away, so they need mipmaps.
        bool repeats = texture.Wrap == TextureWrap.Repeat;
        var data = repeats ? WithMipmaps(texture) : texture.ReadOnlyPixels;
        bool hasRoom = _id != 0 && !repeats && (_width, _height) == (texture.Width, texture.Height);
        fixed (Color32* pixels = data)
            if (hasRoom) Update(_id, _width, _height, pixels);
            else
            {
                End();
                Interlocked.Increment(ref s_count);
                (_width, _height) = (texture.Width, texture.Height);
                GpuStats.CountTexture(Bytes);
                int levels = repeats ? 1 + BitOperations.Log2((uint)Math.Max(_width, _height)) : 1;
                _id = Create(_width, _height, pixels, levels);
            }
        texture.ReleasePixels();
        (_version, _wrap) = (texture.Version, texture.Wrap);
        Filter(_id, repeats, repeats);
        Gpu.ForgetBindings();
    }

    /// <summary>
    /// Returns the pixels followed by those of all mipmaps. The mipmaps are computed here, because drivers that render
    /// in software are slow at it.
    /// </summary>
    private static Span<Color32> WithMipmaps(Texture texture)
    {
        var pixels = new List<Color32>(texture.Width * texture.Height * 3 / 2);
        pixels.AddRange(texture.ReadOnlyPixels);
        for (int width = texture.Width, height = texture.Height, first = 0; width > 1 || height > 1;)
        {
            int smallWidth = Math.Max(1, width / 2), smallHeight = Math.Max(1, height / 2), next = pixels.Count;
            for (int y = 0; y < smallHeight; y++)
                for (int x = 0; x < smallWidth; x++)
                {
                    int left = x * 2, right = Math.Min(left + 1, width - 1);
                    int lower = first + y * 2 * width;
                    int upper = first + Math.Min(y * 2 + 1, height - 1) * width;
                    Color32 a = pixels[lower + left], b = pixels[lower + right];
                    Color32 c = pixels[upper + left], d = pixels[upper + right];
                    pixels.Add(new(
                        (byte)((a.R + b.R + c.R + d.R + 2) / 4),
                        (byte)((a.G + b.G + c.G + d.G + 2) / 4),
                        (byte)((a.B + b.B + c.B + d.B + 2) / 4),
                        (byte)((a.A + b.A + c.A + d.A + 2) / 4)));
                }
            (width, height, first) = (smallWidth, smallHeight, next);
        }
        return System.Runtime.InteropServices.CollectionsMarshal.AsSpan(pixels);
    }

    private static void Update(uint id, int width, int height, Color32* pixels)
    {
        Gl.BindTexture(Gl.Texture2D, id);
        Gl.TexSubImage2D(Gl.Texture2D, 0, 0, 0, width, height, Gl.Rgba, Gl.Byte, pixels);
    }

    private GpuTarget TargetFor(RenderTexture texture)
    {
        bool isResized = _target is not null && (_target.Width, _target.Height) != (texture.Width, texture.Height);
        if (_target is null || isResized || _releases != texture.Releases)
        {
            _target?.Dispose();
            _target = new GpuTarget(texture.Width, texture.Height);
            (_releases, _version) = (texture.Releases, 0);
        }
        // The pixels have changed since they were last sent to the GPU.
        if (_version != texture.Version)
        {
            Gpu.BeginLoading();
            _version = texture.Version;
            fixed (Color32* pixels = texture.Pixels) Update(_target.Color, _target.Width, _target.Height, pixels);
            Gpu.ForgetBindings();
        }
        return _target;
    }

    public void Dispose()
    {
        End();
        _target?.Dispose();
        GC.SuppressFinalize(this);
    }

    private void End()
    {
        if (_id == 0) return;
        Interlocked.Decrement(ref s_count);
        GpuStats.CountTexture(-Bytes);
        Gpu.Release(Gl.DeleteTexture, _id, _window);
        _id = 0;
    }
}
