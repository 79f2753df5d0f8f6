namespace Kestry.TouchInput;

public enum DragAxis { XAxis, YAxis, ZAxis, XyAxis, XzAxis, YzAxis, AllAxis }

/// <summary>
/// Keeps its owner under the finger, on the line or plane that its axes leave free. Where the camera looks along that, and where all are free, it
/// stays at the depth where it was. Another hand may rest on the screen, or pull something else.
/// </summary>
public sealed class DraggableComponent : BaseTouchComponent
{
    private const float Flat = 0.1f;                         // seen at less than six degrees, a plane leads to the horizon at once

    private Vector3 _place;                                  // where it was
    private Vector3 _normal;                                 // of the plane on which it moves; none where it keeps its depth
    private Vector2 _offSet;                                 // of the finger, in the picture
    private float _depth;                                    // before the camera

    public DraggableComponent(ITouchable owner) : base(owner, swallowsTouches: true, "What is dragged must be a component.")
    {
        DraggableObj = owner;
        TouchHandler.HandleMultipleTouch = true;
    }

    public DraggableComponent(ITouchable owner, Camera? camera) : this(owner) => AssignedCamera = camera;

    public DragAxis Axis { get; set; } = DragAxis.AllAxis;
    /// <summary>The one in whose picture the finger has met it, unless another is set; before that the main one.</summary>
    public Camera? AssignedCamera { get => TouchHandler.Viewer; set => TouchHandler.AssignedCamera = value; }
    public ITouchable DraggableObj { get; }

    public override bool FingerBegin(TouchEvent touch)
    {
        if (TouchHandler.ClaimedTouches.Count > 0 || Owner is not { } dragged || AssignedCamera == null || !DraggableObj.OnTouchBegan(touch)) return false;
        _place = dragged.Transform.Position;
        var seen = AssignedCamera.WorldToScreen(_place);
        (_offSet, _depth) = (touch.Position - seen.XY(), seen.Z);
        var forward = AssignedCamera.Transform.Forward;
        _normal = Choose(Vector3.Zero, forward).Normalized();
        if (IsFlat(forward) || IsFlat(AssignedCamera.ScreenRay(seen.XY()).Direction)) _normal = Vector3.Zero;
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
        if (Owner is { } dragged && AssignedCamera != null && PlaceUnder(screenPoint.XY() - _offSet) is { } there) dragged.Transform.Position = Choose(there, _place);
    }

    public override void FingerEnd(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);
    public override void FingerCancel(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);

    /// <summary>None near the horizon of its plane: there it waits until the finger comes back.</summary>
    private Vector3? PlaceUnder(Vector2 screenPoint)
    {
        if (_normal == Vector3.Zero) return AssignedCamera!.ScreenToWorld(new(screenPoint, _depth));
        var ray = AssignedCamera!.ScreenRay(screenPoint);
        return !IsFlat(ray.Direction) && ray.Meets(new(_normal, -Vector3.Dot(_normal, _place)), out float distance) ? ray.At(distance) : null;
    }

    private bool IsFlat(Vector3 view) => Math.Abs(Vector3.Dot(view, _normal)) < Flat;

    private Vector3 Choose(Vector3 free, Vector3 held) => new(
        Axis is DragAxis.XAxis or DragAxis.XyAxis or DragAxis.XzAxis or DragAxis.AllAxis ? free.X : held.X,
        Axis is DragAxis.YAxis or DragAxis.XyAxis or DragAxis.YzAxis or DragAxis.AllAxis ? free.Y : held.Y,
        Axis is DragAxis.ZAxis or DragAxis.XzAxis or DragAxis.YzAxis or DragAxis.AllAxis ? free.Z : held.Z);
}
