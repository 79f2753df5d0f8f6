using Kestry.Audio;

namespace Kestry.Tests.Media;

/// <summary>
/// Replaces the audio device. Each clip has a constant level, twice that of the previous clip, so a single sample shows
/// which clips are audible and how loud they are.
/// </summary>
internal sealed class AudioManagerFixture : IDisposable
{
    private const int Unit = 500, FrameSamples = AudioClock.SampleRate / 60;

    private readonly List<string> _names = [];
    private readonly float[] _block = new float[2 * FrameSamples];

    public AudioManagerFixture() => AudioOutput.HasDevice = true;

    public Play Play { get; } = new();
    public AudioManager Audio { get; } = AudioManager.Instance;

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
            RenderFrame();
        }
    }

    /// <summary>
    /// Renders the sound of one frame. <see cref="Wait"/> calls this after each frame; an additional call renders sound
    /// between two frames.
    /// </summary>
    public void RenderFrame() => AudioOutput.Pull(_block);

    /// <summary>The sum of the levels of all audible clips. At full volume, the first clip has a level of 1.</summary>
    public float Level => _block[^1] * 32768 / Unit;

    /// <summary>
    /// The names of all audible clips. They are only known if each clip plays at full volume. Otherwise, this is the
    /// total level as a text.
    /// </summary>
    public string AudibleClips
    {
        get
        {
            int level = (int)MathF.Round(Level);
            if (Math.Abs(Level - level) > 0.02f) return $"{Level}";
            return string.Join(" ", _names.Where((_, i) => (level >> i & 1) == 1));
        }
    }

    public void Dispose() => Play.Dispose();
}
