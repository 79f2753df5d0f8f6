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
    /// <summary>The latest event of each touch. The key is the ID of the finger.</summary>
    private readonly Dictionary<int, TouchEvent> _touches = [];
    /// <summary>The objects that are being held over the zone. The key is the ID of the finger.</summary>
    private readonly Dictionary<int, IDraggable> _draggedItems = [];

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
        foreach (int fingerId in _draggedItems.Keys) Leave(fingerId);
        _touches.Clear();
        if (TouchManager.IsInstanceNull) return;
        TouchManager.Instance.OnTouchBegan -= Follow;
        TouchManager.Instance.OnTouchMoved -= Follow;
        TouchManager.Instance.OnTouchEnded -= OnTouchEnded;
    }

    // ---- Touches ----

    /// <summary>
    /// Checks all touches again in each frame, because the drop zone may slide in under a finger that does not move.
    /// </summary>
    protected override void Update()
    {
        // A cancelled touch raises no event.
        foreach (int fingerId in _touches.Keys)
            if (Input.FindTouch(fingerId) is null && !Input.MouseHeld(0)) _touches.Remove(fingerId);
        // The player may no longer hold an item, for example because the app was paused.
        foreach (var (fingerId, item) in _draggedItems)
            if (!item.IsHeld) Leave(fingerId);
        foreach (var touch in _touches.Values) Check(touch);
    }

    private void Follow(TouchEvent touch)
    {
        _touches[touch.FingerId] = touch;
        _earlyTouches.Follow(touch, this);
        Check(touch);
    }

    /// <summary>Finds out whether a touch has dragged an object into the zone or out of it.</summary>
    private void Check(TouchEvent touch)
    {
        bool isOver = IsTarget(touch);
        if (_draggedItems.ContainsKey(touch.FingerId))
        {
            if (!isOver) Leave(touch.FingerId);
        }
        else if (isOver && GetFirstDraggableItem(touch) is { } item && !_draggedItems.ContainsValue(item))
        {
            _draggedItems[touch.FingerId] = item;
            OnEntered(item);
        }
    }

    private void OnTouchEnded(TouchEvent touch)
    {
        Follow(touch);
        _touches.Remove(touch.FingerId);
        if (!_draggedItems.TryGetValue(touch.FingerId, out var dropped)) return;
        Leave(touch.FingerId);
        OnDropping(dropped, touch);
        dropped.OnDroppedInZone(this);
        Guard.Raise(_onDroppedInZone, dropped, this);
    }

    private void Leave(int fingerId)
    {
        if (_draggedItems.Remove(fingerId, out var item)) OnItemExited(item);
    }

    protected virtual void OnEntered(IDraggable item) { }
    /// <summary>Called when an item has left the drop zone, and also just before an item is dropped.</summary>
    protected virtual void OnItemExited(IDraggable item) { }
    /// <param name="touch">The end of the touch that has dragged the item.</param>
    protected virtual void OnDropping(IDraggable item, TouchEvent touch) { }

    /// <summary>
    /// Returns whether a touch is over the drop zone. If the zone has slid in under the finger, the touch doesn't count
    /// until the finger has left the zone once.
    /// </summary>
    public bool IsTarget(TouchEvent touch)
    {
        if (_earlyTouches.Contains(touch.FingerId) || Transform is not LayoutRect rect) return false;
        var camera = Object.InParents<Canvas>()?.Root.Camera;
        return LayoutRect.ScreenToLocal(rect, touch.Position, camera, out var point) && rect.Rect.Contains(point);
    }

    /// <summary>Searches the objects under the touch for the one that is being dragged.</summary>
    /// <remarks>Returns null if there is none.</remarks>
    public virtual IDraggable? GetFirstDraggableItem(TouchEvent touch)
    {
        if (!TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return null;
        foreach (var hit in hits)
        {
            if (hit.ColliderTransform.OrNull() is not { } target) continue;
            if (target.Object.Get<IDraggable>() is { IsHeld: true } item) return item;
        }
        return null;
    }
}
