namespace Kestry.UI;

/// <summary>Fades several graphics together. Once they have faded out, they no longer block touches.</summary>
public class GraphicFader : Component
{
    [Authored] private Graphic?[] _targetGraphics = [];
    [Authored] private Ease _easeInType = Ease.InQuad, _easeOutType = Ease.OutQuad;
    [Authored] private bool _isVisibleOnAwake = true, _toggleRaycastTarget = true;
    [Authored] private float _easeInDuration = 0.25f, _easeOutDuration = 0.25f, _maxAlpha = 1, _minAlpha = 0;
    private Tween? _fade;

    public void FadeIn() => CrossFadeAlpha(_maxAlpha, _easeInDuration, _easeInType, () => SetTouchable(true));
    public void FadeOut() => CrossFadeAlpha(_minAlpha, _easeOutDuration, _easeOutType, () => SetTouchable(false));

    /// <summary>Fades from the current alpha value. Cancels a fade that is still running.</summary>
    public void CrossFadeAlpha(float targetAlpha, float duration, Ease easeType, Action? onComplete)
    {
        _fade?.Kill();
        _fade = Tweens.Value(GetAlpha(), targetAlpha, duration, SetAlpha).Ease(easeType).Target(this);
        if (onComplete is not null) _fade.OnComplete(onComplete);
    }

    public float GetAlpha()
    {
        var first = _targetGraphics.Length > 0 ? _targetGraphics[0] : null;
        return first != null ? first.Alpha : 0;
    }

    public void SetAlpha(float alpha)
    {
        foreach (var graphic in _targetGraphics)
            if (graphic != null) graphic.Alpha = alpha;
    }

    public void SetTargetGraphicRaycastsEnabled(bool isEnabled)
    {
        foreach (var graphic in _targetGraphics)
            if (graphic != null) graphic.ReceivesRays = isEnabled;
    }

    protected override void OnWake()
    {
        if (_isVisibleOnAwake) return;
        SetAlpha(_minAlpha);
        SetTouchable(false);
    }

    protected override void OnDestroyed() => _fade?.Kill();

    private void SetTouchable(bool isTouchable)
    {
        if (_toggleRaycastTarget) SetTargetGraphicRaycastsEnabled(isTouchable);
    }
}
