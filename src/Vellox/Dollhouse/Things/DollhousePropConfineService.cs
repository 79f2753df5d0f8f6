using Kestry.Vellox.Dollhouse;

namespace Kestry.Vellox.Props;

/// <summary>Keeps things in the room while they are carried.</summary>
public interface IDollhousePropConfineService
{
    /// <summary>What would be outside slides along the wall to where the child sees it.</summary>
    Vector3 ConfinePoint(Vector3 point, Camera usedCamera);
    /// <summary>Seen from the camera, it is right before a wall.</summary>
    bool IsTouchingWall(Vector3 position, Camera usedCamera);
}

public sealed class DollhousePropConfineService : IDollhousePropConfineService
{
    private static readonly List<DollhousePropConfine> _found = [];

    private DollhousePropConfine? Confine
    {
        get
        {
            if (field != null) return field;
            DollhouseTags.DollhousePropConfiner.GetElements(_found);
            return field = _found.FirstOrDefault();
        }
    }

    public Vector3 ConfinePoint(Vector3 point, Camera usedCamera) => Confine?.GetConfinedPoint(point, usedCamera) ?? point;
    public bool IsTouchingWall(Vector3 position, Camera usedCamera) => Confine?.IsTouchingWall(position, usedCamera) == true;
}

/// <summary>The inside of a room, and its walls.</summary>
public sealed class DollhousePropConfine : Component
{
    private const float WallDistanceThreshold = 1, Farthest = 50;

    [Authored] private List<Box> _bounds = [];
    [Authored] private List<Collider> _walls = [];

    protected override void OnWake() => DollhouseTags.DollhousePropConfiner.Add(this);
    protected override void OnDestroyed() => DollhouseTags.DollhousePropConfiner.Remove(this);

    public Vector3 GetConfinedPoint(Vector3 point, Camera usedCamera)
    {
        foreach (var inside in _bounds)
            if (inside.Contains(point)) return point;
        return FindWall(point, usedCamera) is { } wall ? wall with { Y = point.Y } : point;
    }

    public bool IsTouchingWall(Vector3 position, Camera usedCamera) => FindWall(position, usedCamera) is { } wall && Vector3.Distance(wall, position) < WallDistanceThreshold;

    private Vector3? FindWall(Vector3 point, Camera usedCamera)
    {
        var ray = usedCamera.ScreenRay(usedCamera.WorldToScreen(point).XY());
        Hit nearest = default;
        foreach (var wall in _walls)
            if (Physics.Raycast(wall, ray, out var hit, Farthest) && (nearest.Collider is null || hit.Distance < nearest.Distance)) nearest = hit;
        return nearest.Collider is null ? null : nearest.Point;
    }
}
