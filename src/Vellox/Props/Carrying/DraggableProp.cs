using Kestry.TouchInput;

namespace Kestry.Vellox.Props;

/// <summary>What a finger does with a thing, one after the other.</summary>
public enum DragState
{
    None,
    /// <summary>It may still become a tap.</summary>
    Touched,
    Lifted,
    /// <summary>The finger has moved, too.</summary>
    Dragged,
    /// <summary>Until the thing stands again.</summary>
    Released
}

/// <summary>Is carried by a finger. Meanwhile it passes through things, and does not fall.</summary>
public class DraggableProp : Prop
{
    [Authored] private TouchPriority _touchPriority = TouchPriority.Medium;
    [Authored] private Rigidbody? _rigidbody = null;
    /// <summary>What is left of each angle when it is picked up: 0, 1, 0 keeps the heading alone.</summary>
    [Authored] public Vector3 OrientationResetMask { get; set; }

    private bool _isRigidbodyKinematic;
    private DraggableComponent? _draggableComponent;

    public DraggableComponent DraggableComponent => _draggableComponent ??= new(this);
    public Rigidbody? Rigidbody => _rigidbody == null ? null : _rigidbody;
    public DragState DragState { get; protected set; }
    public bool IsHeld => DragState is DragState.Lifted or DragState.Dragged;
    protected bool IsTouched => DragState is DragState.Touched || IsHeld;
    /// <summary>Also while it is put down, unless it was only lifted.</summary>
    public bool IsDragging => DragState is DragState.Dragged or DragState.Released;
    /// <summary>What was taken last of all that is held now.</summary>
    public static DraggableProp? LastHeld { get; private set; }

    static DraggableProp() => Statics.Resetting += static () => LastHeld = null;

    protected override void OnReset()
    {
        base.OnReset();
        _rigidbody ??= Get<Rigidbody>();
    }

    protected override void OnEnabled() => SetTouchManagerRegistration(true);

    protected override void OnDisabled() => SetTouchManagerRegistration(false);

    protected override void OnQuit() => PutDown();

    /// <summary>Off, nobody can pick it up, and whoever holds it puts it down.</summary>
    public void SetTouchManagerRegistration(bool value)
    {
        if (value)
        {
            Register(DraggableComponent, _touchPriority);
            return;
        }
        PutDown();                                           // no end of the finger will be heard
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

    /// <summary>Puts it down, whatever the finger does.</summary>
    public void PutDown()
    {
        if (!IsTouched) return;
        DraggableComponent.TouchHandler.CancelAllTouches();  // the finger would go on moving it
        if (IsTouched) OnTouchEnded(new() { Phase = TouchPhase.Canceled });
    }

    public void SetDragged(bool isDragged)
    {
        if (isDragged == IsHeld) return;
        DragState = isDragged ? DragState.Lifted : IsDragging ? DragState.Released : DragState.None;
        if (isDragged) LastHeld = this;
        else if (ReferenceEquals(LastHeld, this)) LastHeld = null;
        foreach (var collider in Colliders)
            if (collider != null) collider.IsTrigger = isDragged;
        if (Rigidbody is not { } body) return;
        if (isDragged) (_isRigidbodyKinematic, body.Kinematic) = (body.Kinematic, true);
        else body.Kinematic = _isRigidbodyKinematic;
    }

    public static void ResetOrientation(Transform transform, Vector3 exemptionMask)
    {
        ArgumentNullException.ThrowIfNull(transform);
        transform.LocalEuler *= exemptionMask;
    }
}
