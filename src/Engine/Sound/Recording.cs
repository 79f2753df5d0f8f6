namespace Engine;

/// <summary>What a clip holds once it is decoded: 16-bit samples, or plain silence. Of a long one only the beginning is there before it plays.</summary>
public sealed class Recording
{
    public static readonly Recording Empty = Silence(0, 1, AudioClock.SampleRate);

    internal static readonly MemoryCounter MemoryUse = new();

    private readonly object? share;

    /// <summary>None for silence.</summary>
    internal readonly short[]? Samples;
    /// <summary>For long ones.</summary>
    internal readonly Func<ISoundReader>? Open;
    internal readonly AudioChunk Beginning;

    public int Frames { get; }
    public int Channels { get; }
    public int Frequency { get; }

    /// <param name="samples">Those of all channels (1 or 2) at one moment stand side by side.</param>
    public Recording(short[] samples, int channels, int frequency) : this(samples.Length / channels, channels, frequency) => (Samples, share) = (samples, MemoryUse.Add(sizeof(short) * (long)samples.Length));

    /// <summary>One that is decoded here and now.</summary>
    internal Recording(Recording outline, ISoundReader reader) : this(new short[outline.Frames * outline.Channels], outline.Channels, outline.Frequency) => reader.Read(Samples);

    /// <summary>One that is decoded while it plays. Its first second is kept: meanwhile even a busy machine has decoded the next ones.</summary>
    /// <param name="open">Each who plays it needs a reader of his own.</param>
    internal Recording(Recording outline, ISoundReader reader, Func<ISoundReader> open) : this(outline.Frames, outline.Channels, outline.Frequency)
    {
        Open = open;
        Beginning = new(new short[Frequency * Channels], 0, Frequency);
        share = MemoryUse.Add(sizeof(short) * (long)Beginning.Samples!.Length);
        reader.Read(Beginning.Samples);
    }

    private Recording(int frames, int channels, int frequency)
    {
        ArgumentOutOfRangeException.ThrowIfNotEqual(channels is 1 or 2, true, nameof(channels));
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(frequency);
        (Frames, Channels, Frequency) = (frames, channels, frequency);
    }

    public static Recording Silence(int frames, int channels, int frequency) => new(frames, channels, frequency);
}
