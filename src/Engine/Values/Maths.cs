namespace Engine;

/// <summary>
/// Coordinates are left-handed: x points right, y up, z away from the viewer, and a heading of +90 degrees turns +z to
/// +x.
/// </summary>
/// <remarks>Matrices multiply row vectors, as everywhere in System.Numerics.</remarks>
public static class Maths
{
    public const float ToRadians = MathF.PI / 180, ToDegrees = 180 / MathF.PI;

    /// <summary>Creates a rotation from angles in degrees, about z first, then x, then y.</summary>
    /// <remarks>Stored angles rely on this order.</remarks>
    public static Quaternion FromEuler(Vector3 degrees) =>
        Quaternion.CreateFromYawPitchRoll(degrees.Y * ToRadians, degrees.X * ToRadians, degrees.Z * ToRadians);
    public static Quaternion FromEuler(float x, float y, float z) => FromEuler(new Vector3(x, y, z));

    /// <summary>Returns angles from 0 up to 360 degrees. The inverse of <see cref="FromEuler(Vector3)"/>.</summary>
    public static Vector3 ToEuler(this Quaternion q)
    {
        q = Quaternion.Normalize(q);
        float sinX = 2 * (q.W * q.X - q.Y * q.Z);
        // Looking straight up or down, heading and roll turn about the same axis, so roll becomes 0.
        if (MathF.Abs(sinX) > 0.99999f)
            return Wrap(new Vector3(MathF.CopySign(90, sinX), 2 * MathF.Atan2(q.Y, q.W) * ToDegrees, 0));
        float y = MathF.Atan2(2 * (q.W * q.Y + q.X * q.Z), 1 - 2 * (q.X * q.X + q.Y * q.Y));
        float z = MathF.Atan2(2 * (q.W * q.Z + q.X * q.Y), 1 - 2 * (q.X * q.X + q.Z * q.Z));
        return Wrap(new Vector3(MathF.Asin(sinX), y, z) * ToDegrees);

        static Vector3 Wrap(Vector3 v) => new(Repeat(v.X, 360), Repeat(v.Y, 360), Repeat(v.Z, 360));
    }

    /// <summary>
    /// Angles in degrees for a search that begins straight ahead and continues further and further to both sides.
    /// </summary>
    public static ReadOnlySpan<float> AllAround => [0, 30, -30, 60, -60, 90, -90, 120, -120, 150, -150, 180];

    /// <summary>Creates a rotation about an axis, which can have any length.</summary>
    public static Quaternion Rotation(float degrees, Vector3 axis) =>
        Quaternion.CreateFromAxisAngle(axis.Normalized(), degrees * ToRadians);

    /// <summary>Returns the rotation that turns +z to the direction and +y as close to "up" as possible.</summary>
    /// <remarks>Returns the identity for a zero vector.</remarks>
    public static Quaternion Look(Vector3 direction, Vector3? up = null)
    {
        var z = direction.Normalized();
        if (z == Vector3.Zero) return Quaternion.Identity;
        var x = Vector3.Cross(up ?? Vector3.UnitY, z).Normalized();
        if (x == Vector3.Zero) return FromTo(Vector3.UnitZ, z);
        var y = Vector3.Cross(z, x);
        return Quaternion.CreateFromRotationMatrix(new Matrix4x4(
            x.X, x.Y, x.Z, 0,
            y.X, y.Y, y.Z, 0,
            z.X, z.Y, z.Z, 0,
            0, 0, 0, 1));
    }

    /// <summary>Returns the shortest rotation from one direction to another.</summary>
    public static Quaternion FromTo(Vector3 from, Vector3 to)
    {
        from = from.Normalized();
        to = to.Normalized();
        float dot = Vector3.Dot(from, to);
        if (dot > -0.99f) return Quaternion.Normalize(new Quaternion(Vector3.Cross(from, to), 1 + dot));
        // Nearly opposite directions do not define a precise axis: rotate by 180 degrees first, and then by the small
        // remaining angle.
        var axis = Vector3.Cross(from, Math.Abs(from.X) < 0.9f ? Vector3.UnitX : Vector3.UnitY);
        return Quaternion.Normalize(FromTo(-from, to) * Rotation(180, axis));
    }

    /// <summary>Degrees between two rotations, 0 to 180.</summary>
    public static float Angle(Quaternion a, Quaternion b) =>
        2 * MathF.Acos(Math.Min(1, Math.Abs(Quaternion.Dot(a, b)))) * ToDegrees;

    /// <summary>Degrees between two directions, 0 to 180.</summary>
    public static float Angle(Vector3 a, Vector3 b) =>
        MathF.Acos(Math.Clamp(Vector3.Dot(a.Normalized(), b.Normalized()), -1, 1)) * ToDegrees;

    public static Quaternion TurnTowards(Quaternion from, Quaternion to, float maxDegrees)
    {
        float angle = Angle(from, to);
        return angle <= maxDegrees || angle == 0 ? to : Quaternion.Slerp(from, to, maxDegrees / angle);
    }

