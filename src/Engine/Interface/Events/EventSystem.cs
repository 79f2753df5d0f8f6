namespace Engine;

/// <summary>
/// Carries pointers and keys to the objects of the scenes. Several may stand; one at a time is the current one, and only that one works.
/// </summary>
public class EventSystem : Component
{
    private static readonly List<EventSystem> enabled = [];

    private readonly List<RayResult> hits = [];
    private readonly EventData selectionData;
    private SceneObject? selected;

    static EventSystem() => Statics.Resetting += () =>
    {
        enabled.Clear();
        Current = null;
    };

    public EventSystem() => selectionData = new EventData(this);

    /// <summary>The one that was enabled last; none while all are off, and then nothing hears of any pointer.</summary>
    public static EventSystem? Current { get; private set; }

    /// <summary>How many pixels a pressed pointer must move before it drags.</summary>
    [Authored] public int DragThreshold { get; set; } = 10;

    /// <summary>Selected at the start, for those who play with keys.</summary>
    [Authored] public SceneObject? FirstSelected { get; set; }

    public InputModule Module { get; private set; } = null!;

    public SceneObject? Selected => IsMissing(selected) ? null : selected;

    // ---- Life ----

    protected internal override void OnWake() => Module = Object.Get<InputModule>() ?? Object.Add<InputModule>();

    protected internal override void OnEnabled()
    {
        var before = Current;
        enabled.Add(this);
        Current = this;
        before?.Module.CancelPointers();                              // last: whoever hears of it may switch this one off again
    }

    protected internal override void OnStart()
    {
        if (!IsMissing(FirstSelected) && Selected is null) Select(FirstSelected);
    }

    protected internal override void OnDisabled()
    {
        // Whoever is pressed now would otherwise stay so: its release never comes.
        Module.CancelPointers();
        enabled.Remove(this);
        if (Current == this) Current = enabled.Count > 0 ? enabled[^1] : null;
    }

    /// <summary>Runs after the updates, so that those who follow touches themselves come first.</summary>
    internal static void Step() => Current?.Process();

    protected virtual void Process()
    {
        if (Selected is { } now) Events.Send(now, EventKind.UpdateSelected, Fresh());
        Module.Process();
    }

    // ---- Selection ----

    /// <summary>Tells the old one, then the new one. Null selects nothing.</summary>
    public void Select(SceneObject? o)
    {
        if (IsMissing(o)) o = null;
        if (ReferenceEquals(selected, o)) return;
        var old = selected;
        selected = o;
        Events.Send(old, EventKind.Deselect, Fresh());
        if (ReferenceEquals(selected, o)) Events.Send(o, EventKind.Select, Fresh());     // unless the old one has selected somebody else
    }

    private EventData Fresh()
    {
        selectionData.Renew();
        return selectionData;
    }

    // ---- What lies under a pointer ----

    /// <summary>Asks every raycaster, and puts what they met in order: what is seen in front comes first.</summary>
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
        // One after the other: sheets go by their order, things before them by their distance, and no order holds for all.
        for (int i = 1; i < sorted.Count; i++)
            for (int at = i; at > 0 && IsOver(sorted[at], sorted[at - 1]); at--) (sorted[at - 1], sorted[at]) = (sorted[at], sorted[at - 1]);
    }

    internal RayResult FirstHit(PointerEvent e)
    {
        RaycastAll(e, hits);
        foreach (var hit in hits)
            if (!IsMissing(hit.Object)) return hit;
        return default;
    }

    /// <summary>What a finger that came there would meet first.</summary>
    public static SceneObject? FindFirst(Vector2 place) => Current is { } system ? system.FirstHit(new PointerEvent(system) { Position = place }).Object : null;

    /// <summary>Whether a pointer on the middle of it would meet it, and nothing that covers it.</summary>
    internal bool CanReach(SceneObject o) =>
        ScreenBounds.Of(o) is { } seen && FirstHit(new PointerEvent(this) { Position = seen.Middle }).Object is { } hit && hit.Transform.IsChildOf(o.Transform);

    /// <summary>Of what one canvas shows the first one is on top already.</summary>
    private static bool IsOver(in RayResult one, in RayResult other)
    {
        var (viewer, otherViewer) = (one.Raycaster?.Camera, other.Raycaster?.Camera);
        if (viewer != otherViewer) return Camera.IsOver(viewer, otherViewer);
        if (one.Raycaster is CanvasRaycaster { Canvas: { } canvas } && other.Raycaster is CanvasRaycaster { Canvas: { } otherCanvas }) return canvas != otherCanvas && canvas.IsOver(otherCanvas, viewer);
        return (one.SortingLayer, one.SortingOrder, -one.Distance).CompareTo((other.SortingLayer, other.SortingOrder, -other.Distance)) > 0;
    }
}
