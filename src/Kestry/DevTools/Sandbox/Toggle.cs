using Kestry.Events;
using Kestry.TouchInput;

namespace Kestry.Sandbox.DemoTemplates;

/// <summary>A switch in the scene. The handlers of its event decide what it does.</summary>
public sealed class Toggle : Component, ITappable
{
    [Authored] private SwitchTappedEvent? _onTapped = null;
    private TappableComponent? _tappableComponent;

    public bool IsAcceptingTaps { get; set; } = true;

    protected override void OnStart()
    {
        _tappableComponent = new(this);
        _tappableComponent.RegisterTouchComponent(TouchPriority.High);
        _tappableComponent.TouchHandler.HandleMultipleTouch = true;
    }

    protected override void OnDestroyed()
    {
        _tappableComponent?.UnregisterTouchComponent();
        _tappableComponent = null;
    }

    public bool OnTapped(TouchEvent touch)
    {
        if (!IsAcceptingTaps) return false;
        if (_onTapped != null) _onTapped.Invoke(this);
        return true;
    }
}

public sealed class SwitchTappedEvent : ScriptableEvent<Toggle>;

public class SwitchTappedEventHandler : ScriptableEventHandler<Toggle>;

/// <summary>
/// Base class of animations that are played forwards and then backwards when a switch is tapped. Until the animation
/// ends, the switch ignores taps.
/// </summary>
public abstract class AnimatedToggle : SwitchTappedEventHandler
{
    [Authored] protected float _animationDuration = 0.2f;

    private Toggle? _toggle;
    private Tween? _animation;

    /// <summary>Plays the animation.</summary>
    /// <remarks>Not called by code: scene files list this method as a response of the component.</remarks>
    public virtual void ToggleTapped(Toggle toggle)
    {
        if (_toggle != null) return;
        _toggle = toggle;
        toggle.IsAcceptingTaps = false;
        _animation = Animate()?.Ease(Ease.InQuad).Loops(2, LoopKind.Yoyo).OnComplete(OnHandleAnimationComplete);
        if (_animation is null) OnHandleAnimationComplete();
    }

    /// <summary>Returns the forward part of the animation.</summary>
    /// <remarks>The base class also plays it backwards. Null if there is no object to animate.</remarks>
    protected abstract Tween? Animate();

    private void OnHandleAnimationComplete()
    {
        if (_toggle != null) _toggle.IsAcceptingTaps = true;
        (_toggle, _animation) = (null, null);
    }

    /// <summary>Ends the animation immediately, so that the switch accepts taps again.</summary>
    protected override void OnDisabled()
    {
        base.OnDisabled();
        _animation?.Kill(complete: true);
    }
}

/// <summary>Turns a handle when a switch is tapped.</summary>
public sealed class Lever : AnimatedToggle
{
    [Authored] private Transform? _handle = null;
    [Authored] private Vector3 _targetRotation = Vector3.Zero;

    protected override Tween? Animate() => _handle.OrNull()?.TurnLocalTo(_targetRotation, _animationDuration);
}
