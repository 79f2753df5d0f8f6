namespace Engine;

/// <summary>The area around an obstacle that the centre of a walker may not enter.</summary>
/// <param name="outline">Convex and counter-clockwise, with the radius of the walker included.</param>
internal sealed class Footprint(Vector2[] outline)
{
    public const int MaxCorners = 16;
    /// <summary>Number of grid lines per metre. All corners of the ground are rounded to this grid.</summary>
    /// <remarks>
    /// Without this rounding, tiny gaps could remain between adjacent obstacles, and paths would lead through them.
    /// </remarks>
    public const int Grid = 1024;

    private readonly Vector2 _min = outline.Aggregate(Vector2.Min), _max = outline.Aggregate(Vector2.Max);

    public Vector2[] Outline { get; } = [.. outline.Select(static corner => Vector2.Round(corner * Grid) / Grid)];

    public bool MayOverlap(Vector2 otherMin, Vector2 otherMax) =>
        _min.X < otherMax.X && otherMin.X < _max.X && _min.Y < otherMax.Y && otherMin.Y < _max.Y;

    /// <summary>Moves a point in the footprint to the nearest position outside.</summary>
    /// <remarks>Returns false if it is outside already.</remarks>
    public bool PushOut(ref Vector2 point)
    {
        if (!MayOverlap(point, point)) return false;
        var nearest = point;
        float smallestDepth = float.MaxValue;
        for (int i = 0; i < Outline.Length; i++)
        {
            Vector2 a = Outline[i], side = Outline[(i + 1) % Outline.Length] - a;
            float length = side.Length();
            if (length < 1e-6f) continue;
            float depth = Geometry2D.Cross(side, point - a) / length;
            if (depth <= 0) return false;
            if (depth >= smallestDepth) continue;
            smallestDepth = depth;
            nearest = point - Geometry2D.Left(side) / length * (depth + 1e-4f);
        }
        point = nearest;
        return smallestDepth < float.MaxValue;
    }
}
