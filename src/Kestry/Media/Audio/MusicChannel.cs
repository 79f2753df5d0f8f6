namespace Kestry.Audio;

/// <summary>
/// An audio source for music. A new fade starts at the current volume and replaces the previous fade.
/// </summary>
/// <remarks>A fade-out can't be interrupted by another fade: music that is ending never gets louder again.</remarks>
internal sealed class MusicChannel(AudioManager manager, AudioSource source, LowPass filter)
{
    private TaskHandle? _fade;
    private float _volume = source.Volume;
    private bool _isFadingOut;

    public AudioSource Source => source;
    public LowPass Filter => filter;

    public bool IsFading => _fade is { IsDone: false };
    public bool IsEnding => _isFadingOut && IsFading;

    /// <summary>
    /// The volume that was set last. During a fade, the source may not have reached it yet. If it is set during a
    /// fade-out, the music still fades out. Only UI music that starts afterwards without a fade uses the new value.
    /// </summary>
    public float Volume
    {
        get => _volume;
        set
        {
            _volume = value;
            if (IsEnding) return;
            _fade?.Stop();
            source.Volume = value;
        }
    }

    /// <summary>Also true during a pause, but false while the clip is fading out.</summary>
    public bool Plays(AudioClip clip) => source.IsPlayingOrPaused && source.Clip == clip && !IsEnding;

    /// <summary>Replaces the current clip, without playing the new one.</summary>
    /// <param name="timeSamples">The start position in samples.</param>
    public void SetClip(AudioClip clip, float volume, int timeSamples = 0)
    {
        Stop();
        (source.Clip, source.TimeSamples, Volume) = (clip, timeSamples, volume);
    }

    /// <param name="playOneShot">Plays the clip only once, even if the source is set to loop.</param>
    public void FadeTo(float volume, bool playOneShot = false)
    {
        if (IsEnding) return;
        _volume = volume;
        Fade(false, volume, playOneShot);
    }

    public void FadeOut()
    {
        if (!source.IsPlayingOrPaused) Stop();
        else if (!IsEnding) Fade(true, 0, true);
    }

    public void Stop()
    {
        _fade?.Stop();
        source.Stop();
        source.Clip = null;
    }

    private void Fade(bool isOut, float targetVolume, bool stopOnEnd)
    {
        _fade?.Stop();
        _isFadingOut = isOut;
        var fadeParams = new AudioFadeParams("", source, source.Volume, targetVolume, stopOnEnd);
        _fade = manager.StartTask(isOut ? manager.SFXFadeOut(fadeParams) : manager.SFXFadeIn(fadeParams));
    }
}