    /// <summary>Returns zero for a vector that is too short to have a direction.</summary>
    public static Vector3 Normalized(this Vector3 v)
    {
        float length = v.Length();
        return length > 1e-5f ? v / length : Vector3.Zero;
    }

    public static Vector2 Normalized(this Vector2 v)
    {
        float length = v.Length();
        return length > 1e-5f ? v / length : Vector2.Zero;
    }

    /// <summary>Compares two values, ignoring rounding errors.</summary>
    public static bool IsAbout(this Vector3 a, Vector3 b) => Vector3.DistanceSquared(a, b) < 9.9999994e-11f;
    public static bool IsAbout(this float a, float b)
    {
        float roundingError = 1e-6f * Math.Max(Math.Abs(a), Math.Abs(b));
        return Math.Abs(a - b) < Math.Max(roundingError, float.Epsilon * 8);
    }

    public static Vector3 WithX(this Vector3 v, float x) => v with { X = x };
    public static Vector3 WithY(this Vector3 v, float y) => v with { Y = y };
    public static Vector3 WithZ(this Vector3 v, float z) => v with { Z = z };
    public static Vector2 XY(this Vector3 v) => new(v.X, v.Y);

    public static float Lerp(float a, float b, float t) => a + (b - a) * Math.Clamp(t, 0, 1);
    public static Vector3 Lerp(Vector3 a, Vector3 b, float t) => Vector3.Lerp(a, b, Math.Clamp(t, 0, 1));
    public static Vector2 Lerp(Vector2 a, Vector2 b, float t) => Vector2.Lerp(a, b, Math.Clamp(t, 0, 1));

    /// <summary>Returns how far a value is on the way from a to b, as a fraction from 0 to 1.</summary>
    public static float InverseLerp(float a, float b, float value) =>
        a == b ? 0 : Math.Clamp((value - a) / (b - a), 0, 1);

    /// <summary>Interpolates the direction and the length of a vector separately.</summary>
    public static Vector3 Slerp(Vector3 a, Vector3 b, float t)
    {
        t = Math.Clamp(t, 0, 1);
        float lengthA = a.Length(), lengthB = b.Length();
        if (lengthA < 1e-5f || lengthB < 1e-5f) return Vector3.Lerp(a, b, t);
        var rotation = Quaternion.Slerp(Quaternion.Identity, FromTo(a, b), t);
        return Vector3.Transform(a / lengthA, rotation) * (lengthA + (lengthB - lengthA) * t);
    }

    public static float MoveTowards(float from, float to, float step) =>
        Math.Abs(to - from) <= step ? to : from + Math.Sign(to - from) * step;

    public static Vector3 MoveTowards(Vector3 from, Vector3 to, float step)
    {
        float distance = Vector3.Distance(from, to);
        return distance <= step || distance == 0 ? to : from + (to - from) / distance * step;
    }

    /// <summary>
    /// Returns the remainder of a division. Unlike the result of the operator %, it is never negative, so it is
    /// suitable for angles and for the playback time of loops.
    /// </summary>
    public static float Repeat(float value, float length)
    {
        float remainder = Math.Clamp(value - MathF.Floor(value / length) * length, 0, length);
        return remainder == length ? 0 : remainder;
    }

    public static float PingPong(float value, float length) => length - Math.Abs(Repeat(value, length * 2) - length);

    /// <summary>Returns the smallest difference between two angles in degrees, from -180 to 180.</summary>
    public static float DeltaAngle(float from, float to)
    {
        float delta = Repeat(to - from, 360);
        return delta > 180 ? delta - 360 : delta;
    }

    /// <summary>
    /// Moves towards a target like a critically damped spring: arrives in about the given time, without overshooting.
    /// </summary>
    public static float SmoothDamp(float from, float to, ref float velocity, float seconds, float maxSpeed, float delta)
    {
        Vector3 start = new(from, 0, 0), end = new(to, 0, 0);
        var speed = new Vector3(velocity, 0, 0);
        float result = SmoothDamp(start, end, ref speed, seconds, maxSpeed, delta).X;
        velocity = speed.X;
        return result;
    }

    public static Vector3 SmoothDamp(
        Vector3 from, Vector3 to, ref Vector3 velocity, float seconds, float maxSpeed, float delta)
    {
        if (delta <= 0) return from;
        float omega = 2 / Math.Max(0.0001f, seconds);
        float x = omega * delta;
        float decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);     // approximates exp(-x), but is faster
        var offset = from - to;
        float limit = maxSpeed * Math.Max(0.0001f, seconds);
        if (offset.LengthSquared() > limit * limit) offset *= limit / offset.Length();
        var goal = from - offset;
        var push = (velocity + omega * offset) * delta;
        velocity = (velocity - omega * push) * decay;
        var result = goal + (offset + push) * decay;
        if (Vector3.Dot(to - from, result - to) > 0)
        {
            result = to;
            velocity = Vector3.Zero;
        }
        return result;
    }
}
