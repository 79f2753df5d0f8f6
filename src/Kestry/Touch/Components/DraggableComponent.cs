namespace Kestry.TouchInput;

public enum DragAxis { XAxis, YAxis, ZAxis, XyAxis, XzAxis, YzAxis, AllAxis }

/// <summary>Moves its owner with the finger, at the depth where the owner was, along the axes that are let free.</summary>
public sealed class DraggableComponent(ITouchable owner, Camera? camera) : BaseTouchComponent(owner, swallowsTouches: true, "What is dragged must be a component.")
{
    private Vector3 _offSet;
    private float _depth;                                    // before the camera

    public DraggableComponent(ITouchable owner) : this(owner, null) { }

    public DragAxis Axis { get; set; } = DragAxis.AllAxis;
    /// <summary>The one in whose picture the finger has met it, unless another is set; before that the main one.</summary>
    public Camera? AssignedCamera { get => field != null ? field : TouchHandler.Viewer; set; } = camera;
    public ITouchable DraggableObj { get; } = owner;

    public override bool FingerBegin(TouchEvent touch)
    {
        if (TouchHandler.ClaimedTouches.Count > 0 || Owner is not { } dragged || AssignedCamera == null || !DraggableObj.OnTouchBegan(touch)) return false;
        var place = dragged.Transform.Position;
        _depth = AssignedCamera.WorldToScreen(place).Z;
        _offSet = Choose(place - PointUnder(touch.Position), place);
        return true;
    }

    public override void FingerMove(TouchEvent touch)
    {
        SetPosition(new(touch.Position, 0));
        DraggableObj.OnTouchMoved(touch);
    }

    /// <param name="screenPoint">Its depth does not count.</param>
    public void SetPosition(Vector3 screenPoint)
    {
        if (Owner is { } dragged && AssignedCamera != null) dragged.Transform.Position = Choose(_offSet + PointUnder(screenPoint.XY()), _offSet);
    }

    public override void FingerEnd(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);
    public override void FingerCancel(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);

    private Vector3 PointUnder(Vector2 screenPoint) => AssignedCamera!.ScreenToWorld(new(screenPoint, _depth));

    private Vector3 Choose(Vector3 free, Vector3 held) => new(
        Axis is DragAxis.XAxis or DragAxis.XyAxis or DragAxis.XzAxis or DragAxis.AllAxis ? free.X : held.X,
        Axis is DragAxis.YAxis or DragAxis.XyAxis or DragAxis.YzAxis or DragAxis.AllAxis ? free.Y : held.Y,
        Axis is DragAxis.ZAxis or DragAxis.XzAxis or DragAxis.YzAxis or DragAxis.AllAxis ? free.Z : held.Z);
}
