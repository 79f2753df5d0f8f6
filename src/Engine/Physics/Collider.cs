namespace Engine;

/// <summary>
/// A shape that can be hit, touched and entered. It belongs to the nearest <see cref="Engine.Rigidbody"/> on its object or above. Without one
/// nothing pushes it, but code may move it as it likes.
/// </summary>
public abstract class Collider : Component
{
    [Authored] public bool IsTrigger
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            Change();
        }
    }

    /// <summary>The box around it in the world; empty while it is disabled or inactive.</summary>
    public Box Bounds => IsActiveAndEnabled ? Measure() : default;

    /// <summary>What carries it through the world, if it moves by itself.</summary>
    public Rigidbody? Rigidbody
    {
        get
        {
            for (var t = Transform; t is not null; t = t.Parent)
                if (t.Object.Get<Rigidbody>() is { IsOn: true } found) return found;
            return null;
        }
    }

    // ---- For the simulation ----

    internal Body? Body { get; set; }
    /// <summary>What stands for it in the solver while it is enabled.</summary>
    internal IShape? Shape { get; set; }
    internal bool IsDirty { get; set; }
    /// <summary>When the simulation last looked.</summary>
    internal bool WasTrigger { get; set; }
    internal bool HandlesContacts => Object.HandlesContacts || Body?.Rigidbody is { Object.HandlesContacts: true };

    private protected abstract Box Measure();

    /// <summary>Gives the shape its size and its place within its body.</summary>
    internal abstract IShape Fit(Body body);

    /// <summary>Where a ray enters it. One that begins inside does not.</summary>
    internal abstract bool Intersects(Ray ray, out float distance, out Vector3 normal);

    /// <summary>A value that its shape depends on was set.</summary>
    private protected void Change()
    {
        if (IsOn) Simulation.MarkDirty(this);
    }

    protected internal override void OnEnabled()
    {
        Transform.Moved += Follow;
        Simulation.MarkDirty(this);
    }

    protected internal override void OnDisabled()
    {
        Transform.Moved -= Follow;
        Simulation.MarkDirty(this);
        Simulation.Contacts.Interrupt(this);
    }

    protected internal override void OnDestroyed() => Simulation.Contacts.EndAllOf(this);

    private void Follow()
    {
        if (Body is null || !ReferenceEquals(Body, Simulation.BodyBeingWritten)) Simulation.MarkDirty(this);
    }
}
