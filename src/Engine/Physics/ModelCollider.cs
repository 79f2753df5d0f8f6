using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// Lets rays hit the meshes of an object and its children where they are drawn, even during an animation.
/// </summary>
/// <remarks>Only rays hit this collider. Other colliders pass through it and are not reported.</remarks>
public sealed class ModelCollider : Collider
{
    private const float MaxRayLength = 200;                 // metres

    private MeshRenderer[]? parts;
    private RayShape? shape;

    public ModelCollider() => IsTrigger = true;

    private MeshRenderer[] Parts => parts ??= Object.AllInChildren<MeshRenderer>(inactive: true);

    private protected override Box ComputeBounds()
    {
        Box? bounds = null;
        foreach (var part in Parts)
            if (part is { IsActiveAndEnabled: true, WorldBounds: var shown })
                bounds = bounds?.Including(shown) ?? shown;
        return bounds ?? new(Transform.VisualPosition, Vector3.Zero);
    }

    internal override IShape UpdateShape(Body body)
    {
        if (shape is null)
        {
            shape = new RayShape(this);
            foreach (var part in Parts) Sightline.Prepare(part);
        }
        shape.UpdateBounds();
        return shape;
    }

    internal override bool Intersects(Ray ray, out float distance, out Vector3 normal)
    {
        (distance, normal) = (MaxRayLength, -ray.Direction);
        foreach (var part in Parts)
        {
            var line = new Sightline(ray.Origin, ray.At(distance));
            if (part is not { IsActiveAndEnabled: true } || !line.IsBlockedBy(part, out var hit)) continue;
            if (hit.Y < Transform.VisualPosition.Y) continue;    // in the ground on which the object stands
            distance = Vector3.Distance(ray.Origin, hit);
        }
        return distance < MaxRayLength;
    }

    /// <summary>Tells the solver's search tree where rays may hit the model.</summary>
    private sealed class RayShape(ModelCollider collider) : RigidBodyShape, IShape
    {
        /// <summary>
        /// Metres by which an animation may move parts further away from the object than they are at first.
        /// </summary>
        private const float Reach = 3;

        public Collider Collider => collider;

        public void UpdateBounds()
        {
            if (RigidBody is null) return;
            UpdateWorldBoundingBox();
            RigidBody.World.DynamicTree.Update(this);
        }

        /// <summary>
        /// Returns a box that contains all parts, wherever an animation moves them around the object.
        /// </summary>
        /// <remarks>The solver only updates the box when the object itself moves.</remarks>
        public override void CalculateBoundingBox(in JQuaternion orientation, in JVector position, out JBoundingBox box)
        {
            var (center, bounds) = (collider.Transform.VisualPosition, collider.ComputeBounds());
            float radius = Vector3.Max(Vector3.Abs(bounds.Min - center), Vector3.Abs(bounds.Max - center)).Length() + Reach;
            box = new JBoundingBox(center - new Vector3(radius), center + new Vector3(radius));
        }

        public float Gap<T>(in T other, Quaternion rotation, Vector3 position) where T : ISupportMappable =>
            float.MaxValue;

        public bool IntersectsSweep<T>(
            in T other, Quaternion rotation, Vector3 from, Vector3 direction, out float distance, out Vector3 point, out Vector3 normal) where T : ISupportMappable
        {
            (distance, point, normal) = (float.MaxValue, default, default);
            return false;
        }

        public override void SupportMap(in JVector direction, out JVector result) => result = JVector.Zero;
        public override void GetCenter(out JVector point) => point = JVector.Zero;
    }
}
