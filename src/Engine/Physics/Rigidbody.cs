using Jitter2.Dynamics;

namespace Engine;

/// <summary>Makes an object fall, roll and be pushed, with all colliders on it and below it.</summary>
public sealed class Rigidbody : Component
{
    /// <summary>In kilograms.</summary>
    [Authored] public float Mass { get; set { field = Math.Max(0.001f, value); Apply(); } } = 1;
    /// <summary>0 slides for ever, 1 hardly slides.</summary>
    [Authored] public float Friction { get; set { field = Math.Max(0, value); Apply(); } } = 0.5f;
    /// <summary>0 stays where it falls, 1 jumps up again as high as it fell.</summary>
    [Authored] public float Bounce { get; set { field = Math.Clamp(value, 0, 1); Apply(); } } = 0.2f;
    [Authored] public bool HasGravity { get; set { field = value; Apply(); } } = true;

    /// <summary>Only code moves it, as while a finger holds it. It rests when this is set.</summary>
    [Authored] public bool Kinematic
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
            foreach (var collider in body.Colliders) Simulation.MarkDirty(collider);     // a mesh is ground or a solid thing, depending on this
            Simulation.MarkMassDirty(body);
        }
    }

    /// <summary>It has stood still for a while, and costs nothing until something moves it or what it stands on goes.</summary>
    public bool IsAtRest => Body is { Solver.IsActive: false };

    /// <summary>Metres a second.</summary>
    public Vector3 Velocity
    {
        get => Body is { } body ? body.Solver.Velocity : Vector3.Zero;
        set
        {
            if (IsFree) Body!.Solver.Velocity = value;
        }
    }

    /// <summary>Radians a second about each axis of the world.</summary>
    public Vector3 AngularVelocity
    {
        get => Body is { } body ? body.Solver.AngularVelocity : Vector3.Zero;
        set
        {
            if (IsFree) Body!.Solver.AngularVelocity = value;
        }
    }

    /// <summary>Pushes it once, at a point of the world. Nothing happens while only code may move it.</summary>
    public void AddImpulse(Vector3 impulse, Vector3 at)
    {
        if (!IsFree) return;
        Simulation.Sync();                                  // it may have got its shapes and its place just now
        Body!.Solver.ApplyImpulse(impulse, at);
    }

    // ---- For the simulation ----

    internal Body? Body { get; private set; }
    internal bool IsDirty { get; set; }
    private bool IsFree => Body is { IsDynamic: true };

    protected internal override void OnEnabled()
    {
        Body = new Body(Transform, this, Simulation.World.CreateRigidBody());
        if (!Kinematic) Simulation.DynamicBodyCount++;
        Apply();
        Transform.Moved += Follow;
        NoteColliders();
    }

    protected internal override void OnStart()
    {
        if (HasGravity && !Kinematic && Object.AllInChildren<Collider>(inactive: true).Length == 0) Log.Warning($"{Name}: a Rigidbody without a collider on it or below it falls through the ground", this);
    }

    protected internal override void OnDisabled()
    {
        Transform.Moved -= Follow;
        if (Body is not { } body) return;
        if (!Kinematic) Simulation.DynamicBodyCount--;
        NoteColliders();
        Body = null;
        Simulation.End(body);
    }

    private void Follow()
    {
        if (!ReferenceEquals(Body, Simulation.BodyBeingWritten)) Simulation.MarkDirty(this);
    }

    private void Apply()
    {
        if (Body is not { } body) return;
        body.Solver.Friction = Friction;
        body.Solver.Restitution = Bounce;
        body.Solver.AffectedByGravity = HasGravity;
        Simulation.MarkMassDirty(body);
    }

    /// <summary>Those below it may belong to it from now on, or no longer.</summary>
    private void NoteColliders()
    {
        foreach (var collider in Object.AllInChildren<Collider>())
            if (collider.IsOn) Simulation.MarkDirty(collider);
    }
}
