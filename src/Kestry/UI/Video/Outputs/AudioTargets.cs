using Kestry.Audio;

namespace Kestry.Video;

/// <summary>Where the sound of a video is played.</summary>
public abstract class AudioTarget : Component
{
    [Authored] private float _volume = 1;

    public event Action<AudioTarget>? Modified;

    public float Volume => _volume;
    public abstract VideoSoundOutput OutputMode { get; }

    public virtual void OnPlaybackEnded() { }
    public virtual void OnPlaybackPaused() { }
    /// <param name="ratio">From 0 to 1.</param>
    public virtual void OnPlaybackPositionModified(float ratio) { }
    public virtual void OnPlaybackResumed() { }
    public virtual void OnPlaybackStarted() { }
    public virtual void OnPlaybackStopped() { }

    public void NotifyModified() => Guard.Raise(Modified, this);
}

/// <summary>Plays the sound directly on the audio device.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AudioDeviceTarget : AudioTarget
{
    public override VideoSoundOutput OutputMode => VideoSoundOutput.Direct;
}

/// <summary>
/// Plays the sound through an audio source, which can also play a separate soundtrack in sync with the video.
/// </summary>
public class AudioSourceTarget : AudioTarget
{
    [Authored] private AudioSource? _audioSource = null;

    public override VideoSoundOutput OutputMode => VideoSoundOutput.AudioSource;
    public AudioSource? AudioSource { get => GetAudioSource(); set => _audioSource = value; }

    protected virtual AudioSource? GetAudioSource() => _audioSource;

    public override void OnPlaybackStarted()
    {
        if (AudioSource is { IsPlaying: false } source) source.Play();
    }

    public override void OnPlaybackPaused() => AudioSource?.Pause();
    public override void OnPlaybackResumed() => AudioSource?.UnPause();
    public override void OnPlaybackStopped() => AudioSource?.Stop();
    public override void OnPlaybackEnded() => AudioSource?.Stop();

    public override void OnPlaybackPositionModified(float ratio)
    {
        if (AudioSource is { Clip: { } clip } source) source.Time = Math.Clamp(ratio, 0, 1) * clip.Length;
    }
}

/// <summary>Plays the sound through the audio source that <see cref="AudioManager"/> reserves for videos.</summary>
public sealed class AudioManagerTarget : AudioSourceTarget
{
    public const string DebugTag = "Videos";

    protected override AudioSource? GetAudioSource() => AudioManager.Instance?.VideoAudioSource;
}
