namespace Kestry.Vellox.Progression;

/// <summary>Maps a range of the actual fill ratio to a range of the displayed one.</summary>
public readonly record struct VisualRatioTier(float InMin, float InMax, float OutMin, float OutMax);

/// <summary>Fills the shimmer bar.</summary>
/// <remarks>With few points it already looks a little filled, and it never looks full before it is complete.</remarks>
public sealed class ShimmerBarFilling : Component
{
    private const string FillRatio = "_FillRatio", PulseRatio = "_PulseRatio";
    /// <summary>Seconds.</summary>
    private const float GrowDuration = 0.3f;
    private const float PulseWhiteIntensity = 0.8f, DefaultWhiteBlend = 0.25f;
    private const int MaxSparkleAmount = 40;

    private static readonly VisualRatioTier s_visualRatioTier = new(0.001f, 0.999f, 0.08f, 0.82f);

    [Authored] private Graphic? _filling = null, _glow = null;
    [Authored] private ParticleSystem? _sparkles = null;
    private Material? _fillMaterial, _underGlowMaterial;
    private Tween? _growthTween;
    private Vector3 _sparkleZone;
    private float _visualShimmerRatio;

    /// <summary>The displayed fill ratio, from 0 to 1.</summary>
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
        _fillMaterial = AssignOwnMaterial(_filling!);
        _underGlowMaterial = AssignOwnMaterial(_glow!);
        if (_sparkles != null) _sparkleZone = _sparkles.ShapeScale;
    }

    /// <summary>
    /// Gives the graphic its own copy of its material, and sets the texture of the graphic in this copy.
    /// </summary>
    /// <remarks>
    /// If the material had a different texture, the canvas would have to copy the material in each frame of the
    /// animation.
    /// </remarks>
    private static Material AssignOwnMaterial(Graphic graphic)
    {
        var copy = Objects.Copy(graphic.Material!);
        copy.MainTexture = graphic.Texture;
        return graphic.Material = copy;
    }

    protected override void OnEnabled() => RefreshMeter(_visualShimmerRatio);
    protected override void OnDisabled() => _growthTween?.Kill();

    // ---- Fill ratio ----

    public void SetShimmerRatio(float ratio)
    {
        if (ratio is not (>= 0 and <= 1)) throw new ArgumentOutOfRangeException(nameof(ratio));
        VisualShimmerRatio = GetRatioForVisual(ratio);
    }

    public static float GetRatioForVisual(float ratio)
    {
        bool isInTier = ratio > s_visualRatioTier.InMin && ratio <= s_visualRatioTier.InMax;
        return isInTier ? ConvertRatioForTier(ratio, s_visualRatioTier) : ratio;
    }

    public static float ConvertRatioForTier(float ratio, VisualRatioTier tier) =>
        Maths.Lerp(tier.OutMin, tier.OutMax, Maths.InverseLerp(tier.InMin, tier.InMax, ratio));

    // ---- Appearance ----

    /// <summary>Animates the bar to the given ratio. The bar lights up during the animation.</summary>
    public void RefreshMeter(float ratio)
    {
        if (ratio is not (>= 0 and <= 1))
            throw new ArgumentOutOfRangeException(nameof(ratio), "The ratio must be inclusively between 0 and 1.");
        // OnWake has not run yet; OnEnabled will refresh the bar after that.
        if (_fillMaterial is not { } fill || _underGlowMaterial is not { } glow) return;
        _growthTween?.Kill();
        SetSparkleZone(ratio);
        float from = fill.Get<float>(FillRatio);
        _growthTween = Tweens.Value(0, 1, GrowDuration, progress =>
        {
            float shown = Maths.Lerp(from, ratio, Ease.OutQuad.At(progress));
            fill.Set(FillRatio, shown);
            glow.Set(FillRatio, shown);
            float pulse = fill.Get<float>(PulseRatio);
            if (progress < 0.5f) fill.Set(PulseRatio, Maths.Lerp(pulse, PulseWhiteIntensity, 2 * progress));
            else if (shown >= 1) fill.Set(PulseRatio, PulseWhiteIntensity);
            else fill.Set(PulseRatio, Maths.Lerp(PulseWhiteIntensity, DefaultWhiteBlend, 2 * (progress - 0.5f)));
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

    /// <summary>Limits the sparkles to the filled part of the bar.</summary>
    private void SetSparkleZone(float ratio)
    {
        if (_sparkles == null) return;
        _sparkles.ShapeScale = _sparkleZone with { X = _sparkleZone.X * ratio };
        _sparkles.ShapePosition = new(-(1 - ratio) * _filling!.Rect.Size.X / 2, 0, -1);
        _sparkles.MaxCount = (int)(ratio * MaxSparkleAmount);
    }
}
