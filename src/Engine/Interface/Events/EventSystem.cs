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
        before?.Module.LetGo();                              // last: whoever hears of it may switch this one off again
    }

    protected internal override void OnStart()
    {
        if (!IsMissing(FirstSelected) && Selected is null) Select(FirstSelected);
    }

    protected internal override void OnDisabled()
    {
        // Whoever is pressed now would otherwise stay so: its release never comes.
        Module.LetGo();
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
        if (sorted.Count > 1) sorted.Sort(static (a, b) => Compare(a, b));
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
        Sight.Of(o) is { } seen && FirstHit(new PointerEvent(this) { Position = seen.Middle }).Object is { } hit && hit.Transform.IsChildOf(o.Transform);

    private static int Compare(in RayResult a, in RayResult b)
    {
        int order = DepthOf(b.Raycaster).CompareTo(DepthOf(a.Raycaster));
        if (order == 0) order = b.SortingLayer.CompareTo(a.SortingLayer);
        if (order == 0) order = b.SortingOrder.CompareTo(a.SortingOrder);
        if (order == 0) order = a.Distance.CompareTo(b.Distance);
        if (order == 0) order = b.Depth.CompareTo(a.Depth);
        return order == 0 ? a.Index.CompareTo(b.Index) : order;

        // What has no camera lies over all that cameras see.
        static float DepthOf(Raycaster? raycaster) => raycaster?.Camera is { } camera ? camera.Depth : float.PositiveInfinity;
    }
}
