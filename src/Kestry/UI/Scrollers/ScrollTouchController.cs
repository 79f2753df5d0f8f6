using Kestry.TouchInput;

namespace Kestry.UI.Scrollers;

public enum ScrollTouchStates { TouchStart, TouchMove, TouchEnd, TouchFail }

public enum ScrollTouchSubStates { TouchFail, TouchScroll, TouchOutside }

/// <summary>
/// The surface over a list on which fingers scroll it. Its collider lies before the containers, and lets every finger through to them: they find out
/// whether it was a tap.
/// </summary>
public class ScrollTouchController : BaseTouchable, ITouchable
{
    private Collider? _collider;

    [Authored] public BaseItemController? ScrollItemController { get; set; }
    /// <summary>A finger that leaves the list across it scrolls no more.</summary>
    [Authored] public bool DraggingOutsideCancels { get; set; } = true;
    /// <summary>None for the one in whose picture the finger has met it.</summary>
    [Authored] public Camera? AssignedCamera { get; set { field = value; TouchComponent?.TouchHandler.AssignedCamera = value; } }
    [Authored] public bool HandleMutipleTouch { get; set; } = true;
    [Authored] public bool CancelPreviousTouches { get; set; } = true;
    /// <summary>How far a finger goes before it scrolls: x for a list that lies, y for one that stands.</summary>
    [Authored] public Vector2 DragDeltaTolerance { get; set; } = new(10);
    [Authored] public float TouchFactor { get; set; } = 1;

    public Vector3 OffSet { get; private set; }
    public Vector3 ScreenPoint { get; private set; }
    public Vector3 LastTouchedPosition { get; private set; }
    public TouchableComponent? TouchComponent { get; private set; }
    /// <summary>Where the surface would be if it followed the finger. It stays; the items follow this.</summary>
    public Vector3 DragPositionOffSet { get; private set; }
    public ScrollTouchStates TouchState { get; private set; }
    public ScrollTouchSubStates TouchSubState { get; private set; }

    private ScrollAxis Axis => new(ScrollItemController is { IsVertical: true });

    // ---- Life ----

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
        TouchComponent = new TouchableComponent(this, swallowsTouches: false) { TouchHandler = { AssignedCamera = AssignedCamera } };
        (TouchComponent.TouchHandler.HandleMultipleTouch, TouchComponent.TouchHandler.ShouldCancelPreviousTouches) = (HandleMutipleTouch, CancelPreviousTouches);
        TouchComponent.RegisterTouchComponent(ScrollItemController == null ? TouchPriority.Interface6 : ScrollItemController.TouchPriority);
    }

    public virtual void UnregisterTouchComponent()
    {
        TouchComponent?.UnregisterTouchComponent();
        TouchComponent = null;
    }

    public void CancelTouches() => TouchComponent?.TouchHandler.CancelAllTouches();

    // ---- A finger ----

    public virtual bool OnTouchBegan(TouchEvent touch)
    {
        if (ScrollItemController == null || TouchComponent?.TouchHandler.EventCamera is not { } viewer || ScrollItemController.IsItemContainerDragged || ScrollItemController.ItemContainers.Count == 0) return false;
        (TouchState, TouchSubState) = (ScrollTouchStates.TouchStart, ScrollTouchSubStates.TouchFail);
        LastTouchedPosition = PointUnder(touch);
        DragPositionOffSet = Transform.Position;
        ScreenPoint = viewer.WorldToScreen(Transform.Position);
        OffSet = Transform.Position - LastTouchedPosition;
        return ScrollItemController.OnTouchStart(this);
    }

    public virtual void OnTouchMoved(TouchEvent touch)
    {
        if (ScrollItemController == null) return;
        if (ScrollItemController.IsItemContainerDragged) Tell(ScrollTouchSubStates.TouchFail);
        else
        {
            var way = PointUnder(touch) - LastTouchedPosition;
            DragPositionOffSet = (OffSet + LastTouchedPosition + way * TouchFactor) with { Z = Transform.Position.Z };
            if (TouchSubState == ScrollTouchSubStates.TouchOutside) return;
            if (DraggingOutsideCancels && !IsTouchInsideCollider(touch)) Tell(ScrollTouchSubStates.TouchOutside);
            else if (TouchSubState == ScrollTouchSubStates.TouchScroll || IsScroll(way))
            {
                TouchState = ScrollTouchStates.TouchMove;
                Tell(ScrollTouchSubStates.TouchScroll);
            }
        }
    }

    public virtual void OnTouchEnded(TouchEvent touch)
    {
        TouchState = ScrollTouchStates.TouchEnd;
        if (ScrollItemController != null) ScrollItemController.OnTouchEnd(this);
        (TouchState, TouchSubState) = (ScrollTouchStates.TouchFail, ScrollTouchSubStates.TouchFail);
    }

    private void Tell(ScrollTouchSubStates subState)
    {
        TouchSubState = subState;
        ScrollItemController!.OnTouchMoved(this);
    }

    /// <summary>Once it scrolls, it also does so close to where the finger came down.</summary>
    private bool IsScroll(Vector3 way) => Axis.Along(way) != 0 && way.XY().Length() > Tolerance;

    internal float Tolerance => Axis.IsVertical ? DragDeltaTolerance.Y : DragDeltaTolerance.X;

    /// <summary>Looks only across the list; along it a finger may go anywhere.</summary>
    public virtual bool IsTouchInsideCollider(TouchEvent touch)
    {
        if (_collider == null || TouchComponent?.TouchHandler.EventCamera is not { } viewer) return true;
        float min = Axis.Across(viewer.WorldToScreen(_collider.Bounds.Min)), max = Axis.Across(viewer.WorldToScreen(_collider.Bounds.Max));
        float finger = Axis.Across(new(touch.Position, 0));
        return finger >= min && finger <= max;
    }

    private Vector3 PointUnder(TouchEvent touch) => TouchComponent?.TouchHandler.PointUnder(touch) ?? LastTouchedPosition;
}
