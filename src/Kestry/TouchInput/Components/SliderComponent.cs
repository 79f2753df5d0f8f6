namespace Kestry.TouchInput;

/// <summary>
/// Lets an object receive one touch at a time, for example to move the knob of a slider. A cancelled touch is reported
/// as ended.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class SliderComponent(object? owner)
    : BaseTouchComponent(owner as ITouchable, swallowsTouches: true, "GameObject must implement a DraggableInterface to use a DraggableComponent.")
{
    public ITouchable DraggableObj { get; } = (owner as ITouchable)!;

    public override bool FingerBegin(TouchEvent touch) =>
        TouchHandler.ClaimedTouches.Count == 0 && DraggableObj.OnTouchBegan(touch);
    public override void FingerMove(TouchEvent touch) => DraggableObj.OnTouchMoved(touch);
    public override void FingerEnd(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);
    public override void FingerCancel(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);
}
