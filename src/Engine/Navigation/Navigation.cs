namespace Engine;

/// <summary>
/// A point on the walkable ground or on its edge, and its distance from the point that was searched for.
/// </summary>
public readonly record struct NavigationHit(Vector3 Point, Vector3 Normal, float Distance);

/// <summary>The walkable ground of all loaded scenes, without the area of permanent obstacles.</summary>
/// <remarks>
/// A <see cref="NavigationObstacle"/> only affects paths. The area below it still belongs to the ground, so that an
/// object can always be put back where it was.
/// </remarks>
public static class Navigation
{
    public const int AllAreas = -1;

    // Metres
    private const float RaycastHeight = 250;                // the terrain may be this far above or below the mesh
    private const float GapDepth = 0.1f;                    // minimum, for example between two planks
    /// <summary>
    /// Offset from a point in a gap between two planks to a point beside the gap. It is diagonal, so that it
    /// also works for gaps along the x or z axis.
    /// </summary>
    private static readonly Vector2 s_besideGap = new(0.07f);

    private static readonly List<NavigationMesh> s_meshes = [];
    private static readonly List<NavigationObstacle> s_obstacles = [];
    private static readonly List<string> s_areas = [];
    private static int? s_terrain;                          // mask of the layer "Terrain"

    static Navigation()
    {
        Statics.Resetting += Reset;
        Reset();
    }

    /// <summary>Returns the index of an area, which is also the number of its bit in an area mask.</summary>
    /// <remarks>Returns -1 if no mesh has used the name yet.</remarks>
    public static int AreaIndex(string name) => s_areas.IndexOf(name);

    /// <summary>Finds the ground nearest to a point.</summary>
    /// <remarks>The distance is measured in 3D, so it includes the difference in height.</remarks>
    public static bool Nearest(Vector3 point, float maxDistance, int areas, out NavigationHit hit)
    {
        hit = default;
        float nearest = maxDistance;
        bool isFound = false;
        foreach (var mesh in s_meshes)
        {
            if (!mesh.IsAvailable || mesh.Ground.Nearest(point.ToGround(), nearest, areas, out var at) < 0) continue;
            var on = LiftOverGaps(at, mesh, out var normal);
            float distance = Vector3.Distance(on, point);
            if (distance > nearest) continue;
            (hit, nearest, isFound) = (new NavigationHit(on, normal, distance), distance, true);
        }
        return isFound;
    }

    /// <summary>Returns whether any part of a character is within this distance of a point.</summary>
    public static bool IsOccupied(Vector3 point, float radius) =>
        !Crowd.IsFree(new BodyShape(point.ToGround(), Vector2.Zero, radius), null);

    /// <summary>
    /// Finds the nearest point where the ground ends, or where an area begins that is not in the mask
    /// <paramref name="areas"/>.
    /// </summary>
    public static bool ClosestEdge(Vector3 point, int areas, out NavigationHit hit)
    {
        hit = default;
        float nearest = float.PositiveInfinity;
        foreach (var mesh in s_meshes)
        {
            if (!mesh.IsAvailable || !mesh.Ground.ClosestEdge(point.ToGround(), areas, out var at)) continue;
            float distance = Vector2.Distance(at, point.ToGround());
            if (distance >= nearest) continue;
            nearest = distance;
            hit = new NavigationHit(LiftOverGaps(at, mesh, out var normal), normal, distance);
        }
        return float.IsFinite(nearest);
    }

    // ---- Registration ----

    internal static IReadOnlyList<NavigationObstacle> Obstacles => s_obstacles;
    /// <summary>Increases with each change of an obstacle. <see cref="OpenGround"/> is then built again.</summary>
    internal static int ObstacleVersion { get; private set; }

    internal static int AddArea(string name)
    {
        if (!s_areas.Contains(name)) s_areas.Add(name);
        return s_areas.IndexOf(name);
    }

    internal static void Add(NavigationMesh mesh)
    {
        s_meshes.RemoveAll(static old => old.IsGone);
        if (!s_meshes.Contains(mesh)) s_meshes.Add(mesh);
    }

    internal static void Remove(NavigationMesh mesh) => s_meshes.Remove(mesh);

    internal static void Add(NavigationObstacle obstacle)
    {
        s_obstacles.Add(obstacle);
        ObstacleVersion++;
    }

    internal static void Remove(NavigationObstacle obstacle)
    {
        s_obstacles.Remove(obstacle);
        ObstacleVersion++;
    }

    internal static void OnObstacleChanged() => ObstacleVersion++;

    /// <summary>
    /// Returns the mesh whose ground is nearest to a point, or null if there is none within the distance.
    /// </summary>
    internal static NavigationMesh? MeshAt(Vector3 point, float within)
    {
        NavigationMesh? found = null;
        float nearest = within;
        foreach (var mesh in s_meshes)
        {
            if (!mesh.IsAvailable || mesh.Ground.Nearest(point.ToGround(), nearest, AllAreas, out var at) < 0) continue;
            nearest = Vector2.Distance(at, point.ToGround());
            found = mesh;
            if (nearest == 0) break;
        }
        return found;
    }

    /// <summary>
    /// Returns the point on the terrain at a 2D position. In a narrow gap, such as between two planks, the point has
    /// the height of the planks, not that of the sand below.
    /// </summary>
    internal static Vector3 LiftOverGaps(Vector2 at, NavigationMesh mesh, out Vector3 normal)
    {
        var on = Lift(at, mesh, out normal);
        var beside = Lift(at + s_besideGap, mesh, out var normalBeside);
        if (beside.Y - on.Y < GapDepth) return on;
        normal = normalBeside;
        return on.WithY(beside.Y);
    }

    private static int Terrain => s_terrain ??= Layers.Find("Terrain") is >= 0 and var layer ? 1 << layer : 0;

    /// <summary>Returns the point on the terrain at a 2D position.</summary>
    /// <remarks>Where there is no terrain, the point is at the height of the mesh.</remarks>
    internal static Vector3 Lift(Vector2 at, NavigationMesh mesh, out Vector3 normal)
    {
        normal = Vector3.UnitY;
        float height = mesh.Transform.Position.Y;
        var down = new Ray(new Vector3(at.X, height + RaycastHeight, at.Y), -Vector3.UnitY);
        bool isOnTerrain = Physics.Raycast(down, out var hit, RaycastHeight * 2, Terrain, TriggerMode.Ignore);
        if (!isOnTerrain) return new Vector3(at.X, height, at.Y);
        normal = hit.Normal;
        return new Vector3(at.X, hit.Point.Y, at.Y);
    }

    private static void Reset()
    {
        s_meshes.Clear();
        s_obstacles.Clear();
        ObstacleVersion = 0;
        s_terrain = null;
        s_areas.Clear();
        // In "CharacterOnly", characters can walk, but most props can't be put down.
        s_areas.AddRange(["Walkable", "CharacterOnly"]);
    }
}
