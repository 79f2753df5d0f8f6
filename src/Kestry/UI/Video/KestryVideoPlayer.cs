using Kestry.Audio;

namespace Kestry.Video;

public enum VideoPlayerErrorType { None = 0, Unknown = 1 }

/// <summary>Callbacks for a video that is shown in its own view.</summary>
public sealed class VideoPlayerCallbacks
{
    public Action<VideoResource?, VideoPlayerErrorType>? ErrorReceived { get; set; }
    public Action<VideoResource?, long>? FrameReady { get; set; }
    public Action<VideoResource?>? FrameDropped { get; set; }
    public Action<VideoResource?>? PlaybackCompleted { get; set; }
    public Action<VideoResource?>? PlaybackLooped { get; set; }
    public Action<VideoResource?>? PlaybackSkipped { get; set; }
    public Action<VideoResource?>? PlaybackStarted { get; set; }
    public Action<VideoResource?>? PrepareCompleted { get; set; }
    public Action<VideoResource?>? SeekCompleted { get; set; }
}

/// <summary>
/// Plays videos with the settings of their resource, in the player's language, and counts how often each video was
/// watched to the end.
/// </summary>
public sealed class KestryVideoPlayer : Component
{
    [Authored] private AudioTarget? _audioTarget = null;
    [Authored] private VideoTarget? _videoTarget = null;
    [Authored] private VideoPlayer? _player = null;
#pragma warning disable IDE1006 // content files use this name
    [Authored] private bool m_ReleaseVideoTextureOnDestroy = false;
#pragma warning restore IDE1006
    private VideoResource? _resource;

    public event Action<VideoResource?, VideoPlayerErrorType>? ErrorReceived;
    /// <summary>Raised for the first frame, and for each later one if the resource requests that.</summary>
    public event Action<VideoResource?, long>? FrameReady;
    public event Action<VideoResource?>? FrameDropped;
    public event Action<VideoResource?>? PlaybackCompleted;
    /// <summary>Raised each time a looping video starts again.</summary>
    public event Action<VideoResource?>? PlaybackLooped;
    public event Action<VideoResource?>? PlaybackSkipped;
    public event Action<VideoResource?>? PlaybackStarted;
    public event Action<VideoResource?>? PrepareCompleted;
    public event Action<VideoResource?>? SeekCompleted;

    // Also null if the component has been destroyed.
    private VideoPlayer? Player => _player.OrNull();
    private AudioTarget? AudioOutput => _audioTarget.OrNull();
    private VideoTarget? VideoOutput => _videoTarget.OrNull();

    public bool VideoPlaying => Player is { IsPlaying: true };
    public bool IsPrepared => Player is { IsPrepared: true };
    public bool IsPaused => Player is { IsPaused: true };
    public long Frame => Player?.Frame ?? 0;
    public bool IsAudible => Player is { IsAudible: true } || _resource?.AudioClip is not null;
    /// <summary>Null if the sound is played directly on the audio device.</summary>
    public AudioSource? AudioSource => (AudioOutput as AudioSourceTarget)?.AudioSource;

    /// <summary>From 0 to 1. Always 0 for a video from a URL, because its length is unknown.</summary>
    public float NormalizedTime
    {
        get => Player is { Length: > 0 } player ? (float)Math.Clamp(player.Time / player.Length, 0, 1) : 0;
        set
        {
            if (Player is { CanSetTime: true } player) player.Time = player.Length * Math.Clamp(value, 0, 1);
        }
    }

    /// <summary>Shows a video in its own view.</summary>
    public static void TriggerVideoView(VideoResource? resource, VideoPlayerCallbacks? callbacks) =>
        VideoPlayerViewFlow.TriggerAction("PLAY_VIDEO", new()
        {
            [VideoPlayerView.FlowParameterKeys.Callbacks] = callbacks,
            [VideoPlayerView.FlowParameterKeys.Resource] = resource
        });

    // ---- Play ----

    public void Prepare(VideoResource? resource)
    {
        if (Configure(resource)) _player!.Prepare();
    }

    public void Play(VideoResource? resource)
    {
        if (Configure(resource)) _player!.Play();
    }

    public void Pause()
    {
        Player?.Pause();
        AudioOutput?.OnPlaybackPaused();
    }

    public void Resume()
    {
        Player?.Play();
        AudioOutput?.OnPlaybackResumed();
    }

    public void Stop()
    {
        Player?.Stop();
        AudioOutput?.OnPlaybackStopped();
    }

    public void Skip()
    {
        Stop();
        Guard.Raise(PlaybackSkipped, _resource);
    }

    // ---- Settings ----

