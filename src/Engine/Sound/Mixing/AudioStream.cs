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

    private readonly Recording _recording;
    private readonly object[] _memoryUse = new object[MaxChunks]; // never read, but their finalizers update MemoryUse
    private readonly AudioChunk[] _chunks = new AudioChunk[MaxChunks];
    private readonly short[]?[] _buffers = new short[MaxChunks][];
    private ISoundReader? _reader;
    // Position of the reader, and start of the next chunk, both in frames.
    private int _readerPosition, _nextStart;
    // How many chunks have been decoded, and how many of these are no longer needed.
    private int _decodedCount, _passedCount;
    private int _requests;

    public AudioStream(Recording recording, int start)
    {
        _recording = recording;
        _nextStart = start;
        // The beginning is already decoded; from any other position, playback starts a moment later.
        if (start == 0) Add(recording.Beginning);
        RequestDecoding();
    }

    /// <summary>Returns the chunk that contains a frame. It is empty if the frame has not been decoded yet.</summary>
    public AudioChunk At(int frame)
    {
        for (int i = _passedCount, end = Volatile.Read(ref _decodedCount); i < end; i++)
            if (_chunks[i % MaxChunks] is var chunk && chunk.Has(frame)) return chunk;
        return default;
    }

    /// <summary>Called by the mixer with the next audio frame that it needs.</summary>
    /// <remarks>Releases the chunks before this frame, so that new ones can be decoded.</remarks>
    public void Pass(int frame)
    {
        int newPassedCount = _passedCount, end = Volatile.Read(ref _decodedCount);
        while (newPassedCount < end && !_chunks[newPassedCount % MaxChunks].Has(frame)) newPassedCount++;
        if (newPassedCount == _passedCount) return;
        Volatile.Write(ref _passedCount, newPassedCount);
        RequestDecoding();
    }

    // ---- Decoding, on one thread at a time ----

    private void RequestDecoding()
    {
        if (FrameLoop.WaitsForWork)
            DecodeAhead();
        else if (Interlocked.Increment(ref _requests) == 1)
            ThreadPool.UnsafeQueueUserWorkItem(this, preferLocal: false);
    }

    void IThreadPoolWorkItem.Execute()
    {
        int handled;
        do
        {
            handled = Volatile.Read(ref _requests);
            DecodeAhead();
        }
        while (Interlocked.Add(ref _requests, -handled) > 0);
    }

    private void DecodeAhead()
    {
        while (_decodedCount - Volatile.Read(ref _passedCount) < MaxChunks)
        {
            int length = ChunkSeconds * _recording.Frequency * _recording.Channels;
            var buffer = _buffers[_decodedCount % MaxChunks] ??= new short[length];
            _memoryUse[_decodedCount % MaxChunks] ??= MemoryUse.Add(sizeof(short) * (long)buffer.Length);
            ReadNext(buffer);
            int frames = Math.Min(ChunkSeconds * _recording.Frequency, _recording.Frames - _nextStart);
            Add(new(buffer, _nextStart, frames));
        }
    }

    /// <summary>Reads the next chunk.</summary>
    /// <remarks>A reader can't go back, so a new one is opened when a loop returns to the beginning.</remarks>
    private void ReadNext(short[] buffer)
    {
        if (_reader is null || _readerPosition > _nextStart) (_reader, _readerPosition) = (_recording.Open!(), 0);
        int bufferFrames = buffer.Length / _recording.Channels;
        while (Math.Min(_nextStart - _readerPosition, bufferFrames) is var frames and > 0)
        {
            _reader.Read(buffer.AsSpan(0, frames * _recording.Channels));
            _readerPosition += frames;
        }
        _reader.Read(buffer);
        _readerPosition += bufferFrames;
    }

    private void Add(in AudioChunk chunk)
    {
        _chunks[_decodedCount % MaxChunks] = chunk;
        _nextStart = chunk.End < _recording.Frames ? chunk.End : 0; // a loop continues at the beginning
        Volatile.Write(ref _decodedCount, _decodedCount + 1);
    }
}
