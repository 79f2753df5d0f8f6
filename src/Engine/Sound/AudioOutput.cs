using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Mixes all sounds. An audio device pulls the samples on its own thread.</summary>
/// <remarks>
/// Without an audio device, the frame loop pulls the samples instead, so that the sound is exactly in time with the
/// frames.
/// </remarks>
public static class AudioOutput
{
    private static readonly List<AudioSource> s_activeSources = [];
    private static readonly List<IAudioFilter> s_foundFilters = [];
    private static readonly float[] s_discarded = new float[2 * Mixer.BlockFrames];
    private static Mixer s_mixer = new();
    // Without an audio device: seconds of sound that the frame loop still has to mix.
    private static double s_pendingSeconds;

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
    public static Func<AudioClip, float[]?>? SeparateOutput
    {
        get => s_mixer.SeparateOutput;
        set => s_mixer.SeparateOutput = value;
    }

    /// <summary>Fills the span with the next samples, alternating between left and right.</summary>
    /// <remarks>Never waits or allocates.</remarks>
    public static void Pull(Span<float> samples) => s_mixer.Pull(samples);

    internal static long Now => s_mixer.Now;

    internal static void Begin(Voice voice, Playback sound) => s_mixer.Begin(voice, sound);

    internal static void Register(AudioSource source)
    {
        if (!s_activeSources.Contains(source)) s_activeSources.Add(source);
    }

    internal static void StopClip(AudioClip clip)
    {
        foreach (var source in s_activeSources) source.StopClip(clip);
    }

    internal static void Step()
    {
        for (int i = s_activeSources.Count - 1; i >= 0; i--)
        {
            var source = s_activeSources[i];
            if (EngineObject.IsMissing(source) || !source.UpdateVoice()) s_activeSources.RemoveAt(i);
        }
        s_mixer.IsHeld = App.IsPaused;
        s_mixer.Volume = App.IsPaused || !App.IsFocused && !IsHeardInBackground ? 0 : AudioListener.MasterVolume * Gain;
        if (AudioListener.Current is { } listener && listener.Get<AudioSource>() is null)
            s_mixer.Filters = FiltersOn(listener.Object, s_mixer.Filters);
        else
            s_mixer.Filters = [];

        s_pendingSeconds = HasDevice ? 0 : s_pendingSeconds + Clock.UnscaledDelta;
        while (s_pendingSeconds >= Mixer.BlockSeconds)
        {
            s_mixer.Pull(s_discarded);
            s_pendingSeconds -= Mixer.BlockSeconds;
        }
    }

    /// <summary>Returns the active filters on an object.</summary>
    /// <remarks>If they are still the same, returns the current array, which avoids an allocation.</remarks>
    internal static IAudioFilter[] FiltersOn(SceneObject o, IAudioFilter[] current)
    {
        s_foundFilters.Clear();
        o.GetAll(s_foundFilters);
        // Keep a low-pass filter that was disabled, because it still has to fade out.
        for (int i = s_foundFilters.Count - 1; i >= 0; i--)
        {
            bool isOff = s_foundFilters[i] is Component { IsActiveAndEnabled: false };
            if (isOff && s_foundFilters[i] is not LowPass) s_foundFilters.RemoveAt(i);
        }
        return CollectionsMarshal.AsSpan(s_foundFilters).SequenceEqual(current) ? current : [.. s_foundFilters];
    }

    private static void Reset()
    {
        s_activeSources.Clear();
        s_mixer = new Mixer();
        s_pendingSeconds = 0;
        (HasDevice, Gain, IsHeardInBackground) = (false, 1, false);
    }
}
