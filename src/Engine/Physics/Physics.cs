using Jitter2.Collision;
using Jitter2.Collision.Shapes;

namespace Engine;

/// <summary>Simulates rigid bodies, and finds colliders.</summary>
/// <remarks>
/// Queries ignore disabled and inactive colliders. They return each collider once, and the nearest hits first. Queries
/// that fill a buffer allocate nothing.
/// </remarks>
public static class Physics
{
    /// <summary>All layers except "Ignore Raycast".</summary>
    public const int DefaultMask = ~(1 << 2);

    private const int MaxSteps = 4;                         // per frame; after a long frame, the simulation skips time

    private static readonly List<Collider> s_candidates = [];
    private static Hit[] s_hits = new Hit[32];
    private static int s_hitCount;
    private static double s_unsimulatedTime;                // seconds that have passed, but were not simulated yet

    static Physics() => Statics.Resetting += Reset;

    /// <summary>Whether queries with <see cref="TriggerMode.Global"/> find triggers.</summary>
    public static bool HitTriggers { get; set; } = true;
    /// <summary>
    /// True if moved objects are updated before each query. Otherwise queries use the positions at the last step or
    /// call of <see cref="SyncTransforms"/>.
    /// </summary>
    public static bool AutoSync { get; set; } = true;

    /// <summary>Simulated time in seconds, and the length of a step.</summary>
    public static double Time => Clock.FixedTime;
    public static float Step => Clock.FixedDelta;

    public static void SyncTransforms() => Simulation.Sync();

    // ---- Rays ----

    public static bool Raycast(
        Ray ray,
        out Hit nearest,
        float max = float.PositiveInfinity,
        int mask = DefaultMask,
        TriggerMode triggers = TriggerMode.Global)
    {
        Cast(ray, max, mask, triggers, maxCount: 1);
        nearest = s_hitCount > 0 ? s_hits[0] : default;
        return s_hitCount > 0;
    }

    /// <summary>Tests only one collider, whatever its layer is, and even if it is a trigger.</summary>
    public static bool Raycast(Collider only, Ray ray, out Hit hit, float max = float.PositiveInfinity)
    {
        hit = default;
        PrepareQuery();
        if (only is not { IsActiveAndEnabled: true, CanBeHit: true }) return false;
        if (!only.Intersects(ray, out float distance, out var normal) || distance > max) return false;
        hit = new Hit(ray.At(distance), normal, distance, only);
        return true;
    }

    public static Hit[] RaycastAll(
        Ray ray,
        float max = float.PositiveInfinity,
        int mask = DefaultMask,
        TriggerMode triggers = TriggerMode.Global)
    {
        Cast(ray, max, mask, triggers);
        return s_hits[..s_hitCount];
    }

    /// <summary>Returns the number of hits in the buffer.</summary>
    /// <remarks>If the buffer is too small for all hits, it contains the nearest ones.</remarks>
    public static int RaycastAll(
        Ray ray,
        Span<Hit> buffer,
        float max = float.PositiveInfinity,
        int mask = DefaultMask,
        TriggerMode triggers = TriggerMode.Global)
    {
        Cast(ray, max, mask, triggers, buffer.Length);
        return CopyHits(buffer);
    }

    private static void Cast(Ray ray, float max, int mask, TriggerMode triggers, int maxCount = int.MaxValue)
    {
        s_hitCount = 0;
        if (ray.Direction == Vector3.Zero) return;
        s_candidates.Clear();
        bool findsTriggers = FindsTriggers(triggers);
        if (PrepareQuery())
        {
            var sink = new ColliderCollector(s_candidates, mask, findsTriggers);
            Simulation.World.DynamicTree.Query(ref sink, ray.Origin, ray.Direction);
        }
        if (findsTriggers) ModelCollider.Collect(s_candidates, mask);
        foreach (var collider in s_candidates)
        {
            if (collider.Intersects(ray, out float distance, out var normal) && distance <= max)
                AddHit(new Hit(ray.At(distance), normal, distance, collider), maxCount);
        }
    }

    // ---- Sweeps: what a shape hits while it moves; colliders that it overlaps from the beginning have distance 0 ----

