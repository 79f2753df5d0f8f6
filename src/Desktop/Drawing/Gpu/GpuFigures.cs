using System.Threading;

namespace Desktop.Drawing;

/// <summary>What lies in the graphics card's memory, and what the last picture asked of the card: for those who watch the counters.</summary>
internal static class GpuFigures
{
    private static long textureBytes, targetBytes, targets, bufferBytes, buffers;
    private static long passes, targetChanges, vertexUploads, vertexBytes, indexUploads, indexBytes;

    public static void Register()
    {
        Counters.Register("Used Textures Count", static () => GpuTexture.Count);
        Counters.Register("Used Textures Bytes", static () => textureBytes);
        Counters.Register("Render Textures Count", static () => targets);
        Counters.Register("Render Textures Bytes", static () => targetBytes);
        Counters.Register("Used Buffers Count", static () => buffers);
        Counters.Register("Used Buffers Bytes", static () => bufferBytes);
        Counters.Register("Gfx Used Memory", static () => textureBytes + targetBytes + bufferBytes);
        Counters.Register("SetPass Calls Count", static () => passes);
        Counters.Register("Render Textures Changes Count", static () => targetChanges);
        Counters.Register("Vertex Buffer Upload In Frame Count", static () => vertexUploads);
        Counters.Register("Vertex Buffer Upload In Frame Bytes", static () => vertexBytes);
        Counters.Register("Index Buffer Upload In Frame Count", static () => indexUploads);
        Counters.Register("Index Buffer Upload In Frame Bytes", static () => indexBytes);
    }

    public static void BeginPicture() => passes = targetChanges = vertexUploads = vertexBytes = indexUploads = indexBytes = 0;

    public static void CountPass() => passes++;
    public static void CountTargetChange() => targetChanges++;
    public static void CountVertices(long bytes) => (vertexUploads, vertexBytes) = (vertexUploads + 1, vertexBytes + bytes);
    public static void CountIndices(long bytes) => (indexUploads, indexBytes) = (indexUploads + 1, indexBytes + bytes);

    // Things end on another thread, too. What ends is counted with less than nothing.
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
