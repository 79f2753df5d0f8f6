namespace Kestry.UI;

/// <summary>Fades several graphics together, and lets fingers through those that have gone.</summary>
public class GraphicFader : Component
{
    [Authored] private Graphic?[] _targetGraphics = [];
    [Authored] private Ease _easeInType = Ease.InQuad, _easeOutType = Ease.OutQuad;
    [Authored] private bool _isVisibleOnAwake = true, _toggleRaycastTarget = true;
    [Authored] private float _easeInDuration = 0.25f, _easeOutDuration = 0.25f, _maxAlpha = 1, _minAlpha = 0;
    private Tween? _fade;

    public void FadeIn() => CrossFadeAlpha(_maxAlpha, _easeInDuration, _easeInType, () => Toggle(true));
    public void FadeOut() => CrossFadeAlpha(_minAlpha, _easeOutDuration, _easeOutType, () => Toggle(false));

    /// <summary>From where it stands; a fade under way is given up.</summary>
    public void CrossFadeAlpha(float targetAlpha, float duration, Ease easeType, Action? onComplete)
    {
        _fade?.Kill();
        _fade = Tweens.Value(GetAlpha(), targetAlpha, duration, SetAlpha).Ease(easeType).Target(this);
        if (onComplete is not null) _fade.OnComplete(onComplete);
    }

    public float GetAlpha() => _targetGraphics.Length > 0 && _targetGraphics[0] is { } first && first != null ? first.Alpha : 0;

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
        Toggle(false);
    }

    protected override void OnDestroyed() => _fade?.Kill();

    private void Toggle(bool isTouchable)
    {
        if (_toggleRaycastTarget) SetTargetGraphicRaycastsEnabled(isTouchable);
    }
}
