using System.Threading;

namespace Engine;

/// <summary>
/// Decodes a long recording while it plays. The mixer never waits for it: if a part is late, silence is played instead.
/// </summary>
/// <remarks>
/// Only a few chunks are in memory: the one that is playing, and the next ones, which another thread decodes in
/// advance.
/// </remarks>
internal sealed class AudioStream : IThreadPoolWorkItem
{
    private const int MaxChunks = 3, ChunkSeconds = 2;

    internal static readonly MemoryCounter MemoryUse = new();

    private readonly Recording recording;
    private readonly object[] memoryUse = new object[MaxChunks]; // never read, but their finalizers update MemoryUse
    private readonly AudioChunk[] chunks = new AudioChunk[MaxChunks];
    private readonly short[]?[] buffers = new short[MaxChunks][];
    private ISoundReader? reader;
    // Position of the reader, and start of the next chunk, both in frames.
    private int readerPosition, nextStart;
    // How many chunks have been decoded, and how many of these are no longer needed.
    private int decodedCount, passedCount;
    private int requests;

    public AudioStream(Recording recording, int start)
    {
        this.recording = recording;
        nextStart = start;
        // The beginning is already decoded; from any other position, playback starts a moment later.
        if (start == 0) Add(recording.Beginning);
        RequestDecoding();
    }

    /// <summary>Returns the chunk that contains a frame. It is empty if the frame has not been decoded yet.</summary>
    public AudioChunk At(int frame)
    {
        for (int i = passedCount, end = Volatile.Read(ref decodedCount); i < end; i++)
            if (chunks[i % MaxChunks] is var chunk && chunk.Has(frame)) return chunk;
        return default;
    }

    /// <summary>Called by the mixer with the next audio frame that it needs.</summary>
    /// <remarks>Releases the chunks before this frame, so that new ones can be decoded.</remarks>
    public void Pass(int frame)
    {
        int newPassedCount = passedCount, end = Volatile.Read(ref decodedCount);
        while (newPassedCount < end && !chunks[newPassedCount % MaxChunks].Has(frame)) newPassedCount++;
        if (newPassedCount == passedCount) return;
        Volatile.Write(ref passedCount, newPassedCount);
        RequestDecoding();
    }

    // ---- Decoding, on one thread at a time ----

    private void RequestDecoding()
    {
        if (FrameLoop.WaitsForWork) DecodeAhead();
        else if (Interlocked.Increment(ref requests) == 1) ThreadPool.UnsafeQueueUserWorkItem(this, preferLocal: false);
    }

    void IThreadPoolWorkItem.Execute()
    {
        int handled;
        do
        {
            handled = Volatile.Read(ref requests);
            DecodeAhead();
        }
        while (Interlocked.Add(ref requests, -handled) > 0);
    }

    private void DecodeAhead()
    {
        while (decodedCount - Volatile.Read(ref passedCount) < MaxChunks)
        {
            var buffer = buffers[decodedCount % MaxChunks] ??= new short[ChunkSeconds * recording.Frequency * recording.Channels];
            memoryUse[decodedCount % MaxChunks] ??= MemoryUse.Add(sizeof(short) * (long)buffer.Length);
            ReadNext(buffer);
            int frames = Math.Min(ChunkSeconds * recording.Frequency, recording.Frames - nextStart);
            Add(new(buffer, nextStart, frames));
        }
    }

    /// <summary>Reads the next chunk.</summary>
    /// <remarks>A reader can't go back, so a new one is opened when a loop returns to the beginning.</remarks>
    private void ReadNext(short[] buffer)
    {
        if (reader is null || readerPosition > nextStart) (reader, readerPosition) = (recording.Open!(), 0);
        for (int frames; (frames = Math.Min(nextStart - readerPosition, buffer.Length / recording.Channels)) > 0; readerPosition += frames) reader.Read(buffer.AsSpan(0, frames * recording.Channels));
        reader.Read(buffer);
        readerPosition += buffer.Length / recording.Channels;
    }

    private void Add(in AudioChunk chunk)
    {
        chunks[decodedCount % MaxChunks] = chunk;
        nextStart = chunk.End < recording.Frames ? chunk.End : 0; // a loop continues at the beginning
        Volatile.Write(ref decodedCount, decodedCount + 1);
    }
}
