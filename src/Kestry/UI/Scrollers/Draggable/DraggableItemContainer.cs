using Kestry.TouchInput;

namespace Kestry.UI.Scrollers.Draggable;

/// <summary>
/// A container that comes out of its tray when a finger pulls it across. The finger holds this one; a copy takes its place in the tray.
/// </summary>
public class DraggableItemContainer : ItemContainer
{
    private Vector3? _lastValidPosition;
    private Action<DraggableItemContainer>? _itemDraggedOut;

    [Authored] public Vector2 DragDeltaTolerance { get; set; } = new(30);
    /// <summary>It goes when the finger lets go of it.</summary>
    [Authored] public bool AutoDestroy { get; set; } = true;
    /// <summary>Off, an item that has left the view cannot be touched.</summary>
    [Authored] public bool HandleTouchesOutOfBounds { get; set; } = true;
    public DraggableItemContainerManager? ItemContainersManager { get; set; }
    /// <summary>It was pulled out, and nobody holds it any more.</summary>
    public bool IsReadyForDestruction { get; set; }
    /// <summary>It was pulled out, and is no part of the tray any more.</summary>
    public bool HasBeenCloned { get; private set; }

    /// <summary>The copy that has taken its place in the tray.</summary>
    public SceneObject? TrayPair
    {
        get;
        set
        {
            field = value;
            HasBeenCloned = value != null;
        }
    }

    /// <summary>Before the copy is made. Nobody hears it twice.</summary>
    public event Action<DraggableItemContainer> OnItemDraggedOut
    {
        add
        {
            _itemDraggedOut -= value;
            _itemDraggedOut += value;
        }
        remove => _itemDraggedOut -= value;
    }

    public event Action<SceneObject>? ContainerCloned;

    private bool IsDraggable => ScrollDataItem is DraggableScrollDataItem { IsDraggable: true };

    /// <summary>A finger without a place must not take it out of the world.</summary>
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

    // ---- A finger ----

    public bool IsDragging() => TouchState == ItemContainerTouchStates.TouchMove && TouchSubState == ItemContainerTouchSubStates.TouchDrag;

    public override bool OnTouchBegan(TouchEvent touch) => (HandleTouchesOutOfBounds || IsInView(PointUnder(touch))) && base.OnTouchBegan(touch);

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
        if (!HasBeenCloned && ScrollController is { } list && (list.IsItemControllerMoved || list.IsScrollingMomentum)) return;
        CurrentTouchedPosition = PointUnder(touch);
        if (HasBeenCloned)                                   // it stays with the finger, whatever its tray does meanwhile
        {
            (TouchState, TouchSubState) = (ItemContainerTouchStates.TouchMove, ItemContainerTouchSubStates.TouchDrag);     // one that was kept may be taken up again
            Transform.Position = (CurrentTouchedPosition + OffSet) with { Z = Transform.Position.Z };
            NotifyObservers(null);
            return;
        }
        var axis = new ScrollAxis(IsVertical);
        float tolerance = IsVertical ? DragDeltaTolerance.X : DragDeltaTolerance.Y;
        if (ItemContainersManager == null || !(Math.Abs(axis.Across(CurrentTouchedPosition - LastTouchedPosition)) > tolerance)) return;
        (TouchState, TouchSubState) = (ItemContainerTouchStates.TouchMove, ItemContainerTouchSubStates.TouchDrag);
        Guard.Raise(_itemDraggedOut, this);
        if (IsDragging()) Clone(Object);                     // or whoever was told has taken the finger away
    }

    public override void OnTouchEnded(TouchEvent touch)
    {
        if (!IsDraggable)
        {
            base.OnTouchEnded(touch);
            return;
        }
        CurrentTouchedPosition = PointUnder(touch);
        if (IsAnimating) TouchSubState = ItemContainerTouchSubStates.TouchFail;                 // whoever moves it keeps it, but it hears of the next finger
        else
        {
            if (ScrollController is { IsItemControllerMoved: false })
            {
                CheckEndTapAction(touch);
                if (IsDragging()) PlaySound(SfxTouchEnded);
            }
            if (HasBeenCloned) LetGo();
        }
        EndTouch(touch);
    }

    public void CancelDragging()
    {
        TouchableComponent?.TouchHandler.CancelAllTouches();
        if (HasBeenCloned && ItemContainersManager != null) DestroyDraggableContainer();
    }

    /// <summary>The window is back; the finger has gone meanwhile.</summary>
    protected override void OnPaused(bool paused)
    {
        if (paused || !HasBeenCloned || IsAnimating || !IsDraggable) return;
        LetGo();
        if (AutoDestroy && ItemContainersManager is { ScrollController: { } tray }) tray.ResetScrollController();
    }

    private void LetGo()
    {
        IsReadyForDestruction = true;
        if (AutoDestroy && ItemContainersManager != null) DestroyDraggableContainer();
    }

    // ---- Coming out ----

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
        if (ItemContainersManager != null && ItemContainersManager.IsManaged(Object)) ItemContainersManager.DestroyDraggableItemContainer(Object);
        else Objects.Destroy(Object);
    }
}
