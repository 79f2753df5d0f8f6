namespace Kestry.Audio;

// Volumes that change over time, once a frame.
public sealed partial class AudioManager
{
    /// <summary>Begins to play the source, and raises its volume.</summary>
    public IEnumerator SFXFadeIn(AudioFadeParams fadeParams)
    {
        var source = fadeParams.Source;
        if (source == null || source.Clip is null) yield break;
        source.Volume = fadeParams.InitialVolume;            // its first moment is heard before the next frame
        if (fadeParams.StopOnEnd) source.PlayOneShot(source.Clip);
        else if (!source.IsPlaying) source.Play();           // what plays already only changes its volume
        for (float time = 0; Fade(fadeParams, ref time);) yield return null;
        RemoveLoopingSFXCoroutine(fadeParams.Tag);
    }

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

    /// <summary>A frame's worth of it, unless its sound stands still; false at the end.</summary>
    private bool Fade(in AudioFadeParams fadeParams, ref float time)
    {
        var source = fadeParams.Source;
        if (source == null) return false;
        if (source.Group is not { IsPaused: true }) time += Clock.Delta;
        float share = Math.Clamp(time / _fadeTime, 0, 1);
        source.Volume = float.Lerp(fadeParams.InitialVolume, fadeParams.EndVolume, share);
        return share < 1;
    }
}
