namespace Kestry.Sprites;

/// <summary>
/// A sprite whose image, alpha and visibility can be changed by an animation clip, because they are available as
/// numbers.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public class KestryAnimationCurveSprite : KestrySprite
{
    public const float EnabledThreshold = 0.5f;

    [Authored] private bool _isAnimatingSpriteId;
    [Authored] private float _animationSpriteId;
    [Authored] private bool _isAnimatingAlpha;
    [Authored] private bool _isAnimatingRenderer;
    [Authored] private float _isRendererEnabled = 1;
    private float _prevAlpha = float.NaN;
    private Renderer? _renderer;

    public bool IsAnimatingSpriteId { get => _isAnimatingSpriteId; set => _isAnimatingSpriteId = value; }
    public bool IsAnimatingAlpha { get => _isAnimatingAlpha; set => _isAnimatingAlpha = value; }
    public bool IsAnimatingRenderer { get => _isAnimatingRenderer; set => _isAnimatingRenderer = value; }
    public Renderer? Renderer => _renderer ??= Get<Renderer>();

    public float AnimationSpriteId
    {
        get => _animationSpriteId;
        set
        {
            _animationSpriteId = value;
            SpriteId = (int)value;
        }
    }

    public float IsRendererEnabled
    {
        get => Renderer is { Enabled: true } ? 1 : 0;
        set
        {
            _isRendererEnabled = value;
            if (Renderer is { } renderer) renderer.Enabled = EnabledThreshold <= value;
        }
    }

    protected override void LateUpdate()
    {
        if (_isAnimatingSpriteId) SpriteId = (int)MathF.Round(_animationSpriteId, MidpointRounding.ToEven);
        if (_isAnimatingAlpha && _alpha != _prevAlpha)
        {
            _prevAlpha = _alpha;
            SetAlpha(_alpha);
        }
        if (_isAnimatingRenderer) IsRendererEnabled = _isRendererEnabled;
    }
}
