using Kestry.Proxies;

namespace Kestry.Vellox.Props;

/// <summary>Stands for a thing that lies about outdoors, and remembers where.</summary>
public sealed class AdventureModePropProxy : StageModePropProxy<ObjectProxyData>
{
    /// <summary>Metres from the ground on which one can walk: on a crate, on a table, beside the path.</summary>
    private const float Reach = 2.5f;
    private const float Width = 0.5f, Height = 1.5f;
    /// <summary>Metres by which things settle once they are there: that is not worth a file.</summary>
    private const float Settling = 0.1f;

    private static readonly List<AdventureModePropProxy> _all = [];

    private Vector3 _firstPosition, _firstAngles;

    static AdventureModePropProxy() => Statics.Resetting += _all.Clear;

    /// <summary>Something belongs right below it, and has yet to come.</summary>
    internal bool IsSupportMissing
    {
        get
        {
            foreach (var other in _all)
                if (!ReferenceEquals(other, this) && !other.IsActive && !other.HasFailed && IsBelow(other.Transform.Position - Transform.Position)) return true;
            return false;

            static bool IsBelow(Vector3 way) => way.Y is < -0.1f and > -Height && way.WithY(0).Length() < Width;
        }
    }

    protected override void OnWake()
    {
        base.OnWake();
        (_firstPosition, _firstAngles) = (Transform.LocalPosition, Transform.LocalEuler);
        Data.Position = _firstPosition;                      // until something else is read or stored
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        _all.Add(this);
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        _all.Remove(this);
    }

    /// <summary>Where nobody gets at it, it would not even be loaded.</summary>
    protected override void OnRecordRead()
    {
        base.OnRecordRead();
        if (!IsReachable(Transform.Position)) ResetPlacement();
    }

    /// <summary>After a restart it would not lie there.</summary>
    internal bool HasMovedSinceSave(Vector3 place) => Vector3.Distance(Transform.Parent?.ToWorld(Data.Position) ?? Data.Position, place) > Settling;

    /// <summary>In the world.</summary>
    internal (Vector3 Position, Vector3 Angles) InitialPlacement => (Transform.Parent?.ToWorld(_firstPosition) ?? _firstPosition, _firstAngles);

    internal bool IsAtInitialPosition(Vector3 place) => Vector3.Distance(InitialPlacement.Position, place) < Settling;

    internal void ResetPlacement() => (Transform.LocalPosition, Transform.LocalEuler) = (_firstPosition, _firstAngles);

    protected override void OnInstanceCreated(object instance)
    {
        base.OnInstanceCreated(instance);
        SetInstanceData(instance as SceneObject, this);
    }

    internal static bool IsReachable(Vector3 position) => Vector3.Dot(position, Vector3.One) is var sum && float.IsFinite(sum) && Navigation.Nearest(position, Reach, Navigation.AllAreas, out _);

    public static void SetInstanceData(SceneObject? instance, AdventureModePropProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(instance);
        if (instance.Get<AdventureModeProp>() is { } prop) prop.Proxy = proxy;
    }
}
