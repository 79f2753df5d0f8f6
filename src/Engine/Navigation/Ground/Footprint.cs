namespace Engine;

/// <summary>What an obstacle takes from the middles of all walkers.</summary>
/// <param name="outline">Convex, against the clock, a walker's radius included.</param>
internal sealed class Footprint(Vector2[] outline)
{
    public const int MaxCorners = 16;
    /// <summary>
    /// Parts of a metre on which all corners of the ground lie. Things that stand in a row or in each other then have sides on the same line, or clearly
    /// apart: no way leads through what only reckoning has left between them.
    /// </summary>
    public const int Grid = 1024;

    private readonly Vector2 min = outline.Aggregate(Vector2.Min), max = outline.Aggregate(Vector2.Max);

    public Vector2[] Outline { get; } = [.. outline.Select(static corner => Vector2.Round(corner * Grid) / Grid)];

    public bool MayOverlap(Vector2 otherMin, Vector2 otherMax) => min.X < otherMax.X && otherMin.X < max.X && min.Y < otherMax.Y && otherMin.Y < max.Y;

    /// <summary>Moves a point within it to the nearest place outside.</summary>
    public bool PushOut(ref Vector2 point)
    {
        if (!MayOverlap(point, point)) return false;
        var nearest = point;
        float least = float.MaxValue;
        for (int i = 0; i < Outline.Length; i++)
        {
            Vector2 a = Outline[i], side = Outline[(i + 1) % Outline.Length] - a;
            float length = side.Length();
            if (length < 1e-6f) continue;
            float depth = Geometry2D.Cross(side, point - a) / length;
            if (depth <= 0) return false;
            if (depth >= least) continue;
            least = depth;
            nearest = point - Geometry2D.Left(side) / length * (depth + 1e-4f);
        }
        point = nearest;
        return least < float.MaxValue;
    }
}
