namespace Kestry.Vellox.Progression;

/// <summary>Fades a material in and out. Not used by this app.</summary>
public sealed class FadeMaterial : Component
{
    [Authored] private Ease _ease = Ease.OutQuad;
    /// <summary>Seconds.</summary>
    [Authored] private float _fadeDuration = 0.5f;
    [Authored] private Material? _material = null;
    [Authored] private float _maxAlpha = 1, _minAlpha = 0;
    private Tween? _tween;

    protected override void OnDestroyed() => _tween?.Kill();

    public void Show() => Fade(_maxAlpha, null);
    public void Hide(Action? callback) => Fade(_minAlpha, callback);
    public void ShowImmedate() => Set(_maxAlpha);
    public void HideImmedate() => Set(_minAlpha);

    private void Fade(float alpha, Action? callback)
    {
        _tween?.Kill();
        _tween = _material?.FadeTo(Math.Clamp(alpha, 0, 1), _fadeDuration)
            .Ease(_ease)
            .OnComplete(() => Guard.Raise(callback));
    }

    private void Set(float alpha)
    {
        _tween?.Kill();
        if (_material is not null) _material.Color = _material.Color.WithAlpha(Math.Clamp(alpha, 0, 1));
    }
}

/// <summary>Rotates its object continuously.</summary>
public sealed class SimpleRotator : Component
{
    public enum Space { World, Self }

    [Authored] private Vector3 _axis = Vector3.UnitY;
    [Authored] private float _degreesPerSecond = 90;
    [Authored] private Space _space = Space.Self;

    protected override void Update()
    {
        var rotation = Maths.FromEuler(_axis * (_degreesPerSecond * Clock.Delta));
        if (_space == Space.Self) Transform.LocalRotation *= rotation;
        else Transform.Rotation = rotation * Transform.Rotation;
    }
}
