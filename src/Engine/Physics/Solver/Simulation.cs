using Jitter2;
using Jitter2.Collision;
using Jitter2.DataStructures;
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>Brings scene and solver together: takes over what code has changed, lets a step pass, and writes back what has moved.</summary>
internal static class Simulation
{
    private static readonly List<Collider> noted = [];
    private static readonly List<Rigidbody> notedBodies = [];
    private static readonly List<Body> unweighed = [];
    private static readonly List<Body> carried = [];
    private static readonly List<Joint> joints = [];
    private static World? world;

    static Simulation() => Statics.Resetting += Reset;

    /// <summary>
    /// The solver's world. It is made with the first collider. By itself it would settle contacts in an order that is another one in each process, and
    /// no play would happen the same way twice.
    /// </summary>
    public static World World => world ??= new World { BroadPhaseFilter = new Filter(), SolveMode = SolveMode.Deterministic };
    public static bool IsEmpty => world is null && noted.Count == 0;
    public static ContactTracker3D Contacts { get; } = new();
    /// <summary>The body whose object is being moved by the solver, not by code.</summary>
    public static Body? BodyBeingWritten { get; private set; }
    /// <summary>Bodies that move by themselves.</summary>
    public static int DynamicBodyCount { get; set; }

    // ---- What code has changed ----

    /// <summary>Something about it is new: its place, its shape, whether it is there at all.</summary>
    public static void MarkDirty(Collider collider)
    {
        if (collider.IsDirty) return;
        collider.IsDirty = true;
        noted.Add(collider);
    }

    public static void MarkDirty(Rigidbody body)
    {
        if (body.IsDirty) return;
        body.IsDirty = true;
        notedBodies.Add(body);
    }

    /// <summary>Its mass, or the shapes that it is spread over, have changed.</summary>
    public static void MarkMassDirty(Body body)
    {
        if (body.Rigidbody is null || body.IsMassDirty) return;
        body.IsMassDirty = true;
        unweighed.Add(body);
    }

    /// <param name="isStep">What code moves without forces is left where it was: the step will take it along.</param>
    public static void Sync(bool isStep = false)
    {
        if (noted.Count + notedBodies.Count + unweighed.Count == 0) return;
        foreach (var rigidbody in notedBodies)
        {
            rigidbody.IsDirty = false;
            if (rigidbody.Body is { } body) Carry(body, isStep);
        }
        notedBodies.Clear();
        for (int i = 0; i < noted.Count; i++)
        {
            noted[i].IsDirty = false;
            Take(noted[i], isStep);
        }
        noted.Clear();
        for (int i = 0; i < unweighed.Count; i++) unweighed[i].UpdateMass();
        unweighed.Clear();
    }

    private static void Take(Collider collider, bool isStep)
    {
        Contacts.MarkDirty(collider);
        if (!collider.IsOn || !IsSound(collider))
        {
            Leave(collider);
            return;
        }
        var rigidbody = collider.Rigidbody;
        var body = rigidbody is not null ? rigidbody.Body! : collider.Body is { Rigidbody: null } own ? own : new Body(collider.Transform, null, World.CreateRigidBody());
        var old = collider.Body;
        Carry(body, isStep);
        body.Fit(collider);
        if (collider.IsTrigger && !collider.WasTrigger) body.WakeContacts();
        collider.WasTrigger = collider.IsTrigger;
        if (old is { Rigidbody: null } && old != body) End(old);
    }

    private static void Carry(Body body, bool isStep)
    {
        body.ReadTransform();
        if (!isStep || body.IsDynamic) body.ApplyGoal();
        if (body.IsMovedByCode || body.IsDynamic) return;
        body.IsMovedByCode = true;
        carried.Add(body);
    }

    private static void Leave(Collider collider)
    {
        if (collider.Body is not { } body) return;
        body.Remove(collider);
        if (body.Rigidbody is null) End(body);
    }

    public static void End(Body body)
    {
        while (body.Colliders.Count > 0) body.Remove(body.Colliders[^1]);
        if (body.IsMovedByCode) carried.Remove(body);
        if (body.IsMassDirty) unweighed.Remove(body);
        World.Remove(body.Solver);
    }

