using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// The shape of a collider in the solver: a <see cref="ConvexShape"/>, or a <see cref="Surface"/> for a ground mesh.
/// </summary>
internal interface IShape
{
    Collider Collider { get; }

    /// <summary>Returns the distance to another shape, or 0 if they touch or overlap.</summary>
    float Gap<T>(in T other, Quaternion rotation, Vector3 position) where T : ISupportMappable;

    /// <summary>Finds where a moving shape hits this one. The distance is 0 if they touch from the beginning.</summary>
    bool IntersectsSweep<T>(
        in T other,
        Quaternion rotation,
        Vector3 from,
        Vector3 direction,
        out float distance,
        out Vector3 point,
        out Vector3 normal) where T : ISupportMappable;
}

/// <summary>A convex shape at its position in a body.</summary>
internal sealed class ConvexShape(Collider collider, RigidBodyShape originalShape)
    : TransformedShape(originalShape, JVector.Zero, JMatrix.Identity), IShape
{
    /// <summary>In metres. Flat shapes get this thickness, because the solver does not support them.</summary>
    public const float MinThickness = 0.001f;
    /// <summary>Differences below this value are rounding errors.</summary>
    public const float Epsilon = 1e-4f;

    private Vector3 _localPosition;
    private Quaternion _localRotation = Quaternion.Identity;
    private Vector3 _size;

    public Collider Collider => collider;

    /// <summary>
    /// Updates the position and rotation of this shape in a body. Also has to be called after the size of
    /// <see cref="TransformedShape.OriginalShape"/> has changed.
    /// </summary>
    public void Place(Body body, Vector3 worldPosition, Quaternion worldRotation)
    {
        var (newPosition, newRotation) = body.ToLocal(worldPosition, worldRotation);
        OriginalShape.CalculateBoundingBox(JQuaternion.Identity, JVector.Zero, out var box);
        var newSize = (Vector3)(box.Max - box.Min);
        bool isResized = Vector3.DistanceSquared(newSize, _size) > Epsilon * Epsilon * 1e-2f;
        bool hasSamePosition = Vector3.DistanceSquared(newPosition, _localPosition) < Epsilon * Epsilon;
        bool hasSameRotation = Math.Abs(Quaternion.Dot(newRotation, _localRotation)) > 1 - 1e-7f;
        if (!isResized && !body.HasVisualOffset && hasSamePosition && hasSameRotation) return;
        (_localPosition, _localRotation, _size) = (newPosition, newRotation, newSize);
        Transformation = JMatrix.CreateFromQuaternion(newRotation);
        Translation = newPosition;
        if (RigidBody is null) return;
        UpdateWorldBoundingBox();
        RigidBody.World.DynamicTree.Update(this);
        if (isResized) Simulation.MarkMassDirty(body);
    }

    /// <summary>
    /// Extends the bounding box to the position where the object is drawn. During a hop, for example, touches would
    /// otherwise miss the visible object.
    /// </summary>
    public override void CalculateBoundingBox(in JQuaternion orientation, in JVector position, out JBoundingBox box)
    {
        base.CalculateBoundingBox(orientation, position, out box);
        if (collider.Body is { HasVisualOffset: true } && collider.Bounds is var visualBounds)
            box = new(Vector3.Min(box.Min, visualBounds.Min), Vector3.Max(box.Max, visualBounds.Max));
    }

    public float Gap<T>(in T other, Quaternion rotation, Vector3 position) where T : ISupportMappable =>
        Distance(other, rotation, position, out _, out _, out _, out float gap) ? gap : 0;

    public bool IntersectsSweep<T>(
        in T other,
        Quaternion rotation,
        Vector3 from,
        Vector3 direction,
        out float distance,
        out Vector3 point,
        out Vector3 normal)
        where T : ISupportMappable
    {
        bool isHit = Sweep(other, rotation, from, direction, out _, out var at, out var towards, out distance);
        (point, normal) = (at, -(Vector3)towards);
        return isHit;
    }

    // ---- Rays against spheres and capsules; a ray that starts inside does not hit them ----

    public static bool IntersectsSphere(Ray ray, Vector3 center, float radius, out float distance)
    {
        var from = ray.Origin - center;
        float towards = -Vector3.Dot(from, ray.Direction);
        // The usual formula for a sphere subtracts two large squares if the ray starts far away. Using the nearest
        // point is more precise.
        var nearest = from + ray.Direction * towards;
        float inside = radius * radius - nearest.LengthSquared();
        distance = inside < 0 ? -1 : towards - MathF.Sqrt(inside);
        return distance >= 0 && inside >= 0;
    }

    public static bool IntersectsCapsule(Ray ray, Vector3 a, Vector3 b, float radius, out float distance)
    {
        distance = float.MaxValue;
        var axis = b - a;
        float length = axis.Length();
        if (length > Epsilon)
        {
            // Seen along the axis of the capsule, the ray is a line and the capsule is a circle.
            var along = axis / length;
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
        // A ray that starts inside the capsule does not hit it. Without this check, the ray could hit one of the two
        // spheres at the ends of the capsule.
        if (IsWithin(ray.Origin, a, b, radius)) return false;
        if (IntersectsSphere(ray, a, radius, out float first)) distance = Math.Min(distance, first);
        if (IntersectsSphere(ray, b, radius, out float second)) distance = Math.Min(distance, second);
        return distance < float.MaxValue;
    }

    private static bool IsWithin(Vector3 point, Vector3 a, Vector3 b, float radius)
    {
        var axis = b - a;
        float along = axis == Vector3.Zero ? 0 : Math.Clamp(Vector3.Dot(point - a, axis) / axis.LengthSquared(), 0, 1);
        return Vector3.DistanceSquared(point, a + axis * along) < radius * radius;
    }
}