    public static Hit[] BoxSweepAll(
        Vector3 center,
        Vector3 halfExtents,
        Quaternion rotation,
        Vector3 direction,
        float max,
        int mask = DefaultMask)
    {
        Sweep(SupportPrimitives.CreateBox(WithThickness(halfExtents)), rotation, center, direction, max, mask);
        return s_hits[..s_hitCount];
    }

    public static int BoxSweepAll(
        Vector3 center,
        Vector3 halfExtents,
        Quaternion rotation,
        Vector3 direction,
        float max,
        int mask,
        Span<Hit> buffer)
    {
        var box = SupportPrimitives.CreateBox(WithThickness(halfExtents));
        Sweep(box, rotation, center, direction, max, mask, buffer.Length);
        return CopyHits(buffer);
    }

    /// <param name="a">
    /// The centre of the round end at one side of the capsule. <paramref name="b"/> is the centre of the other end.
    /// </param>
    public static int CapsuleSweepAll(
        Vector3 a, Vector3 b, float radius, Vector3 direction, float max, int mask, Span<Hit> buffer)
    {
        var capsule = SupportPrimitives.CreateCapsule(WithThickness(radius), Vector3.Distance(a, b) / 2);
        Sweep(capsule, Maths.FromTo(Vector3.UnitY, b - a), (a + b) / 2, direction, max, mask, buffer.Length);
        return CopyHits(buffer);
    }

    private static void Sweep<T>(
        in T shape,
        Quaternion rotation,
        Vector3 from,
        Vector3 direction,
        float max,
        int mask,
        int maxCount = int.MaxValue) where T : struct, ISupportMappable
    {
        s_hitCount = 0;
        if (!PrepareQuery()) return;
        var unitDirection = direction.Normalized();
        if (unitDirection == Vector3.Zero) max = 0;
        ShapeHelper.CalculateBoundingBox(shape, rotation, from, out var start);
        var end = unitDirection * max;
        var min = Vector3.Min(start.Min, start.Min + end);
        ColliderCollector.Box(
            Box.Between(min, Vector3.Max(start.Max, start.Max + end)), s_candidates, mask, HitTriggers);
        foreach (var collider in s_candidates)
        {
            if (max == 0)
            {
                bool isTouching = collider.Shape!.Gap(shape, rotation, from) <= 0;
                if (isTouching) AddHit(new Hit(from, default, 0, collider), maxCount);
                continue;
            }
            bool isHit = collider.Shape!.IntersectsSweep(
                shape, rotation, from, unitDirection, out float distance, out var point, out var normal);
            if (isHit && distance <= max)
                AddHit(new Hit(distance == 0 ? from : point, normal, distance, collider), maxCount);
        }
    }

    // ---- Overlaps ----

    public static Collider[] OverlapBox(
        Vector3 center, Vector3 halfExtents, Quaternion rotation, int mask = DefaultMask)
    {
        Overlap(SupportPrimitives.CreateBox(WithThickness(halfExtents)), rotation, center, mask);
        return [.. s_candidates];
    }

    public static Collider[] OverlapSphere(Vector3 center, float radius, int mask = DefaultMask)
    {
        Overlap(CreateSphere(radius), Quaternion.Identity, center, mask);
        return [.. s_candidates];
    }

    /// <summary>Writes overlapping colliders to the buffer, and returns their number.</summary>
    /// <remarks>If the buffer is too small, some colliders are left out.</remarks>
    public static int OverlapSphere(Vector3 center, float radius, int mask, Span<Collider> buffer)
    {
        Overlap(CreateSphere(radius), Quaternion.Identity, center, mask, buffer.Length);
        for (int i = 0; i < s_candidates.Count; i++) buffer[i] = s_candidates[i];
        return s_candidates.Count;
    }

    public static bool AnyInSphere(Vector3 center, float radius, int mask = DefaultMask)
    {
        Overlap(CreateSphere(radius), Quaternion.Identity, center, mask, maxCount: 1);
        return s_candidates.Count > 0;
    }

