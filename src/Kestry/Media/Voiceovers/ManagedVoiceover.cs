using Kestry.Audio;

namespace Kestry.Voiceovers;

/// <summary>One request to say something, from its delay to its end.</summary>
public sealed class ManagedVoiceover
{
    private AudioClip? _audioClip;                           // what it has given to its source

    /// <summary>A copy of the asset that was asked for, so that its state belongs to this request. Those of a collection share one.</summary>
    public VoiceoverResource Resource { get; }
    public AudioSource? AudioSource { get; }

    public Action<VoiceoverResource?>? OnStart { get; set; }
    public Action<VoiceoverResource?>? OnEnd { get; set; }
    public Action<VoiceoverResource?>? OnPause { get; set; }
    public Action<VoiceoverResource?>? OnResume { get; set; }
    public Action<VoiceoverResource?>? OnInterrupt { get; set; }
    public Action<VoiceoverResource?>? OnIgnore { get; set; }

    // In seconds of the loudspeaker's clock.
    internal double DelayTime, PlaybackTime;
    internal bool IsDue, WasQueued;

    internal ManagedVoiceover(VoiceoverResource resource, AudioSource? audioSource) => (Resource, AudioSource) = (resource, audioSource);

    public float DelayDuration => Resource.DelayDuration;
    public float DisableDuration => Resource.DisableDuration;
    public float PlaybackDuration => Resource.PlaybackDuration;
    public float PostPlaybackDelayDuration => Resource.PostPlaybackDelayDuration;
    public bool IsForced => Resource.IsForced;

    /// <summary>Its source may be saying something else by now.</summary>
    public bool IsPlaying => HasSource && AudioSource!.IsPlaying;

    private bool HasSource => _audioClip is not null && AudioSource != null && AudioSource.Clip == _audioClip;

    /// <summary>Whether it says the same as that asset would.</summary>
    public bool IsFor(VoiceoverResource? resource) => Resource.Equals(resource);

    public void Play()
    {
        if (AudioSource == null || Resource.AudioClip is not { } clip) return;
        _audioClip = clip;
        AudioSource.Clip = null;                            // one that was paused must not go on from there
        AudioSource.Clip = clip;
        AudioSource.Group = null;                           // it stands still with all that is said, whoever else is silent
        AudioSource.Volume = AudioManager.IsInstanceNull || AudioManager.Instance.IsVOEnabled ? 1 : 0;
        AudioSource.PlayScheduled(AudioClock.Dsp + 1.0 / AudioClock.SampleRate);
        EndWithClip(clip);
    }

    public void Stop()
    {
        if (HasSource) AudioSource!.Stop();
    }

    public void Pause()
    {
        if (HasSource)
        {
            AudioSource!.Pause();
            AudioSource.SetScheduledEnd(double.MaxValue);
        }
        Guard.Raise(OnPause, Resource);
    }

    public void Resume()
    {
        if (HasSource)
        {
            AudioSource!.UnPause();
            EndWithClip(_audioClip!);
        }
        Guard.Raise(OnResume, Resource);
    }

    public void ClearCallbacks() => OnStart = OnEnd = OnPause = OnResume = OnInterrupt = OnIgnore = null;

    /// <summary>Takes it away without a word to anybody.</summary>
    internal void Destroy()
    {
        ClearCallbacks();
        if (Resource is not VoiceoverResourceCollection) Objects.Destroy(Resource);
    }

    private void EndWithClip(AudioClip clip) =>
        AudioSource!.SetScheduledEnd(AudioClock.Dsp + (double)clip.Samples / clip.Frequency - AudioSource.Time);
}
