namespace Kestry.Audio;

// Volumes that change over time, once a frame.
public sealed partial class AudioManager
{
    /// <summary>A fade of music, of which each channel has at most one up and one down.</summary>
    private sealed class MusicFade(AudioManager manager)
    {
        private TaskHandle? task;

        public AudioFadeParams Params { get; private set; }
        public bool IsRunning => task is { IsDone: false };

        /// <summary>In place of the one before, whose source stays as loud as it was then.</summary>
        public void In(AudioSource? source, float from, float to, bool playOneShot = false) =>
            Start(new("", source, from, to, playOneShot), manager.SFXFadeIn);

        public void Out(AudioSource? source, float from) => Start(new("", source, from, 0, true), manager.SFXFadeOut);

        /// <summary>As loud as it was to become, at once.</summary>
        public void Complete()
        {
            if (IsRunning && Params.Source != null) Params.Source.Volume = Params.EndVolume;
            Cancel();
        }

        public void Cancel()
        {
            task?.Stop();
            (task, Params) = (null, default);
        }

        private void Start(AudioFadeParams wanted, Func<AudioFadeParams, IEnumerator> fade)
        {
            Cancel();
            Params = wanted;
            task = manager.StartTask(fade(wanted));
        }
    }

    /// <summary>Begins to play the source, and raises its volume.</summary>
    public IEnumerator SFXFadeIn(AudioFadeParams fadeParams)
    {
        var source = fadeParams.Source;
        if (source == null || source.Clip is null) yield break;
        if (fadeParams.StopOnEnd) source.PlayOneShot(source.Clip);
        else if (!source.IsPlaying) source.Play();           // what plays already only changes its volume
        for (float time = 0; Fade(fadeParams, ref time);) yield return null;
        RemoveLoopingSFXCoroutine(fadeParams.Tag);
    }

    public IEnumerator SFXFadeOut(AudioFadeParams fadeParams)
    {
        var source = fadeParams.Source;
        if (source == null || source.Clip is null) yield break;
        if (fadeParams.Tag.Length > 0) _fadingSfXs.Add(fadeParams.Tag);
        for (float time = 0; Fade(fadeParams, ref time);) yield return null;
        if (source != null && fadeParams.StopOnEnd)
        {
            source.Stop();
            source.Clip = null;
        }
        else if (source != null) source.Pause();
        if (fadeParams.Tag.Length == 0) yield break;
        RemoveLoopingSFXCoroutine(fadeParams.Tag);
        if (fadeParams.StopOnEnd) RemoveLoopingSFX(fadeParams.Tag);
    }

    /// <summary>A frame's worth of it, unless its sound stands still; false at the end. Who switches the sound off meanwhile doesn't hear it come back.</summary>
    private bool Fade(in AudioFadeParams fadeParams, ref float time)
    {
        var source = fadeParams.Source;
        if (source == null) return false;
        if (source.Group is not { IsPaused: true }) time += Clock.Delta;
        float share = Math.Clamp(time / _fadeTime, 0, 1);
        source.Volume = IsMuted(source) ? 0 : fadeParams.InitialVolume + share * (fadeParams.EndVolume - fadeParams.InitialVolume);
        return share < 1;
    }

    private bool IsMuted(AudioSource source) =>
        source == MusicAudioSource1 || source == MusicAudioSource2 || source == UIMusicAudioSource ? IsMusicMuted : IsSFXMuted;
}
