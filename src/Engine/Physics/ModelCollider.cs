namespace Engine;

/// <summary>
/// Lets rays hit the meshes of an object and its children where they are drawn, even during an animation.
/// </summary>
/// <remarks>
/// Only rays that find triggers hit this collider. The physics solver doesn't know it. So it costs no time until
/// there is such a ray, however much the model moves.
/// </remarks>
public sealed class ModelCollider : Collider
{
    private const float MaxRayLength = 200;                 // metres

    private static readonly List<ModelCollider> s_all = [];

    private Renderer[]? _parts;

    static ModelCollider() => Statics.Resetting += s_all.Clear;
    public ModelCollider() => IsTrigger = true;

    /// <summary>The object that contains the meshes. If null, it is the object of this collider.</summary>
    [Authored] public Transform? Model { get; set; }

    internal override bool CanBeHit => true;

    private Renderer[] Parts => _parts ??= Array.FindAll(
        (IsMissing(Model) ? Transform : Model).Object.AllInChildren<Renderer>(inactive: true),
        static part => part is MeshRenderer or SkinnedRenderer);

    /// <summary>Adds all enabled colliders of this type that are on the layers of a mask.</summary>
    internal static void Collect(List<Collider> into, int mask)
    {
        foreach (var collider in s_all)
            if ((mask >> collider.Object.Layer & 1) != 0) into.Add(collider);
    }

    private protected override Box ComputeBounds()
    {
        Box? bounds = null;
        foreach (var part in Parts)
            if (part is { IsActiveAndEnabled: true, WorldBounds: var shown })
                bounds = bounds?.Including(shown) ?? shown;
        return bounds ?? new(Transform.VisualPosition, Vector3.Zero);
    }

    internal override bool Intersects(Ray ray, out float distance, out Vector3 normal)
    {
        (distance, normal) = (MaxRayLength, -ray.Direction);
        foreach (var part in Parts)
        {
            if (!part.IsActiveAndEnabled) continue;
            if (part is SkinnedRenderer body)
            {
                if (body.IsHitBy(ray, out float bodyDistance)) distance = Math.Min(distance, bodyDistance);
                continue;
            }
            var line = new Sightline(ray.Origin, ray.At(distance));
            if (!line.IsBlockedBy((MeshRenderer)part, out var hit, waitsForShape: true)) continue;
            if (hit.Y < Transform.VisualPosition.Y) continue;    // in the ground on which the object stands
            distance = Vector3.Distance(ray.Origin, hit);
        }
        return distance < MaxRayLength;
    }

    internal override IShape UpdateShape(Body body) => throw new NotSupportedException("This collider has no shape.");

    // The methods of the base class would add the collider to the solver.
    protected internal override void OnEnabled() => s_all.Add(this);
    protected internal override void OnDisabled() => s_all.Remove(this);
    protected internal override void OnDestroyed() { }
}
