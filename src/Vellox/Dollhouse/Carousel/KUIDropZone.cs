using Kestry.TouchInput;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>An object that can be dragged into a drop zone.</summary>
public interface IDraggable
{
    string Id { get; }
    bool IsHeld { get; }
    void OnDroppedInZone(IDropZone dropZone);
}

public interface IDropZone
{
    event Action<IDraggable, IDropZone>? OnDroppedInZone;
    string Id { get; }
}

/// <summary>An area of the screen that accepts objects that are dropped on it.</summary>
/// <remarks>
/// Touches come directly from the <see cref="TouchManager"/>. The events of the event system can be too late: after a
/// quick touch, they are raised when the object has already been put down.
/// </remarks>
public class KUIDropZone : Component, IDropZone
{
    [Authored] private string _id = "";
    private Action<IDraggable, IDropZone>? _onDroppedInZone;
    private readonly EarlyTouches _earlyTouches = new();
    private int _fingerId;
    private TouchEvent? _lastTouch;

    /// <summary>The object that is being held over the zone.</summary>
    public IDraggable? DraggedItem { get; private set; }

    /// <summary>Raised after an object has been dropped. A handler that was added twice is called once.</summary>
    public event Action<IDraggable, IDropZone>? OnDroppedInZone
    {
        add => _onDroppedInZone = _onDroppedInZone - value + value;
        remove => _onDroppedInZone -= value;
    }

    public new string Id => _id;

    protected override void OnEnabled()
    {
        TouchManager.Instance.OnTouchBegan += Follow;
        TouchManager.Instance.OnTouchMoved += Follow;
        TouchManager.Instance.OnTouchEnded += OnTouchEnded;
    }

    protected override void OnDisabled()
    {
        Leave();
        if (TouchManager.IsInstanceNull) return;
        TouchManager.Instance.OnTouchBegan -= Follow;
        TouchManager.Instance.OnTouchMoved -= Follow;
        TouchManager.Instance.OnTouchEnded -= OnTouchEnded;
    }

    // ---- Touches ----

    /// <summary>
    /// Checks the last touch again in each frame, because the drop zone may slide in under a finger that does not move.
    /// </summary>
    /// <remarks>
    /// Sets <see cref="DraggedItem"/> to null if the player no longer holds that item, for example because the app was
    /// paused.
    /// </remarks>
    protected override void Update()
    {
        if (DraggedItem is { IsHeld: false }) Leave();
        else if (_lastTouch is { } touch) Follow(touch);
    }

    private void Follow(TouchEvent touch)
    {
        _lastTouch = touch;
        _earlyTouches.Follow(touch, this);
        bool isOver = IsTarget(touch);
        if (DraggedItem is not null)
        {
            if (touch.FingerId == _fingerId && !isOver) Leave();
        }
        else if (isOver && GetFirstDraggableItem(touch) is { } item)
        {
            (DraggedItem, _fingerId) = (item, touch.FingerId);
            OnEntered(item);
        }
    }

    private void OnTouchEnded(TouchEvent touch)
    {
        Follow(touch);
        _lastTouch = null;
        if (DraggedItem is not { } dropped || touch.FingerId != _fingerId) return;
        Leave();
        OnDropping(dropped);
        dropped.OnDroppedInZone(this);
        Guard.Raise(_onDroppedInZone, dropped, this);
    }

    /// <summary>Called when the touch leaves the zone or ends, or when the object is not held any more.</summary>
    protected void Leave()
    {
        if (DraggedItem is not { } item) return;
        DraggedItem = null;
        OnItemExited(item);
    }

    protected virtual void OnEntered(IDraggable item) { }
    /// <summary>Called when an item has left the drop zone, and also just before an item is dropped.</summary>
    protected virtual void OnItemExited(IDraggable item) { }
    protected virtual void OnDropping(IDraggable item) { }

    /// <summary>
    /// Returns whether a touch is over the drop zone. If the zone has slid in under the finger, the touch doesn't count
    /// until the finger has left the zone once.
    /// </summary>
    public bool IsTarget(TouchEvent touch) =>
        !_earlyTouches.Contains(touch.FingerId) && Transform is LayoutRect rect
        && LayoutRect.ScreenToLocal(rect, touch.Position, Object.InParents<Canvas>()?.Root.Camera, out var localPoint) && rect.Rect.Contains(localPoint);

    /// <summary>Searches the objects under the touch for the one that is being dragged.</summary>
    /// <remarks>Returns null if there is none.</remarks>
    public virtual IDraggable? GetFirstDraggableItem(TouchEvent touch)
    {
        if (!TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return null;
        foreach (var hit in hits)
            if (hit.ColliderTransform is { } target && target != null && target.Object.Get<IDraggable>() is { IsHeld: true } item) return item;
        return null;
    }
}
