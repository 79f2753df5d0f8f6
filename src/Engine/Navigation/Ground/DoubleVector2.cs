namespace Engine;

/// <summary>A 2D vector in double precision.</summary>
/// <remarks>
/// With single precision, rounding errors would look like narrow gaps between adjacent obstacles, and paths would lead
/// into them.
/// </remarks>
internal readonly record struct DoubleVector2(double X, double Y)
{
    public static implicit operator DoubleVector2(Vector2 v) => new(v.X, v.Y);
    public static explicit operator Vector2(DoubleVector2 v) => new((float)v.X, (float)v.Y);

    public static DoubleVector2 operator +(DoubleVector2 a, DoubleVector2 b) => new(a.X + b.X, a.Y + b.Y);
    public static DoubleVector2 operator -(DoubleVector2 a, DoubleVector2 b) => new(a.X - b.X, a.Y - b.Y);
    public static DoubleVector2 operator *(DoubleVector2 a, double by) => new(a.X * by, a.Y * by);

    public DoubleVector2 Left => new(-Y, X);
    public double Length => Math.Sqrt(Dot(this, this));
    /// <summary>Zero if the vector has no length.</summary>
    public DoubleVector2 Direction => Length is > 0 and var length ? this * (1 / length) : default;

    public static double Dot(DoubleVector2 a, DoubleVector2 b) => a.X * b.X + a.Y * b.Y;
    /// <summary>Positive when b points to the left of a.</summary>
    public static double Cross(DoubleVector2 a, DoubleVector2 b) => a.X * b.Y - a.Y * b.X;
    public static double Distance(DoubleVector2 a, DoubleVector2 b) => (a - b).Length;

    /// <summary>Returns the point on the line segment from a to b that is nearest to another point.</summary>
    public static DoubleVector2 Nearest(DoubleVector2 a, DoubleVector2 b, DoubleVector2 point)
    {
        var line = b - a;
        double length = Dot(line, line);
        return length == 0 ? a : a + line * Math.Clamp(Dot(point - a, line) / length, 0, 1);
    }
}