    /// <summary>Returns whether two colliders overlap at their current positions.</summary>
    /// <remarks>A disabled collider overlaps nothing.</remarks>
    public static bool AreOverlapping(Collider a, Collider b)
    {
        if (!PrepareQuery()) return false;
        if (a is not { IsActiveAndEnabled: true, Shape: not null }) return false;
        if (b is not { IsActiveAndEnabled: true, Shape: not null }) return false;
        return ContactTracker3D.Gap(a.Shape, b.Shape) <= 0;
    }

    /// <summary>Stores the overlapping colliders in <see cref="s_candidates"/>.</summary>
    private static void Overlap<T>(
        in T shape, Quaternion rotation, Vector3 at, int mask, int maxCount = int.MaxValue)
        where T : struct, ISupportMappable
    {
        s_candidates.Clear();
        if (!PrepareQuery()) return;
        ShapeHelper.CalculateBoundingBox(shape, rotation, at, out var box);
        ColliderCollector.Box(Box.Between(box.Min, box.Max), s_candidates, mask, HitTriggers);
        int kept = 0;
        for (int i = 0; i < s_candidates.Count && kept < maxCount; i++)
            if (s_candidates[i].Shape!.Gap(shape, rotation, at) <= 0) s_candidates[kept++] = s_candidates[i];
        s_candidates.RemoveRange(kept, s_candidates.Count - kept);
    }

    // ---- Helpers ----

    private static bool PrepareQuery()
    {
        if (Simulation.IsEmpty) return false;
        if (AutoSync) Simulation.Sync();
        return true;
    }

    private static bool FindsTriggers(TriggerMode triggers) =>
        triggers == TriggerMode.Collide || triggers == TriggerMode.Global && HitTriggers;

    private static float WithThickness(float radius) => Math.Max(ConvexShape.MinThickness, Math.Abs(radius));

    private static Vector3 WithThickness(Vector3 halfExtents) =>
        Vector3.Max(Vector3.Abs(halfExtents), new Vector3(ConvexShape.MinThickness / 2));

    private static SupportPrimitives.Sphere CreateSphere(float radius) =>
        SupportPrimitives.CreateSphere(WithThickness(radius));

    /// <summary>Inserts a hit into the list, which is sorted by distance.</summary>
    private static void AddHit(in Hit hit, int maxCount)
    {
        if (s_hitCount == maxCount)
        {
            if (maxCount == 0 || s_hits[maxCount - 1].Distance <= hit.Distance) return;
            s_hitCount--;
        }
        if (s_hitCount == s_hits.Length) Array.Resize(ref s_hits, s_hits.Length * 2);
        int index = s_hitCount++;
        for (; index > 0 && s_hits[index - 1].Distance > hit.Distance; index--) s_hits[index] = s_hits[index - 1];
        s_hits[index] = hit;
    }

    private static int CopyHits(Span<Hit> buffer)
    {
        s_hits.AsSpan(0, s_hitCount).CopyTo(buffer);
        return s_hitCount;
    }

    // ---- Steps ----

    /// <summary>
    /// Runs the number of physics steps that is closest to the elapsed time, so that objects move without jitter.
    /// </summary>
    internal static void RunSteps()
    {
        Array.Clear(s_hits);                                // would keep the objects of an unloaded stage in memory
        s_unsimulatedTime += Clock.Delta;
        // If the steps simulate too much or too little time, the next frame balances this. So frames that are
        // alternately a little too short and too long get exactly one step each.
        int steps = (int)Math.Round(s_unsimulatedTime / Step);
        s_unsimulatedTime = steps > MaxSteps ? 0 : s_unsimulatedTime - steps * Step;
        for (int stepsLeft = Math.Min(steps, MaxSteps); stepsLeft > 0; stepsLeft--)
        {
            Clock.FixedTime += Step;
            if (!Simulation.IsEmpty) Simulation.Step(Step, stepsLeft);
            Physics2D.RunStep();
        }
    }

    private static void Reset()
    {
        Array.Clear(s_hits);
        s_candidates.Clear();
        s_hitCount = 0;
        s_unsimulatedTime = 0;
        HitTriggers = AutoSync = true;
    }
}
