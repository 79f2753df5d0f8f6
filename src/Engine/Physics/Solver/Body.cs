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
    // Metres a second: what is faster was put there, not moved there; what is slower no longer bounces.
    private const float FastestPush = 20, Slow = 0.6f;
    // Metres and seconds: what moves for so long and gets no farther trembles between others.
    private const float Fidget = 0.5f, Patience = 2;

    private Vector3 center;                                 // of mass, in the object's own place and turn
    private Vector3 before, goal;                           // where the last step left it, and where code wants it
    private int seen = -1;                                  // version of the transform that the solver knows
    private Vector3 fidgetsAt;
    private double fidgetsSince, lastMotion;

    public Transform Transform { get; }
    public Rigidbody? Rigidbody { get; }
    public RigidBody Solver { get; }
    /// <summary>Only <see cref="Fit"/> and <see cref="Remove"/> change it.</summary>
    public List<Collider> Colliders { get; } = [];
    /// <summary>Mass and centre no longer fit the shapes.</summary>
    public bool IsMassDirty { get; set; }
    public bool IsMovedByCode { get; set; }
    /// <summary>As it came into the last step: contacts tell how things met, not how they parted.</summary>
    public Vector3 Velocity { get; private set; }
    /// <summary>It does not come to rest, and gets nowhere, either.</summary>
    public bool IsStuck { get => field && Solver.IsActive; private set; }

    public bool IsDynamic => Solver.MotionType == MotionType.Dynamic;
    /// <summary>It swings, and is seen elsewhere than it falls.</summary>
    public bool HasVisualOffset => IsDynamic && Transform.HasVisualOffset;

    /// <summary>The links of a chain lie in each other, and would never hang still if they pushed each other away.</summary>
    public bool IsTiedTo(Body other)
    {
        if (Solver.Constraints.Count > 0 && other.Solver.Constraints.Count > 0)
            foreach (var tie in Solver.Constraints)
                if (tie.Body1 == other.Solver || tie.Body2 == other.Solver) return true;
        return false;
    }

    public Body(Transform transform, Rigidbody? rigidbody, RigidBody solver)
    {
        (Transform, Rigidbody, Solver) = (transform, rigidbody, solver);
        solver.Tag = this;
        solver.MotionType = rigidbody is null ? MotionType.Static : rigidbody.Kinematic ? MotionType.Kinematic : MotionType.Dynamic;
        // Felt and carpet slow a ball down where stone would let it roll for ever, and let it creep to a halt rather than stop dead.
        solver.Damping = (0.002f, 0.03f);
        solver.DeactivationThreshold = (0.2f, 0.05f);
        // Hundreds of things come with a place, and nearly all stand still there.
        solver.DeactivationTime = TimeSpan.FromSeconds(0.15);
        ReadTransform();
        ApplyGoal();
        before = goal;
    }

    // ---- Shapes ----

    public (Vector3 Place, Quaternion Turn) ToLocal(Vector3 worldPlace, Quaternion worldTurn) =>
        (Transform.DirectionToLocal(worldPlace - Transform.VisualPosition) - center, Quaternion.Conjugate(Transform.VisualRotation) * worldTurn);

    /// <summary>Takes a collider in, or its changed shape over.</summary>
    public void Fit(Collider collider)
    {
        var shape = collider.Fit(this);
        if (ReferenceEquals(collider.Shape, shape) && ReferenceEquals(collider.Body, this)) return;
        collider.Body?.Remove(collider);
        Solver.AddShape((RigidBodyShape)shape, MassInertiaUpdateMode.Preserve);
        Colliders.Add(collider);
        (collider.Body, collider.Shape) = (this, shape);
        Simulation.MarkMassDirty(this);
    }

    public void Remove(Collider collider)
    {
        if (!Colliders.Remove(collider)) return;
        Solver.RemoveShape((RigidBodyShape)collider.Shape!, MassInertiaUpdateMode.Preserve);
        (collider.Body, collider.Shape) = (null, null);
        Simulation.MarkMassDirty(this);
    }

    /// <summary>Lets go of all that it touches, which may have to fall now.</summary>
    public void WakeContacts() => Solver.Position = Solver.Position;

    /// <summary>Finds the centre of mass, about which it will turn, and spreads the mass over the shapes.</summary>
    public void UpdateMass()
    {
        IsMassDirty = false;
        if (!IsDynamic) return;
        var sum = Vector3.Zero;
        float weight = 0;
        foreach (var collider in Colliders)
        {
            ((RigidBodyShape)collider.Shape!).CalculateMassInertia(out _, out var middle, out float mass);
            sum += (Vector3)middle * mass;
            weight += mass;
        }
        if (weight > 0 && (sum / weight).Length() > ConvexShape.Epsilon)
        {
            center += sum / weight;
            foreach (var collider in Colliders) collider.Fit(this);
            seen = -1;
            ReadTransform();
            ApplyGoal();
        }
        Solver.SetMassInertia(Rigidbody!.Mass);
    }

    // ---- Place ----

    /// <summary>Code may have moved the object: finds out where it wants the body. What falls by itself is not lifted by a swing, or it would fall meanwhile.</summary>
    public void ReadTransform()
    {
        if (seen == Transform.Version) return;
        seen = Transform.Version;
        var (at, turn) = IsDynamic ? (Transform.Position, Transform.Rotation) : (Transform.VisualPosition, Transform.VisualRotation);
        goal = at + Vector3.Transform(center, turn);
        if (Solver.Orientation != (JQuaternion)turn) Solver.Orientation = turn;
    }

    /// <summary>Takes the solver's body to where the object is.</summary>
    public void ApplyGoal()
    {
        if (Solver.Position != (JVector)goal) Solver.Position = goal;
    }

    /// <summary>The solver has moved it.</summary>
    public void WriteTransform()
    {
        Quaternion turn = Solver.Orientation;
        Transform.Place((Vector3)Solver.Position - Vector3.Transform(center, turn), turn);
        seen = Transform.Version;
    }

    /// <summary>Before each step in which it moves by itself.</summary>
    public void RecordMotion()
    {
        Velocity = Solver.Velocity;
        // A contact that is seen ahead takes away the bounce, one that is not leaves things a little below the surface.
        bool isSlow = Velocity.LengthSquared() < Slow * Slow;
        if (Solver.EnableCcd != isSlow) Solver.EnableCcd = isSlow;
        if (!isSlow) Solver.DeactivationTime = TimeSpan.FromSeconds(1);
        NoteRoom();
    }

    private void NoteRoom()
    {
        bool hasRested = Physics.Time - lastMotion > Physics.Step * 1.5f;
        lastMotion = Physics.Time;
        if (hasRested || Vector3.Distance(fidgetsAt, Solver.Position) > Fidget) (fidgetsAt, fidgetsSince) = (Solver.Position, lastMotion);
        IsStuck = lastMotion - fidgetsSince > Patience;
    }

    /// <summary>
    /// What code has moved goes the same way again within the step, at the speed that takes it there: only so it pushes what stands in its way.
    /// </summary>
    /// <param name="seconds">For the whole way.</param>
    public void Push(float seconds, bool canPush)
    {
        if (IsDynamic) return;
        var way = goal - before;
        Velocity = way / seconds;
        if (way.LengthSquared() > FastestPush * FastestPush * seconds * seconds) Velocity = Vector3.Zero;
        else if (canPush && way != Vector3.Zero && IsSolid())
        {
            if (Solver.MotionType == MotionType.Static) Solver.MotionType = MotionType.Kinematic;
            if (Solver.Position != (JVector)before) Solver.Position = before;
            Solver.Velocity = Velocity;
            return;
        }
        ApplyGoal();
        if (Solver.MotionType == MotionType.Kinematic && Solver.Velocity != JVector.Zero) Solver.Velocity = JVector.Zero;

        bool IsSolid()
        {
            foreach (var collider in Colliders)
                if (!collider.IsTrigger) return true;
            return false;
        }
    }

    /// <summary>After a step.</summary>
    public void EndStep() => before = Solver.Position;

    /// <summary>After the last step of a frame: the next move comes from code again.</summary>
    public void Stop()
    {
        Velocity = Vector3.Zero;
        if (Solver.MotionType == MotionType.Kinematic && Solver.Velocity != JVector.Zero) Solver.Velocity = JVector.Zero;
    }
}
