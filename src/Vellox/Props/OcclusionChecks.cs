using Kestry.TouchInput;

namespace Kestry.Vellox.Props;

/// <summary>Finds out which prop a touch is meant for: a touch on a house must not reach the bush behind it.</summary>
internal static class OcclusionChecks
{
    // Metres
    private const float MinWallDistance = 0.4f;             // between the prop and a wall that occludes it
    private const float MinSceneryHeight = 0.1f;            // above the ground
    private const float MaxDepthBehind = 1;                 // from a prop to the ground that belongs to it
    /// <summary>How much of the stage a finger on the screen covers.</summary>
    /// <remarks>Narrower objects, such as posts and railings, do not count as an obstacle.</remarks>
    private const float FingerRadius = 0.2f;

    private const int FingerRays = 16;                      // that look for a model around the centre of a finger

    private static readonly Vector2[] s_fingerOffsets =
        [default, new(-FingerRadius, 0), new(FingerRadius, 0), new(0, FingerRadius), new(0, -FingerRadius)];

    /// <summary>Returns whether a touch is meant for this prop, not for something before or beside it.</summary>
    public static bool IsTouchedAt(this Prop prop, TouchEvent touch) =>
        prop.IsVisibleAt(touch) && !prop.IsOccludedAt(touch);

    /// <remarks>A touch without a position was sent by code, and is never occluded.</remarks>
    public static bool IsOccludedAt(this Prop prop, TouchEvent touch)
    {
        if (touch.Position == default || Camera.Main is not { } camera || TouchManager.IsInstanceNull) return false;
        if (!TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return false;
        int index = hits.FindIndex(hit => hit.ColliderTransform == prop.Transform);
        if (index < 0) return false;
        var ray = camera.ScreenRay(touch.Position);
        var (right, up) = (camera.Transform.Right, camera.Transform.Up);
        float distance = hits[index].Distance - MinWallDistance;
        return Array.TrueForAll(
            s_fingerOffsets,
            offset => IsOccluded(camera, new(ray.Origin + right * offset.X + up * offset.Y, ray.Direction), distance));
    }

    /// <summary>Returns whether the finger covers a visible part of the prop.</summary>
    /// <remarks>
    /// The simple colliders in content also contain ground around the model. A touch there is meant for the ground.
    /// If another prop is visible right under the centre of the finger, the touch is meant for that one.
    /// A prop without a model lets a part of the scenery answer, such as a tree.
    /// </remarks>
    private static bool IsVisibleAt(this Prop prop, TouchEvent touch)
    {
        if (touch.Position == default || Camera.Main is not { } camera) return true;
        var ray = camera.ScreenRay(touch.Position);
        if (prop.Get<ModelCollider>() is not { } model) return IsSceneryTouched(prop, camera, ray);
        float distance = MeasureDistance(prop, ray);
        if (prop.FindAnother(touch, ray, distance) is not null) return false;
        return float.IsFinite(distance) || FindBeside(model, camera, ray) is not null;
    }

    /// <summary>Returns whether the centre of the finger is on the visible model of a prop.</summary>
    /// <remarks>False if the model belongs to another object, as that of a tree or an NPC does.</remarks>
    public static bool IsHitBy(this Prop prop, TouchEvent touch) =>
        prop.Get<ModelCollider>() is { } model
        && Camera.Main is { } camera
        && Physics.Raycast(model, camera.ScreenRay(touch.Position), out _);

    /// <summary>
    /// Returns whether a finger that has not hit the model of a prop is on ground or scenery far behind its edge.
    /// </summary>
    /// <remarks>The player may mean either of them.</remarks>
    public static bool IsOvershotBy(this Prop prop, TouchEvent touch)
    {
        if (touch.Position == default || Camera.Main is not { } camera) return false;
        var ray = camera.ScreenRay(touch.Position);
        if (prop.Get<ModelCollider>() is not { } model) return false;
        if (FindBeside(model, camera, ray) is not { } edge) return false;
        float maxDistance = edge.Distance + MaxDepthBehind;
        var hits = Physics.RaycastAll(ray, maxDistance, camera.CullingMask, TriggerMode.Ignore);
        return !Array.Exists(hits, static hit => hit.Collider is MeshCollider);
    }

    /// <summary>Returns where the finger covers a model beside the centre of the finger, or null.</summary>
    private static Hit? FindBeside(ModelCollider model, Camera camera, Ray ray)
    {
        for (int i = 0; i < FingerRays; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / FingerRays);
            // Half of the rays are closer to the centre, so that no thin post fits between them.
            float radius = i % 2 == 0 ? FingerRadius : FingerRadius / 2;
            var offset = (camera.Transform.Right * cos + camera.Transform.Up * sin) * radius;
            if (Physics.Raycast(model, new(ray.Origin + offset, ray.Direction), out var hit)) return hit;
        }
        return null;
    }

