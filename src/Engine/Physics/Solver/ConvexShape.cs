using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>What stands for a collider in the solver.</summary>
internal interface IShape
{
    Collider Collider { get; }

    /// <summary>The free way between it and another shape; 0 when they touch or overlap.</summary>
    float Gap<T>(in T other, Quaternion turn, Vector3 at) where T : ISupportMappable;

    /// <summary>Where another shape meets it on its way. The distance is 0 when it does from the beginning.</summary>
    bool IntersectsSweep<T>(in T other, Quaternion turn, Vector3 from, Vector3 direction, out float distance, out Vector3 point, out Vector3 normal) where T : ISupportMappable;
}

/// <summary>A convex shape in its place within a body.</summary>
internal sealed class ConvexShape(Collider collider, RigidBodyShape form) : TransformedShape(form, JVector.Zero, JMatrix.Identity), IShape
{
    /// <summary>The solver knows no flat shapes.</summary>
    public const float MinThickness = 0.001f;
    /// <summary>Differences that come from reckoning alone.</summary>
    public const float Epsilon = 1e-4f;

    private Vector3 place;
    private Quaternion turn = Quaternion.Identity;
    private Vector3 size;

    public Collider Collider => collider;

    /// <summary>Also after the form has got another size.</summary>
    public void Place(Body body, Vector3 worldPlace, Quaternion worldTurn)
    {
        var (at, turned) = body.ToLocal(worldPlace, worldTurn);
        OriginalShape.CalculateBoundingBox(JQuaternion.Identity, JVector.Zero, out var box);
        var newSize = (Vector3)(box.Max - box.Min);
        bool isResized = Vector3.DistanceSquared(newSize, size) > Epsilon * Epsilon * 1e-2f;
        if (!isResized && !body.HasVisualOffset && Vector3.DistanceSquared(at, place) < Epsilon * Epsilon && Math.Abs(Quaternion.Dot(turned, turn)) > 1 - 1e-7f) return;
        (place, turn, size) = (at, turned, newSize);
        Transformation = JMatrix.CreateFromQuaternion(turned);
        Translation = at;
        if (RigidBody is null) return;
        UpdateWorldBoundingBox();
        RigidBody.World.DynamicTree.Update(this);
        if (isResized) Simulation.MarkMassDirty(body);
    }

    /// <summary>Also round where it is seen, or no finger would find what swings.</summary>
    public override void CalculateBoundingBox(in JQuaternion orientation, in JVector position, out JBoundingBox box)
    {
        base.CalculateBoundingBox(orientation, position, out box);
        if (collider.Body is { HasVisualOffset: true } && collider.Bounds is var seen) box = new(Vector3.Min(box.Min, seen.Min), Vector3.Max(box.Max, seen.Max));
    }

    public float Gap<T>(in T other, Quaternion turn, Vector3 at) where T : ISupportMappable =>
        Distance(other, turn, at, out _, out _, out _, out float gap) ? gap : 0;

    public bool IntersectsSweep<T>(in T other, Quaternion turn, Vector3 from, Vector3 direction, out float distance, out Vector3 point, out Vector3 normal) where T : ISupportMappable
    {
        bool meets = Sweep(other, turn, from, direction, out _, out var at, out var towards, out distance);
        (point, normal) = (at, -(Vector3)towards);
        return meets;
    }

    // ---- Rays against round things; one that begins inside does not meet them ----

    public static bool IntersectsSphere(Ray ray, Vector3 center, float radius, out float distance)
    {
        var from = ray.Origin - center;
        float towards = -Vector3.Dot(from, ray.Direction);
        var nearest = from + ray.Direction * towards;       // a far ray would lose the difference of two large squares
        float inside = radius * radius - nearest.LengthSquared();
        distance = inside < 0 ? -1 : towards - MathF.Sqrt(inside);
        return distance >= 0 && inside >= 0;
    }

    public static bool IntersectsCapsule(Ray ray, Vector3 a, Vector3 b, float radius, out float distance)
    {
        distance = float.MaxValue;
        var rod = b - a;
        float length = rod.Length();
        if (length > Epsilon)
        {
            // Without their part along the rod, ray and rod become a line and a circle.
            var along = rod / length;
            var flat = ray.Direction - along * Vector3.Dot(ray.Direction, along);
            var from = ray.Origin - a;
            var flatFrom = from - along * Vector3.Dot(from, along);
            float speed = flat.LengthSquared();
            if (speed > 1e-12f)
            {
                float towards = -Vector3.Dot(flatFrom, flat) / speed;
                float inside = radius * radius - (flatFrom + flat * towards).LengthSquared();
                if (inside < 0) return false;
                float enter = towards - MathF.Sqrt(inside / speed);
                float at = Vector3.Dot(from + ray.Direction * enter, along);
                if (enter >= 0 && at >= 0 && at <= length) distance = enter;
            }
        }
        // Inside one end is inside the rod: the other end may not be met from there.
        if (IsWithin(ray.Origin, a, b, radius)) return false;
        if (IntersectsSphere(ray, a, radius, out float first)) distance = Math.Min(distance, first);
        if (IntersectsSphere(ray, b, radius, out float second)) distance = Math.Min(distance, second);
        return distance < float.MaxValue;
    }

    private static bool IsWithin(Vector3 point, Vector3 a, Vector3 b, float radius)
    {
        var rod = b - a;
        float along = rod == Vector3.Zero ? 0 : Math.Clamp(Vector3.Dot(point - a, rod) / rod.LengthSquared(), 0, 1);
        return Vector3.DistanceSquared(point, a + rod * along) < radius * radius;
    }
}
