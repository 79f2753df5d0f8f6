using Jitter2;
using Jitter2.Collision;
using Jitter2.DataStructures;
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// Connects the scene with the solver: passes on what code has changed, runs a step, and writes back what has moved.
/// </summary>
internal static class Simulation
{
    private static readonly List<Collider> s_dirtyColliders = [];
    private static readonly List<Rigidbody> s_dirtyRigidbodies = [];
    private static readonly List<Body> s_massDirtyBodies = [];
    private static readonly List<Body> s_bodiesMovedByCode = [];
    private static readonly List<Joint> s_joints = [];
    private static World? s_world;

    static Simulation() => Statics.Resetting += Reset;

    /// <summary>The solver's world, created for the first collider.</summary>
    /// <remarks>
    /// In the deterministic mode, the solver always handles contacts in the same order. So two sessions with the same
    /// input are identical.
    /// </remarks>
    public static World World =>
        s_world ??= new World { BroadPhaseFilter = new Filter(), SolveMode = SolveMode.Deterministic };
    public static bool IsEmpty => s_world is null && s_dirtyColliders.Count == 0;
    public static ContactTracker3D Contacts { get; } = new();
    /// <summary>The body whose object is currently being moved by the solver, not by code.</summary>
    public static Body? BodyBeingWritten { get; private set; }
    /// <summary>Number of bodies that the solver moves.</summary>
    public static int DynamicBodyCount { get; set; }

    // ---- Changes made by code ----

    /// <summary>
    /// Schedules the update of a collider whose position or shape has changed, or that was enabled or disabled.
    /// </summary>
    public static void MarkDirty(Collider collider)
    {
        if (collider.IsDirty) return;
        collider.IsDirty = true;
        s_dirtyColliders.Add(collider);
    }

    public static void MarkDirty(Rigidbody body)
    {
        if (body.IsDirty) return;
        body.IsDirty = true;
        s_dirtyRigidbodies.Add(body);
    }

    /// <summary>
    /// Schedules a call of <see cref="Body.UpdateMass"/>, after the mass or the shapes of a body have changed.
    /// </summary>
    public static void MarkMassDirty(Body body)
    {
        if (body.Rigidbody is null || body.IsMassDirty) return;
        body.IsMassDirty = true;
        s_massDirtyBodies.Add(body);
    }

    /// <param name="isStep">
    /// True directly before a physics step. Bodies that only code can move then keep their old positions, because the
    /// step itself moves them to the new ones.
    /// </param>
    public static void Sync(bool isStep = false)
    {
        if (s_dirtyColliders.Count + s_dirtyRigidbodies.Count + s_massDirtyBodies.Count == 0) return;
        foreach (var rigidbody in s_dirtyRigidbodies)
        {
            rigidbody.IsDirty = false;
            if (rigidbody.Body is { } body) SyncBody(body, isStep);
        }
        s_dirtyRigidbodies.Clear();
        for (int i = 0; i < s_dirtyColliders.Count; i++)
        {
            s_dirtyColliders[i].IsDirty = false;
            SyncCollider(s_dirtyColliders[i], isStep);
        }
        s_dirtyColliders.Clear();
        for (int i = 0; i < s_massDirtyBodies.Count; i++) s_massDirtyBodies[i].UpdateMass();
        s_massDirtyBodies.Clear();
    }

    private static void SyncCollider(Collider collider, bool isStep)
    {
        Contacts.MarkDirty(collider);
        if (!collider.IsOn || !HasFiniteTransform(collider))
        {
            RemoveFromBody(collider);
            return;
        }
        var rigidbody = collider.Rigidbody;
        Body body;
        if (rigidbody is not null) body = rigidbody.Body!;
        else if (collider.Body is { Rigidbody: null } existing) body = existing;
        else body = new Body(collider.Transform, null, World.CreateRigidBody());
        var old = collider.Body;
        SyncBody(body, isStep);
        body.AddOrUpdateShape(collider);
        if (collider.IsTrigger && !collider.WasTrigger) body.WakeContacts();
        collider.WasTrigger = collider.IsTrigger;
        if (old is { Rigidbody: null } && old != body) End(old);
    }

    private static void SyncBody(Body body, bool isStep)
    {
        body.ReadTransform();
        if (!isStep || body.IsDynamic) body.ApplyGoal();
        if (body.IsMovedByCode || body.IsDynamic) return;
        body.IsMovedByCode = true;
        s_bodiesMovedByCode.Add(body);
    }

    private static void RemoveFromBody(Collider collider)
    {
        if (collider.Body is not { } body) return;
        body.Remove(collider);
        if (body.Rigidbody is null) End(body);
    }

    public static void End(Body body)
    {
        while (body.Colliders.Count > 0) body.Remove(body.Colliders[^1]);
        if (body.IsMovedByCode) s_bodiesMovedByCode.Remove(body);
        if (body.IsMassDirty) s_massDirtyBodies.Remove(body);
        World.Remove(body.Solver);
    }

