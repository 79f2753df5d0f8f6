using System.Threading.Tasks;

namespace Engine;

/// <summary>A named part of the ground. The area mask of a walker decides whether the walker may enter it.</summary>
[Known]
public sealed class NavigationArea
{
    [Authored] public string Name { get; set; } = "";
    [Authored] public Vector2[] Outline { get; set; } = [];
}

/// <summary>
/// The walkable ground of a stage. Its outlines are seen from above: their coordinates are x and z relative to this
/// object, in metres.
/// </summary>
/// <remarks>
/// The ground is available before any component of its scene wakes. Heights are taken from the colliders on the layer
/// "Terrain".
/// </remarks>
public sealed class NavigationMesh : Component
{
    // Built on another thread while the rest of the scene wakes; the first access waits for it.
    private Task<Ground>? _ground;
    // The ground minus all obstacles; the ground minus the obstacles that never give way.
    private OpenGround? _openGround, _pushThroughGround;
    private int _builtAt;
    private readonly List<Vector2> _corners2D = [], _pushThroughCorners = [];

    /// <summary>The outer edge of the walkable ground.</summary>
    [Authored] public Vector2[] Outline { get; set { field = value; _ground = null; } } = [];
    /// <summary>The outlines of all permanent obstacles.</summary>
    [Authored] public Vector2[][] Obstacles { get; set { field = value; _ground = null; } } = [];
    /// <summary>The named parts of the ground.</summary>
    /// <remarks>Where they overlap, the last one applies. All other ground belongs to the area "Walkable".</remarks>
    [Authored] public NavigationArea[] Areas { get; set { field = value; _ground = null; } } = [];
    /// <summary>The distance that the centre of a walker keeps from edges and obstacles.</summary>
    [Authored] public float WalkerRadius { get; set { field = Math.Max(0, value); _ground = null; } } = 0.3f;

    /// <summary>
    /// True if the component is enabled and its object active, even while the scene itself is still inactive.
    /// </summary>
    internal bool IsAvailable
    {
        get
        {
            if (IsGone || !Enabled) return false;
            for (var t = Transform; t is not null; t = t.Parent)
                if (!t.Object.ActiveSelf) return false;
            return true;
        }
    }

    internal Ground Ground
    {
        get
        {
            if (_ground is null || _builtAt != Transform.Version) StartBuild();
            return _ground!.GetAwaiter().GetResult();
        }
    }

    protected internal override void OnFieldsRestored()
    {
        Navigation.Add(this);
        if (Outline.Length > 0) StartBuild();
    }

    protected internal override void OnEnabled() => Navigation.Add(this);
    protected internal override void OnDestroyed() => Navigation.Remove(this);

    private void StartBuild()
    {
        _builtAt = Transform.Version;
        _openGround = _pushThroughGround = null;
        var outline = InWorld(Outline);
        var obstacles = Obstacles.Select(InWorld).ToArray();
        float radius = WalkerRadius;
        var name = Name;
        var areas = Areas.Select(area => (InWorld(area.Outline), Navigation.AddArea(area.Name))).ToArray();
        _ground = Task.Run(() =>
        {
            var built = GroundBuilder.Build(outline, obstacles, areas, radius);
            if (outline.Length > 0 && built.Count == 0)
                Log.Warning($"{nameof(NavigationMesh)} \"{name}\": its outline leaves no walkable ground");
            return built;
        });

        Vector2[] InWorld(Vector2[] drawn) =>
            [.. drawn.Select(point => Transform.ToWorld(new Vector3(point.X, 0, point.Y)).ToGround())];
    }

    /// <summary>Finds a path around all obstacles that exist now.</summary>
    /// <param name="reach">Maximum distance of start and goal from the ground.</param>
    /// <param name="corners">Receives the corners of the path, from start to end. The list is cleared first.</param>
    /// <param name="isBlocked">
    /// True if the only path leads through obstacles that can be pushed aside. The method then returns
    /// <see cref="PathStatus.Partial"/>.
    /// </param>
    internal PathStatus FindPath(
        Vector3 from, Vector3 to, int areas, float reach, List<Vector3> corners, out bool isBlocked)
    {
        corners.Clear();
        var currentGround = Ground;
        var start = from.ToGround();
        _openGround ??= new(currentGround, WalkerRadius, isPushing: false);
        var status = _openGround.FindPath(start, to.ToGround(), areas, reach, _corners2D, out var unreachableGoal);
        isBlocked = false;
        if (unreachableGoal is { } goal)
        {
            _pushThroughGround ??= new(currentGround, WalkerRadius, isPushing: true);
            var pushStatus = _pushThroughGround.FindPath(start, goal, areas, reach, _pushThroughCorners, out _);
            isBlocked = pushStatus == PathStatus.Complete;
        }
        foreach (var corner in isBlocked ? _pushThroughCorners : _corners2D)
            corners.Add(Navigation.LiftOverGaps(corner, this, out _));
        return isBlocked ? PathStatus.Partial : status;
    }

    /// <summary>
    /// Returns the nearest point at which the centre of a walker may be, taking all current obstacles into account.
    /// </summary>
    internal Vector2 NearestFreePoint(Vector2 at, int areas, bool isPushing)
    {
        for (int tries = 0; tries < 3; tries++)
        {
            bool isFree = true;
            for (int i = 0; i < Navigation.Obstacles.Count; i++)
                if (Navigation.Obstacles[i] is var obstacle && obstacle.Blocks(isPushing))
                    isFree &= !obstacle.FootprintFor(WalkerRadius).PushOut(ref at);
            if (isFree) break;
        }
        Ground.Nearest(at, float.PositiveInfinity, areas, out at);
        return at;
    }
}
