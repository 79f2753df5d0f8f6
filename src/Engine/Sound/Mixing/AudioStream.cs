using System.Threading;

namespace Engine;

/// <summary>
/// A long recording while it plays. Only some pieces of it are in memory: the one that is heard, and the next ones, which another thread decodes
/// meanwhile. The mixer never waits for them; what comes too late is silence.
/// </summary>
internal sealed class AudioStream : IThreadPoolWorkItem
{
    private const int Room = 3, Seconds = 2;                // of a piece

    internal static readonly MemoryCounter MemoryUse = new();

    private readonly Recording recording;
    private readonly object[] shares = new object[Room];
    private readonly AudioChunk[] pieces = new AudioChunk[Room];
    private readonly short[]?[] buffers = new short[Room][];
    private ISoundReader? reader;
    private int read, next;                                 // frames: where the reader is, and with which one the next piece begins
    private int ready, passed;                              // pieces since the beginning: decoded, and no longer needed
    private int asked;

    public AudioStream(Recording recording, int start)
    {
        this.recording = recording;
        next = start;
        if (start == 0) Add(recording.Beginning);           // who begins in the middle is heard a little later
        Ask();
    }

    /// <summary>What is heard at a frame of the recording; nothing while it is not ready.</summary>
    public AudioChunk At(int frame)
    {
        for (int i = passed, end = Volatile.Read(ref ready); i < end; i++)
            if (pieces[i % Room] is var piece && piece.Has(frame)) return piece;
        return default;
    }

    /// <summary>The mixer has come as far as that frame, and goes on from there.</summary>
    public void Pass(int frame)
    {
        int now = passed, end = Volatile.Read(ref ready);
        while (now < end && !pieces[now % Room].Has(frame)) now++;
        if (now == passed) return;
        Volatile.Write(ref passed, now);
        Ask();
    }

    // ---- Decoding, on one thread at a time ----

    private void Ask()
    {
        if (FrameLoop.WaitsForWork) DecodeAhead();
        else if (Interlocked.Increment(ref asked) == 1) ThreadPool.UnsafeQueueUserWorkItem(this, preferLocal: false);
    }

    void IThreadPoolWorkItem.Execute()
    {
        int answered;
        do
        {
            answered = Volatile.Read(ref asked);
            DecodeAhead();
        }
        while (Interlocked.Add(ref asked, -answered) > 0);
    }

    private void DecodeAhead()
    {
        while (ready - Volatile.Read(ref passed) < Room)
        {
            var buffer = buffers[ready % Room] ??= new short[Seconds * recording.Frequency * recording.Channels];
            shares[ready % Room] ??= MemoryUse.Add(sizeof(short) * (long)buffer.Length);
            Wind(buffer);
            int frames = Math.Min(Seconds * recording.Frequency, recording.Frames - next);
            Add(new(buffer, next, frames));
        }
    }

    /// <summary>Readers only go forwards: to come back to the beginning, it takes another one.</summary>
    private void Wind(short[] buffer)
    {
        if (reader is null || read > next) (reader, read) = (recording.Open!(), 0);
        for (int frames; (frames = Math.Min(next - read, buffer.Length / recording.Channels)) > 0; read += frames) reader.Read(buffer.AsSpan(0, frames * recording.Channels));
        reader.Read(buffer);
        read += buffer.Length / recording.Channels;
    }

    private void Add(in AudioChunk piece)
    {
        pieces[ready % Room] = piece;
        next = piece.End < recording.Frames ? piece.End : 0; // it may be a loop
        Volatile.Write(ref ready, ready + 1);
    }
}
