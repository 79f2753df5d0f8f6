namespace Kestry.TouchInput;

/// <summary>Notifies its owner only of the start of a touch.</summary>
public sealed class TappableComponent(object? owner)
    : BaseTouchComponent(owner as ITappable, swallowsTouches: true, "GameObject must implement a TappableInterface to use a TappableComponent.")
{
    public ITappable TappableObj { get; } = (owner as ITappable)!;

    public override bool FingerBegin(TouchEvent touch) => TappableObj.OnTapped(touch);
    public override void FingerMove(TouchEvent touch) { }
    public override void FingerEnd(TouchEvent touch) { }
    public override void FingerCancel(TouchEvent touch) { }
}
