namespace Kestry.Audio;

/// <summary>A sound that loops until it is stopped, with optional clips for its beginning and end.</summary>
public sealed class LoopingSFX(
    string tag,
    AudioSource? beginAudioSource,
    AudioSource? loopAudioSource,
    AudioSource? endAudioSource,
    float volume)
{
    public string Tag { get; set; } = tag;
    public AudioSource? BeginAudioSource { get; set; } = beginAudioSource;
    public AudioSource? LoopAudioSource { get; set; } = loopAudioSource;
    public AudioSource? EndAudioSource { get; set; } = endAudioSource;
    /// <summary>The volume that <see cref="RestoreVolume"/> restores after a fade or <see cref="Mute"/>.</summary>
    public float Volume { get; set; } = volume;

    /// <summary>True while the effect fades out or plays its end clip.</summary>
    internal bool IsEnding { get; set; }
    /// <summary>Also true while the effect is paused.</summary>
    internal bool IsPlayingOrPaused =>
        IsInUse(BeginAudioSource) || IsInUse(LoopAudioSource) || IsInUse(EndAudioSource);

    public void Play()
    {
        if (BeginAudioSource == null)
        {
            if (LoopAudioSource != null) LoopAudioSource.Play();
            return;
        }
        if (BeginAudioSource.IsPlaying || LoopAudioSource is { IsPlaying: true }) return;
        // Both clips are scheduled on the audio clock, so that there is neither a gap nor an overlap between them.
        double now = AudioClock.Dsp, remaining = (BeginAudioSource.Clip?.Length ?? 0) - BeginAudioSource.Time;
        BeginAudioSource.PlayScheduled(now);
        if (LoopAudioSource != null) LoopAudioSource.PlayScheduled(now + remaining);
    }

    /// <summary>Pauses all clips of the effect.</summary>
    /// <remarks>If the loop is scheduled to start after the first clip, the pause also delays its start.</remarks>
    public void Pause() => ForEach(static source => source.Pause());

    public void Resume() => ForEach(static source => source.UnPause());

    /// <summary>Stops the loop and plays the end clip.</summary>
    public void Stop()
    {
        // Skip the end clip if the player has not heard the effect at all, because looping effects were already paused
        // when it started.
        bool hasBegun = BeginAudioSource is { TimeSamples: > 0 } || LoopAudioSource is { TimeSamples: > 0 };
        bool isUnheard = AudioPause.IsPaused(Sounds.Loops) && !hasBegun;
        if (BeginAudioSource != null) BeginAudioSource.Stop();
        if (LoopAudioSource != null) LoopAudioSource.Stop();
        if (!isUnheard && EndAudioSource is { IsPlaying: false } end && end != null) end.Play();
    }

    public void Kill() => ForEach(static source => source.Stop());
    public void Mute(bool mute = true) => ForEach(source => source.Mute = mute);

    /// <remarks>The effect stays silent if the player has muted all sound effects.</remarks>
    public void RestoreVolume()
    {
        float volume = Volume;
        Mute(!AudioManager.IsInstanceNull && AudioManager.Instance.IsSFXMuted);
        ForEach(source => source.Volume = volume);
    }

    internal void DestroySources() => ForEach(static source => Objects.Destroy(source));

    private static bool IsInUse(AudioSource? source) => source is { IsPlayingOrPaused: true };

    private void ForEach(Action<AudioSource> change)
    {
        foreach (var source in (ReadOnlySpan<AudioSource?>)[BeginAudioSource, LoopAudioSource, EndAudioSource])
            if (source != null) change(source);
    }
}
