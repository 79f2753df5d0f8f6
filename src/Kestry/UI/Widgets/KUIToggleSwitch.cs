using Kestry.Colors;

namespace Kestry.UI;

/// <summary>A switch: its knob slides from one place to the other, and the ground changes its colour.</summary>
public class KUIToggleSwitch : KUIToggle
{
    [Authored] private KUIImage? _background = null, _foreground = null;
    [Authored] private LayoutRect? _offPositionAnchor = null, _onPositionAnchor = null, _stateIndicator = null;
    [Authored] private Ease _easeType = Ease.InQuad;
    [Authored] private float _animationDuration = 0.15f;
    [Authored] private Color _backgroundColorActive = Color.White, _backgroundColorInactive = Color.White;

    private bool _isInitialized;
    private Tween? _animation;

    public bool ShouldStyleBackground => KUIStyleResource.ShouldStyleBackground(ActiveStyleMask);

    public override void SetStyle(KUIStyleResource? style)
    {
        base.SetStyle(style);
        if (style == null || !ShouldStyleBackground) return;
        _backgroundColorActive = style.ToggleSwitchColors.Normal;
        _backgroundColorInactive = style.ToggleSwitchColors.Disabled;
        if (_foreground != null) _foreground.Color = style.NeutralColor;
        ShowBackground(Value ? 1 : 0);
    }

    /// <summary>For screens where the chosen switch must stand out.</summary>
    public void DarkenHighlightedStates() => Colors = Colors with { Highlighted = _backgroundColorInactive.Darken(0.5f) };

    // ---- Life ----

    protected override void OnWake()
    {
        base.OnWake();
        if (Get<ToggleGroup>() is { } group) group.AllowAllOff = true;
    }

    protected override void OnStart()
    {
        base.OnStart();
        _isInitialized = true;
    }

    /// <summary>Its places move with its edges.</summary>
    protected override void OnRectChanged()
    {
        if (_animation is not { IsPlaying: true }) PlaceAtOnce();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _animation?.Kill();
    }

    // ---- The knob ----

    /// <summary>What is set before the start is how it begins; later changes are seen.</summary>
    protected override void ShowValue(bool instant)
    {
        base.ShowValue(instant);
        if (_isInitialized && !instant) Animate();
        else PlaceAtOnce();
    }

    private void Animate()
    {
        if (_stateIndicator == null) return;
        _animation?.Kill();
        _animation = Tweens.Value(Value ? 0 : 1, Value ? 1 : 0, _animationDuration, Show).Ease(_easeType).Target(this);
    }

    private void PlaceAtOnce()
    {
        if (_stateIndicator == null) return;
        _animation?.Kill();
        Show(Value ? 1 : 0);
    }

    private void Show(float ratio)
    {
        ratio = Math.Clamp(ratio, 0, 1);
        ShowBackground(ratio);
        if (_stateIndicator != null && _offPositionAnchor != null && _onPositionAnchor != null)
            _stateIndicator.Position = Vector3.Lerp(_offPositionAnchor.Position, _onPositionAnchor.Position, ratio);
    }

    private void ShowBackground(float ratio)
    {
        if (_background != null && ShouldStyleBackground) _background.Color = Color.Lerp(_backgroundColorInactive, _backgroundColorActive, ratio);
    }
}
