using Kestry.Audio;

namespace Kestry.Tests.Media;

/// <summary>
/// Takes the loudspeaker's place. Clips are steady levels, each twice the one before, so that a single sample tells who is heard, and how loudly.
/// </summary>
internal sealed class AudioManagerFixture : IDisposable
{
    private const int Unit = 500, FrameSamples = AudioClock.SampleRate / 60;

    private readonly List<string> _names = [];
    private readonly float[] _block = new float[2 * FrameSamples];

    public Play Play { get; } = new();
    public AudioManager Audio { get; } = AudioManager.Instance;

    public AudioManagerFixture() => AudioOutput.HasDevice = true;

    public AudioClip Clip(string name, float seconds = 100)
    {
        _names.Add(name);
        var samples = new short[(int)(seconds * 8000)];
        Array.Fill(samples, (short)(Unit << _names.Count - 1));
        return new AudioClip(name, samples, 1, 8000);
    }

    public void Wait(float seconds)
    {
        for (int i = 0; i < MathF.Round(seconds * 60); i++)
        {
            Play.Step();
            Listen();
        }
    }

    /// <summary>A loudspeaker does not wait for the frames.</summary>
    public void Listen() => AudioOutput.Pull(_block);

    /// <summary>Together, in units of the first clip made.</summary>
    public float Level => _block[^1] * 32768 / Unit;

    /// <summary>The names of all that is heard at full volume; a number tells that something isn't.</summary>
    public string Heard
    {
        get
        {
            int level = (int)MathF.Round(Level);
            return Math.Abs(Level - level) > 0.02f ? $"{Level}" : string.Join(" ", _names.Where((_, i) => (level >> i & 1) == 1));
        }
    }

    public void Dispose() => Play.Dispose();
}
