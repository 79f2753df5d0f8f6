namespace Kestry.TouchInput;

/// <summary>Follows one finger at a time, and leaves it to its owner what to do with it.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class SliderComponent(object? owner)
    : BaseTouchComponent(owner as ITouchable, swallowsTouches: true, "GameObject must implement a DraggableInterface to use a DraggableComponent.")
{
    public ITouchable DraggableObj { get; } = (owner as ITouchable)!;

    public override bool FingerBegin(TouchEvent touch) => TouchHandler.ClaimedTouches.Count == 0 && DraggableObj.OnTouchBegan(touch);
    public override void FingerMove(TouchEvent touch) => DraggableObj.OnTouchMoved(touch);
    public override void FingerEnd(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);
    public override void FingerCancel(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);
}
