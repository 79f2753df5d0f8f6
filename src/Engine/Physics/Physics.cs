using Jitter2.Collision;
using Jitter2.Collision.Shapes;

namespace Engine;

/// <summary>
/// What stands where, and what happens when things fall and touch. Queries see each object where it is now, disabled and inactive ones never;
/// they give the nearest hits first and each collider once. Those that fill a buffer leave no garbage.
/// </summary>
public static class Physics
{
    /// <summary>All layers but "Ignore Raycast".</summary>
    public const int DefaultMask = ~(1 << 2);

    private const int MostSteps = 4;                        // in a frame; after a hitch the world goes on rather than catching up

    private static readonly List<Collider> near = [];
    private static Hit[] hits = new Hit[32];
    private static int hitCount;
    private static double due;                              // time that has passed, but not yet in a step

    static Physics() => Statics.Resetting += Reset;

    /// <summary>What queries do with triggers when they do not say it themselves.</summary>
    public static bool HitTriggers { get; set; } = true;
    /// <summary>Without it queries see things where the last step or <see cref="SyncTransforms"/> has found them.</summary>
    public static bool AutoSync { get; set; } = true;

    /// <summary>Seconds that the steps have made up, and the length of one.</summary>
    public static double Time => Clock.FixedTime;
    public static float Step => Clock.FixedDelta;

    public static void SyncTransforms() => Simulation.Sync();

    // ---- Rays ----

    public static bool Raycast(Ray ray, out Hit nearest, float max = float.PositiveInfinity, int mask = DefaultMask, TriggerMode triggers = TriggerMode.Global)
    {
        Cast(ray, max, mask, triggers, most: 1);
        nearest = hitCount > 0 ? hits[0] : default;
        return hitCount > 0;
    }

    /// <summary>Asks one collider alone.</summary>
    public static bool Raycast(Collider only, Ray ray, out Hit hit, float max = float.PositiveInfinity)
    {
        hit = default;
        if (!Begin() || only is not { IsActiveAndEnabled: true, Shape: not null } || !only.Intersects(ray, out float distance, out var normal) || distance > max) return false;
        hit = new Hit(ray.At(distance), normal, distance, only);
        return true;
    }

    public static Hit[] RaycastAll(Ray ray, float max = float.PositiveInfinity, int mask = DefaultMask, TriggerMode triggers = TriggerMode.Global)
    {
        Cast(ray, max, mask, triggers);
        return hits[..hitCount];
    }

    /// <summary>How many there are in the buffer. If it is too small, the nearest ones are.</summary>
    public static int RaycastAll(Ray ray, Span<Hit> buffer, float max = float.PositiveInfinity, int mask = DefaultMask, TriggerMode triggers = TriggerMode.Global)
    {
        Cast(ray, max, mask, triggers, buffer.Length);
        return Give(buffer);
    }

    private static void Cast(Ray ray, float max, int mask, TriggerMode triggers, int most = int.MaxValue)
    {
        hitCount = 0;
        if (!Begin() || ray.Direction == Vector3.Zero) return;
        near.Clear();
        var sink = new ColliderCollector(near, mask, Meets(triggers));
        Simulation.World.DynamicTree.Query(ref sink, ray.Origin, ray.Direction);
        foreach (var collider in near)
            if (collider.Intersects(ray, out float distance, out var normal) && distance <= max) Keep(new Hit(ray.At(distance), normal, distance, collider), most);
    }

    // ---- Sweeps: what a shape meets on its way; what it overlaps from the beginning has distance 0 ----

    public static Hit[] BoxSweepAll(Vector3 center, Vector3 halfExtents, Quaternion rotation, Vector3 direction, float max, int mask = DefaultMask)
    {
        Sweep(SupportPrimitives.CreateBox(Thick(halfExtents)), rotation, center, direction, max, mask);
        return hits[..hitCount];
    }

    public static int BoxSweepAll(Vector3 center, Vector3 halfExtents, Quaternion rotation, Vector3 direction, float max, int mask, Span<Hit> buffer)
    {
        Sweep(SupportPrimitives.CreateBox(Thick(halfExtents)), rotation, center, direction, max, mask, buffer.Length);
        return Give(buffer);
    }

    /// <param name="a">The middle of one round end, <paramref name="b"/> that of the other.</param>
    public static int CapsuleSweepAll(Vector3 a, Vector3 b, float radius, Vector3 direction, float max, int mask, Span<Hit> buffer)
    {
        var capsule = SupportPrimitives.CreateCapsule(Math.Max(ConvexShape.MinThickness, Math.Abs(radius)), Vector3.Distance(a, b) / 2);
        Sweep(capsule, Maths.FromTo(Vector3.UnitY, b - a), (a + b) / 2, direction, max, mask, buffer.Length);
        return Give(buffer);
    }

