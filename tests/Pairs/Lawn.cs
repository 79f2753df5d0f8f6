using Kestry.TouchInput;

namespace Pairs;

/// <summary>Its friend walks to where somebody taps it, and after a finger that stays.</summary>
public sealed class Lawn : Component, ITouchable
{
    [Authored] private Navigator? _friend = null;
    [Authored] private Animator? _body = null;
    [Authored] private Camera? _camera = null;

    private TouchableComponent? touch;

    protected override void OnEnabled()
    {
        touch = new(this, swallowsTouches: true);
        touch.RegisterTouchComponent(TouchPriority.Lowest);
    }

    protected override void OnDisabled() => touch?.UnregisterTouchComponent();

    protected override void Update() => _body!.SetFloat("Speed", _friend!.Velocity.Length());

    public bool OnTouchBegan(TouchEvent finger)
    {
        OnTouchMoved(finger);
        return true;
    }

    public void OnTouchMoved(TouchEvent finger)
    {
        if (Physics.Raycast(_camera!.ScreenRay(finger.Position), out var ground)) _friend!.Destination = ground.Point;
    }

    public void OnTouchEnded(TouchEvent finger) { }
}
