using System.Threading.Tasks;

namespace Engine;

/// <summary>Ground for some walkers only, or at another price: a named part of a place.</summary>
[Known]
public sealed class NavigationArea
{
    [Authored] public string Name { get; set; } = "";
    [Authored] public Vector2[] Outline { get; set; } = [];
}

/// <summary>
/// The walkable ground of a place, drawn as seen from above: x and z of its own object, in metres. It is there before any component of its
/// scene wakes. Heights are those of the colliders on the layer "Terrain".
/// </summary>
public sealed class NavigationMesh : Component
{
    private Task<Ground>? ground;                           // under way while the rest of the scene wakes; the first to ask waits
    private OpenGround? open, firm;                         // what all obstacles leave, and what those leave that hold everybody
    private int builtAt;
    private readonly List<Vector2> turns = [], boldTurns = [];

    /// <summary>The edge of all that can be walked on.</summary>
    [Authored] public Vector2[] Outline { get; set { field = value; ground = null; } } = [];
    /// <summary>The outlines of all that stands there for good.</summary>
    [Authored] public Vector2[][] Obstacles { get; set { field = value; ground = null; } } = [];
    /// <summary>Where they overlap, the last one counts. All other ground is "Walkable".</summary>
    [Authored] public NavigationArea[] Areas { get; set { field = value; ground = null; } } = [];
    /// <summary>How far a walker's middle keeps from edges and obstacles.</summary>
    [Authored] public float WalkerRadius { get; set { field = Math.Max(0, value); ground = null; } } = 0.3f;

    /// <summary>Enabled, and active as soon as its scene is.</summary>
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
            if (ground is null || builtAt != Transform.Version) BeginToBuild();
            return ground!.GetAwaiter().GetResult();
        }
    }

    protected internal override void OnFieldsRestored()
    {
        Navigation.Add(this);
        if (Outline.Length > 0) BeginToBuild();
    }

    protected internal override void OnEnabled() => Navigation.Add(this);
    protected internal override void OnDestroyed() => Navigation.Remove(this);

    private void BeginToBuild()
    {
        builtAt = Transform.Version;
        open = firm = null;
        var (outline, obstacles, radius, name) = (InWorld(Outline), Obstacles.Select(InWorld).ToArray(), WalkerRadius, Name);
        var areas = Areas.Select(area => (InWorld(area.Outline), Navigation.AddArea(area.Name))).ToArray();
        ground = Task.Run(() =>
        {
            var built = GroundBuilder.Build(outline, obstacles, areas, radius);
            if (outline.Length > 0 && built.Count == 0) Log.Warning($"{nameof(NavigationMesh)} \"{name}\": nobody can walk there, its outline leaves no ground");
            return built;
        });

        Vector2[] InWorld(Vector2[] drawn) => [.. drawn.Select(point => Transform.ToWorld(new Vector3(point.X, 0, point.Y)).ToGround())];
    }

    /// <summary>Finds the way around all obstacles that are there now.</summary>
    /// <param name="corners">Is cleared and gets the points where the way turns, from start to end.</param>
    /// <param name="isBlocked">There is no way around them: it leads through what gives way, and counts as partial.</param>
    internal PathStatus FindPath(Vector3 from, Vector3 to, int areas, float reach, List<Vector3> corners, out bool isBlocked)
    {
        corners.Clear();
        var all = Ground;
        var status = (open ??= new(all, WalkerRadius, isBold: false)).FindPath(from.ToGround(), to.ToGround(), areas, reach, turns, out var beyond);
        isBlocked = beyond is { } place && (firm ??= new(all, WalkerRadius, isBold: true)).FindPath(from.ToGround(), place, areas, reach, boldTurns, out _) == PathStatus.Complete;
        foreach (var turn in isBlocked ? boldTurns : turns) corners.Add(Navigation.LiftOverJoints(turn, this, out _));
        return isBlocked ? PathStatus.Partial : status;
    }

    /// <summary>The place nearest to a point where a walker's middle may be, obstacles included.</summary>
    internal Vector2 NearestFreePoint(Vector2 at, int areas, bool isBold)
    {
        for (int tries = 0; tries < 3; tries++)
        {
            bool isFree = true;
            for (int i = 0; i < Navigation.Obstacles.Count; i++)
                if (Navigation.Obstacles[i] is var obstacle && obstacle.Blocks(isBold)) isFree &= !obstacle.FootprintFor(WalkerRadius).PushOut(ref at);
            if (isFree) break;
        }
        Ground.Nearest(at, float.PositiveInfinity, areas, out at);
        return at;
    }
}
