using Kestry.TouchInput;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>Something that a finger can carry into a zone.</summary>
public interface IDraggable
{
    string Id { get; }
    /// <summary>A finger has it now.</summary>
    bool IsHeld { get; }
    void OnDroppedInZone(IDropZone dropZone);
}

public interface IDropZone
{
    event Action<IDraggable, IDropZone>? OnDroppedInZone;
    string Id { get; }
}

/// <summary>
/// A part of the screen that takes what a finger lets go over it. It follows the fingers itself: the event system hears of a quick one only when the
/// thing has been put down already.
/// </summary>
public class KUIDropZone : Component, IDropZone
{
    [Authored] private string _id = "";
    private Action<IDraggable, IDropZone>? _onDroppedInZone;
    private readonly EarlyTouches _early = new();
    private int _finger;
    private TouchEvent? _latest;

    /// <summary>What is held over it.</summary>
    public IDraggable? DraggedItem { get; private set; }

    /// <summary>Who listens twice is told once.</summary>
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

    // ---- A finger comes, and goes or lifts ----

    /// <summary>It may slide in under a finger that rests; and what that held may be gone: the program was paused, or the window lost.</summary>
    protected override void Update()
    {
        if (DraggedItem is { IsHeld: false }) Leave();
        else if (_latest is { } touch) Follow(touch);
    }

    private void Follow(TouchEvent touch)
    {
        _latest = touch;
        _early.Follow(touch, this);
        bool isOver = IsTarget(touch);
        if (DraggedItem is not null)
        {
            if (touch.FingerId == _finger && !isOver) Leave();
        }
        else if (isOver && GetFirstDraggableItem(touch) is { } item)
        {
            (DraggedItem, _finger) = (item, touch.FingerId);
            OnEntered(item);
        }
    }

    private void OnTouchEnded(TouchEvent touch)
    {
        Follow(touch);
        _latest = null;
        if (DraggedItem is not { } dropped || touch.FingerId != _finger) return;
        Leave();
        OnDropping(dropped);
        dropped.OnDroppedInZone(this);
        Guard.Raise(_onDroppedInZone, dropped, this);
    }

    /// <summary>The finger has gone, or been taken away.</summary>
    protected void Leave()
    {
        if (DraggedItem is not { } item) return;
        DraggedItem = null;
        OnItemExited(item);
    }

    protected virtual void OnEntered(IDraggable item) { }
    /// <summary>Also before it is dropped.</summary>
    protected virtual void OnItemExited(IDraggable item) { }
    protected virtual void OnDropping(IDraggable item) { }

    /// <summary>The finger has come over it. One under which it has only slid does not mean it.</summary>
    public bool IsTarget(TouchEvent touch) =>
        !_early.Contains(touch.FingerId) && Transform is LayoutRect rect
        && LayoutRect.ScreenToLocal(rect, touch.Position, Object.InParents<Canvas>()?.Root.Camera, out var at) && rect.Rect.Contains(at);

    /// <summary>What the finger has.</summary>
    public virtual IDraggable? GetFirstDraggableItem(TouchEvent touch)
    {
        if (!TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return null;
        foreach (var hit in hits)
            if (hit.ColliderTransform is { } met && met != null && met.Object.Get<IDraggable>() is { IsHeld: true } item) return item;
        return null;
    }
}
