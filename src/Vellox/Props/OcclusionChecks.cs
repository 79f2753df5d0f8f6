using Kestry.TouchInput;

namespace Kestry.Vellox.Props;

/// <summary>A finger on a house means the house, not the bush behind it.</summary>
internal static class OcclusionChecks
{
    private const float Before = 0.4f;                      // metres by which a wall must stand nearer
    private const float Finger = 0.2f;                      // half its width: a post or a railing hides nothing from it

    private static readonly Vector2[] _tips = [default, new(-Finger, 0), new(Finger, 0), new(0, Finger), new(0, -Finger)];

    /// <remarks>A touch without a place comes from code, which sees everything.</remarks>
    public static bool IsOccludedAt(this Prop prop, TouchEvent touch)
    {
        if (touch.Position == default || Camera.Main is not { } camera || TouchManager.IsInstanceNull || !TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return false;
        int met = hits.FindIndex(hit => hit.ColliderTransform == prop.Transform);
        if (met < 0) return false;
        var ray = camera.ScreenRay(touch.Position);
        return Array.TrueForAll(_tips, tip => IsCovered(camera, new(ray.Origin + camera.Transform.Right * tip.X + camera.Transform.Up * tip.Y, ray.Direction), hits[met].Distance - Before));
    }

    /// <summary>What the child can take comes before whoever stands behind it.</summary>
    public static bool IsBehindCarryableProp(this Prop prop, TouchEvent touch)
    {
        if (TouchManager.IsInstanceNull || !TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return false;
        float far = hits.Find(hit => hit.ColliderTransform == prop.Transform).Distance;
        return hits.Exists(hit => hit.Distance < far && hit.ColliderTransform.Get<DraggableProp>() is not null);
    }

    /// <remarks>What has the very shape that is seen is scenery; everything that answers has a simple one.</remarks>
    private static bool IsCovered(Camera camera, Ray ray, float far) =>
        Physics.Raycast(ray, out var hit, far, camera.CullingMask, TriggerMode.Ignore) && hit.Collider is MeshCollider && hit.Collider.Object.InParents<Prop>() is null && camera.Get<KeepInSight>()?.IsCutAwayAt(hit) != true;
}
