namespace Kestry.Characters;

/// <summary>Keeps destinations away from the edge of the navigation mesh.</summary>
/// <remarks>
/// The mesh only leaves space for the width of a character's body. At the edge, the head of a character that faces a
/// wall would be inside the wall.
/// </remarks>
public static class EdgeClearance
{
    private const float MinClearance = 0.5f, MaxSearchDistance = 0.25f;

    /// <param name="original">The requested position, which may be outside the navigation mesh.</param>
    /// <param name="destination">
    /// The point of the navigation mesh that is nearest to <paramref name="original"/>.
    /// </param>
    public static Vector3 Apply(Vector3 original, Vector3 destination)
    {
        float clearance = GetClearance(destination, out var edge);
        if (clearance >= MinClearance) return destination;
        // If the destination is exactly on the edge, use the direction from the requested position, which points into
        // the mesh.
        var inwards = (clearance > 0.01f ? destination - edge : destination - original).WithY(0).Normalized();
        // In a narrow lane, moving away from one edge can bring the destination too close to the opposite one. So only
        // move it if its clearance increases.
        var position = destination + inwards * (MinClearance - clearance);
        if (!Navigation.Nearest(position, MaxSearchDistance, Navigation.AllAreas, out var inside)) return destination;
        return GetClearance(inside.Point, out _) > clearance ? inside.Point : destination;
    }

    private static float GetClearance(Vector3 position, out Vector3 edge)
    {
        if (!Navigation.ClosestEdge(position, Navigation.AllAreas, out var nearest))
        {
            edge = position;
            return float.PositiveInfinity;
        }
        edge = nearest.Point;
        return nearest.Distance;
    }
}
