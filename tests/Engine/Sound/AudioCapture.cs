namespace Engine.Tests;

/// <summary>Takes the loudspeaker's place, and can count the samples it hears.</summary>
internal sealed class AudioCapture
{
    public AudioCapture() => AudioOutput.HasDevice = true;

    /// <summary>The next samples, left and right.</summary>
    public (int Left, int Right)[] Listen(int frames)
    {
        var heard = new float[2 * frames];
        AudioOutput.Pull(heard);
        return [.. heard.Chunk(2).Select(pair => ((int)MathF.Round(pair[0] * 32768), (int)MathF.Round(pair[1] * 32768)))];
    }

    public int[] ListenLeft(int frames) => [.. Listen(frames).Select(heard => heard.Left)];

    public double Loudness(int frames) => Math.Sqrt(Listen(frames).Average(heard => (double)heard.Left * heard.Left));

    /// <summary>Each sample tells its own number, beginning with 1.</summary>
    public static AudioClip Count(int to, int from = 1, int channels = 1) =>
        new("Count", [.. Enumerable.Range(from, to - from + 1).SelectMany(n => Enumerable.Repeat((short)n, channels))], channels, AudioClock.SampleRate);

    /// <summary>The same as a film's sound.</summary>
    public static VideoWriter.Track CountIn(string language, int to, int from = 1) =>
        new(language, [.. Enumerable.Range(from, to - from + 1).Select(static n => (short)n)], 1, AudioClock.SampleRate);

    public static AudioClip Tone(float pitch, float seconds = 1, int frequency = AudioClock.SampleRate) =>
        new("Tone", [.. Enumerable.Range(0, (int)(seconds * frequency)).Select(i => (short)(8000 * MathF.Sin(2 * MathF.PI * pitch * i / frequency)))], 1, frequency);
}
