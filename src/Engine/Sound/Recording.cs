namespace Engine;

/// <summary>
/// The decoded content of a clip: 16-bit samples, or silence. Only the beginning of a long clip is kept in memory. The
/// rest is decoded while the clip plays.
/// </summary>
public sealed class Recording
{
    public static readonly Recording Empty = Silence(0, 1, AudioClock.SampleRate);

    internal static readonly MemoryCounter MemoryUse = new();

    private readonly object? _memoryUse;                    // never read, but its finalizer updates MemoryUse

    /// <summary>Null for silence and for long recordings.</summary>
    internal readonly short[]? Samples;
    /// <summary>Opens another reader for a long recording. Null for short ones.</summary>
    internal readonly Func<ISoundReader>? Open;
    internal readonly AudioChunk Beginning;

    /// <param name="samples">If there are two channels, their samples alternate.</param>
    public Recording(short[] samples, int channels, int frequency)
        : this(samples.Length / channels, channels, frequency) =>
        (Samples, _memoryUse) = (samples, MemoryUse.Add(sizeof(short) * (long)samples.Length));

    /// <summary>Decodes a short recording completely.</summary>
    /// <param name="outline">A silent recording with the format and length of the sound.</param>
    internal Recording(Recording outline, ISoundReader reader)
        : this(new short[outline.Frames * outline.Channels], outline.Channels, outline.Frequency) =>
        reader.Read(Samples);

    /// <summary>Creates a long recording, which is decoded during playback.</summary>
    /// <param name="open">Opens another reader. Each playback needs its own.</param>
    internal Recording(Recording outline, ISoundReader reader, Func<ISoundReader> open)
        : this(outline.Frames, outline.Channels, outline.Frequency)
    {
        Open = open;
        // Only the first second is kept in memory. While it is playing, even a busy machine has enough time to decode
        // the next part.
        Beginning = new(new short[Frequency * Channels], 0, Frequency);
        _memoryUse = MemoryUse.Add(sizeof(short) * (long)Beginning.Samples!.Length);
        reader.Read(Beginning.Samples);
    }

    private Recording(int frames, int channels, int frequency)
    {
        ArgumentOutOfRangeException.ThrowIfNotEqual(channels is 1 or 2, true, nameof(channels));
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(frequency);
        (Frames, Channels, Frequency) = (frames, channels, frequency);
    }

    /// <summary>The number of samples in each channel.</summary>
    public int Frames { get; }
    public int Channels { get; }
    public int Frequency { get; }

    public static Recording Silence(int frames, int channels, int frequency) => new(frames, channels, frequency);
}
