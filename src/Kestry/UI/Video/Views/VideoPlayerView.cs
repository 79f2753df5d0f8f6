using Kestry.Audio;
using Kestry.Cameras;
using Kestry.Flow;

namespace Kestry.Video;

/// <summary>
/// Shows a video on the whole screen, and closes when it ends for any reason, so that the player is never left with a
/// dark screen.
/// </summary>
public class VideoPlayerView : View
{
    public static class FlowParameterKeys
    {
        public const string Callbacks = "CALLBACKS", Resource = "RESOURCE";
    }

    [Authored] public KestryVideoPlayer? Player;
    [Authored] public VideoResource? Resource;
    [Authored] public VideoPlayerControls? Controls;
    [Authored] private Camera? _camera = null;
    [Authored] private bool _playOnViewLoaded = true;

    private bool _isPausedByUser, _isDraggingSlider, _wasPausedOnDragStart;
    private float _playbackRatio;

    // ---- Lifecycle ----

    protected override void OnEnabled()
    {
        if (Controls is { } controls)
        {
            controls.SkipAction += Skip;
            controls.PauseAction += Pause;
            controls.ResumeAction += Resume;
            if (controls.VideoSlider is { } slider)
            {
                slider.DragStarted += OnSliderDragStarted;
                slider.DragEnded += OnSliderDragEnded;
                slider.ValueUpdated += OnSliderValueUpdated;
            }
        }
        if (Player is { } player)
        {
            player.PlaybackStarted += OnPlaybackStarted;
            player.PlaybackLooped += OnPlaybackLooped;
            player.PlaybackCompleted += OnPlaybackCompleted;
            player.PlaybackSkipped += OnPlaybackSkipped;
        }
        DisableScreenTimeout(true);
    }

    protected override void OnDisabled()
    {
        if (Controls is { } controls)
        {
            controls.SkipAction -= Skip;
            controls.PauseAction -= Pause;
            controls.ResumeAction -= Resume;
            if (controls.VideoSlider is { } slider)
            {
                slider.DragStarted -= OnSliderDragStarted;
                slider.DragEnded -= OnSliderDragEnded;
                slider.ValueUpdated -= OnSliderValueUpdated;
            }
        }
        if (Player is { } player)
        {
            player.PlaybackStarted -= OnPlaybackStarted;
            player.PlaybackLooped -= OnPlaybackLooped;
            player.PlaybackCompleted -= OnPlaybackCompleted;
            player.PlaybackSkipped -= OnPlaybackSkipped;
            player.ErrorReceived -= OnErrorReceived;
        }
        AudioPause.Release(this);
        // The monitor must stay on if the view of the next video is already open.
        DisableScreenTimeout(Objects.FindActive<VideoPlayerView>().Any(view => view != this));
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        if (parameters is not null && Player is { } player)
        {
            if (parameters.GetValueOrDefault(FlowParameterKeys.Callbacks) is VideoPlayerCallbacks callbacks)
                Subscribe(player, callbacks);
            player.ErrorReceived += OnErrorReceived;          // added last, so that the caller's handlers run first
        }
        if (parameters?.TryGetValue(FlowParameterKeys.Resource, out var resource) == true)
            Resource = resource as VideoResource;
        if (_playOnViewLoaded) Play(Resource);
    }

    private static void Subscribe(KestryVideoPlayer player, VideoPlayerCallbacks callbacks)
    {
        player.ErrorReceived += callbacks.ErrorReceived;
        player.FrameReady += callbacks.FrameReady;
        player.FrameDropped += callbacks.FrameDropped;
        player.PlaybackCompleted += callbacks.PlaybackCompleted;
        player.PlaybackLooped += callbacks.PlaybackLooped;
        player.PlaybackSkipped += callbacks.PlaybackSkipped;
        player.PlaybackStarted += callbacks.PlaybackStarted;
        player.PrepareCompleted += callbacks.PrepareCompleted;
        player.SeekCompleted += callbacks.SeekCompleted;
    }

    public static void DisableScreenTimeout(bool disable) => Display.Main.NeverSleeps = disable;

    // ---- Playback ----

    public void Play(VideoResource? resource)
    {
        if (resource == null)
        {
            Log.Warning("There is no video to play, so the view closes again", this);
            Skip();
            return;
        }
        ConfigureControls(Controls, resource);
        if (GetCamera(_camera) is { } camera) camera.Background = resource.BackgroundColor;
        _isPausedByUser = false;
        Player?.Play(resource);
    }

    /// <summary>
    /// Skips the video, but not before this view is open, because <see cref="FlowManager"/> can't open the next view
    /// until then.
    /// </summary>
    public void Skip() => StartTask(SkipOnceOpen());

    public void Pause() => SetPaused(true);
    public void Resume() => SetPaused(false);

    private void SetPaused(bool isPaused)
    {
        _isPausedByUser = isPaused;
        if (isPaused) Player?.Pause();
        else Player?.Resume();
    }

    private IEnumerator SkipOnceOpen()
    {
        while (!FlowManager.IsInstanceNull && FlowManager.Instance.IsBusy) yield return null;
        if (Player != null) Player.Skip();
        else Close();
    }

    private void OnPlaybackStarted(VideoResource? resource)
    {
        PauseOtherSounds();
        if (resource != null) VideoPlayerViewTelemetry.OnPlaybackStarted(resource.Name);
    }

