namespace Engine;

/// <summary>
/// Sends pointer and key events to scene objects. There can be several event systems, but only the current one is
/// active.
/// </summary>
public class EventSystem : Component
{
    private static readonly List<EventSystem> s_enabled = [];

    private readonly List<RayResult> _hits = [];
    private readonly EventData _selectionData;
    private readonly PointerEvent _query;
    private SceneObject? _selected;

    static EventSystem() => Statics.Resetting += () =>
    {
        s_enabled.Clear();
        Current = null;
    };

    public EventSystem() => (_selectionData, _query) = (new EventData(this), new PointerEvent(this));

    /// <summary>The event system that was enabled last.</summary>
    /// <remarks>If all are disabled, this is null, and no pointer events are sent.</remarks>
    public static EventSystem? Current { get; private set; }

    /// <summary>The distance in pixels that a pressed pointer must move before a drag begins.</summary>
    [Authored] public int DragThreshold { get; set; } = 10;

    /// <summary>The object that is selected at the start, for players who use the keyboard.</summary>
    [Authored] public SceneObject? FirstSelected { get; set; }

    public InputModule Module { get; private set; } = null!;

    public SceneObject? Selected => IsMissing(_selected) ? null : _selected;

    // ---- Lifecycle ----

    protected internal override void OnWake() => Module = Object.Get<InputModule>() ?? Object.Add<InputModule>();

    protected internal override void OnEnabled()
    {
        var before = Current;
        s_enabled.Add(this);
        Current = this;
        // Do this last, because it calls event handlers, which may disable the new event system.
        before?.Module.CancelPointers();
    }

    protected internal override void OnStart()
    {
        if (!IsMissing(FirstSelected) && Selected is null) Select(FirstSelected);
    }

    protected internal override void OnDisabled()
    {
        // Release all pressed controls. Otherwise they would stay pressed, because a disabled event system does not
        // send them the release.
        Module.CancelPointers();
        s_enabled.Remove(this);
        if (Current == this) Current = s_enabled.Count > 0 ? s_enabled[^1] : null;
    }

    /// <summary>Runs after all <c>Update</c> calls.</summary>
    /// <remarks>So components that check for touches in <c>Update</c> handle a touch before the UI does.</remarks>
    internal static void Step() => Current?.Process();

    protected virtual void Process()
    {
        if (Selected is { } now) Events.Send(now, EventKind.UpdateSelected, ResetSelectionData());
        Module.Process();
    }

    // ---- Selection ----

    /// <summary>Selects an object, or none if null. The previous object is notified first, then the new one.</summary>
    public void Select(SceneObject? o)
    {
        if (IsMissing(o)) o = null;
        if (ReferenceEquals(_selected, o)) return;
        var old = _selected;
        _selected = o;
        Events.Send(old, EventKind.Deselect, ResetSelectionData());
        // A Deselect handler may have selected another object.
        if (ReferenceEquals(_selected, o)) Events.Send(o, EventKind.Select, ResetSelectionData());
    }

    private EventData ResetSelectionData()
    {
        _selectionData.Renew();
        return _selectionData;
    }

    // ---- Raycasts ----

    /// <summary>
    /// Collects the hits of all raycasters and sorts them from front to back, as the player sees them.
    /// </summary>
    public void RaycastAll(PointerEvent e, List<RayResult> sorted)
    {
        sorted.Clear();
        var raycasters = Raycaster.All;
        for (int i = 0; i < raycasters.Count; i++)
        {
            try
            {
                raycasters[i].Raycast(e, sorted);
            }
            catch (Exception error)
            {
                Log.Exception(error, raycasters[i]);
            }
        }
        // Use an insertion sort, because List.Sort requires a consistent order. This order can be inconsistent: two
        // canvases are compared by their sorting order, but other objects by their distance.
        for (int i = 1; i < sorted.Count; i++)
            for (int j = i; j > 0 && IsOver(sorted[j], sorted[j - 1]); j--)
                (sorted[j - 1], sorted[j]) = (sorted[j], sorted[j - 1]);
    }

    /// <summary>The same for a touch at this screen position.</summary>
    public void RaycastAll(Vector2 position, List<RayResult> sorted) => RaycastAll(QueryAt(position), sorted);

    internal RayResult FirstHit(PointerEvent e)
    {
        RaycastAll(e, _hits);
        foreach (var hit in _hits)
            if (!IsMissing(hit.Object)) return hit;
        return default;
    }

    /// <summary>Returns the object that a touch at this screen position would hit first.</summary>
    public static SceneObject? FindFirst(Vector2 position) =>
        Current is { } system ? system.FirstHit(system.QueryAt(position)).Object : null;

    /// <summary>
    /// Returns whether a touch on the centre of an object would hit the object, and nothing in front of it.
    /// </summary>
    internal bool CanReach(SceneObject o)
    {
        if (ScreenBounds.Of(o) is not { } bounds) return false;
        return FirstHit(QueryAt(bounds.Middle)).Object is { } hit && hit.Transform.IsChildOf(o.Transform);
    }

    /// <summary>Returns the event for a raycast from this screen position.</summary>
    /// <remarks>It is always the same object, because each tap needs several of them.</remarks>
    private PointerEvent QueryAt(Vector2 position)
    {
        _query.Position = position;
        return _query;
    }

    /// <summary>Returns whether a hit is in front of another one.</summary>
    /// <remarks>Always false for two hits on the same canvas, because these are already sorted.</remarks>
    private static bool IsOver(in RayResult one, in RayResult other)
    {
        var (viewer, otherViewer) = (one.Raycaster?.Camera, other.Raycaster?.Camera);
        if (viewer != otherViewer) return Camera.IsOver(viewer, otherViewer);
        if (one.Raycaster is CanvasRaycaster { Canvas: { } canvas }
            && other.Raycaster is CanvasRaycaster { Canvas: { } otherCanvas })
        {
            return canvas != otherCanvas && canvas.IsOver(otherCanvas, viewer);
        }
        var order = (one.SortingLayer, one.SortingOrder, -one.Distance);
        return order.CompareTo((other.SortingLayer, other.SortingOrder, -other.Distance)) > 0;
    }
}
