namespace Kestry.TouchInput;

public enum DragAxis { XAxis, YAxis, ZAxis, XyAxis, XzAxis, YzAxis, AllAxis }

/// <summary>
/// Lets the player drag an object along the axes that <see cref="Axis"/> allows. The object stays under the finger, and
/// moves in a plane with these axes.
/// </summary>
/// <remarks>
/// If all axes are allowed, the object keeps its distance from the camera. It also does so if the camera looks along
/// the plane in which the object would move.
/// </remarks>
public sealed class DraggableComponent : BaseTouchComponent
{
    // About 6 degrees between the view direction and the plane in which the dragged object moves; at a smaller angle, a
    // small drag would move it too far.
    private const float MinViewAngleSine = 0.1f;

    // The owner's position at the start of the drag, in world space.
    private Vector3 _startPosition;
    // Normal of the plane in which the dragged object moves; zero if the object keeps its distance from the camera
    // instead.
    private Vector3 _normal;
    private Vector2 _touchStart;                             // on the screen
    private bool _isFollowing;                               // true as soon as the touch has moved far enough
    private Vector2 _offSet;                                 // from where the owner was drawn to the touch, in pixels
    // The owner's distance from the camera, along the view direction.
    private float _depth;

    public DraggableComponent(ITouchable owner)
        : base(owner, swallowsTouches: true, "The owner of a DraggableComponent must be a component.")
    {
        DraggableObj = owner;
        // Other touches may rest on the screen or drag other objects.
        TouchHandler.HandleMultipleTouch = true;
    }

    public DraggableComponent(ITouchable owner, Camera? camera) : this(owner) => AssignedCamera = camera;

    public DragAxis Axis { get; set; } = DragAxis.AllAxis;
    /// <summary>How far a touch has to move before the object follows it.</summary>
    /// <remarks>Relative to the height of the screen.</remarks>
    public float MinDragDistance { get; set; }
    /// <summary>
    /// The camera that is used to convert screen positions. If none was set, this is the camera whose ray hit the
    /// object last, or the main camera before the first touch.
    /// </summary>
    public Camera? AssignedCamera { get => TouchHandler.EventCamera; set => TouchHandler.AssignedCamera = value; }
    public ITouchable DraggableObj { get; }

    public override bool FingerBegin(TouchEvent touch)
    {
        if (TouchHandler.ClaimedTouches.Count > 0 || Owner is not { } target || AssignedCamera == null) return false;
        if (!DraggableObj.OnTouchBegan(touch)) return false;
        (_touchStart, _isFollowing) = (touch.Position, false);
        _startPosition = target.Transform.Position;
        var screenPosition = AssignedCamera.WorldToScreen(target.Transform.VisualPosition);
        (_offSet, _depth) = (touch.Position - screenPosition.XY(), screenPosition.Z);
        var forward = AssignedCamera.Transform.Forward;
        _normal = CombineAxes(Vector3.Zero, forward).Normalized();
        if (IsAlongPlane(forward) || IsAlongPlane(AssignedCamera.ScreenRay(screenPosition.XY()).Direction))
            _normal = Vector3.Zero;
        return true;
    }

    public override void FingerMove(TouchEvent touch)
    {
        float distance = Vector2.Distance(_touchStart, touch.Position) / Display.Main.RenderingSize.Y;
        _isFollowing |= distance >= MinDragDistance;
        if (!_isFollowing) return;
        SetPosition(new(touch.Position, 0));
        DraggableObj.OnTouchMoved(touch);
    }

    /// <param name="screenPoint">In pixels. Z is ignored.</param>
    public void SetPosition(Vector3 screenPoint)
    {
        if (Owner is not { } target || AssignedCamera == null) return;
        if (GetDragPosition(screenPoint.XY() - _offSet) is not { } position) return;
        target.Transform.Position = CombineAxes(position, _startPosition);
    }

    public override void FingerEnd(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);
    public override void FingerCancel(TouchEvent touch) => DraggableObj.OnTouchEnded(touch);

    /// <summary>Returns the world position to which a touch drags the owner.</summary>
    /// <remarks>
    /// Returns null if the line of sight to the touch is almost parallel to the plane in which the owner moves. The
    /// owner then stays where it is.
    /// </remarks>
    private Vector3? GetDragPosition(Vector2 screenPoint)
    {
        if (_normal == Vector3.Zero) return AssignedCamera!.ScreenToWorld(new(screenPoint, _depth));
        var ray = AssignedCamera!.ScreenRay(screenPoint);
        if (IsAlongPlane(ray.Direction)) return null;
        var plane = new Plane(_normal, -Vector3.Dot(_normal, _startPosition));
        return ray.Intersects(plane, out float distance) ? ray.At(distance) : null;
    }

    private bool IsAlongPlane(Vector3 direction) => Math.Abs(Vector3.Dot(direction, _normal)) < MinViewAngleSine;

    private Vector3 CombineAxes(Vector3 free, Vector3 locked) => new(
        Axis is DragAxis.XAxis or DragAxis.XyAxis or DragAxis.XzAxis or DragAxis.AllAxis ? free.X : locked.X,
        Axis is DragAxis.YAxis or DragAxis.XyAxis or DragAxis.YzAxis or DragAxis.AllAxis ? free.Y : locked.Y,
        Axis is DragAxis.ZAxis or DragAxis.XzAxis or DragAxis.YzAxis or DragAxis.AllAxis ? free.Z : locked.Z);
}
