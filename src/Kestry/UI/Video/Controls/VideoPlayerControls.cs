using Kestry.Flow;
using Kestry.Utilities;

namespace Kestry.Video;

/// <summary>
/// The controls for skipping, pausing and seeking. They appear after a tap and disappear after a delay. Tapping beside
/// them skips the video, and so does the back button.
/// </summary>
public sealed class VideoPlayerControls : Component
{
    /// <summary>Invisible, and as large as the screen.</summary>
    [Authored] private VideoPlayerButton? _fullscreenButton = null;
    [Authored] private VideoPlayerButton? _skipButton = null, _pauseButton = null;
    [Authored] private VideoPlayerSlider? _videoSlider = null;
    [Authored] private Sprite? _pauseButtonIdleSprite = null, _pauseButtonPressedSprite = null, _playButtonIdleSprite = null, _playButtonPressedSprite = null;

    private readonly Timer _hideDelayTimer = new(), _showDelayTimer = new();
    private Platforms.IButton? _backButton;
    private bool _areControlsVisible, _isPaused;

    public VideoPlayerControls()
    {
        _hideDelayTimer.OnDone = Hide;
        _showDelayTimer.OnDone = Show;
    }

    public event Action? SkipAction;
    public event Action? PauseAction;
    public event Action? ResumeAction;

    /// <summary>Whether a tap beside the other controls skips the video.</summary>
    [Authored] public bool IsFullscreenButtonEnabled { get; set; }
    [Authored] public bool IsPauseButtonEnabled { get; set; }
    [Authored] public bool IsVideoSliderEnabled { get; set; }
    /// <summary>In seconds. With 0 or less, the controls stay visible.</summary>
    [Authored] public float AutoHideDelay { get; set; } = 3;

    [Authored]
    public bool IsSkipButtonEnabled
    {
        get;
        set
        {
            if (value != field && _areControlsVisible) SetSkipButtonVisible(value);
            field = value;
        }
    }

    public VideoPlayerSlider? VideoSlider => _videoSlider;

    public float SliderRatio
    {
        set
        {
            if (_videoSlider != null) _videoSlider.Value = value;
        }
    }

    // ---- Show and hide ----

    public void Show(float delay)
    {
        if (delay > 0) _showDelayTimer.Start(delay);
        else Show();
    }

    public void Show()
    {
        _areControlsVisible = true;
        SetSkipButtonVisible(IsSkipButtonEnabled);
        SetPauseButtonVisible(IsPauseButtonEnabled);
        SetVideoSliderVisible(IsVideoSliderEnabled);
        if (AutoHideDelay > 0) _hideDelayTimer.Start(AutoHideDelay);
        else _hideDelayTimer.Stop();
    }

    public void Hide()
    {
        _areControlsVisible = false;
        SetSkipButtonVisible(false);
        SetPauseButtonVisible(false);
        SetVideoSliderVisible(false);
    }

    public void SetSkipButtonVisible(bool isVisible) => Fade(_skipButton, isVisible);
    public void SetPauseButtonVisible(bool isVisible) => Fade(_pauseButton, isVisible);
    public void SetVideoSliderVisible(bool isVisible) => Fade(_videoSlider, isVisible);
    public void SetFullscreenButtonActive(bool isActive) => SetButtonActive(_fullscreenButton, isActive);

    public static void SetButtonActive(VideoPlayerButton? button, bool isActive)
    {
        if (button != null) button.Object.SetActive(isActive);
    }

    public bool ShouldShowControls() => IsSkipButtonEnabled || IsPauseButtonEnabled || IsVideoSliderEnabled;

    public void PauseHideDelayTimer() => _hideDelayTimer.Pause();

    public void ResumeHideDelayTimer()
    {
        if (AutoHideDelay > 0) _hideDelayTimer.Resume();
    }

    public void UpdateHideDelayTimer() => _hideDelayTimer.Update();
    public void UpdateShowDelayTimer() => _showDelayTimer.Update();

    protected override void Update()
    {
        UpdateHideDelayTimer();
        UpdateShowDelayTimer();
    }

