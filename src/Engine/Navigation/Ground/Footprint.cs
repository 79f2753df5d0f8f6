namespace Engine;

/// <summary>What an obstacle takes from the middles of all walkers.</summary>
/// <param name="Outline">Convex, against the clock, a walker's radius included.</param>
internal sealed record Footprint(Vector2[] Outline)
{
    public const int MostCorners = 16;

    private readonly Vector2 min = Outline.Aggregate(Vector2.Min), max = Outline.Aggregate(Vector2.Max);

    public bool MayMeet(Vector2 otherMin, Vector2 otherMax) => min.X < otherMax.X && otherMin.X < max.X && min.Y < otherMax.Y && otherMin.Y < max.Y;

    /// <summary>Moves a point within it to the nearest place outside.</summary>
    public bool PushOut(ref Vector2 point)
    {
        if (!MayMeet(point, point)) return false;
        var nearest = point;
        float least = float.MaxValue;
        for (int i = 0; i < Outline.Length; i++)
        {
            Vector2 a = Outline[i], side = Outline[(i + 1) % Outline.Length] - a;
            float length = side.Length();
            if (length < 1e-6f) continue;
            float depth = Flat.Cross(side, point - a) / length;
            if (depth <= 0) return false;
            if (depth >= least) continue;
            least = depth;
            nearest = point - Flat.Left(side) / length * (depth + 1e-4f);
        }
        point = nearest;
        return least < float.MaxValue;
    }
}
