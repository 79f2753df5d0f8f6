using Jitter2.Dynamics;

namespace Engine;

/// <summary>
/// Makes an object fall, roll and react to collisions, together with all colliders on it and below it.
/// </summary>
public sealed class Rigidbody : Component
{
    /// <summary>In kilograms.</summary>
    [Authored] public float Mass { get; set { field = Math.Max(0.001f, value); ApplySettings(); } } = 1;
    /// <summary>0 slides forever, 1 hardly slides.</summary>
    [Authored] public float Friction { get; set { field = Math.Max(0, value); ApplySettings(); } } = 0.5f;
    /// <summary>0 does not bounce, 1 bounces back to the height from which the object fell.</summary>
    [Authored] public float Bounce { get; set { field = Math.Clamp(value, 0, 1); ApplySettings(); } } = 0.2f;
    [Authored] public bool HasGravity { get; set { field = value; ApplySettings(); } } = true;

    /// <summary>True if only code can move the object, for example while it is being dragged.</summary>
    /// <remarks>Setting this to true stops the object.</remarks>
    [Authored]
    public bool Kinematic
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            if (Body is not { } body) return;
            Simulation.Sync();
            Simulation.DynamicBodyCount += value ? -1 : 1;
            body.Solver.MotionType = value ? MotionType.Kinematic : MotionType.Dynamic;
            if (value) body.Solver.Velocity = body.Solver.AngularVelocity = Vector3.Zero;
            // Mesh colliders need another shape now: their triangles on a kinematic body, or their convex hull on a
            // dynamic one.
            foreach (var collider in body.Colliders) Simulation.MarkDirty(collider);
            Simulation.MarkMassDirty(body);
        }
    }

    /// <summary>True if the object has not moved for a while.</summary>
    /// <remarks>It then takes no time to simulate until something moves it or its support disappears.</remarks>
    public bool IsAtRest => Body is { Solver.IsActive: false };

    /// <summary>Metres per second.</summary>
    public Vector3 Velocity
    {
        get => Body is { } body ? body.Solver.Velocity : Vector3.Zero;
        set
        {
            if (IsSimulated) Body!.Solver.Velocity = value;
        }
    }

    /// <summary>Radians per second around each axis of the world.</summary>
    public Vector3 AngularVelocity
    {
        get => Body is { } body ? body.Solver.AngularVelocity : Vector3.Zero;
        set
        {
            if (IsSimulated) Body!.Solver.AngularVelocity = value;
        }
    }

    /// <summary>Applies an impulse at a position in the world. Has no effect while the object is kinematic.</summary>
    public void AddImpulse(Vector3 impulse, Vector3 at)
    {
        if (!IsSimulated) return;
        // Applies changes that code has just made to the shapes or the position.
        Simulation.Sync();
        Body!.Solver.ApplyImpulse(impulse, at);
    }

    // ---- For the simulation ----

    internal Body? Body { get; private set; }
    internal bool IsDirty { get; set; }
    private bool IsSimulated => Body is { IsDynamic: true };

    protected internal override void OnEnabled()
    {
        Body = new Body(Transform, this, Simulation.World.CreateRigidBody());
        if (!Kinematic) Simulation.DynamicBodyCount++;
        ApplySettings();
        Transform.Moved += OnMoved;
        MarkCollidersDirty();
    }

    protected internal override void OnStart()
    {
        if (HasGravity && !Kinematic && Object.AllInChildren<Collider>(inactive: true).Length == 0)
            Log.Warning($"{Name}: a Rigidbody without a collider on it or below it falls through the ground", this);
    }

    protected internal override void OnDisabled()
    {
        Transform.Moved -= OnMoved;
        if (Body is not { } body) return;
        if (!Kinematic) Simulation.DynamicBodyCount--;
        MarkCollidersDirty();
        Body = null;
        Simulation.End(body);
    }

    private void OnMoved()
    {
        if (!ReferenceEquals(Body, Simulation.BodyBeingWritten)) Simulation.MarkDirty(this);
    }

    private void ApplySettings()
    {
        if (Body is not { } body) return;
        body.Solver.Friction = Friction;
        body.Solver.Restitution = Bounce;
        body.Solver.AffectedByGravity = HasGravity;
        Simulation.MarkMassDirty(body);
    }

    /// <summary>
    /// Marks the colliders on this object and below it for an update, because they may belong to another body now.
    /// </summary>
    private void MarkCollidersDirty()
    {
        foreach (var collider in Object.AllInChildren<Collider>())
            if (collider.IsOn) Simulation.MarkDirty(collider);
    }
}
