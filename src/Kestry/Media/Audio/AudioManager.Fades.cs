namespace Kestry.Audio;

// Coroutines for fades. They change the volume of a source once per frame.
public sealed partial class AudioManager
{
    public IEnumerator SFXFadeIn(AudioFadeParams fadeParams)
    {
        var source = fadeParams.Source;
        if (source == null || source.Clip is null) yield break;
        // Set now, because the audio device plays the first samples before the next frame.
        source.Volume = fadeParams.InitialVolume;
        if (fadeParams.StopOnEnd) source.PlayOneShot(source.Clip);
        else if (!source.IsPlaying) source.Play();           // a source that is already playing is not restarted
        for (float time = 0; Fade(fadeParams, ref time);) yield return null;
        RemoveLoopingSFXCoroutine(fadeParams.Tag);
    }

    /// <summary>Fades the source out.</summary>
    /// <remarks>Then stops it if <see cref="AudioFadeParams.StopOnEnd"/> is true, and otherwise pauses it.</remarks>
    public IEnumerator SFXFadeOut(AudioFadeParams fadeParams)
    {
        var source = fadeParams.Source;
        if (source == null || source.Clip is null) yield break;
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

    /// <summary>Advances a fade by one frame, unless the source's group is paused.</summary>
    /// <remarks>Returns false when the fade is complete.</remarks>
    private bool Fade(in AudioFadeParams fadeParams, ref float time)
    {
        var source = fadeParams.Source;
        if (source == null) return false;
        if (source.Group is not { IsPaused: true }) time += Clock.Delta;
        float progress = Math.Clamp(time / _fadeTime, 0, 1);
        source.Volume = float.Lerp(fadeParams.InitialVolume, fadeParams.EndVolume, progress);
        return progress < 1;
    }
}