    /// <summary>Pauses music and other sounds, but lets voiceovers finish.</summary>
    /// <remarks>If the video itself has no sound, nothing is paused.</remarks>
    private void PauseOtherSounds()
    {
        if (Player is not { IsAudible: true } player) return;
        // AudioPause does not pause sounds without a group; pausing the video's own sound would also stop its image.
        player.AudioSource?.Group = null;
        AudioPause.Request(this, Sounds.Music | Sounds.UIMusic | Sounds.Loops | Sounds.Others);
    }

    /// <summary>
    /// Allows the player to skip the video if it has been watched often enough. This is checked after each loop,
    /// because a looping video never ends.
    /// </summary>
    private void OnPlaybackLooped(VideoResource? resource)
    {
        if (Controls != null && resource != null) AllowSkipping(Controls, resource);
    }

    private void OnPlaybackCompleted(VideoResource? resource)
    {
        if (resource != null) VideoPlayerViewTelemetry.OnPlaybackCompleted(resource.Name);
        Close();
    }

    private void OnPlaybackSkipped(VideoResource? resource)
    {
        if (resource != null) VideoPlayerViewTelemetry.OnPlaybackSkipped(resource.Name);
        Close();
    }

    private void OnErrorReceived(VideoResource? resource, VideoPlayerErrorType error) => Skip();

    public virtual void Close()
    {
        // Resumes the paused sounds before the next view opens, because that view may start its own music.
        AudioPause.Release(this);
        if (FlowManager.IsInstanceNull || FlowManager.Instance.CurrentView == null) return;
        CloseView(null);
        StartTask(CloseUnlessNavigated());
    }

    /// <summary>Closes this view, unless a callback in <see cref="VideoPlayerCallbacks"/> opens another view.</summary>
    private IEnumerator CloseUnlessNavigated()
    {
        // Wait for a frame first, because the callbacks that may open another view are called after the handlers of
        // this view.
        do yield return null;
        // Also waits while another view, such as a dialog, covers this one.
        while (!FlowManager.IsInstanceNull && FlowManager.Instance.IsBusy || IsCovered);
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.TriggerAction("CLOSE");
    }

    // ---- Setup ----

    public static Camera? GetCamera(Camera? camera) =>
        camera != null ? camera : CameraManager.IsInstanceNull ? null : CameraManager.Instance.GUICamera;

    public static void ConfigureControls(VideoPlayerControls? controls, VideoResource? resource)
    {
        if (controls == null || resource == null) return;
        var mask = resource.UIControlsMask;
        controls.AutoHideDelay = resource.UIControlsHideDelay;
        controls.IsPauseButtonEnabled = IsFlagSet(mask, VideoResourceControlFlags.PauseButton);
        AllowSkipping(controls, resource);
        controls.IsVideoSliderEnabled = IsFlagSet(mask, VideoResourceControlFlags.Slider);
        controls.SkipButtonIdleSprite = resource.SkipButtonSprite;
        controls.SkipButtonPressedSprite = resource.SkipButtonSpriteOnPress;
        controls.PauseButtonIdleSprite = resource.PauseButtonSprite;
        controls.PauseButtonPressedSprite = resource.PauseButtonSpriteOnPress;
        controls.PlayButtonIdleSprite = resource.PlayButtonSprite;
        controls.PlayButtonPressedSprite = resource.PlayButtonSpriteOnPress;
        controls.SliderHandledSprite = resource.SliderHandleSprite;
        controls.SliderBackgroundSprite = resource.SliderBackgroundSprite;
        controls.SliderFillSprite = resource.SliderFillSprite;
        if (resource.IsUIVisibleOnPlaybackStart) controls.Show(resource.UIControlsShowDelay);
    }

    private static void AllowSkipping(VideoPlayerControls controls, VideoResource resource)
    {
        var mask = resource.IsSkippable ? resource.UIControlsMask : default;
        controls.IsFullscreenButtonEnabled = IsFlagSet(mask, VideoResourceControlFlags.FullscreenButton);
        controls.IsSkipButtonEnabled = IsFlagSet(mask, VideoResourceControlFlags.SkipButton);
    }

    public static bool IsFlagSet(VideoResourceControlFlags mask, VideoResourceControlFlags flag) =>
        (mask & flag) == flag;

    // ---- Seeking ----

    protected override void Update()
    {
        // When the window regains focus, the player component resumes the video. If the user has paused the video,
        // pause it again.
        if (_isPausedByUser && Player is { VideoPlaying: true }) Player.Pause();
        if (!_isDraggingSlider && Controls != null && Player != null) Controls.SliderRatio = Player.NormalizedTime;
    }

    private void OnSliderDragStarted()
    {
        _isDraggingSlider = true;
        Controls!.PauseHideDelayTimer();
        if (Player == null) return;
        _playbackRatio = Player.NormalizedTime;
        _wasPausedOnDragStart = Player.IsPaused;
        if (!_wasPausedOnDragStart) Player.Pause();
    }

    private void OnSliderValueUpdated(float value)
    {
        if (_isDraggingSlider) _playbackRatio = value;
    }

    private void OnSliderDragEnded()
    {
        _isDraggingSlider = false;
        Controls!.ResumeHideDelayTimer();
        if (Player == null) return;
        Player.NormalizedTime = _playbackRatio;
        if (!_wasPausedOnDragStart) Player.Resume();
    }
}
