namespace Kestry.Triggers.Behaviours;

/// <summary>Raises events when objects enter or leave its colliders.</summary>
public abstract class IntersectionTrigger<TCollider> : Component, IIntersectionTrigger where TCollider : Component
{
    /// <summary>If not authored, the colliders on the same object are used.</summary>
    /// <remarks>
    /// In either case, the colliders become triggers. If the object also has a solid collider, list only the others.
    /// </remarks>
    [Authored] private List<TCollider>? _colliders = null;
    [Authored] private IntersectionTriggerEventFlags _eventMask;
    /// <summary>Set this for triggers that move all the time.</summary>
    /// <remarks>Other triggers raise no events while they are moving.</remarks>
    [Authored] private bool _isDynamic = false;
    /// <summary>The layers of the objects that can trigger events.</summary>
    [Authored] private LayerMask _layerMask = LayerMask.None;
    [Authored] private Listeners<IIntersectionTrigger, SceneObject> _entered = new();
    [Authored] private Listeners<IIntersectionTrigger, SceneObject> _exited = new();
    [Authored] private Listeners<IIntersectionTrigger, SceneObject> _updated = new();

    private readonly HashSet<TCollider> _contents = [];
    private double? _reactivationTimestamp;
    private int _version;

    public event Action<IIntersectionTrigger, SceneObject> Entered
    {
        add => _entered.Add(value);
        remove => _entered.Remove(value);
    }

    public event Action<IIntersectionTrigger, SceneObject> Exited
    {
        add => _exited.Add(value);
        remove => _exited.Remove(value);
    }

    /// <summary>Raised in each physics step for each object that is inside the trigger.</summary>
    public event Action<IIntersectionTrigger, SceneObject> Updated
    {
        add => _updated.Add(value);
        remove => _updated.Remove(value);
    }

    public IntersectionTriggerEventFlags EventMask { get => _eventMask; set => _eventMask = value; }
    /// <summary>While disabled, the trigger keeps track of the objects inside, but raises no events.</summary>
    public bool IsEnabled { get => IsActiveAndEnabled; set => Enabled = value; }
    public List<Box> Bounds => [.. Colliders.Where(static collider => collider != null).Select(BoundsOf)];

    public bool Contains(Vector3 point) => Bounds.Exists(box => box.Contains(point));
    public static bool Contains(LayerMask layerMask, int layerIndex) => layerMask.Has(layerIndex);

    /// <summary>May contain colliders that have been destroyed.</summary>
    protected List<TCollider> Colliders => _colliders ?? [];
    protected abstract Box BoundsOf(TCollider collider);
    protected abstract void MakeTrigger(TCollider collider);

    protected override void OnWake()
    {
        _colliders ??= [.. Object.GetAll<TCollider>()];
        // A solid collider would stop the objects that should enter it.
        foreach (var collider in _colliders)
            if (collider != null) MakeTrigger(collider);
    }

    protected override void OnStart()
    {
        if (_eventMask == IntersectionTriggerEventFlags.None || _layerMask == LayerMask.None)
            Log.Warning($"{Name}: {GetType().Name} raises no events until both \"_eventMask\" and \"_layerMask\" are set");
    }

    protected bool Accepts(TCollider other) => Contains(_layerMask, other.Object.Layer);

    protected void Enter(TCollider other)
    {
        _contents.Add(other);
        Raise(IntersectionTriggerEventFlags.Entered, _entered, other);
    }

    protected void Exit(TCollider other)
    {
        _contents.Remove(other);
        Raise(IntersectionTriggerEventFlags.Exited, _exited, other);
    }

    protected void Stay(TCollider other)
    {
        if (_contents.Contains(other) && Accepts(other)) Raise(IntersectionTriggerEventFlags.Updated, _updated, other);
    }

    private void Raise(
        IntersectionTriggerEventFlags flag,
        Listeners<IIntersectionTrigger, SceneObject> listeners,
        TCollider other)
    {
        if ((_eventMask & flag) != 0 && ShouldRaiseEvents()) listeners.Invoke(this, other.Object);
    }

    /// <summary>
    /// Returns false while the trigger is disabled. Unless it is dynamic, also returns false while it is moving.
    /// </summary>
    /// <remarks>While a trigger is moving, its events are probably caused by its own movement.</remarks>
    private bool ShouldRaiseEvents()
    {
        bool passes = IsActiveAndEnabled;
        if (_isDynamic || Transform.Version == _version) return passes;
        _version = Transform.Version;
        // The trigger has moved. If its previous move was at most one physics step ago, it is still moving, and raises
        // no events.
        passes &= _reactivationTimestamp is not { } time || Physics.Time > time;
        _reactivationTimestamp = Physics.Time + Physics.Step;
        return passes;
    }
}

/// <summary>
/// A trigger with 3D colliders. <c>Entered</c> is raised for each collider that an object enters, but <c>Exited</c>
/// only when it has left all of them.
/// </summary>
public sealed class IntersectionTrigger : IntersectionTrigger<Collider>
{
    protected override Box BoundsOf(Collider collider) => collider.Bounds;
    protected override void MakeTrigger(Collider collider) => collider.IsTrigger = true;

    protected override void OnTriggerEntered(Collider other)
    {
        if (Accepts(other) && ComputePenetration(Colliders, other)) Enter(other);
    }

    protected override void OnTriggerExited(Collider other)
    {
        if (Accepts(other) && !ComputePenetration(Colliders, other)) Exit(other);
    }

    protected override void OnTriggerStayed(Collider other) => Stay(other);

    public static bool ComputePenetration(List<Collider> colliders, Collider other)
    {
        ArgumentNullException.ThrowIfNull(colliders);
        ArgumentNullException.ThrowIfNull(other);
        foreach (var collider in colliders)
            if (collider != null && Physics.AreOverlapping(collider, other)) return true;
        return false;
    }
}

/// <summary>Raises events when objects enter or leave its 2D colliders.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class IntersectionTrigger2D : IntersectionTrigger<Collider2D>
{
    protected override Box BoundsOf(Collider2D collider) => collider.Bounds;
    protected override void MakeTrigger(Collider2D collider) => collider.IsTrigger = true;

    protected override void OnTriggerEntered(Collider2D other)
    {
        if (Accepts(other)) Enter(other);
    }

    protected override void OnTriggerExited(Collider2D other)
    {
        if (Accepts(other)) Exit(other);
    }

    protected override void OnTriggerStayed(Collider2D other) => Stay(other);
}
