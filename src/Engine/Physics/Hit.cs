namespace Engine;

/// <summary>Where a ray or a sweep met a collider. A default one met nothing: its collider is null.</summary>
/// <param name="Normal">Points away from the collider; zero where a sweep began inside it.</param>
public readonly record struct Hit(Vector3 Point, Vector3 Normal, float Distance, Collider Collider)
{
    /// <summary>The collider's own, not its Rigidbody's.</summary>
    public Transform Transform => Collider.Transform;
}

/// <summary>Whether a query meets triggers; <see cref="Global"/> leaves it to <see cref="Physics.HitTriggers"/>.</summary>
public enum TriggerMode { Global, Ignore, Collide }
