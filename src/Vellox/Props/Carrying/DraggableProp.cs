using Kestry.TouchInput;

namespace Kestry.Vellox.Props;

/// <summary>The phases of a drag, in the order in which they occur.</summary>
public enum DragState
{
    None,
    /// <summary>The touch may still become a tap.</summary>
    Touched,
    Lifted,
    /// <summary>The touch has moved since the prop was lifted.</summary>
    Dragged,
    /// <summary>The touch has ended, and the prop is being put down.</summary>
    Released
}

/// <summary>A prop that can be dragged. While it is held, it passes through other objects and does not fall.</summary>
public class DraggableProp : Prop
{
    [Authored] private TouchPriority _touchPriority = TouchPriority.Medium;
    [Authored] private Rigidbody? _rigidbody = null;
    private bool _isRigidbodyKinematic;
    private DraggableComponent? _draggableComponent;

    static DraggableProp() => Statics.Resetting += static () => LastHeld = null;

    /// <summary>
    /// Determines which rotation the prop keeps when it is picked up: its Euler angles are multiplied by this vector.
    /// (0, 1, 0) keeps only the heading.
    /// </summary>
    [Authored] public Vector3 OrientationResetMask { get; set; }

    public DraggableComponent DraggableComponent => _draggableComponent ??= new(this);
    public Rigidbody? Rigidbody => _rigidbody.OrNull();
    public DragState DragState { get; protected set; }
    public bool IsHeld => DragState is DragState.Lifted or DragState.Dragged;
    protected bool IsTouched => DragState is DragState.Touched || IsHeld;
    /// <summary>True if the touch has moved since the prop was lifted.</summary>
    /// <remarks>Remains true while the prop is being put down.</remarks>
    public bool IsDragging => DragState is DragState.Dragged or DragState.Released;
    /// <summary>The prop that was picked up last, if several are being dragged.</summary>
    public static DraggableProp? LastHeld { get; private set; }

    protected override void OnReset()
    {
        base.OnReset();
        _rigidbody ??= Get<Rigidbody>();
    }

    protected override void OnEnabled() => SetTouchManagerRegistration(true);

    protected override void OnDisabled() => SetTouchManagerRegistration(false);

    protected override void OnQuit() => PutDown();

    /// <summary>Enables or disables touches on the prop.</summary>
    /// <remarks>If it is being held when they are disabled, it is put down.</remarks>
    public void SetTouchManagerRegistration(bool value)
    {
        if (value)
        {
            Register(DraggableComponent, _touchPriority);
            return;
        }
        // Must come before Unregister: after that, the prop would not be notified of the end of the touch.
        PutDown();
        Unregister(DraggableComponent);
    }

    public TouchHandler GetTouchHandler() => DraggableComponent.TouchHandler;

    public override bool OnTouchBegan(TouchEvent touch)
    {
        ResetOrientation(Transform, OrientationResetMask);
        SetDragged(true);
        return base.OnTouchBegan(touch);
    }

    public override void OnTouchEnded(TouchEvent touch)
    {
        SetDragged(false);
        base.OnTouchEnded(touch);
    }

    /// <summary>Puts the prop down, even if the touch continues.</summary>
    public void PutDown()
    {
        if (!IsTouched) return;
        DraggableComponent.TouchHandler.CancelAllTouches();  // otherwise the touch would continue to move the prop
        if (IsTouched) OnTouchEnded(new() { Phase = TouchPhase.Canceled });
    }

    public void SetDragged(bool isDragged)
    {
        if (isDragged == IsHeld) return;
        DragState = isDragged ? DragState.Lifted : IsDragging ? DragState.Released : DragState.None;
        if (isDragged) LastHeld = this;
        else if (ReferenceEquals(LastHeld, this)) LastHeld = null;
        SetSolid(!isDragged);
        if (Rigidbody is not { } body) return;
        if (isDragged) (_isRigidbodyKinematic, body.Kinematic) = (body.Kinematic, true);
        else body.Kinematic = _isRigidbodyKinematic;
    }

    /// <summary>Determines whether other objects collide with the prop.</summary>
    private protected void SetSolid(bool isSolid)
    {
        foreach (var collider in Colliders)
            if (collider != null) collider.IsTrigger = !isSolid;
    }

    public static void ResetOrientation(Transform transform, Vector3 exemptionMask)
    {
        ArgumentNullException.ThrowIfNull(transform);
        transform.LocalEuler *= exemptionMask;
    }
}
