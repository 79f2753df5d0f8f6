using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Where all sound comes together. A loudspeaker pulls it on a thread of its own; where there is none, the frames take its place, and the sound
/// keeps exactly the game's time.
/// </summary>
public static class AudioOutput
{
    private static readonly List<AudioSource> sounding = [];
    private static readonly List<IAudioFilter> found = [];
    private static readonly float[] unheard = new float[2 * Mixer.BlockFrames];
    private static Mixer mixer = new();
    private static double owed;                             // sound that the frames have yet to make, in seconds

    static AudioOutput() => Statics.Resetting += Reset;

    /// <summary>Whether somebody pulls.</summary>
    public static bool HasDevice { get; set; }

    /// <summary>How much louder all of it comes out than it was recorded.</summary>
    public static float Gain { get; set; } = 1;

    /// <summary>Also while another program is in front. Otherwise sounds go on unheard then, as the frames go on: whoever waits for an end gets it.</summary>
    public static bool IsHeardInBackground { get; set; }

    /// <summary>Fills the span with what is heard next: left and right, left and right. Neither waits nor allocates.</summary>
    public static void Pull(Span<float> samples) => mixer.Pull(samples);

    internal static long Now => mixer.Now;

    internal static void Begin(Voice voice, Playback sound) => mixer.Begin(voice, sound);

    internal static void Register(AudioSource source)
    {
        if (!sounding.Contains(source)) sounding.Add(source);
    }

    internal static void StopClip(AudioClip clip)
    {
        foreach (var source in sounding) source.StopClip(clip);
    }

    internal static void Step()
    {
        for (int i = sounding.Count - 1; i >= 0; i--)
            if (EngineObject.IsMissing(sounding[i]) || !sounding[i].UpdateVoice()) sounding.RemoveAt(i);
        mixer.IsHeld = App.IsPaused;
        mixer.Volume = App.IsPaused || !App.IsFocused && !IsHeardInBackground ? 0 : AudioListener.MasterVolume * Gain;
        mixer.Filters = AudioListener.Current is { } ears && ears.Get<AudioSource>() is null ? FiltersOn(ears.Object, mixer.Filters) : [];

        owed = HasDevice ? 0 : owed + Clock.UnscaledDelta;
        for (; owed >= Mixer.BlockSeconds; owed -= Mixer.BlockSeconds) mixer.Pull(unheard);
    }

    /// <summary>The filters beside a source or the listener; the list known so far when it still holds.</summary>
    internal static IAudioFilter[] FiltersOn(SceneObject o, IAudioFilter[] known)
    {
        found.Clear();
        o.GetAll(found);
        // A low-pass that was switched off stays until it has faded by itself.
        for (int i = found.Count - 1; i >= 0; i--)
            if (found[i] is Component { IsActiveAndEnabled: false } and not LowPass) found.RemoveAt(i);
        return CollectionsMarshal.AsSpan(found).SequenceEqual(known) ? known : [.. found];
    }

    private static void Reset()
    {
        sounding.Clear();
        mixer = new Mixer();
        owed = 0;
        (HasDevice, Gain, IsHeardInBackground) = (false, 1, false);
    }
}
