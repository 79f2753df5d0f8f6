using Kestry.Vellox.Dollhouse;

namespace Kestry.Vellox.Props;

/// <summary>Keeps things in the room while they are carried.</summary>
public interface IDollhousePropConfineService
{
    /// <summary>What would be outside slides along the wall to where the child sees it.</summary>
    /// <param name="touchPosition">Where on the screen it is held.</param>
    Vector3 ConfinePoint(Vector3 point, Vector2 touchPosition, Camera usedCamera);
    /// <summary>How far a thing whose middle is in the room has to move so that all of it is.</summary>
    Vector3 GetOffsetInside(Box thing);
    /// <summary>Finds the inside of the room, once that is there.</summary>
    void GetViewPropConfine();
    /// <summary>The child holds it right before a wall.</summary>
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

    public Vector3 GetOffsetInside(Box thing) => _propConfine != null ? _propConfine.GetOffsetInside(thing) : default;

    public bool IsTouchingWall(Vector3 position, Vector2 touchPosition, Camera usedCamera) => _propConfine != null && _propConfine.IsTouchingWall(position, touchPosition, usedCamera);
}

/// <summary>The inside of a room, and its walls.</summary>
public sealed class DollhousePropConfine : Component
{
    private const float WallDistanceThreshold = 1, Farthest = 50;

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
        foreach (var inside in _bounds)
            if (inside.Contains(point)) return point;
        return FindWall(touchPosition, usedCamera) is { } wall ? wall with { Y = point.Y } : point;
    }

    public Vector3 GetOffsetInside(Box thing)
    {
        foreach (var inside in _bounds)
            if (inside.Contains(thing.Center)) return (inside with { Size = Vector3.Max(inside.Size - thing.Size, default) }).ClosestPoint(thing.Center).WithY(0) - thing.Center.WithY(0);
        return default;
    }

    public bool IsTouchingWall(Vector3 position, Vector2 touchPosition, Camera usedCamera) => FindWall(touchPosition, usedCamera) is { } wall && Vector3.Distance(wall, position) < WallDistanceThreshold;

    private Vector3? FindWall(Vector2 touchPosition, Camera usedCamera)
    {
        var ray = usedCamera.ScreenRay(touchPosition);
        Hit nearest = default;
        foreach (var wall in _walls)
            if (Physics.Raycast(wall, ray, out var hit, Farthest) && (nearest.Collider is null || hit.Distance < nearest.Distance)) nearest = hit;
        return nearest.Collider is null ? null : nearest.Point;
    }
}
