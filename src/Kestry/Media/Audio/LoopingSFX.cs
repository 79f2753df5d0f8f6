namespace Kestry.Audio;

/// <summary>A sound that goes on until it is told to stop, with a beginning and an end of their own if it has them.</summary>
public sealed class LoopingSFX(string tag, AudioSource? beginAudioSource, AudioSource? loopAudioSource, AudioSource? endAudioSource, float volume)
{
    public string Tag { get; set; } = tag;
    public AudioSource? BeginAudioSource { get; set; } = beginAudioSource;
    public AudioSource? LoopAudioSource { get; set; } = loopAudioSource;
    public AudioSource? EndAudioSource { get; set; } = endAudioSource;
    /// <summary>What <see cref="RestoreVolume"/> gives back to it, whatever has faded.</summary>
    public float Volume { get; set; } = volume;

    /// <summary>It fades out, or only its end is still to be heard.</summary>
    internal bool IsEnding { get; set; }
    /// <summary>Also while it is paused.</summary>
    internal bool IsPlayingOrPaused => BeginAudioSource is { IsPlayingOrPaused: true } || LoopAudioSource is { IsPlayingOrPaused: true } || EndAudioSource is { IsPlayingOrPaused: true };

    public void Play()
    {
        if (BeginAudioSource == null)
        {
            if (LoopAudioSource != null) LoopAudioSource.Play();
            return;
        }
        if (BeginAudioSource.IsPlaying || LoopAudioSource is { IsPlaying: true }) return;
        // On the loudspeaker's clock: neither a gap nor an overlap.
        double now = AudioClock.Dsp, rest = (BeginAudioSource.Clip?.Length ?? 0) - BeginAudioSource.Time;
        BeginAudioSource.PlayScheduled(now);
        if (LoopAudioSource != null) LoopAudioSource.PlayScheduled(now + rest);
    }

    /// <summary>A loop that waits for its beginning to end waits on afterwards.</summary>
    public void Pause() => ForEach(static source => source.Pause());

    public void Resume() => ForEach(static source => source.UnPause());

    /// <summary>Its end is still heard, unless it was begun in a silence and nobody has heard it at all.</summary>
    public void Stop()
    {
        bool isUnheard = AudioPause.IsPaused(Sounds.Loops) && BeginAudioSource is not { TimeSamples: > 0 } && LoopAudioSource is not { TimeSamples: > 0 };
        if (BeginAudioSource != null) BeginAudioSource.Stop();
        if (LoopAudioSource != null) LoopAudioSource.Stop();
        if (!isUnheard && EndAudioSource is { IsPlaying: false } end && end != null) end.Play();
    }

    public void Kill() => ForEach(static source => source.Stop());
    public void Mute(bool mute = true) => ForEach(source => source.Mute = mute);

    public void RestoreVolume()
    {
        float volume = Volume;
        ForEach(source => source.Volume = volume);
    }

    internal void DestroySources() => ForEach(static source => Objects.Destroy(source));

    private void ForEach(Action<AudioSource> change)
    {
        foreach (var source in (ReadOnlySpan<AudioSource?>)[BeginAudioSource, LoopAudioSource, EndAudioSource])
            if (source != null) change(source);
    }
}
