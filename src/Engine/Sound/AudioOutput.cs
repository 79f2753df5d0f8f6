using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Mixes all sounds. An audio device pulls the samples on its own thread.</summary>
/// <remarks>
/// Without an audio device, the frame loop pulls the samples instead, so that the sound is exactly in time with the
/// frames.
/// </remarks>
public static class AudioOutput
{
    private static readonly List<AudioSource> activeSources = [];
    private static readonly List<IAudioFilter> foundFilters = [];
    private static readonly float[] discarded = new float[2 * Mixer.BlockFrames];
    private static Mixer mixer = new();
    // Without an audio device: seconds of sound that the frame loop still has to mix.
    private static double pendingSeconds;

    static AudioOutput() => Statics.Resetting += Reset;

    /// <summary>True while an audio device pulls the samples.</summary>
    public static bool HasDevice { get; set; }

    /// <summary>Amplifies all sounds. 1 keeps the recorded volume.</summary>
    public static float Gain { get; set; } = 1;

    /// <summary>
    /// True if sounds can be heard while another program has the focus. If false, they are muted during that time.
    /// </summary>
    /// <remarks>Muted sounds continue to play, so that code that waits for the end of a sound is not held up.</remarks>
    public static bool IsHeardInBackground { get; set; }

    /// <summary>
    /// Set by tools that measure some clips separately. Returns the buffer to which the next 0.01 seconds of a clip are
    /// added, or null for the normal output.
    /// </summary>
    public static Func<AudioClip, float[]?>? SeparateOutput { get => mixer.SeparateOutput; set => mixer.SeparateOutput = value; }

    /// <summary>Fills the span with the next samples, alternating between left and right.</summary>
    /// <remarks>Never waits or allocates.</remarks>
    public static void Pull(Span<float> samples) => mixer.Pull(samples);

    internal static long Now => mixer.Now;

    internal static void Begin(Voice voice, Playback sound) => mixer.Begin(voice, sound);

    internal static void Register(AudioSource source)
    {
        if (!activeSources.Contains(source)) activeSources.Add(source);
    }

    internal static void StopClip(AudioClip clip)
    {
        foreach (var source in activeSources) source.StopClip(clip);
    }

    internal static void Step()
    {
        for (int i = activeSources.Count - 1; i >= 0; i--)
            if (EngineObject.IsMissing(activeSources[i]) || !activeSources[i].UpdateVoice()) activeSources.RemoveAt(i);
        mixer.IsHeld = App.IsPaused;
        mixer.Volume = App.IsPaused || !App.IsFocused && !IsHeardInBackground ? 0 : AudioListener.MasterVolume * Gain;
        mixer.Filters = AudioListener.Current is { } listener && listener.Get<AudioSource>() is null ? FiltersOn(listener.Object, mixer.Filters) : [];

        pendingSeconds = HasDevice ? 0 : pendingSeconds + Clock.UnscaledDelta;
        for (; pendingSeconds >= Mixer.BlockSeconds; pendingSeconds -= Mixer.BlockSeconds) mixer.Pull(discarded);
    }

    /// <summary>Returns the active filters on an object.</summary>
    /// <remarks>If they are still the same, returns the current array, which avoids an allocation.</remarks>
    internal static IAudioFilter[] FiltersOn(SceneObject o, IAudioFilter[] current)
    {
        foundFilters.Clear();
        o.GetAll(foundFilters);
        // Keep a low-pass filter that was disabled, because it still has to fade out.
        for (int i = foundFilters.Count - 1; i >= 0; i--)
            if (foundFilters[i] is Component { IsActiveAndEnabled: false } and not LowPass) foundFilters.RemoveAt(i);
        return CollectionsMarshal.AsSpan(foundFilters).SequenceEqual(current) ? current : [.. foundFilters];
    }

    private static void Reset()
    {
        activeSources.Clear();
        mixer = new Mixer();
        pendingSeconds = 0;
        (HasDevice, Gain, IsHeardInBackground) = (false, 1, false);
    }
}
