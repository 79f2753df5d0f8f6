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

/// <summary>A part of the screen that takes what a finger lets go over it.</summary>
public class KUIDropZone : Component, IDropZone, IPointerEnterHandler, IPointerExitHandler
{
    /// <summary>What is held over it.</summary>
    public IDraggable? DraggedItem;

    [Authored] private string _id = "";
    private Action<IDraggable, IDropZone>? _onDroppedInZone;

    /// <summary>Who listens twice is told once.</summary>
    public virtual event Action<IDraggable, IDropZone>? OnDroppedInZone
    {
        add => _onDroppedInZone = _onDroppedInZone - value + value;
        remove => _onDroppedInZone -= value;
    }

    public new virtual string Id => _id;

    protected override void OnDisabled() => Disarm();

    // ---- A finger comes, and goes or lifts ----

    public virtual void OnPointerEnter(PointerEvent e)
    {
        ArgumentNullException.ThrowIfNull(e);
        DraggedItem = null;
        if (GetHits(e.PointerId) is not { Count: > 0 } hits) return;
        DraggedItem = GetFirstDraggableItem(hits);
        TouchManager.Instance.OnTouchEnded -= OnTouchEnded;
        TouchManager.Instance.OnTouchEnded += OnTouchEnded;
    }

    public virtual void OnPointerExit(PointerEvent e) => Disarm();

    protected virtual void OnTouchEnded(TouchEvent touch)
    {
        if (DraggedItem is { } dropped)
        {
            dropped.OnDroppedInZone(this);
            _onDroppedInZone?.Invoke(dropped, this);
        }
        Disarm();
    }

    private void Disarm()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.OnTouchEnded -= OnTouchEnded;
        DraggedItem = null;
    }

    // ---- What the finger has ----

    public static IDraggable? GetFirstDraggableItem(TouchEvent touch) => GetFirstDraggableItem(GetHits(touch.FingerId));

    /// <summary>One that is held, or else the first that there is.</summary>
    public static IDraggable? GetFirstDraggableItem(List<TouchHit>? hits)
    {
        IDraggable? first = null;
        foreach (var hit in hits ?? [])
        {
            if (hit.ColliderTransform is not { } met || met == null || met.Object.Get<IDraggable>() is not { } item) continue;
            if (item.IsHeld) return item;
            first ??= item;
        }
        return first;
    }

    /// <summary>The mouse is the finger 0 there.</summary>
    private static List<TouchHit>? GetHits(int pointerId) => !TouchManager.IsInstanceNull && TouchManager.Instance.TryGetHits(Math.Max(0, pointerId), out var hits) ? hits : null;
}
