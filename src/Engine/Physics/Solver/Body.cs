using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// A body in the solver: a <see cref="Engine.Rigidbody"/> with its colliders, or a single collider that belongs to no
/// Rigidbody.
/// </summary>
/// <remarks>
/// In the solver, the position of a body is its centre of mass, and there is no scale. This class converts between the
/// body and its object.
/// </remarks>
internal sealed class Body
{
    // MaxPushSpeed: metres per second. If code moves an object faster, this counts as a jump to a new position, which
    // doesn't push other objects. MinBounceSpeed: metres per second. Slower objects don't bounce.
    private const float MaxPushSpeed = 20, MinBounceSpeed = 0.6f;
    // Metres and seconds. A body is stuck if it has kept moving for StuckTime, but has stayed within StuckDistance.
    private const float StuckDistance = 0.5f, StuckTime = 2;
    /// <summary>Seconds after which a stuck body comes to rest.</summary>
    /// <remarks>A ball that rolls to and fro in a hollow needs less.</remarks>
    private const float MaxStuckTime = 15;
    // Radians per second and metres per second. Slower bodies count as being at rest.
    private static readonly (float, float) s_restSpeeds = (0.2f, 0.05f), s_stuckRestSpeeds = (20, 3);

    private Vector3 _center;                                // centre of mass, in the local space of the object
    private Vector3 _lastPosition;                          // of the centre of mass after the last physics step
    private Vector3 _targetPosition;                        // to which code has moved it since then
    private int _transformVersion = -1;                     // of the transform that was last passed to the solver
    private Vector3 _progressPosition;
    private double _progressTime, _lastMotionTime;

    public Body(Transform transform, Rigidbody? rigidbody, RigidBody solver)
    {
        (Transform, Rigidbody, Solver) = (transform, rigidbody, solver);
        solver.Tag = this;
        var motion = MotionType.Static;
        if (rigidbody is not null) motion = rigidbody.Kinematic ? MotionType.Kinematic : MotionType.Dynamic;
        solver.MotionType = motion;
        // In each step, a body loses these fractions of its linear and angular velocity. So rolling objects slow down
        // until they stop, as on felt or carpet.
        solver.Damping = (0.002f, 0.03f);
        solver.DeactivationThreshold = s_restSpeeds;
        // Deactivate bodies after a short time, because inactive bodies cost no time. A stage loads hundreds of
        // objects, and nearly all of them are at rest from the start.
        solver.DeactivationTime = TimeSpan.FromSeconds(0.15);
        ReadTransform();
        ApplyGoal();
        _lastPosition = _targetPosition;
    }

    public Transform Transform { get; }
    public Rigidbody? Rigidbody { get; }
    /// <summary>The object that represents this body in the solver.</summary>
    public RigidBody Solver { get; }
    /// <summary>Changed only by <see cref="AddOrUpdateShape"/> and <see cref="Remove"/>.</summary>
    public List<Collider> Colliders { get; } = [];
    /// <summary>True if mass and centre of mass have to be calculated again for the current shapes.</summary>
    public bool IsMassDirty { get; set; }
    public bool IsMovedByCode { get; set; }
    /// <summary>The velocity before the last step.</summary>
    /// <remarks>Contact events report how fast objects hit each other, not how fast they bounced off.</remarks>
    public Vector3 Velocity { get; private set; }
    /// <summary>
    /// True if the body keeps moving without getting anywhere, because it trembles between other bodies.
    /// </summary>
    public bool IsStuck { get => field && Solver.IsActive; private set; }

    public bool IsDynamic => Solver.MotionType == MotionType.Dynamic;
    /// <summary>
    /// True while the object is drawn at another position than that of its physics body, for example while it hops.
    /// </summary>
    public bool HasVisualOffset => IsDynamic && Transform.HasVisualOffset;

    /// <summary>
    /// Returns whether a joint connects two bodies. Such bodies don't push each other: the links of a chain overlap,
    /// and would otherwise never hang still.
    /// </summary>
    public bool IsTiedTo(Body other)
    {
        if (Solver.Constraints.Count > 0 && other.Solver.Constraints.Count > 0)
            foreach (var joint in Solver.Constraints)
                if (joint.Body1 == other.Solver || joint.Body2 == other.Solver) return true;
        return false;
    }

    // ---- Shapes ----

    public (Vector3 Position, Quaternion Rotation) ToLocal(Vector3 worldPosition, Quaternion worldRotation)
    {
        var offset = Transform.DirectionToLocal(worldPosition - Transform.VisualPosition);
        return (offset - _center, Quaternion.Conjugate(Transform.VisualRotation) * worldRotation);
    }

