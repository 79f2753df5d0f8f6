namespace Desktop.Drawing;

/// <summary>A framebuffer whose colours and depth can be read as textures.</summary>
internal sealed unsafe class GpuTarget : IDisposable
{
    private readonly int _window = Gpu.Window;
    private readonly uint _depth;

    public GpuTarget(int width, int height, bool hasColor = true)
    {
        (Width, Height) = (Math.Max(1, width), Math.Max(1, height));
        Gpu.BeginLoading();
        Gl.BindFramebuffer(Gl.Framebuffer, Id = Gl.NewFramebuffer());
        if (hasColor)
        {
            Color = GpuTexture.Create(Width, Height, null);
            GpuTexture.Filter(Color, repeats: false, hasMipmaps: false);
            Gl.FramebufferTexture2D(Gl.Framebuffer, Gl.ColorAttachment, Gl.Texture2D, Color, 0);
        }
        else
        {
            // Declares that there are no colours. Strict drivers, such as all those of macOS, would otherwise refuse
            // the target as incomplete.
            Gl.DrawBuffer(0);
            Gl.ReadBuffer(0);
        }
        Gl.BindTexture(Gl.Texture2D, _depth = Gl.NewTexture());
        // A target without colours is a shadow map. It covers a depth of 80 m, for which 16 bits are precise to about a
        // millimetre.
        var format = hasColor ? Gl.Depth24 : Gl.Depth16;
        Gl.TexImage2D(Gl.Texture2D, 0, format, Width, Height, 0, Gl.DepthComponent, Gl.Int, null);
        GpuTexture.Filter(_depth, repeats: false, hasMipmaps: false);
        Gl.TexParameter(Gl.Texture2D, Gl.MinFilter, Gl.Nearest);
        Gl.TexParameter(Gl.Texture2D, Gl.MagFilter, Gl.Nearest);
        Gl.FramebufferTexture2D(Gl.Framebuffer, Gl.DepthAttachment, Gl.Texture2D, _depth, 0);
        if (Gl.CheckFramebufferStatus(Gl.Framebuffer) != Gl.IsComplete)
            throw Gpu.Refuse($"a framebuffer of {Width} x {Height} pixels{(hasColor ? "" : " without colours")}");
        Clear(Engine.Color.Clear);
        GpuStats.CountTarget(Bytes);
    }

    public uint Id { get; }
    public uint Color { get; }
    public uint Depth => _depth;
    public int Width { get; }
    public int Height { get; }
    private long Bytes => (Color == 0 ? 2L : 8L) * Width * Height;

    ~GpuTarget() => End();

    public void Begin()
    {
        GpuStats.CountTargetChange();
        Gl.BindFramebuffer(Gl.Framebuffer, Id);
        Gl.Viewport(0, 0, Width, Height);
    }

    /// <summary>Clears the whole current target.</summary>
    public static void Clear(Color32 color, bool withDepth = true)
    {
        if (withDepth) Gl.DepthMask(1);
        else Gl.DepthMask(0);
        Gl.ClearColor(color.R / 255f, color.G / 255f, color.B / 255f, color.A / 255f);
        Gl.Clear(Gl.ColorBit | Gl.DepthBit);
        Gl.DepthMask(1);
    }

    public static void ClearDepth()
    {
        Gl.ColorMask(0, 0, 0, 0);
        Clear(Engine.Color.Clear);
        Gl.ColorMask(1, 1, 1, 1);
    }

    public void Dispose()
    {
        End();
        GC.SuppressFinalize(this);
    }

    private void End()
    {
        GpuStats.CountTarget(-Bytes);
        Gpu.Release(Gl.DeleteFramebuffer, Id, _window);
        Gpu.Release(Gl.DeleteTexture, _depth, _window);
        Gpu.Release(Gl.DeleteTexture, Color, _window);
    }
}
