using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>A framebuffer whose colours and depth can be read as textures.</summary>
internal sealed unsafe class GpuTarget : IDisposable
{
    private readonly int window = Gpu.Window;
    private readonly uint depth;

    public uint Id { get; }
    public uint Color { get; }
    public uint Depth => depth;
    public int Width { get; }
    public int Height { get; }
    private long Bytes => (Color == 0 ? 2L : 8L) * Width * Height;

    public GpuTarget(int width, int height, bool hasColor = true)
    {
        (Width, Height) = (Math.Max(1, width), Math.Max(1, height));
        Gpu.BeginLoading();
        Id = Rlgl.LoadFramebuffer();
        if (hasColor)
        {
            Color = Rlgl.LoadTexture(null, Width, Height, PixelFormat.UncompressedR8G8B8A8, 1);
            Rlgl.FramebufferAttach(Id, Color, FramebufferAttachType.ColorChannel0, FramebufferAttachTextureType.Texture2D, 0);
            GpuTexture.Filter(Color, repeats: false, hasMipmaps: false);
        }
        depth = Rlgl.LoadTextureDepth(Width, Height, false);
        if (!hasColor)
        {
            Gpu.Use16BitDepth(depth, Width, Height);        // a target without colours is a shadow map; it covers a depth of 80 m, for which 16 bits are precise to about a millimetre
            Rlgl.EnableFramebuffer(Id);
            Gpu.DisableColorOutput();
        }
        Rlgl.FramebufferAttach(Id, depth, FramebufferAttachType.Depth, FramebufferAttachTextureType.Texture2D, 0);
        if (!Rlgl.FramebufferComplete(Id)) throw Gpu.Refuse($"a framebuffer of {Width} x {Height} pixels{(hasColor ? "" : " without colours")}");
        Gpu.ForgetBindings();
        Rlgl.EnableFramebuffer(Id);
        Clear(Engine.Color.Clear);
        GpuStats.CountTarget(Bytes);
    }

    ~GpuTarget() => End();

    public void Begin()
    {
        GpuStats.CountTargetChange();
        Rlgl.EnableFramebuffer(Id);
        Rlgl.Viewport(0, 0, Width, Height);
    }

    /// <summary>Clears the whole current target.</summary>
    public static void Clear(Color32 color, bool withDepth = true)
    {
        if (withDepth) Rlgl.EnableDepthMask();
        else Rlgl.DisableDepthMask();
        Rlgl.ClearColor(color.R, color.G, color.B, color.A);
        Rlgl.ClearScreenBuffers();
        Rlgl.EnableDepthMask();
    }

    public static void ClearDepth()
    {
        Rlgl.ColorMask(false, false, false, false);
        Clear(Engine.Color.Clear);
        Rlgl.ColorMask(true, true, true, true);
    }

    public void Dispose()
    {
        End();
        GC.SuppressFinalize(this);
    }

    private void End()
    {
        GpuStats.CountTarget(-Bytes);
        Gpu.Release(Rlgl.UnloadFramebuffer, Id, window);        // also deletes the depth texture
        Gpu.Release(Rlgl.UnloadTexture, Color, window);
    }
}