    /// <summary>Updates the shape of a collider.</summary>
    /// <remarks>If the collider belongs to another body or to none, it is moved to this one.</remarks>
    public void AddOrUpdateShape(Collider collider)
    {
        var shape = collider.UpdateShape(this);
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

    /// <summary>Wakes all bodies that touch this one, because they may have to fall now.</summary>
    /// <remarks>The solver does this whenever a position is set.</remarks>
    public void WakeContacts() => Solver.Position = Solver.Position;

    /// <summary>
    /// Finds the centre of mass, around which the body rotates, and distributes the mass over the shapes.
    /// </summary>
    public void UpdateMass()
    {
        IsMassDirty = false;
        if (!IsDynamic) return;
        var sum = Vector3.Zero;
        float totalMass = 0;
        foreach (var collider in Colliders)
        {
            ((RigidBodyShape)collider.Shape!).CalculateMassInertia(out _, out var shapeCenter, out float mass);
            sum += (Vector3)shapeCenter * mass;
            totalMass += mass;
        }
        if (totalMass > 0 && (sum / totalMass).Length() > ConvexShape.Epsilon)
        {
            _center += sum / totalMass;
            foreach (var collider in Colliders) collider.UpdateShape(this);
            _transformVersion = -1;
            ReadTransform();
            ApplyGoal();
        }
        Solver.SetMassInertia(Rigidbody!.Mass);
    }

    // ---- Position ----

    /// <summary>Reads the position to which code has moved the object.</summary>
    public void ReadTransform()
    {
        if (_transformVersion == Transform.Version) return;
        _transformVersion = Transform.Version;
        // The visual offset of a dynamic body is ignored. Otherwise a hop would lift the body itself, and the body
        // would start to fall.
        var position = IsDynamic ? Transform.Position : Transform.VisualPosition;
        var rotation = IsDynamic ? Transform.Rotation : Transform.VisualRotation;
        _targetPosition = position + Vector3.Transform(_center, rotation);
        if (Solver.Orientation != (JQuaternion)rotation) Solver.Orientation = rotation;
    }

    /// <summary>Moves the solver's body to the position of the object.</summary>
    public void ApplyGoal()
    {
        if (Solver.Position != (JVector)_targetPosition) Solver.Position = _targetPosition;
    }

    /// <summary>Moves the object to where the solver has moved the body.</summary>
    public void WriteTransform()
    {
        Quaternion rotation = Solver.Orientation;
        Transform.Place((Vector3)Solver.Position - Vector3.Transform(_center, rotation), rotation);
        _transformVersion = Transform.Version;
    }

    /// <summary>Stores the velocity of a dynamic body, and checks whether the body is stuck.</summary>
    /// <remarks>Called before each step while the body is awake.</remarks>
    public void RecordMotion()
    {
        Velocity = Solver.Velocity;
        // Continuous collision detection keeps bodies from sinking below a surface, but also prevents them from
        // bouncing. So only slow bodies use it.
        bool isSlow = Velocity.LengthSquared() < MinBounceSpeed * MinBounceSpeed;
        if (Solver.EnableCcd != isSlow) Solver.EnableCcd = isSlow;
        // The short time that the constructor sets is only for bodies that are at rest from the start.
        if (!isSlow) Solver.DeactivationTime = TimeSpan.FromSeconds(1);
        UpdateIsStuck();
    }

    private void UpdateIsStuck()
    {
        bool hasRested = Physics.Time - _lastMotionTime > Physics.Step * 1.5f;
        _lastMotionTime = Physics.Time;
        if (hasRested || Vector3.Distance(_progressPosition, Solver.Position) > StuckDistance)
        {
            _progressPosition = Solver.Position;
            _progressTime = _lastMotionTime;
        }
        double stuckSeconds = _lastMotionTime - _progressTime;
        IsStuck = stuckSeconds > StuckTime;
        // For example, a ball that is caught by the thin rope of a railing would tremble and turn there forever. But a
        // hanging object may swing, and a bouncing ball must not stop in the air.
        bool mustRest = stuckSeconds > MaxStuckTime && Solver.Constraints.Count == 0 && Solver.Contacts.Count > 0;
        Solver.DeactivationThreshold = mustRest ? s_stuckRestSpeeds : s_restSpeeds;
    }

    /// <summary>
    /// Called when code has moved the object. The solver then moves the body to the new position during the next
    /// physics steps.
    /// </summary>
    /// <remarks>
    /// The body is not placed at the new position immediately, because it would then not push the objects in its way.
    /// </remarks>
    /// <param name="seconds">
    /// Duration of the whole movement. A frame can have several physics steps, and the movement lasts until the end of
    /// the last one.
    /// </param>
    public void BeginMove(float seconds, bool canPush)
    {
        if (IsDynamic) return;
        var movement = _targetPosition - _lastPosition;
        Velocity = movement / seconds;
        if (movement.LengthSquared() > MaxPushSpeed * MaxPushSpeed * seconds * seconds) Velocity = Vector3.Zero;
        else if (canPush && movement != Vector3.Zero && IsSolid())
        {
            if (Solver.MotionType == MotionType.Static) Solver.MotionType = MotionType.Kinematic;
            if (Solver.Position != (JVector)_lastPosition) Solver.Position = _lastPosition;
            Solver.Velocity = Velocity;
            return;
        }
        ApplyGoal();
        StopKinematic();

        bool IsSolid()
        {
            foreach (var collider in Colliders)
                if (!collider.IsTrigger) return true;
            return false;
        }
    }

    /// <summary>Called after each step, to store the position from which the next movement begins.</summary>
    public void EndStep() => _lastPosition = Solver.Position;

    /// <summary>Called after the last physics step of a frame.</summary>
    /// <remarks>Stops the body until code moves its object again.</remarks>
    public void Stop()
    {
        Velocity = Vector3.Zero;
        StopKinematic();
    }

    private void StopKinematic()
    {
        if (Solver.MotionType == MotionType.Kinematic && Solver.Velocity != JVector.Zero)
            Solver.Velocity = JVector.Zero;
    }
}
