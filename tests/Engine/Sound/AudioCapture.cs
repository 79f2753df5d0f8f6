namespace Engine.Tests;

/// <summary>Takes the place of the audio device, and returns the samples that would be played.</summary>
internal sealed class AudioCapture
{
    public AudioCapture() => AudioOutput.HasDevice = true;

    /// <summary>Renders the next samples, and returns them for the left and the right channel.</summary>
    public (int Left, int Right)[] Listen(int frames)
    {
        var samples = new float[2 * frames];
        AudioOutput.Pull(samples);
        return [.. samples.Chunk(2).Select(static pair => (ToInteger(pair[0]), ToInteger(pair[1])))];

        static int ToInteger(float sample) => (int)MathF.Round(sample * 32768);
    }

    public int[] ListenLeft(int frames) => [.. Listen(frames).Select(sample => sample.Left)];

    public double Loudness(int frames) =>
        Math.Sqrt(Listen(frames).Average(sample => (double)sample.Left * sample.Left));

    /// <summary>Creates a clip in which the value of each sample is its own number, beginning with 1.</summary>
    public static AudioClip Count(int to, int from = 1, int channels = 1)
    {
        var samples = Enumerable.Range(from, to - from + 1).SelectMany(n => Enumerable.Repeat((short)n, channels));
        return new("Count", [.. samples], channels, AudioClock.SampleRate);
    }

    /// <summary>Creates a sound track for a video.</summary>
    /// <remarks>The value of each sample is its own number, as in <see cref="Count"/>.</remarks>
    public static VideoWriter.Track CountIn(string language, int to, int from = 1)
    {
        var samples = Enumerable.Range(from, to - from + 1).Select(static n => (short)n);
        return new(language, [.. samples], 1, AudioClock.SampleRate);
    }

    public static AudioClip Tone(float pitch, float seconds = 1, int frequency = AudioClock.SampleRate)
    {
        var samples = Enumerable.Range(0, (int)(seconds * frequency)).Select(SampleAt);
        return new("Tone", [.. samples], 1, frequency);

        short SampleAt(int i) => (short)(8000 * MathF.Sin(2 * MathF.PI * pitch * i / frequency));
    }
}