    private static void Fade(VideoPlayerControl? control, bool isVisible)
    {
        if (control != null) control.IsEnabled = isVisible;
    }

    // ---- Taps ----

    /// <summary>Skips the video even if the skip button is disabled.</summary>
    public void SkipVideo() => Guard.Raise(SkipAction);

    public static void RegisterButtonAction(VideoPlayerButton? button, Action callback)
    {
        if (button != null) button.Released += callback;
    }

    public static void UnregisterButtonAction(VideoPlayerButton? button, Action callback)
    {
        if (button is not null) button.Released -= callback;
    }

    protected override void OnEnabled()
    {
        RegisterButtonAction(_fullscreenButton, OnFullscreenButtonReleased);
        RegisterButtonAction(_skipButton, OnSkipButtonReleased);
        RegisterButtonAction(_pauseButton, OnPauseButtonReleased);
        _backButton = FlowManager.IsInstanceNull ? null : FlowManager.Instance.BackButton;
        if (_backButton is not null) _backButton.Pressed += OnSkipButtonReleased;
    }

    protected override void OnDisabled()
    {
        UnregisterButtonAction(_fullscreenButton, OnFullscreenButtonReleased);
        UnregisterButtonAction(_skipButton, OnSkipButtonReleased);
        UnregisterButtonAction(_pauseButton, OnPauseButtonReleased);
        if (_backButton is not null) _backButton.Pressed -= OnSkipButtonReleased;
        _backButton = null;
    }

    private void OnFullscreenButtonReleased()
    {
        if (!_areControlsVisible && ShouldShowControls())
        {
            _showDelayTimer.Stop();
            Show();
        }
        else if (IsFullscreenButtonEnabled) SkipVideo();
    }

    private void OnSkipButtonReleased()
    {
        if (IsSkipButtonEnabled) SkipVideo();
    }

    private void OnPauseButtonReleased()
    {
        _isPaused = !_isPaused;
        if (_isPaused) SetButtonSprites(_pauseButton, _playButtonIdleSprite, _playButtonPressedSprite);
        else SetButtonSprites(_pauseButton, _pauseButtonIdleSprite, _pauseButtonPressedSprite);
        if (_isPaused) Guard.Raise(PauseAction);
        else Guard.Raise(ResumeAction);
    }

    // ---- Sprites: null keeps the current one ----

    public Sprite? SkipButtonIdleSprite { set => SetButtonSprites(_skipButton, value, null); }
    public Sprite? SkipButtonPressedSprite { set => SetButtonSprites(_skipButton, null, value); }

    public Sprite? PauseButtonIdleSprite
    {
        set
        {
            _pauseButtonIdleSprite = value ?? _pauseButtonIdleSprite;
            SetButtonSprites(_pauseButton, _pauseButtonIdleSprite, null);
        }
    }

    public Sprite? PauseButtonPressedSprite
    {
        set
        {
            _pauseButtonPressedSprite = value ?? _pauseButtonPressedSprite;
            SetButtonSprites(_pauseButton, null, _pauseButtonPressedSprite);
        }
    }

    public Sprite? PlayButtonIdleSprite { set => _playButtonIdleSprite = value ?? _playButtonIdleSprite; }
    public Sprite? PlayButtonPressedSprite { set => _playButtonPressedSprite = value ?? _playButtonPressedSprite; }

    public Sprite? SliderHandledSprite
    {
        set
        {
            if (_videoSlider != null) _videoSlider.HandleSprite = value;
        }
    }

    public Sprite? SliderBackgroundSprite
    {
        set
        {
            if (_videoSlider != null) _videoSlider.BackgroundSprite = value;
        }
    }

    public Sprite? SliderFillSprite
    {
        set
        {
            if (_videoSlider != null) _videoSlider.FillSprite = value;
        }
    }

    private static void SetButtonSprites(VideoPlayerButton? button, Sprite? idle, Sprite? pressed)
    {
        if (button == null) return;
        button.IdleSprite = idle;
        button.PressedSprite = pressed;
    }
}
