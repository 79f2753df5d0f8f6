using Kestry.Core;

namespace Kestry.Occlusions;

/// <summary>An object that is notified when other objects hide it.</summary>
public interface IOccludable
{
    event Action<IOccludable>? OcclusionEnded;
    event Action<IOccludable>? OcclusionStarted;
    bool IsOccluded { get; }
    /// <summary>Finds the colliders between the object and a point. Returns the number of hits.</summary>
    int GetHitsNonAlloc(Hit[] results, Vector3 origin, int layerMask);
    void OnOcclusionEnded();
    void OnOcclusionStarted();
}

public abstract class OccludableBehaviour : Component, IOccludable
{
    [Authored] private Listeners<IOccludable> _occlusionEnded = new();
    [Authored] private Listeners<IOccludable> _occlusionStarted = new();

    public event Action<IOccludable>? OcclusionEnded;
    public event Action<IOccludable>? OcclusionStarted;

    public bool IsOccluded { get; private set; }

    protected override void OnEnabled() => CoreServices.Get<IOcclusionsService>()?.Add(this);
    protected override void OnDisabled() => CoreServices.Get<IOcclusionsService>()?.Remove(this);

    public abstract int GetHitsNonAlloc(Hit[] results, Vector3 origin, int layerMask);

    public void OnOcclusionStarted()
    {
        IsOccluded = true;
        _occlusionStarted.Invoke(this);
        Guard.Raise(OcclusionStarted, this);
    }

    public void OnOcclusionEnded()
    {
        IsOccluded = false;
        _occlusionEnded.Invoke(this);
        Guard.Raise(OcclusionEnded, this);
    }
}

/// <summary>
/// An occludable object with the shape of a capsule. Its whole width is checked, not only its centre.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class OccludableCapsule : OccludableBehaviour
{
    /// <summary>If not authored, the collider on the same object is used.</summary>
    [Authored] private CapsuleCollider? _collider = null;

    protected override void OnFieldsRestored() => _collider ??= Get<CapsuleCollider>();

    public override int GetHitsNonAlloc(Hit[] results, Vector3 origin, int layerMask)
    {
        var (start, end) = GetCapsulePoints(_collider!);
        var direction = origin - _collider!.Transform.ToWorld(_collider.Center);
        return Physics.CapsuleSweepAll(start, end, _collider.Radius, direction, direction.Length(), layerMask, results);
    }

    /// <summary>Returns the centres of the capsule's round ends, in world space.</summary>
    public static (Vector3 Start, Vector3 End) GetCapsulePoints(CapsuleCollider collider)
    {
        ArgumentNullException.ThrowIfNull(collider);
        var half = GetDirectionVector(collider) * (collider.Height / 2 - collider.Radius);
        return (collider.Transform.ToWorld(collider.Center + half), collider.Transform.ToWorld(collider.Center - half));
    }

    public static Vector3 GetDirectionVector(CapsuleCollider collider)
    {
        ArgumentNullException.ThrowIfNull(collider);
        return collider.Axis switch { 0 => Vector3.UnitX, 1 => Vector3.UnitY, 2 => Vector3.UnitZ, _ => Vector3.Zero };
    }
}
