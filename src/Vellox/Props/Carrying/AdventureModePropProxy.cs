using Kestry.Proxies;

namespace Kestry.Vellox.Props;

/// <summary>
/// Stands in for a draggable prop of an outdoor stage while the prop is not loaded, and saves the position of the prop.
/// </summary>
public sealed class AdventureModePropProxy : StageModePropProxy<ObjectProxyData>
{
    /// <summary>Maximum distance from walkable ground in metres.</summary>
    /// <remarks>Props on a crate, on a table, or beside the path are still within reach.</remarks>
    private const float MaxWalkableDistance = 2.5f;
    /// <summary>Maximum horizontal and vertical distance in metres to a prop that supports this one.</summary>
    private const float MaxSupportOffset = 0.5f, MaxSupportDepth = 1.5f;
    /// <summary>Metres.</summary>
    /// <remarks>Props settle by less than this after they have been loaded, which is not worth saving.</remarks>
    private const float MinMovement = 0.1f;

    private static readonly List<AdventureModePropProxy> s_all = [];

    private Vector3 _initialPosition, _initialAngles;

    static AdventureModePropProxy() => Statics.Resetting += s_all.Clear;

    /// <summary>True if another prop belongs right below this one, and has not been loaded yet.</summary>
    internal bool IsSupportMissing
    {
        get
        {
            foreach (var other in s_all)
            {
                bool isMissing = !ReferenceEquals(other, this) && !other.IsActive && !other.HasFailed;
                if (isMissing && IsBelow(other.Transform.Position - Transform.Position)) return true;
            }
            return false;

            static bool IsBelow(Vector3 offset) =>
                offset.Y is < -0.1f and > -MaxSupportDepth && offset.WithY(0).Length() < MaxSupportOffset;
        }
    }

    protected override void OnWake()
    {
        base.OnWake();
        (_initialPosition, _initialAngles) = (Transform.LocalPosition, Transform.LocalEuler);
        Data.Position = _initialPosition;                      // applies as long as no position has been saved
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        s_all.Add(this);
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        s_all.Remove(this);
    }

    /// <summary>
    /// Resets a prop that was saved out of reach: the player character could never get close enough for it to be
    /// loaded.
    /// </summary>
    protected override void OnRecordRead()
    {
        base.OnRecordRead();
        if (!IsReachable(Transform.Position)) ResetPlacement();
    }

    /// <summary>
    /// True if the prop would be somewhere else after a restart, because its current position has not been saved.
    /// </summary>
    internal bool HasMovedSinceSave(Vector3 position) =>
        Vector3.Distance(Transform.Parent?.ToWorld(Data.Position) ?? Data.Position, position) > MinMovement;

    /// <summary>
    /// The position and the Euler angles to which the prop returns when it is reset. The position is in world space.
    /// The angles are relative to the parent.
    /// </summary>
    internal (Vector3 Position, Vector3 Angles) InitialPlacement =>
        (Transform.Parent?.ToWorld(_initialPosition) ?? _initialPosition, _initialAngles);

    internal bool IsAtInitialPosition(Vector3 position) =>
        Vector3.Distance(InitialPlacement.Position, position) < MinMovement;

    internal void ResetPlacement() =>
        (Transform.LocalPosition, Transform.LocalEuler) = (_initialPosition, _initialAngles);

    protected override void OnInstanceCreated(object instance)
    {
        base.OnInstanceCreated(instance);
        SetInstanceData(instance as SceneObject, this);
    }

    internal static bool IsReachable(Vector3 position) =>
        float.IsFinite(Vector3.Dot(position, Vector3.One))
        && Navigation.Nearest(position, MaxWalkableDistance, Navigation.AllAreas, out _);

    public static void SetInstanceData(SceneObject? instance, AdventureModePropProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(instance);
        if (instance.Get<AdventureModeProp>() is { } prop) prop.Proxy = proxy;
    }
}
