namespace Kestry.Audio;

/// <summary>
/// A source of music. It is on its way to one volume at a time, and sets out from what is heard of it: whatever goes does not become loud once more.
/// </summary>
internal sealed class MusicChannel(AudioManager manager, AudioSource source, LowPass filter)
{
    private TaskHandle? _fade;
    private float _volume = source.Volume;
    private bool _isFadingOut;

    public AudioSource Source => source;
    public LowPass Filter => filter;

    public bool IsFading => _fade is { IsDone: false };
    public bool IsEnding => _isFadingOut && IsFading;

    /// <summary>As loud as it is, or is about to become. What is on its way out stays so, and this is for the piece after it.</summary>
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

    /// <summary>Also during a pause, but no longer when it is on its way out.</summary>
    public bool Plays(AudioClip clip) => source.IsPlayingOrPaused && source.Clip == clip && !IsEnding;

    /// <summary>In place of what it had. It is still to be played.</summary>
    /// <param name="timeSamples">Where it begins.</param>
    public void SetClip(AudioClip clip, float volume, int timeSamples = 0)
    {
        Stop();
        (source.Clip, source.TimeSamples, Volume) = (clip, timeSamples, volume);
    }

    /// <param name="playOneShot">To its end and no further.</param>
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

    private void Fade(bool isOut, float goal, bool stopOnEnd)
    {
        _fade?.Stop();
        _isFadingOut = isOut;
        var way = new AudioFadeParams("", source, source.Volume, goal, stopOnEnd);
        _fade = manager.StartTask(isOut ? manager.SFXFadeOut(way) : manager.SFXFadeIn(way));
    }
}
