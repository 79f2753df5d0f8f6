using Kestry.Vellox.Activities;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Ftux;

/// <summary>
/// Points at something with an arrow that bobs above it and a pulsating light around it. If the player hesitates, a
/// hand shows where to tap.
/// </summary>
public sealed class HintVisuals : Component, IApproachTarget
{
    private const float SecondsToHand = 5, HandTapHeight = 0.3f;            // the height is in metres

    /// <summary>The sprites of its children fade with it.</summary>
    [Authored] private SpriteRenderer? _arrowSprite = null;
    /// <summary>The object that bobs up and down.</summary>
    [Authored] private Transform? _arrowTransform = null;
    [Authored] private SpriteRenderer? _haloSprite = null, _glow = null;
    /// <summary>A hand that taps on the ground.</summary>
    [Authored] private SpriteRenderer? _handSprite = null;
    /// <summary>Seconds.</summary>
    [Authored] private float _cycleDuration = 1.4f, _arrowFadeOutDuration = 0.2f, _haloFadeOutDuration = 0.2f;
    [Authored] private Ease _cycleEaseType = Ease.InOutQuad;
    [Authored] private float _arrowFloatingDistance = 0.5f;

    private Vector3? _arrowPosition;
    private Tween? _arrowTween, _glowTween, _handTween;
    private StageTimer? _handTimer;

    /// <summary>Where the player character goes after a tap on the hint. Null while the arrow is invisible.</summary>
    public Transform? Goal => _arrowSprite != null && _arrowSprite.Color.A > 0 ? Transform : null;
    public float HalfCycle => _cycleDuration / 2;
    private SpriteRenderer[] Arrow => _arrowSprite == null ? [] : _arrowSprite.Object.AllInChildren<SpriteRenderer>();

    protected override void OnWake()
    {
        foreach (var sprite in (SpriteRenderer?[])[.. Arrow, _haloSprite, _glow, _handSprite])
            if (sprite != null) sprite.Color = sprite.Color.WithAlpha(0);
        _handTimer = new(this, SecondsToHand);
        _handTimer.Completed += _ => ShowHand();
    }

    protected override void OnDestroyed()
    {
        _arrowTween?.Kill();
        _glowTween?.Kill();
        _handTween?.Kill();
        _handTimer?.Dispose();
    }

    public void Activate()
    {
        _handTimer?.Reset();
        _handTimer?.Start();
        FadeArrow(1);
        if (_haloSprite != null) _haloSprite.FadeTo(1, _haloFadeOutDuration);
        if (_arrowTransform != null)
        {
            _arrowTween?.Kill();
            _arrowTransform.Position = _arrowPosition ??= _arrowTransform.Position;
            _arrowTween = _arrowTransform.MoveBy(new(0, _arrowFloatingDistance, 0), HalfCycle)
                .Ease(_cycleEaseType)
                .Loops(-1, LoopKind.Yoyo);
        }
        if (_glow == null) return;
        _glowTween?.Kill();
        _glowTween = _glow.FadeTo(1, HalfCycle).Ease(_cycleEaseType).Loops(-1, LoopKind.Yoyo);
    }

    private void ShowHand()
    {
        if (_handSprite == null) return;
        _handSprite.FadeTo(1, _arrowFadeOutDuration);
        _handTween ??= _handSprite.Transform.MoveBy(new(0, -HandTapHeight, 0), HalfCycle / 2)
            .Ease(_cycleEaseType)
            .Loops(-1, LoopKind.Yoyo);
    }

    public void FadeOutArrow()
    {
        FadeArrow(0);
        _handTimer?.Reset();
        if (_handSprite != null) _handSprite.FadeTo(0, _arrowFadeOutDuration);
    }

    private void FadeArrow(float alpha)
    {
        foreach (var sprite in Arrow) sprite.FadeTo(alpha, _arrowFadeOutDuration);
    }

    public void FadeOutHalo()
    {
        _glowTween?.Kill();
        if (_glow != null) _glow.FadeTo(0, _haloFadeOutDuration);
        if (_haloSprite != null) _haloSprite.FadeTo(0, _haloFadeOutDuration);
    }
}
