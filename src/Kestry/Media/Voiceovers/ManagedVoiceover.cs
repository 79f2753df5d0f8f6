using Kestry.Audio;

namespace Kestry.Voiceovers;

/// <summary>A requested voiceover, while it is waiting, queued or playing.</summary>
public sealed class ManagedVoiceover
{
    private readonly VoiceoverManager _manager;
    private AudioClip? _audioClip;                           // the clip that this request has assigned to its source
    private int? _suspendedPosition;                         // in samples; null if the clip was not playing

    // Seconds since the request, and seconds since the start of the playback. Pauses don't count. Measured with the
    // audio clock.
    internal double DelayTime, PlaybackTime;
    internal bool IsDue, WasQueued;

    internal ManagedVoiceover(VoiceoverManager manager, VoiceoverResource resource, AudioSource? audioSource) =>
        (_manager, Resource, AudioSource) = (manager, resource, audioSource);

    /// <summary>
    /// A copy of the requested asset, so that the state of each request is separate. Only requests for the same
    /// <see cref="VoiceoverResourceCollection"/> share a copy.
    /// </summary>
    public VoiceoverResource Resource { get; }
    public AudioSource? AudioSource { get; }

    public Action<VoiceoverResource?>? OnStart { get; set; }
    public Action<VoiceoverResource?>? OnEnd { get; set; }
    public Action<VoiceoverResource?>? OnPause { get; set; }
    public Action<VoiceoverResource?>? OnResume { get; set; }
    public Action<VoiceoverResource?>? OnInterrupt { get; set; }
    public Action<VoiceoverResource?>? OnIgnore { get; set; }

    public float DelayDuration => Resource.DelayDuration;
    public float DisableDuration => Resource.DisableDuration;
    public float PlaybackDuration => Resource.PlaybackDuration;
    public float PostPlaybackDelayDuration => Resource.PostPlaybackDelayDuration;
    public bool IsForced => Resource.IsForced;

    /// <summary>False if the audio source is playing another clip by now.</summary>
    public bool IsPlaying => OwnsSource && AudioSource!.IsPlaying;

    /// <summary>The asset whose clip is played. For a collection, this is one of its voiceovers.</summary>
    internal VoiceoverResource? PlayedResource =>
        Resource is VoiceoverResourceCollection collection ? collection.Current : Resource;

    private bool OwnsSource => _audioClip is not null && AudioSource != null && AudioSource.Clip == _audioClip;

    /// <summary>Returns whether this request is for the given voiceover.</summary>
    /// <remarks>Compares by value, because <see cref="Resource"/> is a copy.</remarks>
    public bool IsFor(VoiceoverResource? resource) => Resource.Equals(resource);

    public void Play() => Play(position: 0);

    private void Play(int position)
    {
        if (AudioSource == null || Resource.AudioClip is not { } clip) return;
        _audioClip = clip;
        // Resets the playback position, in case the same clip was paused before.
        AudioSource.Clip = null;
        AudioSource.Clip = clip;
        AudioSource.TimeSamples = position;
        // AudioPause pauses the default group, but only VoiceoverManager should pause voiceovers.
        AudioSource.Group = null;
        AudioSource.Volume = AudioManager.IsInstanceNull || AudioManager.Instance.IsVOEnabled ? 1 : 0;
        AudioSource.PlayScheduled(AudioClock.Dsp + 1.0 / AudioClock.SampleRate);
        EndWithClip(clip);
    }

    public void Stop()
    {
        if (OwnsSource) AudioSource!.Stop();
    }

    public void Pause()
    {
        if (OwnsSource)
        {
            AudioSource!.Pause();
            AudioSource.SetScheduledEnd(double.MaxValue);
        }
        Guard.Raise(OnPause, Resource);
    }

    public void Resume()
    {
        if (OwnsSource)
        {
            AudioSource!.UnPause();
            EndWithClip(_audioClip!);
        }
        Guard.Raise(OnResume, Resource);
    }

    /// <summary>Stops the clip, so that the audio source can play others until <see cref="Continue"/>.</summary>
    internal void Suspend()
    {
        _suspendedPosition = OwnsSource ? AudioSource!.TimeSamples : null;
        Stop();
    }

    /// <summary>Continues the clip where <see cref="Suspend"/> has stopped it.</summary>
    internal void Continue()
    {
        if (_suspendedPosition is { } position) Play(position);
        _suspendedPosition = null;
    }

    /// <summary>Resets the time since the request and the playback time.</summary>
    public void Reset() => DelayTime = PlaybackTime = 0;

    // ---- Callbacks ----

    public void OnStarted()
    {
        Guard.Raise(OnStart, Resource);
        Resource.OnStarted();
    }

    public void OnEnded()
    {
        Guard.Raise(OnEnd, Resource);
        // The asset's OnEnded() unloads the clip, so don't call it if another request is still playing the same clip.
        if (!_manager.IsInUse(PlayedResource)) Resource.OnEnded();
    }

    public void OnInterrupted() => Guard.Raise(OnInterrupt, Resource);
    public void OnIgnored() => Guard.Raise(OnIgnore, Resource);

    public void ClearCallbacks() => OnStart = OnEnd = OnPause = OnResume = OnInterrupt = OnIgnore = null;

    /// <summary>Discards the request without calling its callbacks.</summary>
    public void Destroy()
    {
        ClearCallbacks();
        if (Resource is not VoiceoverResourceCollection) Objects.Destroy(Resource);
    }

    private void EndWithClip(AudioClip clip) =>
        AudioSource!.SetScheduledEnd(AudioClock.Dsp + (double)clip.Samples / clip.Frequency - AudioSource.Time);
}
