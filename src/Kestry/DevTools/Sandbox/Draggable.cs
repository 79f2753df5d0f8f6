using Kestry.TouchInput;

namespace Kestry.Sandbox.DemoTemplates;

/// <summary>Follows the finger that drags it, optionally at a fixed height.</summary>
/// <remarks>While it is dragged, gravity has no effect.</remarks>
public sealed class Draggable : Component, ITouchable
{
    [Authored] private bool _useDragHeight = false;
    private DraggableComponent? _draggableComponent;
    private Collider? _collider;
    private Rigidbody? _rigidbody;
    private bool _wasKinematic;

    [Authored] public float DragHeight { get; set; }

    public event Action<Draggable>? TouchBegan, TouchMoved, TouchEnded;

    public bool IsDragged
    {
        get;
        private set
        {
            if (field == value) return;
            field = value;
            if (_rigidbody == null) return;
            if (value) _wasKinematic = _rigidbody.Kinematic;
            _rigidbody.Kinematic = value || _wasKinematic;
        }
    }

    public bool IsColliderEnabled
    {
        set
        {
            if (_collider != null) _collider.Enabled = value;
        }
    }

    // ---- Lifecycle ----

    protected override void OnWake() => (_collider, _rigidbody) = (Get<Collider>(), Get<Rigidbody>());

    protected override void OnStart()
    {
        _draggableComponent = new(this);
        Register(_draggableComponent, TouchPriority.High);
    }

    protected override void OnEnabled()
    {
        if (_draggableComponent is not null) Register(_draggableComponent, TouchPriority.High);
    }

    protected override void OnDisabled()
    {
        if (_draggableComponent is not null) Unregister(_draggableComponent);
        IsDragged = false;
    }

    public static void Register(DraggableComponent draggable, TouchPriority priority)
    {
        ArgumentNullException.ThrowIfNull(draggable);
        draggable.RegisterTouchComponent(priority);
        draggable.TouchHandler.HandleMultipleTouch = draggable.TouchHandler.SwallowsTouches = true;
    }

    public static void Unregister(DraggableComponent draggable)
    {
        ArgumentNullException.ThrowIfNull(draggable);
        draggable.UnregisterTouchComponent();
    }

    // ---- Touches ----

    public bool OnTouchBegan(TouchEvent touch)
    {
        IsDragged = true;
        UpdateElevation();
        Guard.Raise(TouchBegan, this);
        return true;
    }

    public void OnTouchMoved(TouchEvent touch)
    {
        UpdateElevation();
        Guard.Raise(TouchMoved, this);
    }

    public void OnTouchEnded(TouchEvent touch)
    {
        IsDragged = false;
        Guard.Raise(TouchEnded, this);
    }

    private void UpdateElevation()
    {
        if (_useDragHeight && _draggableComponent?.AssignedCamera is { } camera)
            Transform.Position = GetPositionAtElevation(Transform.Position, camera, Vector3.UnitY, DragHeight);
    }

    /// <summary>
    /// Moves a position onto a plane, along the camera's line of sight, so that it still appears at the same point of
    /// the screen.
    /// </summary>
    /// <remarks>If the line of sight does not meet the plane, the position is returned unchanged.</remarks>
    /// <param name="axis">The normal of the plane onto which the position is moved.</param>
    /// <param name="offset">The distance from the origin to the plane onto which the position is moved.</param>
    public static Vector3 GetPositionAtElevation(Vector3 position, Camera camera, Vector3 axis, float offset)
    {
        ArgumentNullException.ThrowIfNull(camera);
        var ray = camera.ScreenRay(camera.WorldToScreen(position).XY());
        var plane = new Plane(axis, -Vector3.Dot(axis, axis * offset));
        return ray.Intersects(plane, out float distance) ? ray.At(distance) : position;
    }
}
