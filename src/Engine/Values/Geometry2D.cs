namespace Engine;

/// <summary>Plane geometry: of the ground as seen from above, and of flat things as seen from the front.</summary>
internal static class Geometry2D
{
    /// <summary>Positive when b points to the left of a.</summary>
    public static float Cross(Vector2 a, Vector2 b) => a.X * b.Y - a.Y * b.X;

    public static Vector2 Left(Vector2 v) => new(-v.Y, v.X);

    public static Vector2 ToGround(this Vector3 v) => new(v.X, v.Z);

    /// <summary>The nearest point of a line between two points.</summary>
    public static Vector2 Nearest(Vector2 a, Vector2 b, Vector2 point)
    {
        var line = b - a;
        float length = line.LengthSquared();
        return length == 0 ? a : a + line * Math.Clamp(Vector2.Dot(point - a, line) / length, 0, 1);
    }

    /// <summary>The nearest point of a convex shape with corners against the clock: the point itself if it lies within.</summary>
    public static Vector2 Nearest(ReadOnlySpan<Vector2> shape, Vector2 point)
    {
        var best = point;
        float nearest = float.MaxValue;
        bool isInside = true;
        for (int i = 0; i < shape.Length; i++)
        {
            Vector2 a = shape[i], b = shape[i + 1 == shape.Length ? 0 : i + 1];
            if (Cross(b - a, point - a) >= 0) continue;
            isInside = false;
            var on = Nearest(a, b, point);
            float distance = Vector2.DistanceSquared(on, point);
            if (distance < nearest) (nearest, best) = (distance, on);
        }
        return isInside ? point : best;
    }

    public static float Area(ReadOnlySpan<Vector2> shape)
    {
        float twice = 0;
        for (int i = 2; i < shape.Length; i++) twice += Cross(shape[i - 1] - shape[0], shape[i] - shape[0]);
        return twice / 2;
    }
}
