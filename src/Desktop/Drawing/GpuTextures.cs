using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>A frame buffer with colour and depth that can be looked at afterwards.</summary>
internal sealed unsafe class GpuTarget : IDisposable
{
    public uint Id { get; }
    public uint Color { get; }
    public uint Depth { get; }
    public int Width { get; }
    public int Height { get; }

    public GpuTarget(int width, int height, bool hasColor = true)
    {
        (Width, Height) = (width, height);
        Id = Rlgl.LoadFramebuffer();
        if (hasColor)
        {
            Color = Rlgl.LoadTexture(null, width, height, PixelFormat.UncompressedR8G8B8A8, 1);
            Rlgl.FramebufferAttach(Id, Color, FramebufferAttachType.ColorChannel0, FramebufferAttachTextureType.Texture2D, 0);
            GpuTextures.Smooth(Color, repeats: false, mipmaps: false);
        }
        Depth = Rlgl.LoadTextureDepth(width, height, false);
        Rlgl.FramebufferAttach(Id, Depth, FramebufferAttachType.Depth, FramebufferAttachTextureType.Texture2D, 0);
        if (!Rlgl.FramebufferComplete(Id)) throw new NotSupportedException("the graphics driver offers no frame buffers");
    }

    public void Begin()
    {
        Rlgl.EnableFramebuffer(Id);
        Rlgl.Viewport(0, 0, Width, Height);
    }

    public void Dispose()
    {
        Rlgl.UnloadFramebuffer(Id);                          // takes the depth texture with it
        if (Color != 0) Rlgl.UnloadTexture(Color);
    }
}

/// <summary>The engine's textures in the graphics card's memory. Those that nobody has shown for a while are dropped.</summary>
internal sealed unsafe class GpuTextures : IDisposable
{
    private const int Wrap = 0x2802, WrapT = 0x2803, Repeat = 0x2901, ClampToEdge = 0x812F;
    private const int MinFilter = 0x2801, MagFilter = 0x2800, Linear = 0x2601, LinearMipmapLinear = 0x2703;

    private sealed class Entry
    {
        public uint Id;
        public int Version, LastUsed, Width, Height;
        public GpuTarget? Target;
    }

    private readonly Dictionary<Texture, Entry> known = [];
    private readonly List<Texture> unused = [];

    /// <summary>One white pixel, also for a texture that was destroyed.</summary>
    public uint White { get; } = Rlgl.GetTextureIdDefault();

    public int Count => known.Count;

    public uint Get(Texture? texture, int frame)
    {
        if (texture == null || texture!.Width == 0) return White;
        if (!known.TryGetValue(texture, out var entry)) known[texture] = entry = new Entry { Version = -1 };
        entry.LastUsed = frame;
        if (texture is RenderTexture target) return TargetOf(target, entry).Color;
        if (entry.Version == texture.Version) return entry.Id;
        fixed (Color32* pixels = texture.Pixels)
        {
            if (entry.Id != 0 && (entry.Width, entry.Height) == (texture.Width, texture.Height))
                Rlgl.UpdateTexture(entry.Id, 0, 0, texture.Width, texture.Height, PixelFormat.UncompressedR8G8B8A8, pixels);
            else
            {
                if (entry.Id != 0) Rlgl.UnloadTexture(entry.Id);
                entry.Id = Rlgl.LoadTexture(pixels, texture.Width, texture.Height, PixelFormat.UncompressedR8G8B8A8, 1);
                (entry.Width, entry.Height) = (texture.Width, texture.Height);
            }
        }
        bool repeats = texture.Wrap == TextureWrap.Repeat;
        if (repeats)
        {
            int levels = 0;
            Rlgl.GenTextureMipmaps(entry.Id, texture.Width, texture.Height, PixelFormat.UncompressedR8G8B8A8, &levels);
        }
        Smooth(entry.Id, repeats, mipmaps: repeats);
        entry.Version = texture.Version;
        return entry.Id;
    }

    public GpuTarget Get(RenderTexture texture, int frame)
    {
        if (!known.TryGetValue(texture, out var entry)) known[texture] = entry = new Entry();
        entry.LastUsed = frame;
        return TargetOf(texture, entry);
    }

    public static void Smooth(uint id, bool repeats, bool mipmaps)
    {
        Rlgl.TextureParameters(id, Wrap, repeats ? Repeat : ClampToEdge);
        Rlgl.TextureParameters(id, WrapT, repeats ? Repeat : ClampToEdge);
        Rlgl.TextureParameters(id, MinFilter, mipmaps ? LinearMipmapLinear : Linear);
        Rlgl.TextureParameters(id, MagFilter, Linear);
    }

    public void DropUnused(int frame)
    {
        unused.Clear();
        foreach (var (texture, entry) in known)
            if (EngineObject.IsMissing(texture) || entry.Target is null && frame - entry.LastUsed > 1800) unused.Add(texture);
        foreach (var texture in unused)
        {
            Unload(known[texture]);
            known.Remove(texture);
        }
    }

    public void Dispose()
    {
        foreach (var entry in known.Values) Unload(entry);
        known.Clear();
    }

    private static GpuTarget TargetOf(RenderTexture texture, Entry entry)
    {
        if (entry.Target is { } target && (target.Width, target.Height) == (texture.Width, texture.Height)) return target;
        entry.Target?.Dispose();
        return entry.Target = new GpuTarget(texture.Width, texture.Height);
    }

    private static void Unload(Entry entry)
    {
        entry.Target?.Dispose();
        if (entry.Id != 0) Rlgl.UnloadTexture(entry.Id);
    }
}
