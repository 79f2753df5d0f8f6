using Kestry.Vellox.Dollhouse;

namespace Kestry.Vellox.Props;

/// <summary>Keeps props inside the room while they are being dragged.</summary>
public interface IDollhousePropConfineService
{
    /// <summary>
    /// Returns the point unchanged if it is inside the room. Otherwise, returns the point of the wall at the screen
    /// position, but with the original height.
    /// </summary>
    /// <param name="touchPosition">The position of the point on the screen.</param>
    Vector3 ConfinePoint(Vector3 point, Vector2 touchPosition, Camera usedCamera);
    /// <summary>
    /// Returns how far a prop has to be moved to be completely inside the room. Returns zero for a prop whose centre is
    /// outside: it is not moved at all.
    /// </summary>
    Vector3 GetOffsetInside(Box prop);
    /// <summary>Looks up the bounds of the room. Call it after the stage has loaded.</summary>
    void GetViewPropConfine();
    /// <summary>
    /// Returns whether the wall that is visible at a screen position is less than a metre away from the given point.
    /// </summary>
    bool IsTouchingWall(Vector3 position, Vector2 touchPosition, Camera usedCamera);
}

public sealed class DollhousePropConfineService : IDollhousePropConfineService
{
    private DollhousePropConfine? _propConfine;

    public void GetViewPropConfine()
    {
        var found = new List<DollhousePropConfine>();
        DollhouseTags.DollhousePropConfiner.GetElements(found);
        if (found.Count > 0) _propConfine = found[0];
    }

    public Vector3 ConfinePoint(Vector3 point, Vector2 touchPosition, Camera usedCamera)
    {
        if (_propConfine != null) return _propConfine.GetConfinedPoint(point, touchPosition, usedCamera);
        Log.WarnOnce("Trying to confine point while no confiner is assigned");
        return point;
    }

    public Vector3 GetOffsetInside(Box prop) => _propConfine != null ? _propConfine.GetOffsetInside(prop) : default;

    public bool IsTouchingWall(Vector3 position, Vector2 touchPosition, Camera usedCamera) =>
        _propConfine != null && _propConfine.IsTouchingWall(position, touchPosition, usedCamera);
}

/// <summary>The interior and the walls of a room.</summary>
public sealed class DollhousePropConfine : Component
{
    private const float WallDistanceThreshold = 1, MaxWallDistance = 50;

    [Authored] private List<Box> _bounds = [];
    [Authored] private List<Collider> _walls = [];

    protected override void OnWake() => DollhouseTags.DollhousePropConfiner.Add(this);
    protected override void OnDestroyed() => DollhouseTags.DollhousePropConfiner.Remove(this);

    public Vector3 GetConfinedPoint(Vector3 point, Vector2 touchPosition, Camera usedCamera)
    {
        if (_bounds.Count == 0)
        {
            Log.WarnOnce("Trying to confine point without any bounds");
            return point;
        }
        foreach (var bounds in _bounds)
            if (bounds.Contains(point)) return point;
        return FindWall(touchPosition, usedCamera) is { } wall ? wall with { Y = point.Y } : point;
    }

    public Vector3 GetOffsetInside(Box prop)
    {
        foreach (var bounds in _bounds)
        {
            if (!bounds.Contains(prop.Center)) continue;
            var reachable = bounds with { Size = Vector3.Max(bounds.Size - prop.Size, default) };
            return reachable.ClosestPoint(prop.Center).WithY(0) - prop.Center.WithY(0);
        }
        return default;
    }

    public bool IsTouchingWall(Vector3 position, Vector2 touchPosition, Camera usedCamera) =>
        FindWall(touchPosition, usedCamera) is { } wall && Vector3.Distance(wall, position) < WallDistanceThreshold;

    private Vector3? FindWall(Vector2 touchPosition, Camera usedCamera)
    {
        var ray = usedCamera.ScreenRay(touchPosition);
        Hit nearest = default;
        foreach (var wall in _walls)
        {
            if (!Physics.Raycast(wall, ray, out var hit, MaxWallDistance)) continue;
            if (nearest.Collider is null || hit.Distance < nearest.Distance) nearest = hit;
        }
        return nearest.Collider is null ? null : nearest.Point;
    }
}