    /// <summary>Returns another prop or an NPC that is visible under the centre of the finger, or null.</summary>
    /// <remarks>It is in front of this prop or beside it.</remarks>
    public static Prop? FindAnother(this Prop prop, TouchEvent touch)
    {
        if (Camera.Main is not { } camera) return null;
        var ray = camera.ScreenRay(touch.Position);
        return prop.FindAnother(touch, ray, MeasureDistance(prop, ray));
    }

    /// <summary>Returns another prop or an NPC that the ray hits within a distance, or null.</summary>
    /// <remarks>
    /// Ignores the player character. The character is offered each touch first, and passes on those that are meant for
    /// the place to which it is walking.
    /// </remarks>
    private static Prop? FindAnother(this Prop prop, TouchEvent touch, Ray ray, float distance)
    {
        if (TouchManager.IsInstanceNull || !TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return null;
        foreach (var hit in hits)
        {
            if (hit.ColliderTransform.Get<Prop>() is not { } other || other == prop) continue;
            if (other is PlayerCharacterTouch || MeasureDistance(other, ray) >= distance) continue;
            if (!other.IsOccludedAt(touch)) return other;
        }
        return null;
    }

    /// <summary>Returns the distance to the visible model of a prop, or infinity if the ray misses it.</summary>
    private static float MeasureDistance(Prop prop, Ray ray)
    {
        // The simple colliders of draggable props have about the same shape as their models. The model of an NPC is on
        // a parent of the object that receives its touches.
        var shape = prop is DraggableProp ? prop.Get<Collider>() : prop.Object.InParents<ModelCollider>();
        return shape is not null && Physics.Raycast(shape, ray, out var hit) ? hit.Distance : float.PositiveInfinity;
    }

    /// <summary>Returns whether a touch hits scenery within the collider of a prop, but not the ground there.</summary>
    private static bool IsSceneryTouched(Prop prop, Camera camera, Ray ray)
    {
        foreach (var hit in Physics.RaycastAll(ray, mask: camera.CullingMask, triggers: TriggerMode.Ignore))
        {
            if (hit.Collider is not MeshCollider || camera.Get<KeepInSight>()?.IsCutAwayAt(hit) == true) continue;
            bool isGround = hit.Point.Y < prop.Transform.Position.Y + MinSceneryHeight;
            return !isGround && prop.Get<Collider>() is { } area && area.Bounds.Contains(hit.Point);
        }
        return false;
    }

    /// <summary>
    /// True if the touch also hits a draggable prop in front of this one. The touch is then meant for the draggable
    /// prop, and this prop or character ignores it.
    /// </summary>
    public static bool IsBehindCarryableProp(this Prop prop, TouchEvent touch) => prop.IsBehind<DraggableProp>(touch);

    /// <summary>True if the touch also hits a prop of the given type in front of this object.</summary>
    public static bool IsBehind<T>(this Component touched, TouchEvent touch) where T : Prop
    {
        if (TouchManager.IsInstanceNull || !TouchManager.Instance.TryGetHits(touch.FingerId, out var hits))
            return false;
        float maxDistance = hits.Find(hit => hit.ColliderTransform == touched.Transform).Distance;
        return hits.Exists(hit => hit.Distance < maxDistance && hit.ColliderTransform.Get<T>() is not null);
    }

    /// <remarks>
    /// Only scenery has mesh colliders. Objects that react to touches have simple ones, and occlude nothing.
    /// </remarks>
    private static bool IsOccluded(Camera camera, Ray ray, float maxDistance)
    {
        if (!Physics.Raycast(ray, out var hit, maxDistance, camera.CullingMask, TriggerMode.Ignore)) return false;
        if (hit.Collider is not MeshCollider || hit.Collider.Object.InParents<Prop>() is not null) return false;
        return camera.Get<KeepInSight>()?.IsCutAwayAt(hit) != true;
    }
}
