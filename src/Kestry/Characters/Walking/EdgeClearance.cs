namespace Kestry.Characters;

/// <summary>Keeps walkers from where the ground ends. The mesh leaves room for shoulders only, and whoever walks up to a wall has a head.</summary>
public static class EdgeClearance
{
    private const float Metres = 0.5f, MeshReach = 0.25f;

    /// <param name="wish">Where somebody wants to; it says what is inwards where the goal lies on the very edge.</param>
    public static Vector3 Apply(Vector3 wish, Vector3 goal)
    {
        float room = RoomAt(goal, out var edge);
        if (room >= Metres) return goal;
        var inwards = (room > 0.01f ? goal - edge : goal - wish).WithY(0).Normalized();
        // In a narrow lane the other side would come too near.
        return Navigation.Nearest(goal + inwards * (Metres - room), MeshReach, Navigation.AllAreas, out var inside) && RoomAt(inside.Point, out _) > room ? inside.Point : goal;
    }

    private static float RoomAt(Vector3 ground, out Vector3 edge)
    {
        if (!Navigation.ClosestEdge(ground, Navigation.AllAreas, out var nearest))
        {
            edge = ground;
            return float.PositiveInfinity;
        }
        edge = nearest.Point;
        return nearest.Distance;
    }
}
