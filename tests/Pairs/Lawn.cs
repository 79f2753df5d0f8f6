using Kestry.TouchInput;

namespace Pairs;

/// <summary>Lets a character walk to wherever the player taps, and follow a touch that moves.</summary>
public sealed class Lawn : Component, ITouchable
{
    [Authored] private Navigator? _friend = null;
    [Authored] private Animator? _body = null;
    [Authored] private Camera? _camera = null;

    private TouchableComponent? _touchable;

    protected override void OnEnabled()
    {
        _touchable = new(this, swallowsTouches: true);
        _touchable.RegisterTouchComponent(TouchPriority.Lowest);
    }

    protected override void OnDisabled() => _touchable?.UnregisterTouchComponent();

    protected override void Update() => _body!.SetFloat("Speed", _friend!.Velocity.Length());

    public bool OnTouchBegan(TouchEvent touch)
    {
        OnTouchMoved(touch);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch)
    {
        if (Physics.Raycast(_camera!.ScreenRay(touch.Position), out var ground)) _friend!.Destination = ground.Point;
    }

    public void OnTouchEnded(TouchEvent touch) { }
}
