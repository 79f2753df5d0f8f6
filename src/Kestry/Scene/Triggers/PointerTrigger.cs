using System.Runtime.InteropServices;
using Kestry.EventSystems.Extensions;

namespace Kestry.Triggers.Behaviours;

/// <summary>Raises events when the pointer touches, drags or leaves the object with this component.</summary>
public sealed class PointerTrigger : Component, IPointerTrigger,
    IPointerEnterHandler, IPointerExitHandler, IPointerDownHandler, IPointerUpHandler, IPointerClickHandler,
    IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler, IEndDragHandler, IDropHandler, IScrollHandler
{
    private const PointerTriggerEventFlags DragAndDropEventMask =
        PointerTriggerEventFlags.DragDetected
        | PointerTriggerEventFlags.DragEnded
        | PointerTriggerEventFlags.DragMoved
        | PointerTriggerEventFlags.DragStarted
        | PointerTriggerEventFlags.Dropped;

    private static readonly Stack<List<RayResult>> s_listPool = new();

    [Authored] private PointerTriggerEventFlags _eventMask;  // the kinds of events that are raised
    /// <summary>These kinds of events are first offered to child objects.</summary>
    /// <remarks>If a child under the pointer handles an event, it is not raised here.</remarks>
    [Authored] private PointerTriggerEventFlags _forwardingEventMask;
    /// <summary>Maximum duration of a click in seconds.</summary>
    [Authored] private float _clickDuration = 0.2f;

    [Authored] private Listeners<IPointerTrigger, PointerEvent> _clicked = new();
    [Authored] private Listeners<IPointerTrigger, PointerEvent> _dragDetected = new();
    [Authored] private Listeners<IPointerTrigger, PointerEvent> _dragEnded = new();
    [Authored] private Listeners<IPointerTrigger, PointerEvent> _dragMoved = new();
    [Authored] private Listeners<IPointerTrigger, PointerEvent> _dragStarted = new();
    [Authored] private Listeners<IPointerTrigger, PointerEvent> _dropped = new();
    [Authored] private Listeners<IPointerTrigger, PointerEvent> _entered = new();
    [Authored] private Listeners<IPointerTrigger, PointerEvent> _exited = new();
    [Authored] private Listeners<IPointerTrigger, PointerEvent> _pressed = new();
    [Authored] private Listeners<IPointerTrigger, PointerEvent> _released = new();
    [Authored] private Listeners<IPointerTrigger, PointerEvent> _scrolled = new();

    private PointerEvent? _dragEventData;                    // for the child object to which a drag is forwarded

    public event Action<IPointerTrigger, PointerEvent> Clicked
    {
        add => _clicked.Add(value);
        remove => _clicked.Remove(value);
    }

    /// <summary>Raised as soon as the object is pressed, before the pointer has moved.</summary>
    public event Action<IPointerTrigger, PointerEvent> DragDetected
    {
        add => _dragDetected.Add(value);
        remove => _dragDetected.Remove(value);
    }

    public event Action<IPointerTrigger, PointerEvent> DragEnded
    {
        add => _dragEnded.Add(value);
        remove => _dragEnded.Remove(value);
    }

    public event Action<IPointerTrigger, PointerEvent> DragMoved
    {
        add => _dragMoved.Add(value);
        remove => _dragMoved.Remove(value);
    }

    public event Action<IPointerTrigger, PointerEvent> DragStarted
    {
        add => _dragStarted.Add(value);
        remove => _dragStarted.Remove(value);
    }
    /// <summary>
    /// Raised when another object is dropped on this one, and also when this object has been dragged and is released
    /// elsewhere.
    /// </summary>
    public event Action<IPointerTrigger, PointerEvent> Dropped
    {
        add => _dropped.Add(value);
        remove => _dropped.Remove(value);
    }

    public event Action<IPointerTrigger, PointerEvent> Entered
    {
        add => _entered.Add(value);
        remove => _entered.Remove(value);
    }

    public event Action<IPointerTrigger, PointerEvent> Exited
    {
        add => _exited.Add(value);
        remove => _exited.Remove(value);
    }

    public event Action<IPointerTrigger, PointerEvent> Pressed
    {
        add => _pressed.Add(value);
        remove => _pressed.Remove(value);
    }

    public event Action<IPointerTrigger, PointerEvent> Released
    {
        add => _released.Add(value);
        remove => _released.Remove(value);
    }

    public event Action<IPointerTrigger, PointerEvent> Scrolled
    {
        add => _scrolled.Add(value);
        remove => _scrolled.Remove(value);
    }

    public PointerTriggerEventFlags EventMask { get => _eventMask; set => _eventMask = value; }
    public PointerTriggerEventFlags ForwardingEventMask
    {
        get => _forwardingEventMask;
        set => _forwardingEventMask = value;
    }

    public bool IsEnabled { get => IsActiveAndEnabled; set => Enabled = value; }

    // ---- Event handling ----

    protected override void OnStart()
    {
        if ((_eventMask | _forwardingEventMask) == PointerTriggerEventFlags.None)
            Log.Warning($"{Name}: PointerTrigger without \"_eventMask\" raises no events");
    }

    void IPointerEnterHandler.OnPointerEnter(PointerEvent e) =>
        Handle(e, PointerTriggerEventFlags.Entered, EventKind.PointerEnter, _entered);

    void IPointerExitHandler.OnPointerExit(PointerEvent e) =>
        Handle(e, PointerTriggerEventFlags.Exited, EventKind.PointerExit, _exited);

    void IPointerDownHandler.OnPointerDown(PointerEvent e) =>
        Handle(e, PointerTriggerEventFlags.Pressed, EventKind.PointerDown, _pressed);

    void IPointerUpHandler.OnPointerUp(PointerEvent e) =>
        Handle(e, PointerTriggerEventFlags.Released, EventKind.PointerUp, _released);

    void IScrollHandler.OnScroll(PointerEvent e) =>
        Handle(e, PointerTriggerEventFlags.Scrolled, EventKind.Scroll, _scrolled);

    void IPointerClickHandler.OnPointerClick(PointerEvent e)
    {
        if (TryForward(e, PointerTriggerEventFlags.Clicked, EventKind.PointerClick, out _)) return;
        bool isShort = Clock.UnscaledTime - e.ClickTime <= _clickDuration;
        if (isShort) Raise(e, PointerTriggerEventFlags.Clicked, _clicked);
    }

    void IInitializePotentialDragHandler.OnInitializePotentialDrag(PointerEvent e)
    {
        if (!TryForward(e, DragAndDropEventMask, EventKind.InitializePotentialDrag, out _dragEventData))
            Raise(e, PointerTriggerEventFlags.DragDetected, _dragDetected);
    }

    void IBeginDragHandler.OnBeginDrag(PointerEvent e) =>
        HandleDrag(e, PointerTriggerEventFlags.DragStarted, EventKind.BeginDrag, _dragStarted);

    void IDragHandler.OnDrag(PointerEvent e) =>
        HandleDrag(e, PointerTriggerEventFlags.DragMoved, EventKind.Drag, _dragMoved);

    void IDropHandler.OnDrop(PointerEvent e) =>
        HandleDrag(e, PointerTriggerEventFlags.Dropped, EventKind.Drop, _dropped);

    void IEndDragHandler.OnEndDrag(PointerEvent e)
    {
        if (TryForwardDrag(e, PointerTriggerEventFlags.DragEnded, EventKind.EndDrag))
        {
            _dragEventData = null;
            return;
        }
        if (e.CurrentRay.Object != e.DragObject)
            HandleDrag(e, PointerTriggerEventFlags.Dropped, EventKind.Drop, _dropped);
        Raise(e, PointerTriggerEventFlags.DragEnded, _dragEnded);
    }

    private void Handle(
        PointerEvent e,
        PointerTriggerEventFlags flag,
        EventKind kind,
        Listeners<IPointerTrigger, PointerEvent> listeners)
    {
        if (!TryForward(e, flag, kind, out _)) Raise(e, flag, listeners);
    }

    private void HandleDrag(
        PointerEvent e,
        PointerTriggerEventFlags flag,
        EventKind kind,
        Listeners<IPointerTrigger, PointerEvent> listeners)
    {
        if (!TryForwardDrag(e, flag, kind)) Raise(e, flag, listeners);
    }

    private void Raise(
        PointerEvent e, PointerTriggerEventFlags flag, Listeners<IPointerTrigger, PointerEvent> listeners)
    {
        if ((_eventMask & flag) != 0) listeners.Invoke(this, e);
    }

    // ---- Forwarding ----

    private bool TryForward(
        PointerEvent eventData, PointerTriggerEventFlags flags, EventKind kind, out PointerEvent? forwarded)
    {
        ArgumentNullException.ThrowIfNull(eventData);
        forwarded = null;
        if ((_forwardingEventMask & flags) == 0 || !TryGetNext(Object, eventData, kind, out var next)) return false;
        forwarded = new PointerEvent(EventSystem.Current);
        Send(forwarded, eventData, next.Object!, kind);
        return true;
    }

    private bool TryForwardDrag(PointerEvent eventData, PointerTriggerEventFlags flag, EventKind kind)
    {
        ArgumentNullException.ThrowIfNull(eventData);
        if ((_forwardingEventMask & flag) == 0 || _dragEventData is not { DragObject: { } target } drag) return false;
        Send(drag, eventData, target, kind);
        return true;
    }

    private static void Send(PointerEvent forwarded, PointerEvent e, SceneObject target, EventKind kind)
    {
        forwarded.CopyFrom(e);
        forwarded.EnterObject = forwarded.DragObject = forwarded.PressObject = target;
        Engine.Events.Send(target, kind, forwarded);
    }

    /// <summary>
    /// Finds the first child of <paramref name="gameObject"/> that is under the pointer, is behind that object, and
    /// handles this kind of event. Searches from front to back.
    /// </summary>
    private static bool TryGetNext(SceneObject gameObject, PointerEvent eventData, EventKind kind, out RayResult next)
    {
        next = default;
        if (EventSystem.Current is not { } system) return false;
        var results = s_listPool.TryPop(out var list) ? list : [];
        try
        {
            system.RaycastAll(eventData, results);
            for (int i = GetLastIndexOf(results, gameObject) + 1; i < results.Count; i++)
            {
                var hit = results[i];
                // Results with another sorting order may come from an EventSystemRaycaster, which reports the same
                // object wherever the pointer is.
                if (hit.SortingLayer != 0 || hit.SortingOrder != 0) continue;
                if (hit.Object == gameObject || !Engine.Events.Handles(hit.Object, kind)) continue;
                if (!hit.Object!.Transform.IsChildOf(gameObject.Transform)) continue;
                next = hit;
                return true;
            }
            return false;
        }
        finally
        {
            results.Clear();
            s_listPool.Push(results);
        }
    }

    private static int GetLastIndexOf(List<RayResult> results, SceneObject gameObject)
    {
        var all = CollectionsMarshal.AsSpan(results);
        int i = all.Length - 1;
        while (i >= 0 && all[i].Object != gameObject) i--;
        return i;
    }
}
