namespace Kestry.Vellox.Progression;

/// <summary>Says how full the bar looks for a part from 0 to 1.</summary>
public readonly record struct VisualRatioTier(float InMin, float InMax, float OutMin, float OutMax);

/// <summary>Fills the bar. One that has begun is never nearly empty, and one that is not complete never looks full.</summary>
public sealed class ShimmerBarFilling : Component
{
    private const string FillRatio = "_FillRatio", PulseRatio = "_PulseRatio";
    /// <summary>Seconds.</summary>
    private const float GrowDelay = 0.3f;
    private const float PulseWhiteIntensity = 0.8f, DefaultWhiteBlend = 0.25f;
    private const int MaxSparkleAmount = 40;

    [Authored] private Graphic? _filling = null, _glow = null;
    [Authored] private ParticleSystem? _sparkles = null;

    private static readonly VisualRatioTier s_visualRatioTier = new(0.001f, 0.999f, 0.08f, 0.82f);

    private Material? _fillMaterial, _underGlowMaterial;
    private Tween? _growthTween;
    private Vector3 _sparkleZone;
    private float _visualShimmerRatio;

    /// <summary>As it is seen.</summary>
    public float VisualShimmerRatio
    {
        get => _visualShimmerRatio;
        set
        {
            _visualShimmerRatio = value;
            RefreshMeter(value);
        }
    }

    protected override void OnWake()
    {
        _fillMaterial = GiveOwnMaterial(_filling!);
        _underGlowMaterial = GiveOwnMaterial(_glow!);
        if (_sparkles != null) _sparkleZone = _sparkles.ShapeScale;
    }

    /// <summary>With the picture in it, so that the canvas need not be built anew for each step.</summary>
    private static Material GiveOwnMaterial(Graphic graphic)
    {
        var own = Objects.Copy(graphic.Material!);
        own.MainTexture = graphic.Texture;
        return graphic.Material = own;
    }

    protected override void OnEnabled() => RefreshMeter(_visualShimmerRatio);
    protected override void OnDisabled() => _growthTween?.Kill();

    // ---- How full ----

    public void SetShimmerRatio(float ratio)
    {
        if (ratio is not (>= 0 and <= 1)) throw new ArgumentOutOfRangeException(nameof(ratio));
        VisualShimmerRatio = GetRatioForVisual(ratio);
    }

    public static float GetRatioForVisual(float ratio) =>
        ratio > s_visualRatioTier.InMin && ratio <= s_visualRatioTier.InMax ? ConvertRatioForTier(ratio, s_visualRatioTier) : ratio;

    public static float ConvertRatioForTier(float ratio, VisualRatioTier tier) =>
        Maths.Lerp(tier.OutMin, tier.OutMax, Maths.InverseLerp(tier.InMin, tier.InMax, ratio));

    // ---- How it looks ----

    /// <summary>It swells to that part, and glows up on its way.</summary>
    public void RefreshMeter(float ratio)
    {
        if (ratio is not (>= 0 and <= 1)) throw new ArgumentOutOfRangeException(nameof(ratio), "The ratio must be inclusively between 0 and 1.");
        if (_fillMaterial is not { } fill || _underGlowMaterial is not { } glow) return;     // not awake yet; it does so then
        _growthTween?.Kill();
        SetSparkleZone(ratio);
        float from = fill.Get<float>(FillRatio);
        _growthTween = Tweens.Value(0, 1, GrowDelay, passed =>
        {
            float shown = Maths.Lerp(from, ratio, Ease.OutQuad.At(passed));
            fill.Set(FillRatio, shown);
            glow.Set(FillRatio, shown);
            float pulse = fill.Get<float>(PulseRatio);
            if (passed < 0.5f) fill.Set(PulseRatio, Maths.Lerp(pulse, PulseWhiteIntensity, 2 * passed));
            else fill.Set(PulseRatio, shown >= 1 ? PulseWhiteIntensity : Maths.Lerp(PulseWhiteIntensity, DefaultWhiteBlend, 2 * (passed - 0.5f)));
        }).Ease(Ease.Linear).Target(this);
    }

    public void ForceFullGlow()
    {
        _growthTween?.Kill();
        SetSparkleZone(0);
        _fillMaterial?.Set(FillRatio, 1);
        _fillMaterial?.Set(PulseRatio, 1);
        _underGlowMaterial?.Set(FillRatio, 1);
    }

    /// <summary>It sparkles only where it is filled.</summary>
    private void SetSparkleZone(float ratio)
    {
        if (_sparkles == null) return;
        _sparkles.ShapeScale = _sparkleZone with { X = _sparkleZone.X * ratio };
        _sparkles.ShapePosition = new(-(1 - ratio) * _filling!.Rect.Size.X / 2, 0, -1);
        _sparkles.MaxCount = (int)(ratio * MaxSparkleAmount);
    }
}
