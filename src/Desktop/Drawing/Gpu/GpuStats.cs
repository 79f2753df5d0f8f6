using System.Threading;

namespace Desktop.Drawing;

/// <summary>
/// Values for the performance counters: the GPU memory in use, and the number of uploads, shader changes and similar
/// operations in the last frame.
/// </summary>
internal static class GpuStats
{
    private static long textureBytes, targetBytes, targets, bufferBytes, buffers;
    private static long casters, passes, targetChanges, vertexUploads, vertexBytes, indexUploads, indexBytes;

    public static void Register()
    {
        Counters.Register("Used Textures Count", static () => GpuTexture.Count);
        Counters.Register("Used Textures Bytes", static () => textureBytes);
        Counters.Register("Render Textures Count", static () => targets);
        Counters.Register("Render Textures Bytes", static () => targetBytes);
        Counters.Register("Used Buffers Count", static () => buffers);
        Counters.Register("Used Buffers Bytes", static () => bufferBytes);
        Counters.Register("Gfx Used Memory", static () => Used);
        Counters.Register("Gfx Reserved Memory", static () => Used + Window);
        Counters.Register("Shadow Casters Count", static () => casters);
        Counters.Register("SetPass Calls Count", static () => passes);
        Counters.Register("Render Textures Changes Count", static () => targetChanges);
        Counters.Register("Vertex Buffer Upload In Frame Count", static () => vertexUploads);
        Counters.Register("Vertex Buffer Upload In Frame Bytes", static () => vertexBytes);
        Counters.Register("Index Buffer Upload In Frame Count", static () => indexUploads);
        Counters.Register("Index Buffer Upload In Frame Bytes", static () => indexBytes);
    }

    private static long Used => textureBytes + targetBytes + bufferBytes;
    /// <summary>Memory of the window: the displayed image and the next one.</summary>
    private static long Window => 2L * 4 * (long)Display.Main.RenderingSize.X * (long)Display.Main.RenderingSize.Y;

    public static void BeginFrame() =>
        casters = passes = targetChanges = vertexUploads = vertexBytes = indexUploads = indexBytes = 0;

    public static void CountPass() => passes++;
    public static void CountCasters(int count) => casters += count;
    public static void CountTargetChange() => targetChanges++;
    public static void CountVertices(long bytes) =>
        (vertexUploads, vertexBytes) = (vertexUploads + 1, vertexBytes + bytes);
    public static void CountIndices(long bytes) => (indexUploads, indexBytes) = (indexUploads + 1, indexBytes + bytes);

    // The number of bytes is negative if a texture is released. This can also happen on other threads, so the total has
    // to be changed atomically.
    public static void CountTexture(long bytes) => Interlocked.Add(ref textureBytes, bytes);

    public static void CountTarget(long bytes)
    {
        Interlocked.Add(ref targetBytes, bytes);
        Interlocked.Add(ref targets, Math.Sign(bytes));
    }

    public static void CountBuffer(long bytes)
    {
        Interlocked.Add(ref bufferBytes, bytes);
        Interlocked.Add(ref buffers, Math.Sign(bytes));
    }
}
