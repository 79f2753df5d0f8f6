using Kestry.TouchInput;

namespace Kestry.UI.Scrollers.Draggable;

/// <summary>A container that can be dragged out of its tray, at right angles to the scroll direction.</summary>
/// <remarks>
/// When the container has been dragged out, it stays with the touch, and a copy replaces it in the tray.
/// </remarks>
public class DraggableItemContainer : ItemContainer
{
    private Vector3? _lastValidPosition;
    private Action<DraggableItemContainer>? _itemDraggedOut;

    /// <inheritdoc cref="DraggableScrollItemController.ItemDragDeltaTolerance"/>
    [Authored] public Vector2 DragDeltaTolerance { get; set; } = new(30);
    /// <summary>Whether the container is destroyed when the player releases it at the end of a drag.</summary>
    [Authored] public bool AutoDestroy { get; set; } = true;
    /// <summary>If false, touches outside of the tray's view are ignored.</summary>
    [Authored] public bool HandleTouchesOutOfBounds { get; set; } = true;
    public DraggableItemContainerManager? ItemContainersManager { get; set; }
    /// <summary>Whether the player has dragged the container out of the tray and then released it.</summary>
    public bool IsReadyForDestruction { get; set; }
    /// <summary>Whether the container was dragged out of its tray. A copy has then replaced it there.</summary>
    public bool HasBeenCloned { get; private set; }

    /// <summary>The copy that has replaced this container in the tray.</summary>
    public SceneObject? TrayPair
    {
        get;
        set
        {
            field = value;
            HasBeenCloned = value != null;
        }
    }

    /// <summary>Raised when the container is dragged out of its tray, before a copy replaces it there.</summary>
    /// <remarks>Subscribing twice has no effect.</remarks>
    public event Action<DraggableItemContainer> OnItemDraggedOut
    {
        add
        {
            _itemDraggedOut -= value;
            _itemDraggedOut += value;
        }
        remove => _itemDraggedOut -= value;
    }

    /// <summary>Raised with the copy that has replaced this container in the tray.</summary>
    public event Action<SceneObject>? ContainerCloned;

    private bool IsDraggable => ScrollDataItem is DraggableScrollDataItem { IsDraggable: true };

    /// <summary>A touch without a valid position can change the position of the container to NaN.</summary>
    /// <remarks>In this case, the last valid position is restored.</remarks>
    protected override void Update()
    {
        if (!float.IsNaN(Transform.Position.X)) _lastValidPosition = Transform.Position;
        else if (_lastValidPosition is { } valid) Transform.Position = valid;
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        ItemContainersManager = null;
    }

    // ---- Touches ----

    public bool IsDragging() =>
        TouchState == ItemContainerTouchStates.TouchMove && TouchSubState == ItemContainerTouchSubStates.TouchDrag;

    public override bool OnTouchBegan(TouchEvent touch) =>
        (HandleTouchesOutOfBounds || IsInView(PointUnder(touch))) && base.OnTouchBegan(touch);

    private bool IsInView(Vector3 point)
    {
        if (ScrollController is not { BeginClippingPoint: { } begin, EndClippingPoint: { } end }) return true;
        var axis = new ScrollAxis(IsVertical);
        return axis.Along(point) <= axis.Along(begin.Position) && axis.Along(point) >= axis.Along(end.Position);
    }

    public override void OnTouchMoved(TouchEvent touch)
    {
        if (!IsDraggable)
        {
            base.OnTouchMoved(touch);
            return;
        }
        if (IsAnimating || TouchSubState == ItemContainerTouchSubStates.TouchTap) return;
        bool isScrolling = ScrollController is { IsItemControllerMoved: true } or { IsScrollingMomentum: true };
        if (!HasBeenCloned && isScrolling) return;
        CurrentTouchedPosition = PointUnder(touch);
        // The container was dragged out, so it stays with the touch, whatever happens to the tray.
        if (HasBeenCloned)
        {
            // A container that was dropped, but not destroyed, can be dragged again. The drop has reset its states, so
            // set them again.
            (TouchState, TouchSubState) = (ItemContainerTouchStates.TouchMove, ItemContainerTouchSubStates.TouchDrag);
            Transform.Position = (CurrentTouchedPosition + OffSet) with { Z = Transform.Position.Z };
            NotifyObservers(null);
            return;
        }
        var axis = new ScrollAxis(IsVertical);
        float tolerance = IsVertical ? DragDeltaTolerance.X : DragDeltaTolerance.Y;
        bool isDraggedOut = Math.Abs(axis.Across(CurrentTouchedPosition - LastTouchedPosition)) > tolerance;
        if (ItemContainersManager == null || !isDraggedOut) return;
        (TouchState, TouchSubState) = (ItemContainerTouchStates.TouchMove, ItemContainerTouchSubStates.TouchDrag);
        Guard.Raise(_itemDraggedOut, this);
        if (IsDragging()) Clone(Object);                     // a handler may have cancelled the touch
    }

    public override void OnTouchEnded(TouchEvent touch)
    {
        if (!IsDraggable)
        {
            base.OnTouchEnded(touch);
            return;
        }
        CurrentTouchedPosition = PointUnder(touch);
        // An animation moves the container, so the touch is neither a tap nor a drag.
        if (IsAnimating) TouchSubState = ItemContainerTouchSubStates.TouchFail;
        else
        {
            if (ScrollController is { IsItemControllerMoved: false })
            {
                CheckEndTapAction(touch);
                if (IsDragging()) PlaySound(SfxTouchEnded);
            }
            if (HasBeenCloned) Drop();
        }
        EndTouch(touch);
    }

    public void CancelDragging()
    {
        TouchableComponent?.TouchHandler.CancelAllTouches();
        if (HasBeenCloned && ItemContainersManager != null) DestroyDraggableContainer();
    }

    /// <summary>Ends the drag when the app resumes, because the touch has ended in the meantime.</summary>
    protected override void OnPaused(bool paused)
    {
        if (paused || !HasBeenCloned || IsAnimating || !IsDraggable) return;
        Drop();
        if (AutoDestroy && ItemContainersManager is { ScrollController: { } tray }) tray.ResetScrollController();
    }

    private void Drop()
    {
        IsReadyForDestruction = true;
        if (AutoDestroy && ItemContainersManager != null) DestroyDraggableContainer();
    }

    // ---- Dragging out ----

    protected virtual void Clone(SceneObject source)
    {
        if (ItemContainersManager!.Clone(Object) is not { } copy) return;
        TrayPair = copy;
        OnContainerCloned(copy);
    }

    protected virtual void OnContainerCloned(SceneObject copy)
    {
        HasBeenCloned = true;
        PlaySound(SfxTouchBegin);
        NotifyObservers(null);
        Guard.Raise(ContainerCloned, copy);
    }

    protected virtual void DestroyDraggableContainer()
    {
        if (ItemContainersManager != null && ItemContainersManager.IsManaged(Object))
            ItemContainersManager.DestroyDraggableItemContainer(Object);
        else
            Objects.Destroy(Object);
    }
}
