namespace Kestry.TouchInput;

/// <summary>Forwards one touch at a time to its owner. A cancelled touch is reported as ended.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class SliderComponent(object? owner)
    : BaseTouchComponent(owner as ITouchable, swallowsTouches: true, "GameObject must implement a DraggableInterface to use a DraggableComponent.")
{
    public ITouchable DraggableObj { get; } = (owner as ITouchable)!;

    public override bool FingerBegin(TouchEvent touch) => TouchHandler.ClaimedTouches.Count == 0 && DraggableObj.OnTouchBegan(touch);
    public override void FingerMove(TouchEvent touch) => DraggableObj.OnTouchMoved(touch);
    public override void FingerEnd(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);
    public override void FingerCancel(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);
}
