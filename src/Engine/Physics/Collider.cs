namespace Engine;

/// <summary>A shape that rays can hit, and that other colliders can touch or enter.</summary>
/// <remarks>
/// A collider belongs to the nearest <see cref="Engine.Rigidbody"/> on its object or its parents. Without a Rigidbody,
/// other objects can't push the collider, but code can move it freely.
/// </remarks>
public abstract class Collider : Component
{
    /// <summary>
    /// A trigger does not push or stop other objects, but reports which colliders enter and leave it.
    /// </summary>
    [Authored]
    public bool IsTrigger
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            MarkShapeDirty();
        }
    }

    /// <summary>The bounding box in world space; empty while the collider is disabled or inactive.</summary>
    public Box Bounds => IsActiveAndEnabled ? ComputeBounds() : default;

    /// <summary>The body that moves this collider, or null if it belongs to none.</summary>
    public Rigidbody? Rigidbody
    {
        get
        {
            for (var t = Transform; t is not null; t = t.Parent)
                if (t.Object.MayHaveRigidbody && t.Object.Get<Rigidbody>() is { IsOn: true } found) return found;
            return null;
        }
    }

    // ---- For the simulation ----

    internal Body? Body { get; set; }
    /// <summary>The shape in the solver, which exists while the collider is enabled.</summary>
    internal IShape? Shape { get; set; }
    internal virtual bool CanBeHit => Shape is not null;
    internal bool IsDirty { get; set; }
    /// <summary>The value of <see cref="IsTrigger"/> when the simulation last read it.</summary>
    internal bool WasTrigger { get; set; }
    internal bool HandlesContacts => Object.HandlesContacts || Body?.Rigidbody is { Object.HandlesContacts: true };
    internal bool HandlesStays => Object.HandlesStays || Body?.Rigidbody is { Object.HandlesStays: true };

    private protected abstract Box ComputeBounds();

    /// <summary>
    /// Updates the shape that represents this collider in the physics solver: the size of the shape, and its position
    /// in the body.
    /// </summary>
    internal abstract IShape UpdateShape(Body body);

    /// <summary>Finds where a ray enters the collider. A ray that starts inside does not hit it.</summary>
    internal abstract bool Intersects(Ray ray, out float distance, out Vector3 normal);

    /// <summary>Schedules an update of the shape.</summary>
    /// <remarks>Has to be called when a value changes that the shape depends on.</remarks>
    private protected void MarkShapeDirty()
    {
        if (IsOn) Simulation.MarkDirty(this);
    }

    protected internal override void OnEnabled()
    {
        Transform.Moved += OnMoved;
        Simulation.MarkDirty(this);
    }

    protected internal override void OnDisabled()
    {
        Transform.Moved -= OnMoved;
        Simulation.MarkDirty(this);
        Simulation.Contacts.Interrupt(this);
    }

    protected internal override void OnDestroyed() => Simulation.Contacts.EndAllOf(this);

    private void OnMoved()
    {
        if (Body is null || !ReferenceEquals(Body, Simulation.BodyBeingWritten)) Simulation.MarkDirty(this);
    }
}
