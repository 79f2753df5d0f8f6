namespace Engine;

/// <summary>Plane geometry, for the ground as seen from above and for flat objects as seen from the front.</summary>
internal static class Geometry2D
{
    /// <summary>Positive when b points to the left of a.</summary>
    public static float Cross(Vector2 a, Vector2 b) => a.X * b.Y - a.Y * b.X;

    public static Vector2 Left(Vector2 v) => new(-v.Y, v.X);

    public static Vector2 ToGround(this Vector3 v) => new(v.X, v.Z);

    /// <summary>Returns the nearest point on the line segment from a to b.</summary>
    public static Vector2 Nearest(Vector2 a, Vector2 b, Vector2 point)
    {
        var line = b - a;
        float length = line.LengthSquared();
        return length == 0 ? a : a + line * Math.Clamp(Vector2.Dot(point - a, line) / length, 0, 1);
    }

    /// <summary>
    /// Returns the nearest point of a convex polygon with counter-clockwise corners: the point itself if it is inside.
    /// </summary>
    public static Vector2 Nearest(ReadOnlySpan<Vector2> polygon, Vector2 point)
    {
        var best = point;
        float nearest = float.MaxValue;
        bool isInside = true;
        for (int i = 0; i < polygon.Length; i++)
        {
            Vector2 a = polygon[i], b = polygon[i + 1 == polygon.Length ? 0 : i + 1];
            if (Cross(b - a, point - a) >= 0) continue;
            isInside = false;
            var candidate = Nearest(a, b, point);
            float distance = Vector2.DistanceSquared(candidate, point);
            if (distance < nearest) (nearest, best) = (distance, candidate);
        }
        return isInside ? point : best;
    }

    /// <summary>Returns the area of a polygon. Negative if its corners are in clockwise order.</summary>
    public static float Area(ReadOnlySpan<Vector2> polygon)
    {
        float twice = 0;
        for (int i = 2; i < polygon.Length; i++) twice += Cross(polygon[i - 1] - polygon[0], polygon[i] - polygon[0]);
        return twice / 2;
    }
}