    private static bool IsSound(Collider collider)
    {
        var m = collider.Transform.LocalToWorld;
        if (float.IsFinite(m.M11 + m.M12 + m.M13 + m.M21 + m.M22 + m.M23 + m.M31 + m.M32 + m.M33 + m.M41 + m.M42 + m.M43)) return true;
        Log.WarnOnce($"{collider.GetType().Name} \"{collider.Name}\" stands nowhere ({collider.Transform.Position}): nothing meets it until it does");
        return false;
    }

    // ---- Steps ----

    /// <param name="left">Steps of this frame that are still to come, with this one.</param>
    public static void Step(float seconds, int left)
    {
        Sync(isStep: true);
        foreach (var joint in joints) joint.Connect();
        foreach (var body in carried) body.Push(seconds * left, DynamicBodyCount > 0);
        foreach (var solver in World.RigidBodies.Active)
            if (solver.Tag is Body { IsDynamic: true } body) body.RecordMotion();

        World.Step(seconds, multiThread: false);            // other threads would take longer to wake than the step takes

        foreach (var body in carried) body.EndStep();
        foreach (var solver in World.RigidBodies.Active)
        {
            if (solver.Tag is not Body { IsDynamic: true } body) continue;
            BodyBeingWritten = body;
            body.WriteTransform();
            foreach (var collider in body.Colliders) Contacts.MarkDirty(collider);
        }
        BodyBeingWritten = null;
        for (int i = joints.Count - 1; i >= 0; i--) joints[i].CheckBreakForce(seconds);
        Contacts.Find();
        if (left > 1) return;
        foreach (var body in carried)
        {
            body.Stop();
            body.IsMovedByCode = false;
        }
        carried.Clear();
    }

    public static void Add(Joint joint) => joints.Add(joint);
    public static void Remove(Joint joint) => joints.Remove(joint);

    private static void Reset()
    {
        noted.Clear();
        notedBodies.Clear();
        unweighed.Clear();
        carried.Clear();
        joints.Clear();
        Contacts.Reset();
        BodyBeingWritten = null;
        DynamicBodyCount = 0;
        world?.Dispose();
        world = null;
    }

    /// <summary>Says which shapes the solver keeps apart. Queries do not ask it, so they find triggers, too.</summary>
    private sealed class Filter : IBroadPhaseFilter
    {
        bool IBroadPhaseFilter.Filter(IDynamicTreeProxy a, IDynamicTreeProxy b)
        {
            if (a is not IShape { Collider: { IsTrigger: false, Body: { } bodyA } } || b is not IShape { Collider: { IsTrigger: false, Body: { } bodyB } }) return false;
            if (!bodyA.IsDynamic && !bodyB.IsDynamic) return false;
            if (bodyA.IsTiedTo(bodyB)) return false;
            if (bodyA.IsStuck && Spares((IShape)b, bodyA) || bodyB.IsStuck && Spares((IShape)a, bodyB)) return false;
            if (a is not Surface && b is not Surface) return true;
            // Ground finds its contacts itself. What sleeps on it keeps those that it has.
            if ((a as ConvexShape ?? b as ConvexShape) is { } solid && (a as Surface ?? (Surface)b) is var ground && (solid.RigidBody.IsActive || ground.RigidBody.MotionType != MotionType.Static)) ground.Touch(solid);
            return false;
        }

        /// <summary>People and posts let what they squeeze be, and it comes to rest. Walls never do, nor does what it lies on.</summary>
        private static bool Spares(IShape beside, Body squeezed) => beside.Collider is CapsuleCollider { Rigidbody: null } upright && upright.Bounds.Max.Y > squeezed.Solver.Position.Y;
    }
}

/// <summary>Collects the colliders near a place or along a ray, without garbage.</summary>
internal readonly struct ColliderCollector(List<Collider> into, int mask, bool withTriggers) : ISink<IDynamicTreeProxy>
{
    public void Add(in IDynamicTreeProxy proxy)
    {
        // Without automatic synchronising some may still be here that are disabled or gone.
        if (proxy is IShape { Collider: { IsOn: true } collider } && (mask >> collider.Object.Layer & 1) != 0 && (withTriggers || !collider.IsTrigger)) into.Add(collider);
    }

    public static void Box(Box box, List<Collider> into, int mask = -1, bool withTriggers = true)
    {
        var sink = new ColliderCollector(into, mask, withTriggers);
        into.Clear();
        Simulation.World.DynamicTree.Query(ref sink, new JBoundingBox(box.Min, box.Max));
    }
}
