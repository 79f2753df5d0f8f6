namespace Engine;

/// <summary>A place on the walkable ground, or on its edge, and how far it is from the point asked for.</summary>
public readonly record struct NavigationHit(Vector3 Point, Vector3 Normal, float Distance);

/// <summary>
/// Where one can walk in all loaded places. There is ground wherever nothing stands for good; what obstacles take away for a time counts for
/// paths only, so that a thing can always be put back where it was.
/// </summary>
public static class Navigation
{
    public const int AllAreas = -1;

    private const float Sky = 250;
    private const float JointDepth = 0.1f;
    /// <summary>Further than a joint is wide, whichever way it runs.</summary>
    private static readonly Vector2 beside = new(0.07f);

    private static readonly List<NavigationMesh> meshes = [];
    private static readonly List<NavigationObstacle> obstacles = [];
    private static readonly List<string> areas = [];
    private static int? terrain;                            // the layer's bit

    static Navigation()
    {
        Statics.Resetting += Reset;
        Reset();
    }

    /// <summary>The bit of an area is 1 shifted left by this; -1 for a name that no place has used.</summary>
    public static int AreaIndex(string name) => areas.IndexOf(name);

    /// <summary>The ground nearest to a point, its height included.</summary>
    public static bool Nearest(Vector3 point, float maxDistance, int areas, out NavigationHit hit)
    {
        hit = default;
        float nearest = maxDistance;
        bool isFound = false;
        foreach (var mesh in meshes)
        {
            if (!mesh.IsAvailable || mesh.Ground.Nearest(point.ToGround(), nearest, areas, out var at) < 0) continue;
            var on = LiftOverJoints(at, mesh, out var normal);
            float distance = Vector3.Distance(on, point);
            if (distance > nearest) continue;
            (hit, nearest, isFound) = (new NavigationHit(on, normal, distance), distance, true);
        }
        return isFound;
    }

    /// <summary>Somebody stands so near to a point, if only with the tail.</summary>
    public static bool IsOccupied(Vector3 point, float radius) => !Crowd.IsFree(new BodyShape(point.ToGround(), Vector2.Zero, radius), null);

    /// <summary>The nearest end of the ground, or of the areas asked for.</summary>
    public static bool ClosestEdge(Vector3 point, int areas, out NavigationHit hit)
    {
        hit = default;
        float nearest = float.PositiveInfinity;
        foreach (var mesh in meshes)
        {
            if (!mesh.IsAvailable || !mesh.Ground.ClosestEdge(point.ToGround(), areas, out var at)) continue;
            float distance = Vector2.Distance(at, point.ToGround());
            if (distance >= nearest) continue;
            nearest = distance;
            hit = new NavigationHit(LiftOverJoints(at, mesh, out var normal), normal, distance);
        }
        return float.IsFinite(nearest);
    }

    // ---- For the room ----

    internal static IReadOnlyList<NavigationObstacle> Obstacles => obstacles;
    /// <summary>Grows with each change of an obstacle.</summary>
    internal static int ObstacleVersion { get; private set; }

    internal static int AddArea(string name)
    {
        if (!areas.Contains(name)) areas.Add(name);
        return areas.IndexOf(name);
    }

    internal static void Add(NavigationMesh mesh)
    {
        meshes.RemoveAll(static old => old.IsGone);
        if (!meshes.Contains(mesh)) meshes.Add(mesh);
    }

    internal static void Remove(NavigationMesh mesh) => meshes.Remove(mesh);

    internal static void Add(NavigationObstacle obstacle)
    {
        obstacles.Add(obstacle);
        ObstacleVersion++;
    }

    internal static void Remove(NavigationObstacle obstacle)
    {
        obstacles.Remove(obstacle);
        ObstacleVersion++;
    }

    internal static void Change() => ObstacleVersion++;

    /// <summary>The place whose ground is nearest.</summary>
    internal static NavigationMesh? MeshAt(Vector3 point, float within)
    {
        NavigationMesh? found = null;
        float nearest = within;
        foreach (var mesh in meshes)
        {
            if (!mesh.IsAvailable || mesh.Ground.Nearest(point.ToGround(), nearest, AllAreas, out var at) < 0) continue;
            nearest = Vector2.Distance(at, point.ToGround());
            found = mesh;
            if (nearest == 0) break;
        }
        return found;
    }

    /// <summary>What lies over the joint of two planks lies on them, not on the sand below.</summary>
    internal static Vector3 LiftOverJoints(Vector2 at, NavigationMesh mesh, out Vector3 normal)
    {
        var on = Lift(at, mesh, out normal);
        var near = Lift(at + beside, mesh, out var normalNear);
        if (near.Y - on.Y < JointDepth) return on;
        normal = normalNear;
        return on.WithY(near.Y);
    }

    /// <summary>No bit in an app without such a layer.</summary>
    private static int Terrain => terrain ??= Layers.Find("Terrain") is >= 0 and var layer ? 1 << layer : 0;

    /// <summary>Puts a point of the plan onto the terrain, or to the height of its mesh where there is none.</summary>
    internal static Vector3 Lift(Vector2 at, NavigationMesh mesh, out Vector3 normal)
    {
        normal = Vector3.UnitY;
        float height = mesh.Transform.Position.Y;
        if (!Physics.Raycast(new Ray(new Vector3(at.X, height + Sky, at.Y), -Vector3.UnitY), out var hit, Sky * 2, Terrain, TriggerMode.Ignore)) return new Vector3(at.X, height, at.Y);
        normal = hit.Normal;
        return new Vector3(at.X, hit.Point.Y, at.Y);
    }

    private static void Reset()
    {
        meshes.Clear();
        obstacles.Clear();
        ObstacleVersion = 0;
        terrain = null;
        areas.Clear();
        areas.AddRange(["Walkable", "CharacterOnly"]);
    }
}
