namespace Engine;

/// <summary>The clock of the audio output. Use it to schedule sounds that have to be in time with each other.</summary>
/// <remarks>While the window is hidden, the clock is paused together with the frame loop.</remarks>
public static class AudioClock
{
    public const int SampleRate = 48000;

    /// <summary>Seconds of sound that have been mixed since the start.</summary>
    /// <remarks>Advances in steps of 0.01 seconds, and never runs backwards.</remarks>
    public static double Dsp => (double)AudioOutput.Now / SampleRate;

    /// <summary>Converts a time to a number of samples.</summary>
    /// <remarks>The result for an infinite time is so large that it is never reached.</remarks>
    internal static long SampleAt(double dsp) => (long)Math.Round(Math.Clamp(dsp, 0, 1e12) * SampleRate);
}
