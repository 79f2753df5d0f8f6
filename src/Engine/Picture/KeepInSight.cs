namespace Engine;

/// <summary>On a camera: whatever stands before its target is open there, a soft round hole leads the eye to it.</summary>
public sealed class KeepInSight : Component
{
    [Authored] public Transform? Target { get; set; }
    /// <summary>Of the target.</summary>
    [Authored] public Vector3 Center { get; set; }
    /// <summary>Of the hole, in metres.</summary>
    [Authored] public float Radius { get; set; } = 1;
    /// <summary>What opens. Ground should not.</summary>
    [Authored] public LayerMask Through { get; set; } = LayerMask.All;

    /// <summary>What a ray from the camera has met is open where it did.</summary>
    public bool Opens(Ray ray, Hit met)
    {
        if (Target == null || !Through.Has(met.Collider.Object.Layer)) return false;
        var way = Target.ToWorld(Center) - ray.Origin;
        float along = Vector3.Dot(way, ray.Direction);
        return met.Distance < along && (way - ray.Direction * along).Length() < Radius;
    }
}
