namespace Engine;

/// <summary>A texture that cameras draw into. What they draw stays in the graphics card until <see cref="Painter.Read"/> brings it.</summary>
public sealed class RenderTexture : Texture
{
    private static readonly List<RenderTexture> spare = [];

    static RenderTexture() => Statics.Resetting += static () =>
    {
        spare.Clear();
        Active = null;
    };

    /// <summary>Bits: 0, 16 or 24.</summary>
    [Authored] public int Depth { get; private set; }
    [Authored] private Vector2Int size { get => new(Width, Height); set => Resize(value.X, value.Y); }

    /// <summary>What is drawn at once goes there; none is the screen.</summary>
    public static RenderTexture? Active { get; set; }

    public RenderTexture() : this(256, 256) { }
    public RenderTexture(int width, int height, int depth = 24, TextureFormat format = TextureFormat.Default) : base(width, height, format) => Depth = depth;

    /// <summary>One for a short use. Give it back, or it stays as long as somebody knows it.</summary>
    public static RenderTexture Rent(int width, int height, int depth = 0, TextureFormat format = TextureFormat.Default)
    {
        for (int i = spare.Count - 1; i >= 0; i--)
        {
            var found = spare[i];
            if ((found.Width, found.Height, found.Depth, found.Format) != (width, height, depth, format)) continue;
            spare.RemoveAt(i);
            return found;
        }
        return new RenderTexture(width, height, depth, format);
    }

    public static void Return(RenderTexture? taken)
    {
        if (taken is { IsGone: false } && !spare.Contains(taken)) spare.Add(taken);
    }

    /// <summary>Frees what it holds in the graphics card. Whoever draws into it again gets it back, empty.</summary>
    public void Release() => Releases++;

    internal int Releases { get; private set; }
}
