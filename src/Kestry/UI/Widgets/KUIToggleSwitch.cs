using Kestry.Colors;

namespace Kestry.UI;

/// <summary>A switch whose knob slides between two positions while its background changes colour.</summary>
public class KUIToggleSwitch : KUIToggle
{
    [Authored] private KUIImage? _background = null, _foreground = null;
    /// <summary>The two positions of the knob, and the knob itself.</summary>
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

    /// <summary>
    /// Darkens the colour of a selected switch, for views in which the selection has to be clearly visible.
    /// </summary>
    public void DarkenHighlightedStates() =>
        Colors = Colors with { Highlighted = _backgroundColorInactive.Darken(0.5f) };

    // ---- Lifecycle ----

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

    /// <summary>Keeps the knob at its anchor, which moves when the size of the switch changes.</summary>
    protected override void OnRectChanged()
    {
        if (_animation is not { IsPlaying: true }) ShowImmediately();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _animation?.Kill();
    }

    // ---- The knob ----

    /// <summary>Animates the knob when the value changes.</summary>
    /// <remarks>Changes before <see cref="OnStart"/> only set the initial state, so they are not animated.</remarks>
    protected override void ShowValue(bool instant)
    {
        base.ShowValue(instant);
        if (_isInitialized && !instant) Animate();
        else ShowImmediately();
    }

    private void Animate()
    {
        if (_stateIndicator == null) return;
        _animation?.Kill();
        _animation = Tweens.Value(Value ? 0 : 1, Value ? 1 : 0, _animationDuration, Show).Ease(_easeType).Target(this);
    }

    private void ShowImmediately()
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
        if (_background != null && ShouldStyleBackground)
            _background.Color = Color.Lerp(_backgroundColorInactive, _backgroundColorActive, ratio);
    }
}