    private static void Sweep<T>(in T shape, Quaternion rotation, Vector3 from, Vector3 direction, float max, int mask, int most = int.MaxValue) where T : struct, ISupportMappable
    {
        hitCount = 0;
        if (!Begin()) return;
        var way = direction.Normalized();
        if (way == Vector3.Zero) max = 0;
        ShapeHelper.CalculateBoundingBox(shape, rotation, from, out var start);
        var end = way * max;
        ColliderCollector.Box(Box.Between(Vector3.Min(start.Min, start.Min + end), Vector3.Max(start.Max, start.Max + end)), near, mask, HitTriggers);
        foreach (var collider in near)
        {
            if (max == 0)
            {
                if (collider.Shape!.Gap(shape, rotation, from) <= 0) Keep(new Hit(from, default, 0, collider), most);
            }
            else if (collider.Shape!.IntersectsSweep(shape, rotation, from, way, out float distance, out var point, out var normal) && distance <= max)
                Keep(new Hit(distance == 0 ? from : point, normal, distance, collider), most);
        }
    }

    // ---- Overlaps ----

    public static Collider[] OverlapBox(Vector3 center, Vector3 halfExtents, Quaternion rotation, int mask = DefaultMask)
    {
        Overlap(SupportPrimitives.CreateBox(Thick(halfExtents)), rotation, center, mask);
        return [.. near];
    }

    public static Collider[] OverlapSphere(Vector3 center, float radius, int mask = DefaultMask)
    {
        Overlap(Ball(radius), Quaternion.Identity, center, mask);
        return [.. near];
    }

    /// <summary>How many there are in the buffer, which may be too small for all.</summary>
    public static int OverlapSphere(Vector3 center, float radius, int mask, Span<Collider> buffer)
    {
        Overlap(Ball(radius), Quaternion.Identity, center, mask, buffer.Length);
        for (int i = 0; i < near.Count; i++) buffer[i] = near[i];
        return near.Count;
    }

    public static bool AnyInSphere(Vector3 center, float radius, int mask = DefaultMask)
    {
        Overlap(Ball(radius), Quaternion.Identity, center, mask, most: 1);
        return near.Count > 0;
    }

    /// <summary>Whether two colliders overlap where they are now. A disabled one overlaps nothing.</summary>
    public static bool AreOverlapping(Collider a, Collider b) =>
        Begin() && a is { IsActiveAndEnabled: true, Shape: not null } && b is { IsActiveAndEnabled: true, Shape: not null } && ContactTracker3D.Gap(a.Shape, b.Shape) <= 0;

    /// <summary>Leaves those that it meets in <see cref="near"/>.</summary>
    private static void Overlap<T>(in T shape, Quaternion rotation, Vector3 at, int mask, int most = int.MaxValue) where T : struct, ISupportMappable
    {
        near.Clear();
        if (!Begin()) return;
        ShapeHelper.CalculateBoundingBox(shape, rotation, at, out var box);
        ColliderCollector.Box(Box.Between(box.Min, box.Max), near, mask, HitTriggers);
        int kept = 0;
        for (int i = 0; i < near.Count && kept < most; i++)
            if (near[i].Shape!.Gap(shape, rotation, at) <= 0) near[kept++] = near[i];
        near.RemoveRange(kept, near.Count - kept);
    }

    // ---- Helpers ----

    private static bool Begin()
    {
        if (Simulation.IsEmpty) return false;
        if (AutoSync) Simulation.Sync();
        return true;
    }

    private static bool Meets(TriggerMode triggers) => triggers == TriggerMode.Collide || triggers == TriggerMode.Global && HitTriggers;
    private static Vector3 Thick(Vector3 halfExtents) => Vector3.Max(Vector3.Abs(halfExtents), new Vector3(ConvexShape.MinThickness / 2));
    private static SupportPrimitives.Sphere Ball(float radius) => SupportPrimitives.CreateSphere(Math.Max(ConvexShape.MinThickness, Math.Abs(radius)));

    /// <summary>Puts a hit in its place among the others, by distance.</summary>
    private static void Keep(in Hit hit, int most)
    {
        if (hitCount == most)
        {
            if (most == 0 || hits[most - 1].Distance <= hit.Distance) return;
            hitCount--;
        }
        if (hitCount == hits.Length) Array.Resize(ref hits, hits.Length * 2);
        int at = hitCount++;
        for (; at > 0 && hits[at - 1].Distance > hit.Distance; at--) hits[at] = hits[at - 1];
        hits[at] = hit;
    }

    private static int Give(Span<Hit> buffer)
    {
        hits.AsSpan(0, hitCount).CopyTo(buffer);
        return hitCount;
    }

    // ---- Steps ----

    /// <summary>
    /// Rounds to whole steps and keeps the rest, in both directions: a display that shows a frame now a little sooner, now a little later gets
    /// one step for each, and nothing trembles.
    /// </summary>
    internal static void RunSteps()
    {
        Array.Clear(hits);                                  // or the last ones would keep a place that is gone
        due += Clock.Delta;
        int steps = (int)Math.Round(due / Step);
        due = steps > MostSteps ? 0 : due - steps * Step;
        for (int left = Math.Min(steps, MostSteps); left > 0; left--)
        {
            Clock.FixedTime += Step;
            if (!Simulation.IsEmpty) Simulation.Step(Step, left);
            Physics2D.RunStep();
        }
    }

    private static void Reset()
    {
        Array.Clear(hits);
        near.Clear();
        hitCount = 0;
        due = 0;
        HitTriggers = AutoSync = true;
    }
}
