namespace Kestry.TouchInput;

public enum TouchableComponentState { TouchBegan, TouchMoved, TouchEnded, TouchCancel }

/// <summary>Forwards touches to its owner. A cancelled touch is reported as ended.</summary>
public sealed class TouchableComponent(object? owner, bool swallowsTouches)
    : BaseTouchComponent(owner as ITouchable, swallowsTouches, $"GameObject must implement a DraggableInterface to use a TouchableComponent. For: {owner}")
{
    public TouchableComponentState TouchComponentState { get; private set; } = TouchableComponentState.TouchCancel;
    /// <summary>The owner of this component. It need not be draggable.</summary>
    public ITouchable DraggableObj { get; } = (owner as ITouchable)!;

    public override bool FingerBegin(TouchEvent touch)
    {
        TouchComponentState = TouchableComponentState.TouchBegan;
        return DraggableObj.OnTouchBegan(touch);
    }

    public override void FingerMove(TouchEvent touch)
    {
        TouchComponentState = TouchableComponentState.TouchMoved;
        DraggableObj.OnTouchMoved(touch);
    }

    public override void FingerEnd(TouchEvent touch)
    {
        TouchComponentState = TouchableComponentState.TouchEnded;
        DraggableObj.OnTouchEnded(touch);
    }

    public override void FingerCancel(TouchEvent touch)
    {
        TouchComponentState = TouchableComponentState.TouchCancel;
        DraggableObj.OnTouchEnded(touch);
    }
}