    private static bool HasFiniteTransform(Collider collider)
    {
        var m = collider.Transform.LocalToWorld;
        float axes = m.M11 + m.M12 + m.M13 + m.M21 + m.M22 + m.M23 + m.M31 + m.M32 + m.M33;
        if (float.IsFinite(axes + m.M41 + m.M42 + m.M43)) return true;
        Log.WarnOnce($"{collider.GetType().Name} \"{collider.Name}\" has no valid position ({collider.Transform.Position}), and is ignored until it has one");
        return false;
    }

    // ---- Steps ----

    /// <param name="stepsLeft">Number of steps that remain in this frame, including this one.</param>
    public static void Step(float seconds, int stepsLeft)
    {
        Sync(isStep: true);
        foreach (var joint in s_joints) joint.Connect();
        foreach (var body in s_bodiesMovedByCode) body.BeginMove(seconds * stepsLeft, DynamicBodyCount > 0);
        foreach (var solver in World.RigidBodies.Active)
            if (solver.Tag is Body { IsDynamic: true } body) body.RecordMotion();

        // A single thread is faster, because waking other threads takes longer than the step.
        World.Step(seconds, multiThread: false);

        foreach (var body in s_bodiesMovedByCode) body.EndStep();
        foreach (var solver in World.RigidBodies.Active)
        {
            if (solver.Tag is not Body { IsDynamic: true } body) continue;
            BodyBeingWritten = body;
            body.WriteTransform();
            foreach (var collider in body.Colliders) Contacts.MarkDirty(collider);
        }
        BodyBeingWritten = null;
        for (int i = s_joints.Count - 1; i >= 0; i--) s_joints[i].CheckBreakForce(seconds);
        Contacts.Find();
        if (stepsLeft > 1) return;
        foreach (var body in s_bodiesMovedByCode)
        {
            body.Stop();
            body.IsMovedByCode = false;
        }
        s_bodiesMovedByCode.Clear();
    }

    public static void Add(Joint joint) => s_joints.Add(joint);
    public static void Remove(Joint joint) => s_joints.Remove(joint);

    private static void Reset()
    {
        s_dirtyColliders.Clear();
        s_dirtyRigidbodies.Clear();
        s_massDirtyBodies.Clear();
        s_bodiesMovedByCode.Clear();
        s_joints.Clear();
        Contacts.Reset();
        BodyBeingWritten = null;
        DynamicBodyCount = 0;
        s_world?.Dispose();
        s_world = null;
    }

    /// <summary>Decides which shapes can collide in the solver.</summary>
    /// <remarks>Queries do not use this filter, so they also find triggers.</remarks>
    private sealed class Filter : IBroadPhaseFilter
    {
        bool IBroadPhaseFilter.Filter(IDynamicTreeProxy a, IDynamicTreeProxy b)
        {
            if (a is not IShape { Collider: { IsTrigger: false, Body: { } bodyA } }) return false;
            if (b is not IShape { Collider: { IsTrigger: false, Body: { } bodyB } }) return false;
            if (!bodyA.IsDynamic && !bodyB.IsDynamic) return false;
            if (bodyA.IsTiedTo(bodyB)) return false;
            if (bodyA.IsStuck && IsPassable((IShape)b, bodyA)) return false;
            if (bodyB.IsStuck && IsPassable((IShape)a, bodyB)) return false;
            if (a is not Surface && b is not Surface) return true;
            // A surface finds its contacts itself. If the other shape is asleep and the surface is static, the solver
            // keeps the old contacts.
            if ((a as ConvexShape ?? b as ConvexShape) is not { } convexShape) return false;
            var surface = a as Surface ?? (Surface)b;
            if (convexShape.RigidBody.IsActive || surface.RigidBody.MotionType != MotionType.Static)
                surface.RegisterContacts(convexShape);
            return false;
        }

        /// <summary>Returns whether a stuck body may pass through an obstacle, so that it can come to rest.</summary>
        /// <remarks>
        /// True for characters and posts beside the body, but never for walls or for anything below it.
        /// </remarks>
        private static bool IsPassable(IShape obstacle, Body stuckBody) =>
            obstacle.Collider is CapsuleCollider { Rigidbody: null } capsule
            && capsule.Bounds.Max.Y > stuckBody.Solver.Position.Y;
    }
}

/// <summary>Collects the colliders near a position or along a ray, without allocating memory.</summary>
internal readonly struct ColliderCollector(List<Collider> into, int mask, bool withTriggers) : ISink<IDynamicTreeProxy>
{
    public void Add(in IDynamicTreeProxy proxy)
    {
        // If Physics.AutoSync is off, the solver may still contain colliders that were disabled or destroyed.
        if (proxy is not IShape { Collider: { IsOn: true } collider }) return;
        bool isInMask = (mask >> collider.Object.Layer & 1) != 0;
        if (isInMask && (withTriggers || !collider.IsTrigger)) into.Add(collider);
    }

    public static void Box(Box box, List<Collider> into, int mask = -1, bool withTriggers = true)
    {
        var sink = new ColliderCollector(into, mask, withTriggers);
        into.Clear();
        Simulation.World.DynamicTree.Query(ref sink, new JBoundingBox(box.Min, box.Max));
    }
}
