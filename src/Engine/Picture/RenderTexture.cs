namespace Engine;

/// <summary>A texture that cameras can render to.</summary>
/// <remarks>The rendered pixels stay in GPU memory until <see cref="Painter.Read"/> copies them.</remarks>
public sealed class RenderTexture : Texture
{
    private static readonly List<RenderTexture> s_pool = [];

    static RenderTexture() => Statics.Resetting += static () =>
    {
        s_pool.Clear();
        Active = null;
    };

    public RenderTexture() : this(256, 256) { }
    public RenderTexture(int width, int height, int depth = 24, TextureFormat format = TextureFormat.Default)
        : base(width, height, format) =>
        Depth = depth;

    /// <summary>Bits of the depth buffer: 0, 16 or 24.</summary>
    [Authored] public int Depth { get; private set; }
    [Authored] private Vector2Int size { get => new(Width, Height); set => Resize(value.X, value.Y); }

    /// <summary>The target for drawing outside the regular order of a frame. Null is the screen.</summary>
    public static RenderTexture? Active { get; set; }

    /// <summary>Takes a texture from the pool, or creates one.</summary>
    /// <remarks>Pass it to <see cref="Return"/> after use, so that it can be reused.</remarks>
    public static RenderTexture Rent(int width, int height, int depth = 0, TextureFormat format = TextureFormat.Default)
    {
        for (int i = s_pool.Count - 1; i >= 0; i--)
        {
            var texture = s_pool[i];
            if ((texture.Width, texture.Height, texture.Depth, texture.Format) != (width, height, depth, format))
                continue;
            s_pool.RemoveAt(i);
            return texture;
        }
        return new RenderTexture(width, height, depth, format);
    }

    public static void Return(RenderTexture? texture)
    {
        if (texture is { IsGone: false } && !s_pool.Contains(texture)) s_pool.Add(texture);
    }

    /// <summary>Frees the GPU memory.</summary>
    /// <remarks>If something is rendered to the texture again, it gets new memory, which is empty at first.</remarks>
    public void Release() => Releases++;

    internal int Releases { get; private set; }
}
