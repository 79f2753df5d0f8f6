namespace Engine;

/// <summary>What a clip holds once it is decoded: 16-bit samples, or plain silence.</summary>
public sealed class Recording
{
    public static readonly Recording Nothing = Silence(0, 1, AudioClock.SampleRate);

    /// <summary>None for silence.</summary>
    internal readonly short[]? Samples;

    public int Frames { get; }
    public int Channels { get; }
    public int Frequency { get; }

    /// <param name="samples">Those of all channels (1 or 2) at one moment stand side by side.</param>
    public Recording(short[] samples, int channels, int frequency) : this(samples.Length / channels, channels, frequency) => Samples = samples;

    private Recording(int frames, int channels, int frequency)
    {
        ArgumentOutOfRangeException.ThrowIfNotEqual(channels is 1 or 2, true, nameof(channels));
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(frequency);
        (Frames, Channels, Frequency) = (frames, channels, frequency);
    }

    public static Recording Silence(int frames, int channels, int frequency) => new(frames, channels, frequency);
}
