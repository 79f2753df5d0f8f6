using Kestry.Cameras;

namespace Kestry.Vellox.Progression;

/// <summary>Darkens the stage behind a gift, and brightens it again.</summary>
public sealed class PayoffBackgroundFader : Component
{
    [Authored] private Ease _ease = Ease.OutQuad;
    /// <summary>Seconds.</summary>
    [Authored] private float _fadeDuration = 0.5f;
    [Authored] private SpriteRenderer[] _spriteRenderersToFade = [];
    [Authored] private ParticleSystem[] _particleSystemsToFade = [];

    private float[] _spriteRendererBaseAlphas = [], _particleSystemBaseEmissionRates = [];
    private Sequence? _fadeSequence;

    protected override void OnWake()
    {
        _spriteRendererBaseAlphas = [.. _spriteRenderersToFade.Select(static sprite => sprite.Color.A)];
        _particleSystemBaseEmissionRates = [.. _particleSystemsToFade.Select(static particles => particles.Rate)];
    }

    protected override void OnDestroyed() => _fadeSequence?.Kill();

    public void Show(Action? callback) => Fade(1, callback);
    public void Hide(Action? callback) => Fade(0, callback);
    public void ShowImmediate() => Set(1);

    public void HideImmediate()
    {
        Set(0);
        foreach (var particles in _particleSystemsToFade) particles.Clear();
    }

    /// <param name="fraction">Fraction of the original alpha and emission rate, from 0 to 1.</param>
    private void Fade(float fraction, Action? callback)
    {
        _fadeSequence?.Kill();
        _fadeSequence = new Sequence();
        foreach (var (sprite, alpha) in _spriteRenderersToFade.Zip(_spriteRendererBaseAlphas))
            _fadeSequence.Insert(0, sprite.FadeTo(alpha * fraction, _fadeDuration).Ease(_ease));
        foreach (var (particles, rate) in _particleSystemsToFade.Zip(_particleSystemBaseEmissionRates))
        {
            float target = rate * fraction;
            var tween = Tweens.Value(() => particles.Rate, value => particles.Rate = value, target, _fadeDuration);
            _fadeSequence.Insert(0, tween.Ease(_ease));
        }
        _fadeSequence.OnComplete(() =>
        {
            _fadeSequence = null;
            Guard.Raise(callback);
        });
    }

    private void Set(float fraction)
    {
        _fadeSequence?.Kill();
        _fadeSequence = null;
        for (int i = 0; i < _spriteRenderersToFade.Length; i++)
        {
            var sprite = _spriteRenderersToFade[i];
            sprite.Color = sprite.Color.WithAlpha(_spriteRendererBaseAlphas[i] * fraction);
        }
        for (int i = 0; i < _particleSystemsToFade.Length; i++)
            _particleSystemsToFade[i].Rate = _particleSystemBaseEmissionRates[i] * fraction;
    }
}

/// <summary>Stretches background images to the width of the screen.</summary>
public sealed class PayoffBackgroundResizer : Component
{
    [Authored] private Transform[] _backgroundImages = [];
    [Authored] private ParticleSystem[] _resizeParticleSystems = [];
    /// <summary>The screen width that the images were made for, in UI units.</summary>
    [Authored] private float _referenceWidth = 1024;

    private float _factor = 1;

    protected override void OnWake() => Fit();
    protected override void Update() => Fit();

    private void Fit()
    {
        if (CameraManager.IsInstanceNull || CameraManager.Instance.GUICamera is not { } gui) return;
        float factor = 2 * gui.OrthographicSize * gui.Aspect / _referenceWidth, change = factor / _factor;
        if (factor == _factor) return;
        _factor = factor;
        foreach (var image in _backgroundImages)
            image.LocalScale = image.LocalScale with { X = image.LocalScale.X * change };
        foreach (var particles in _resizeParticleSystems)
            particles.ShapeScale = particles.ShapeScale with { X = particles.ShapeScale.X * change };
    }
}
