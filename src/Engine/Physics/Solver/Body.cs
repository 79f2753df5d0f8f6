using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// What moves as one: a <see cref="Engine.Rigidbody"/> with its colliders, or a collider that has none. In the solver a body lies at its centre
/// of mass and has no scale; here the two are brought together.
/// </summary>
internal sealed class Body
{
    private const float FastestPush = 20;                   // metres a second; what is faster was put there, not moved there

    private const float Slow = 0.6f;

    private readonly List<Collider> colliders = [];
    private Vector3 center;                                 // of mass, in the object's own place and turn
    private Vector3 before;                                 // where the last step left it
    private int seen = -1;                                  // version of the transform that the solver knows

    public Transform Transform { get; }
    public Rigidbody? Rigidbody { get; }
    public RigidBody Solver { get; }
    public IReadOnlyList<Collider> Colliders => colliders;
    /// <summary>Mass and centre no longer fit the shapes.</summary>
    public bool IsUnweighed { get; set; }
    public bool IsCarried { get; set; }
    /// <summary>As it came into the last step: contacts tell how things met, not how they parted.</summary>
    public Vector3 Velocity { get; private set; }

    public bool IsDynamic => Solver.MotionType == MotionType.Dynamic;

    public Body(Transform transform, Rigidbody? rigidbody, RigidBody solver)
    {
        (Transform, Rigidbody, Solver) = (transform, rigidbody, solver);
        solver.Tag = this;
        solver.MotionType = rigidbody is null ? MotionType.Static : rigidbody.Kinematic ? MotionType.Kinematic : MotionType.Dynamic;
        // Felt and carpet slow a ball down where stone would let it roll for ever, and let it creep to a halt rather than stop dead.
        solver.Damping = (0.002f, 0.03f);
        solver.DeactivationThreshold = (0.2f, 0.05f);
        Follow();
        before = solver.Position;
    }

    // ---- Shapes ----

    public (Vector3 Place, Quaternion Turn) ToOwn(Vector3 worldPlace, Quaternion worldTurn)
    {
        var back = Quaternion.Conjugate(Transform.Rotation);
        return (Vector3.Transform(worldPlace - Transform.Position, back) - center, back * worldTurn);
    }

    /// <summary>Takes a collider in, or its changed shape over.</summary>
    public void Fit(Collider collider)
    {
        var shape = collider.Fit(this);
        if (ReferenceEquals(collider.Shape, shape) && ReferenceEquals(collider.Body, this)) return;
        collider.Body?.Remove(collider);
        Solver.AddShape((RigidBodyShape)shape, MassInertiaUpdateMode.Preserve);
        colliders.Add(collider);
        (collider.Body, collider.Shape) = (this, shape);
        Simulation.NoteWeight(this);
    }

    public void Remove(Collider collider)
    {
        if (!colliders.Remove(collider)) return;
        Solver.RemoveShape((RigidBodyShape)collider.Shape!, MassInertiaUpdateMode.Preserve);
        (collider.Body, collider.Shape) = (null, null);
        Simulation.NoteWeight(this);
    }

    /// <summary>Finds the centre of mass, about which it will turn, and spreads the mass over the shapes.</summary>
    public void Weigh()
    {
        IsUnweighed = false;
        if (!IsDynamic) return;
        var sum = Vector3.Zero;
        float weight = 0;
        foreach (var collider in colliders)
        {
            ((RigidBodyShape)collider.Shape!).CalculateMassInertia(out _, out var middle, out float mass);
            sum += (Vector3)middle * mass;
            weight += mass;
        }
        if (weight > 0 && (sum / weight).Length() > Solid.Dust)
        {
            center += sum / weight;
            foreach (var collider in colliders) collider.Fit(this);
            seen = -1;
            Follow();
        }
        Solver.SetMassInertia(Rigidbody!.Mass);
    }

    // ---- Place ----

    /// <summary>Code may have moved the object.</summary>
    public void Follow()
    {
        if (seen == Transform.Version) return;
        seen = Transform.Version;
        var turn = Transform.Rotation;
        JVector place = Transform.Position + Vector3.Transform(center, turn);
        if (Solver.Position != place) Solver.Position = place;
        if (Solver.Orientation != (JQuaternion)turn) Solver.Orientation = turn;
    }

    /// <summary>The solver has moved it.</summary>
    public void Lead()
    {
        Quaternion turn = Solver.Orientation;
        Transform.Place((Vector3)Solver.Position - Vector3.Transform(center, turn), turn);
        seen = Transform.Version;
    }

    public void NoteVelocity()
    {
        Velocity = Solver.Velocity;
        // Seen ahead, a contact takes away the bounce. Unforeseen, it leaves things a little below the surface. So only what no longer bounces looks ahead.
        bool isSlow = Velocity.LengthSquared() < Slow * Slow;
        if (Solver.EnableCcd != isSlow) Solver.EnableCcd = isSlow;
    }

    /// <summary>
    /// What code has moved goes the same way again within the step, at the speed that takes it there: only so it pushes what stands in its way.
    /// </summary>
    /// <param name="seconds">For the whole way.</param>
    public void Push(float seconds, bool canPush)
    {
        if (IsDynamic) return;
        var way = (Vector3)Solver.Position - before;
        Velocity = way / seconds;
        if (way.LengthSquared() > FastestPush * FastestPush * seconds * seconds) Velocity = Vector3.Zero;
        else if (canPush && way != Vector3.Zero && IsSolid())
        {
            if (Solver.MotionType == MotionType.Static) Solver.MotionType = MotionType.Kinematic;
            Solver.Position = before;
            Solver.Velocity = Velocity;
            return;
        }
        if (Solver.MotionType == MotionType.Kinematic && Solver.Velocity != JVector.Zero) Solver.Velocity = JVector.Zero;

        bool IsSolid()
        {
            foreach (var collider in colliders)
                if (!collider.IsTrigger) return true;
            return false;
        }
    }

    /// <summary>After a step.</summary>
    public void Arrive() => before = Solver.Position;

    /// <summary>After the last step of a frame: the next move comes from code again.</summary>
    public void Stop()
    {
        Velocity = Vector3.Zero;
        if (Solver.MotionType == MotionType.Kinematic && Solver.Velocity != JVector.Zero) Solver.Velocity = JVector.Zero;
    }
}
