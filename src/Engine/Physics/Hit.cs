namespace Engine;

/// <summary>The point where a ray or a sweep hit a collider.</summary>
/// <remarks>The default value means no hit: its collider is null.</remarks>
/// <param name="Normal">Points away from the collider; zero if a sweep began inside it.</param>
public readonly record struct Hit(Vector3 Point, Vector3 Normal, float Distance, Collider Collider)
{
    /// <summary>The transform of the collider, not of its Rigidbody.</summary>
    public Transform Transform => Collider.Transform;
}

/// <summary>Defines whether a query finds triggers.</summary>
/// <remarks><see cref="Global"/> uses the value of <see cref="Physics.HitTriggers"/>.</remarks>
public enum TriggerMode { Global, Ignore, Collide }
