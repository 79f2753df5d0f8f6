using Kestry.Core;
using Kestry.Rewards;
using Kestry.UI;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Progression;

/// <summary>The shimmer bar, which shows the progress towards the next gift.</summary>
/// <remarks>
/// A full bar stays full until the gift has come out of it, even if more shimmer is collected in the meantime.
/// </remarks>
public sealed class ShimmerMeter : Component, IShimmerTarget, IUIElement
{
    public const string ElementID = "ShimmerMeter";

    /// <summary>The images are twice as large as they are displayed.</summary>
    private const float BarScale = 0.5f;

    [Authored] private ShimmerBarFilling? _barFilling = null;
    [Authored] private KUIPanel? _shimmerBarPanel = null;
    /// <summary>The gift at the end of the bar, and its glowing version.</summary>
    [Authored] private Transform? _giftIcon = null, _giftIconGlow = null;
    [Authored] private Transform? _underBar = null, _glowImage = null, _rainbowFillingImage = null;
    [Authored] private ParticleSystem? _burstParticleSystem = null;
    /// <summary>Played when the bar is full.</summary>
    [Authored] private AudioClip? _fullSFX = null;

    private IPointCounter? _counter;
    private Sequence? _shrinkSequence;
    private Tween? _giftIconTimer;
    private int _lastShimmerAmount, _lastShimmerThreshold;
    private bool _fullLocked, _successfullyAddedToUIService;

    public event Action<IHideable>? Hidden;
    public event Action<IShowable>? Shown;

    public string ID => ElementID;
    public bool IsHidden => _shimmerBarPanel is not { IsShown: true };
    public Vector3 Position => _barFilling != null ? _barFilling.Transform.Position : default;
    public Vector3 ShimmerTargetPosition => Position;
    public Transform GiftIcon => _giftIcon!;
    public Transform GiftIconGlow => _giftIconGlow!;

    // ---- Lifecycle ----

    protected override void OnStart()
    {
        TryRegister();
        _counter = CoreServices.Get<IRewardsService>()?.GetCounter(Shimmer.CounterID);
        if (_counter is null) return;
        _counter.ValueChanged += OnValueChanged;
        Refresh();
    }

    protected override void Update()
    {
        if (!_successfullyAddedToUIService) TryRegister();
    }

    protected override void OnDestroyed()
    {
        CoreServices.Get<IUIService>()?.Remove(this);
        if (_counter is not null) _counter.ValueChanged -= OnValueChanged;
        _shrinkSequence?.Kill();
        _giftIconTimer?.Kill();
    }

    private void TryRegister()
    {
        if (CoreServices.Get<IUIService>() is not { } elements) return;
        elements.Add(this);
        _successfullyAddedToUIService = true;
    }

    // ---- Points ----

    private void OnValueChanged(IPointCounter counter)
    {
        ArgumentNullException.ThrowIfNull(counter);
        if (_fullLocked) return;
        // The value of the counter falls when the bar has been filled, but also when the counter is reset. Only a
        // filled bar earns a reward, so check whether there is a reward.
        bool isFilled = counter.Value < _lastShimmerAmount
            && CoreServices.Get<IRewardsService>() is { HasEarnedRewards: true };
        if (!isFilled)
        {
            Refresh();
            return;
        }
        CoreServices.Get<TelemetryService>()?.IncrementIntValue("TOTAL_NB_SHIMMERBAR_FILLED");
        _fullLocked = true;
        _lastShimmerAmount = counter.Value;
        SetRatio(1);
        CoreServices.Get<IAudioService>()?.PlaySFX(_fullSFX, isStageSFX: false);
    }

    public void Refresh()
    {
        if (_counter is null) return;
        (_lastShimmerAmount, _lastShimmerThreshold) = (_counter.Value, _counter.Threshold);
        SetRatio(_lastShimmerThreshold > 0 ? Math.Min(1, _lastShimmerAmount / (float)_lastShimmerThreshold) : 0);
    }

    public void SetRatio(float value)
    {
        if (value is not (>= 0 and <= 1))
        {
            Log.Warning($"Set Ratio Value is not between 0 and 1 and will be clamped. {value}");
            value = value > 1 ? 1 : 0;
        }
        if (_barFilling != null) _barFilling.SetShimmerRatio(value);
    }

    // ---- Visibility ----

    public void Show()
    {
        ShowGiftIcon(isGlowing: false);
        ResetBarScales();
        Refresh();
        _shimmerBarPanel?.Show(null, snap: false);
        Guard.Raise(Shown, this);
    }

    public void Hide()
    {
        _shimmerBarPanel?.Hide(null, snap: false);
        Guard.Raise(Hidden, this);
    }

    /// <remarks>
    /// Ends a shrink animation that is still running. The gift, which normally appears after this animation, then
    /// appears immediately.
    /// </remarks>
    public void ResetBarScales()
    {
        _fullLocked = false;
        _shrinkSequence?.Kill(complete: true);
        foreach (var part in (Transform?[])[_underBar, _glowImage, _rainbowFillingImage])
            if (part != null) part.LocalScale = part.LocalScale with { X = BarScale };
    }

    // ---- Gift ----

    /// <summary>
    /// Shows the bar full and glowing, and shrinks it until it disappears in the gift icon at the end of the bar.
    /// </summary>
    public void PlayShrinkTween(float duration, Action? callback)
    {
        ShowGiftIcon(isGlowing: true);
        _barFilling?.ForceFullGlow();
        _shrinkSequence?.Kill();
        _shrinkSequence = new Sequence();
        foreach (var part in (Transform?[])[_underBar, _glowImage, _rainbowFillingImage])
            if (part != null) _shrinkSequence.Insert(0, part.ScaleTo(0, 0, duration).Ease(Ease.InCubic));
        _shrinkSequence.OnComplete(() =>
        {
            _shrinkSequence = null;
            if (_burstParticleSystem != null) _burstParticleSystem.Play();
            Refresh();
            Guard.Raise(callback);
        });
    }

    /// <summary>
    /// Hides the gift icon while the gift itself jumps out of the bar, and shows it again after the given time.
    /// </summary>
    public void LendGiftIcon(float seconds)
    {
        _giftIcon?.Object.SetActive(false);
        _giftIconGlow?.Object.SetActive(false);
        _giftIconTimer?.Kill();
        _giftIconTimer = Tweens.Value(0, 1, seconds, static _ => { })
            .Target(this)
            .OnComplete(() => ShowGiftIcon(isGlowing: false));
    }

    private void ShowGiftIcon(bool isGlowing)
    {
        _giftIcon?.Object.SetActive(!isGlowing);
        _giftIconGlow?.Object.SetActive(isGlowing);
    }
}
