namespace Engine;

public enum EventKind
{
    PointerEnter, PointerExit, PointerDown, PointerUp, PointerClick,
    InitializePotentialDrag, BeginDrag, Drag, EndDrag, Drop,
    Scroll, Move, Select, Deselect, UpdateSelected, Submit, Cancel
}

// A component receives an event by implementing the interface for it.

public interface IPointerEnterHandler { void OnPointerEnter(PointerEvent e); }
public interface IPointerExitHandler { void OnPointerExit(PointerEvent e); }
public interface IPointerDownHandler { void OnPointerDown(PointerEvent e); }
public interface IPointerUpHandler { void OnPointerUp(PointerEvent e); }
public interface IPointerClickHandler { void OnPointerClick(PointerEvent e); }
/// <summary>Called when an object that handles drags is pressed, whether a drag follows or not.</summary>
public interface IInitializePotentialDragHandler { void OnInitializePotentialDrag(PointerEvent e); }
public interface IBeginDragHandler { void OnBeginDrag(PointerEvent e); }
public interface IDragHandler { void OnDrag(PointerEvent e); }
public interface IEndDragHandler { void OnEndDrag(PointerEvent e); }
public interface IDropHandler { void OnDrop(PointerEvent e); }
public interface IScrollHandler { void OnScroll(PointerEvent e); }
public interface IMoveHandler { void OnMove(MoveEvent e); }
public interface ISelectHandler { void OnSelect(EventData e); }
public interface IDeselectHandler { void OnDeselect(EventData e); }
/// <summary>Called in each frame while the object is selected.</summary>
public interface IUpdateSelectedHandler { void OnUpdateSelected(EventData e); }
/// <summary>Called when Enter is pressed while the object is selected.</summary>
public interface ISubmitHandler { void OnSubmit(EventData e); }
/// <summary>Called when Escape is pressed while the object is selected.</summary>
public interface ICancelHandler { void OnCancel(EventData e); }

/// <summary>Sends UI events to the components of an object, and finds the objects that handle them.</summary>
public static class Events
{
    private static readonly Stack<List<Component>> s_listPool = new();

    /// <summary>
    /// Calls every enabled handler on this object, but none on its parents. Returns false if the object has no handler
    /// for the event, or if it is inactive.
    /// </summary>
    public static bool Send(SceneObject? to, EventKind kind, EventData data)
    {
        if (EngineObject.IsMissing(to) || !to.ActiveInHierarchy) return false;
        // Collect the handlers first: they may add and remove components, and send further events.
        var handlers = s_listPool.TryPop(out var list) ? list : [];
        for (int i = 0; i < to.Components.Count; i++)
            if (Handles(to.Components[i], kind)) handlers.Add(to.Components[i]);
        bool isHandled = false;
        foreach (var handler in handlers)
        {
            if (!handler.IsActiveAndEnabled) continue;
            isHandled = true;
            using var scope = new Clock.Scope(handler);
            try
            {
                Call(handler, kind, data);
            }
            catch (Exception e)
            {
                Log.Exception(e, handler);
            }
        }
        handlers.Clear();
        s_listPool.Push(handlers);
        return isHandled;
    }

    /// <summary>Sends an event to the nearest object that handles it, from this object upwards.</summary>
    /// <remarks>Returns that object, or null if there is none.</remarks>
    public static SceneObject? SendUpwards(SceneObject? from, EventKind kind, EventData data)
    {
        var handler = HandlerAbove(from, kind);
        if (handler is not null) Send(handler, kind, data);
        return handler;
    }

    public static SceneObject? HandlerAbove(SceneObject? from, EventKind kind)
    {
        if (EngineObject.IsMissing(from)) return null;
        for (var t = from.Transform; t is not null; t = t.Parent)
            if (Handles(t.Object, kind)) return t.Object;
        return null;
    }

    /// <summary>Returns the control that an object belongs to, such as a button, a toggle or a slider.</summary>
    /// <remarks>Null if there is none.</remarks>
    public static SceneObject? ControlAbove(SceneObject? from) =>
        HandlerAbove(from, EventKind.PointerDown) ?? HandlerAbove(from, EventKind.PointerClick);

    public static bool Handles(SceneObject? o, EventKind kind)
    {
        if (EngineObject.IsMissing(o) || !o.ActiveInHierarchy) return false;
        for (int i = 0; i < o.Components.Count; i++)
            if (Handles(o.Components[i], kind)) return true;
        return false;
    }

    private static bool Handles(Component c, EventKind kind) => c.IsActiveAndEnabled && kind switch
    {
        EventKind.PointerEnter => c is IPointerEnterHandler,
        EventKind.PointerExit => c is IPointerExitHandler,
        EventKind.PointerDown => c is IPointerDownHandler,
        EventKind.PointerUp => c is IPointerUpHandler,
        EventKind.PointerClick => c is IPointerClickHandler,
        EventKind.InitializePotentialDrag => c is IInitializePotentialDragHandler,
        EventKind.BeginDrag => c is IBeginDragHandler,
        EventKind.Drag => c is IDragHandler,
        EventKind.EndDrag => c is IEndDragHandler,
        EventKind.Drop => c is IDropHandler,
        EventKind.Scroll => c is IScrollHandler,
        EventKind.Move => c is IMoveHandler,
        EventKind.Select => c is ISelectHandler,
        EventKind.Deselect => c is IDeselectHandler,
        EventKind.UpdateSelected => c is IUpdateSelectedHandler,
        EventKind.Submit => c is ISubmitHandler,
        EventKind.Cancel => c is ICancelHandler,
        _ => throw new ArgumentOutOfRangeException(nameof(kind), kind, "Unknown kind of event.")
    };

    private static void Call(Component c, EventKind kind, EventData data)
    {
        switch (kind)
        {
            case EventKind.PointerEnter: ((IPointerEnterHandler)c).OnPointerEnter((PointerEvent)data); break;
            case EventKind.PointerExit: ((IPointerExitHandler)c).OnPointerExit((PointerEvent)data); break;
            case EventKind.PointerDown: ((IPointerDownHandler)c).OnPointerDown((PointerEvent)data); break;
            case EventKind.PointerUp: ((IPointerUpHandler)c).OnPointerUp((PointerEvent)data); break;
            case EventKind.PointerClick: ((IPointerClickHandler)c).OnPointerClick((PointerEvent)data); break;
            case EventKind.InitializePotentialDrag:
                ((IInitializePotentialDragHandler)c).OnInitializePotentialDrag((PointerEvent)data);
                break;
            case EventKind.BeginDrag: ((IBeginDragHandler)c).OnBeginDrag((PointerEvent)data); break;
            case EventKind.Drag: ((IDragHandler)c).OnDrag((PointerEvent)data); break;
            case EventKind.EndDrag: ((IEndDragHandler)c).OnEndDrag((PointerEvent)data); break;
            case EventKind.Drop: ((IDropHandler)c).OnDrop((PointerEvent)data); break;
            case EventKind.Scroll: ((IScrollHandler)c).OnScroll((PointerEvent)data); break;
            case EventKind.Move: ((IMoveHandler)c).OnMove((MoveEvent)data); break;
            case EventKind.Select: ((ISelectHandler)c).OnSelect(data); break;
            case EventKind.Deselect: ((IDeselectHandler)c).OnDeselect(data); break;
            case EventKind.UpdateSelected: ((IUpdateSelectedHandler)c).OnUpdateSelected(data); break;
            case EventKind.Submit: ((ISubmitHandler)c).OnSubmit(data); break;
            case EventKind.Cancel: ((ICancelHandler)c).OnCancel(data); break;
        }
    }
}
