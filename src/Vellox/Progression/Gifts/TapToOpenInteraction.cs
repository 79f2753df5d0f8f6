using Kestry.TouchInput;

namespace Kestry.Vellox.Progression;

/// <summary>
/// Opens the gift after three taps anywhere on the screen. A gift that is not tapped shakes from time to time, and
/// opens by itself after a few seconds.
/// </summary>
public sealed class TapToOpenInteraction : Component, IPayoffInteraction, ITouchable
{
    /// <summary>Seconds.</summary>
    private const float MaxWaitTime = 7, ShakeInterval = 2;
    private const int TouchesRequired = 3;

    [Authored] private GiftAnimationComponent? _giftAnimationComponent = null;

    // True after a tap that came too early; this tap counts as soon as the gift can be opened.
    private bool _isTappedEarly;
    private int _touchCount;
    private float _elapsedTime, _elapsedTimeSinceShake;
    private TouchableComponent? _touchComponent;

    public event Action<IPayoffInteraction>? Completed;

    public bool IsEnabled { get; set; }

    private GiftAnimationComponent Gift => _giftAnimationComponent!;

    protected override void OnEnabled()
    {
        _touchComponent ??= new(this, swallowsTouches: true);
        _touchComponent.RegisterTouchComponent(TouchPriority.Interface6);
    }

    protected override void OnDisabled() => _touchComponent?.UnregisterTouchComponent();

    protected override void Update()
    {
        if (!IsEnabled) return;
        if (_isTappedEarly) Tap();
        _elapsedTime += Clock.Delta;
        _elapsedTimeSinceShake += Clock.Delta;
        if (_elapsedTime >= MaxWaitTime)
        {
            _touchCount = TouchesRequired - 1;
            // Otherwise, the closed gift would disappear from one frame to the next.
            Tap();
        }
        else if (_elapsedTimeSinceShake >= ShakeInterval && _touchCount == 0)
        {
            Gift.ShakeGift();
            _elapsedTimeSinceShake = 0;
        }
    }

    /// <summary>
    /// Accepts every touch, even before the gift can be opened, so that none reaches the objects behind it.
    /// </summary>
    public bool OnTouchBegan(TouchEvent touch)
    {
        if (IsEnabled) Tap();
        else
        {
            _isTappedEarly = true;
            Gift.PlayEarlyTapAnimation();
        }
        return true;
    }

    private void Tap()
    {
        _isTappedEarly = false;
        Gift.PlayAnimation(_touchCount);
        Gift.PlayGodRayTappedAnimation();
        if (++_touchCount == TouchesRequired) Complete();
    }

    public void OnTouchMoved(TouchEvent touch) { }
    public void OnTouchEnded(TouchEvent touch) { }

    private void Complete()
    {
        Guard.Raise(Completed, this);
        (_touchCount, _elapsedTime, _elapsedTimeSinceShake) = (0, 0, 0);
    }

    // ---- Animations and sounds ----

    public float PlayGiftRevealAnimation()
    {
        // A tap on the items of the previous gift does not open this one.
        _isTappedEarly = false;
        return Gift.PlayRevealAnimation();
    }

    public float PlayGiftGrowingAnimation() => Gift.PlayGrowAnimation();
    public void PlayGiftOpenedSFX() => Gift.PlayGiftOpenedSFX();
    public void PlayGiftCollectedSFX() => Gift.PlayGiftCollectedSFX();
    public void PlayCollectedVoiceover(string track) => Gift.PlayCollectedVoiceover(track);
    public void ShowGodRays() => Gift.ShowGodRays();
    public void HideGodRays() => Gift.HideGodRays();
}
