using Kestry.TouchInput;

namespace Kestry.UI.Scrollers;

/// <summary>After each touch, the state is <c>TouchFail</c>, not only after a touch that has failed.</summary>
public enum ScrollTouchStates { TouchStart, TouchMove, TouchEnd, TouchFail }

/// <summary>
/// Whether the touch scrolls the list, has left it sideways (<c>TouchOutside</c>), or does neither (<c>TouchFail</c>).
/// </summary>
public enum ScrollTouchSubStates { TouchFail, TouchScroll, TouchOutside }

/// <summary>The touch area that scrolls a list. Its collider is in front of the containers of the list.</summary>
/// <remarks>Touches on this area also reach the containers behind it, which detect taps.</remarks>
public class ScrollTouchController : BaseTouchable, ITouchable
{
    private Collider? _collider;

    /// <summary>The list.</summary>
    [Authored] public BaseItemController? ScrollItemController { get; set; }
    /// <summary>
    /// Whether a touch stops scrolling when it leaves the list sideways, for example to the left or right of a vertical
    /// list.
    /// </summary>
    [Authored] public bool DraggingOutsideCancels { get; set; } = true;
    /// <summary>The camera that converts touches to positions in the scene.</summary>
    /// <remarks>If null, this is the camera through which the object was touched.</remarks>
    [Authored]
    public Camera? AssignedCamera
    {
        get;
        set
        {
            field = value;
            TouchComponent?.TouchHandler.AssignedCamera = value;
        }
    }
    /// <summary>Whether the list can be scrolled by a touch that begins while there are others on the screen.</summary>
    [Authored] public bool HandleMutipleTouch { get; set; } = true;
    [Authored] public bool CancelPreviousTouches { get; set; } = true;
    /// <summary>
    /// How far a touch has to move before it scrolls, in world units: x for horizontal lists, y for vertical ones.
    /// </summary>
    [Authored] public Vector2 DragDeltaTolerance { get; set; } = new(10);
    /// <summary>How far the list is dragged, as a multiple of the distance that the touch has moved.</summary>
    [Authored] public float TouchFactor { get; set; } = 1;

    /// <summary>Offset from the touch to this object, at the time when the touch began.</summary>
    public Vector3 OffSet { get; private set; }
    public Vector3 ScreenPoint { get; private set; }
    /// <summary>Where the touch began, in the scene. Does not change when the touch moves.</summary>
    public Vector3 LastTouchedPosition { get; private set; }
    public TouchableComponent? TouchComponent { get; private set; }
    /// <summary>The position to which a touch has dragged the list.</summary>
    /// <remarks>The drag starts at the position of this object, which does not move itself.</remarks>
    public Vector3 DragPositionOffSet { get; private set; }
    public ScrollTouchStates TouchState { get; private set; }
    public ScrollTouchSubStates TouchSubState { get; private set; }

    private ScrollAxis Axis => new(ScrollItemController is { IsVertical: true });

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        _collider = Get<Collider>();
        if (ScrollItemController != null) RegisterObserver(ScrollItemController);
    }

    protected override void OnStart() => RegisterTouchComponent();

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        UnregisterTouchComponent();
        (ScrollItemController, AssignedCamera) = (null, null);
    }

    public virtual void RegisterTouchComponent()
    {
        TouchComponent = new TouchableComponent(this, swallowsTouches: false);
        TouchComponent.TouchHandler.AssignedCamera = AssignedCamera;
        TouchComponent.TouchHandler.HandleMultipleTouch = HandleMutipleTouch;
        TouchComponent.TouchHandler.ShouldCancelPreviousTouches = CancelPreviousTouches;
        var priority = ScrollItemController == null ? TouchPriority.Interface6 : ScrollItemController.TouchPriority;
        TouchComponent.RegisterTouchComponent(priority);
    }

    public virtual void UnregisterTouchComponent()
    {
        TouchComponent?.UnregisterTouchComponent();
        TouchComponent = null;
    }

    public void CancelTouches() => TouchComponent?.TouchHandler.CancelAllTouches();

    // ---- Touches ----

    public virtual bool OnTouchBegan(TouchEvent touch)
    {
        if (ScrollItemController == null || TouchComponent?.TouchHandler.EventCamera is not { } camera) return false;
        if (ScrollItemController.IsItemContainerDragged || ScrollItemController.ItemContainers.Count == 0) return false;
        (TouchState, TouchSubState) = (ScrollTouchStates.TouchStart, ScrollTouchSubStates.TouchFail);
        LastTouchedPosition = PointUnder(touch);
        DragPositionOffSet = Transform.Position;
        ScreenPoint = camera.WorldToScreen(Transform.Position);
        OffSet = Transform.Position - LastTouchedPosition;
        return ScrollItemController.OnTouchStart(this);
    }

    public virtual void OnTouchMoved(TouchEvent touch)
    {
        if (ScrollItemController == null) return;
        if (ScrollItemController.IsItemContainerDragged) ReportMove(ScrollTouchSubStates.TouchFail);
        else
        {
            var movement = PointUnder(touch) - LastTouchedPosition;
            var position = OffSet + LastTouchedPosition + movement * TouchFactor;
            DragPositionOffSet = position with { Z = Transform.Position.Z };
            if (TouchSubState == ScrollTouchSubStates.TouchOutside) return;
            if (DraggingOutsideCancels && !IsTouchInsideCollider(touch)) ReportMove(ScrollTouchSubStates.TouchOutside);
            else if (TouchSubState == ScrollTouchSubStates.TouchScroll || IsScroll(movement))
            {
                TouchState = ScrollTouchStates.TouchMove;
                ReportMove(ScrollTouchSubStates.TouchScroll);
            }
        }
    }

    public virtual void OnTouchEnded(TouchEvent touch)
    {
        TouchState = ScrollTouchStates.TouchEnd;
        if (ScrollItemController != null) ScrollItemController.OnTouchEnd(this);
        (TouchState, TouchSubState) = (ScrollTouchStates.TouchFail, ScrollTouchSubStates.TouchFail);
    }

    private void ReportMove(ScrollTouchSubStates subState)
    {
        TouchSubState = subState;
        ScrollItemController!.OnTouchMoved(this);
    }

    /// <summary>Returns whether the touch is far enough from its start to begin scrolling.</summary>
    /// <remarks>
    /// Only checked until the list scrolls. After that, the touch can return to its start without ending the scroll.
    /// </remarks>
    private bool IsScroll(Vector3 movement) => Axis.Along(movement) != 0 && movement.XY().Length() > Tolerance;

    internal float Tolerance => Axis.IsVertical ? DragDeltaTolerance.Y : DragDeltaTolerance.X;

    /// <summary>
    /// Returns false if the touch has left the list sideways, for example to the left or right of a vertical list.
    /// </summary>
    /// <remarks>
    /// A touch above or below a vertical list counts as inside, so that it can still scroll the list.
    /// </remarks>
    public virtual bool IsTouchInsideCollider(TouchEvent touch)
    {
        if (_collider == null || TouchComponent?.TouchHandler.EventCamera is not { } camera) return true;
        float min = Axis.Across(camera.WorldToScreen(_collider.Bounds.Min));
        float max = Axis.Across(camera.WorldToScreen(_collider.Bounds.Max));
        float position = Axis.Across(new(touch.Position, 0));
        return position >= min && position <= max;
    }

    private Vector3 PointUnder(TouchEvent touch) =>
        TouchComponent?.TouchHandler.PointUnder(touch) ?? LastTouchedPosition;
}
