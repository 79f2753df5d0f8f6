namespace Engine;

/// <summary>
/// The time of the loudspeaker: the seconds of sound made so far. It moves a hundredth of a second at a time and never falls; while the
/// window is hidden, it stands still like the frames. Voices and music that must meet are timed on it.
/// </summary>
public static class AudioClock
{
    public const int SampleRate = 48000;

    public static double Dsp => (double)AudioOutput.Now / SampleRate;

    /// <summary>The sample that falls on a time; the largest number for times that never come.</summary>
    internal static long SampleAt(double dsp) => (long)Math.Round(Math.Clamp(dsp, 0, 1e12) * SampleRate);
}
