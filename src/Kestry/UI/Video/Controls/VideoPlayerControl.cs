using Kestry.UI;

namespace Kestry.Video;

/// <summary>A button or slider in front of a video. It can fade in and out.</summary>
public class VideoPlayerControl : Component
{
    [Authored] private GraphicFader? _graphicFader = null;

    public bool IsEnabled
    {
        set
        {
            if (_graphicFader == null) return;
            if (value) _graphicFader.FadeIn();
            else _graphicFader.FadeOut();
        }
    }
}

public sealed class VideoPlayerButton : VideoPlayerControl
{
    [Authored] private KUIButton? _button = null;

    public event Action? Released;

    public Sprite? IdleSprite
    {
        set
        {
            if (value != null && _button?.TargetGraphic is Image image) image.Sprite = value;
        }
    }

    public Sprite? PressedSprite
    {
        set
        {
            if (value != null && _button != null) _button.Sprites = _button.Sprites with { Pressed = value };
        }
    }

    protected override void OnEnabled()
    {
        if (_button != null) _button.Released += OnReleased;
    }

    protected override void OnDisabled()
    {
        if (_button is not null) _button.Released -= OnReleased;
    }

    private void OnReleased(IKUIButton button) => Guard.Raise(Released);
}

/// <summary>Shows the position in the video. The player can drag it to seek.</summary>
public sealed class VideoPlayerSlider : VideoPlayerControl
{
    public const string DebugTag = "Videos";

    [Authored] private KUISlider? _slider = null;

    public event Action? DragStarted;
    public event Action? DragEnded;
    public event Action<float>? ValueUpdated;

    /// <summary>From 0 to 1.</summary>
    public float Value
    {
        get => _slider != null ? _slider.Value : 0;
        set
        {
            if (_slider != null) _slider.Value = value;
        }
    }

    public Sprite? HandleSprite { set => _slider?.SetHandleImage(value); }
    public Sprite? BackgroundSprite { set => _slider?.SetBackgroundImage(value); }
    public Sprite? FillSprite { set => _slider?.SetFillImage(value); }

    protected override void OnEnabled()
    {
        if (_slider == null) return;
        _slider.ValueUpdated += OnValueUpdated;
        _slider.DragStarted += OnDragStarted;
        _slider.DragEnded += OnDragEnded;
    }

    protected override void OnDisabled()
    {
        if (_slider is null) return;
        _slider.ValueUpdated -= OnValueUpdated;
        _slider.DragStarted -= OnDragStarted;
        _slider.DragEnded -= OnDragEnded;
    }

    private void OnValueUpdated(float value) => Guard.Raise(ValueUpdated, value);
    private void OnDragStarted(PointerEvent e) => Guard.Raise(DragStarted);
    private void OnDragEnded(PointerEvent e) => Guard.Raise(DragEnded);
}