    private bool Configure(VideoResource? resource)
    {
        _resource = resource;
        if (resource == null) return false;
        if (Player is not { } player)
        {
            Log.WarnOnce($"\"{Name}\" has no \"_player\", so its videos are not played");
            return false;
        }
        player.Source = resource.Source;
        if (resource.Source == VideoSource.Clip) player.Clip = resource.Clip;
        else player.Url = resource.Url;
        player.Aspect = resource.AspectRatio;
        player.ControlledTracks = resource.ControlledAudioTrackCount;
        player.Looping = resource.IsLooping;
        if (player.CanSetSpeed) player.Speed = resource.PlaybackSpeed;
        player.SendFrameReady = true;
        if (player.CanSetSkip) player.SkipOnDrop = resource.SkipOnDrop;
        if (player.CanSetTime && player.Time != resource.StartTime) player.Time = resource.StartTime;
        if (player.CanSetTimeSource) player.TimeSource = resource.TimeSource;
        player.WaitForFirstFrame = resource.WaitForFirstFrame;
        ConfigureAudioOutput(AudioOutput);
        ConfigureVideoOutput(VideoOutput);
        if (!player.HasOutput)
            Log.WarnOnce($"\"{Name}\" has {(VideoOutput is null ? "no \"_videoTarget\"" : "a \"_videoTarget\" with nothing to draw on")}, so its videos are not visible");
        return true;
    }

    private void ConfigureAudioOutput(AudioTarget? target)
    {
        if (Player is not { } player || target is null) return;
        player.Output = target.OutputMode;
        int track = GetLocalizedAudioTrackIndex(_resource, 0);
        float volume = target.Volume * (_resource?.AudioTracks.ElementAtOrDefault(track)?.Volume ?? 1);
        if (target is not AudioSourceTarget sourceTarget)
        {
            player.TrackVolume(track, volume);
            return;
        }
        if (sourceTarget.AudioSource is { } source)
        {
            source.Clip = _resource?.AudioClip;
            source.Loop = player.Looping;
            source.Volume = volume;
            source.Mute = !AudioManager.IsInstanceNull && AudioManager.Instance.IsMusicMuted;
        }
        player.TrackTarget(track, sourceTarget.AudioSource);
    }

    private void ConfigureVideoOutput(VideoTarget? target)
    {
        if (Player is not { } player || target is null) return;
        player.Mode = target.RenderMode;
        switch (target)
        {
            case CameraVideoTarget camera:
                player.Camera = camera.TargetCamera;
                player.CameraAlpha = camera.TargetCameraAlpha;
                break;
            case RenderTextureVideoTarget texture:
                player.Target = texture.TargetTexture;
                break;
            case RendererVideoTarget renderer:
                player.Renderer = renderer.TargetMaterialRenderer;
                player.Property = renderer.TargetMaterialProperty;
                break;
        }
    }

    /// <summary>
    /// Returns the index of the audio track in the player's language. If the video has no such track, tries the
    /// fallback languages, and then returns the default index.
    /// </summary>
    public static int GetLocalizedAudioTrackIndex(VideoResource? resource, int defaultIndex)
    {
        if (resource == null) return defaultIndex;
        foreach (var language in LocalizationUtility.GetFallbackLanguageIdentifiers())
            if (resource.GetAudioLanguageIndex(language) is var track and not ErrorCodes.IndexNotFound) return track;
        return defaultIndex;
    }

    // ---- Events of the player ----

    protected override void OnEnabled()
    {
        if (Player is { } player)
        {
            player.ClockResynced += OnClockResynced;
            player.Error += OnError;
            player.FrameDropped += OnFrameDropped;
            player.FrameReady += OnFrameReady;
            player.LoopPointReached += OnLoopPointReached;
            player.Prepared += OnPrepared;
            player.SeekCompleted += OnSeekCompleted;
            player.Started += OnStarted;
        }
        if (AudioOutput is { } audioOutput) audioOutput.Modified += ConfigureAudioOutput;
        if (VideoOutput is { } videoOutput) videoOutput.Modified += ConfigureVideoOutput;
    }

    protected override void OnDisabled()
    {
        if (_player is { } player)
        {
            player.ClockResynced -= OnClockResynced;
            player.Error -= OnError;
            player.FrameDropped -= OnFrameDropped;
            player.FrameReady -= OnFrameReady;
            player.LoopPointReached -= OnLoopPointReached;
            player.Prepared -= OnPrepared;
            player.SeekCompleted -= OnSeekCompleted;
            player.Started -= OnStarted;
        }
        if (_audioTarget is { } audioOutput) audioOutput.Modified -= ConfigureAudioOutput;
        if (_videoTarget is { } videoOutput) videoOutput.Modified -= ConfigureVideoOutput;
    }

    protected override void OnDestroyed()
    {
        // Reads the field _player, because the property Player is null if the VideoPlayer component was destroyed
        // first.
        if (m_ReleaseVideoTextureOnDestroy && _player?.Target is { } target) target.Release();
    }

    protected override void OnFocused(bool focused)
    {
        if (focused && IsPaused) Resume();
        else if (!focused && VideoPlaying) Pause();
    }

    private void OnPrepared(VideoPlayer player) => Guard.Raise(PrepareCompleted, _resource);
    private void OnFrameDropped(VideoPlayer player) => Guard.Raise(FrameDropped, _resource);
    private void OnClockResynced(VideoPlayer player, double time) => OnSeekCompleted(player);

    private void OnError(VideoPlayer player, string message)
    {
        var type = string.IsNullOrEmpty(message) ? VideoPlayerErrorType.None : VideoPlayerErrorType.Unknown;
        Guard.Raise(ErrorReceived, _resource, type);
    }

    private void OnStarted(VideoPlayer player)
    {
        AudioOutput?.OnPlaybackStarted();
        Guard.Raise(PlaybackStarted, _resource);
    }

    private void OnFrameReady(VideoPlayer player, long frame)
    {
        player.SendFrameReady = _resource != null && _resource.SendFrameReadyEvents;
        if (_resource != null)
            VideoOutput?.Resize(new(player.Texture.Width, player.Texture.Height), _resource.AspectRatio);
        Guard.Raise(FrameReady, _resource, frame);
    }

    private void OnSeekCompleted(VideoPlayer player)
    {
        AudioOutput?.OnPlaybackPositionModified(NormalizedTime);
        Guard.Raise(SeekCompleted, _resource);
    }

    private void OnLoopPointReached(VideoPlayer player)
    {
        if (_resource != null) _resource.ViewCount++;
        if (player.Looping)
        {
            Guard.Raise(PlaybackLooped, _resource);
            return;
        }
        AudioOutput?.OnPlaybackEnded();
        Guard.Raise(PlaybackCompleted, _resource);
    }
}
