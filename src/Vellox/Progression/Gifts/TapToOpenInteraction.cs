using Kestry.TouchInput;

namespace Kestry.Vellox.Progression;

/// <summary>Three taps open the gift, wherever they land. One that nobody opens shakes now and then, and opens by itself.</summary>
public sealed class TapToOpenInteraction : Component, IPayoffInteraction, ITouchable
{
    private const float MaxWaitTime = 7, ShakeInterval = 2;
    private const int TouchesRequired = 3;

    [Authored] private GiftAnimationComponent? _giftAnimationComponent = null;

    private bool _isTappedEarly;                            // it counts as soon as the gift is there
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
        if (_elapsedTime >= MaxWaitTime) Complete();
        else if (_elapsedTimeSinceShake >= ShakeInterval && _touchCount == 0)
        {
            Gift.ShakeGift();
            _elapsedTimeSinceShake = 0;
        }
    }

    /// <summary>Nothing behind the gift is touched, whether it can be opened yet or not.</summary>
    public bool OnTouchBegan(TouchEvent touch)
    {
        if (IsEnabled) Tap();
        else _isTappedEarly = true;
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

    // ---- What the gift does besides ----

    public float PlayGiftRevealAnimation() => Gift.PlayRevealAnimation();
    public float PlayGiftGrowingAnimation() => Gift.PlayGrowAnimation();
    public void PlayGiftOpenedSFX() => Gift.PlayGiftOpenedSFX();
    public void PlayGiftCollectedSFX() => Gift.PlayGiftCollectedSFX();
    public void PlayCollectedVoiceover(string track) => Gift.PlayCollectedVoiceover(track);
    public void ShowGodRays() => Gift.ShowGodRays();
    public void HideGodRays() => Gift.HideGodRays();
}
