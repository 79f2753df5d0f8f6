using System.Threading;

namespace Desktop.Drawing;

/// <summary>
/// Values for the performance counters: the GPU memory in use, and the number of uploads, shader changes and similar
/// operations in the last frame.
/// </summary>
internal static class GpuStats
{
    private static long s_textureBytes, s_targetBytes, s_targets, s_bufferBytes, s_buffers;
    private static long s_casters, s_passes, s_targetChanges;
    private static long s_vertexUploads, s_vertexBytes, s_indexUploads, s_indexBytes;

    public static void Register()
    {
        Counters.Register("Used Textures Count", static () => GpuTexture.Count);
        Counters.Register("Used Textures Bytes", static () => s_textureBytes);
        Counters.Register("Render Textures Count", static () => s_targets);
        Counters.Register("Render Textures Bytes", static () => s_targetBytes);
        Counters.Register("Used Buffers Count", static () => s_buffers);
        Counters.Register("Used Buffers Bytes", static () => s_bufferBytes);
        Counters.Register("Gfx Used Memory", static () => Used);
        Counters.Register("Gfx Reserved Memory", static () => Used + Window);
        Counters.Register("Shadow Casters Count", static () => s_casters);
        Counters.Register("SetPass Calls Count", static () => s_passes);
        Counters.Register("Render Textures Changes Count", static () => s_targetChanges);
        Counters.Register("Vertex Buffer Upload In Frame Count", static () => s_vertexUploads);
        Counters.Register("Vertex Buffer Upload In Frame Bytes", static () => s_vertexBytes);
        Counters.Register("Index Buffer Upload In Frame Count", static () => s_indexUploads);
        Counters.Register("Index Buffer Upload In Frame Bytes", static () => s_indexBytes);
    }

    private static long Used => s_textureBytes + s_targetBytes + s_bufferBytes;
    /// <summary>Memory of the window: the displayed image and the next one.</summary>
    private static long Window => 2L * 4 * (long)Display.Main.RenderingSize.X * (long)Display.Main.RenderingSize.Y;

    public static void BeginFrame() =>
        s_casters = s_passes = s_targetChanges = s_vertexUploads = s_vertexBytes = s_indexUploads = s_indexBytes = 0;

    public static void CountPass() => s_passes++;
    public static void CountCasters(int count) => s_casters += count;
    public static void CountTargetChange() => s_targetChanges++;

    public static void CountVertices(long bytes)
    {
        s_vertexUploads++;
        s_vertexBytes += bytes;
    }

    public static void CountIndices(long bytes)
    {
        s_indexUploads++;
        s_indexBytes += bytes;
    }

    // The number of bytes is negative if a texture is released. This can also happen on other threads, so the total has
    // to be changed atomically.
    public static void CountTexture(long bytes) => Interlocked.Add(ref s_textureBytes, bytes);

    public static void CountTarget(long bytes)
    {
        Interlocked.Add(ref s_targetBytes, bytes);
        Interlocked.Add(ref s_targets, Math.Sign(bytes));
    }

    public static void CountBuffer(long bytes)
    {
        Interlocked.Add(ref s_bufferBytes, bytes);
        Interlocked.Add(ref s_buffers, Math.Sign(bytes));
    }
}
