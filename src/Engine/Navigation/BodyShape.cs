namespace Engine;

/// <summary>
/// The shape of a character as seen from above: longer than wide, with the head in front. Used to keep characters
/// apart, to stop in front of them, and to find free space.
/// </summary>
/// <param name="Middle">
/// Centre between nose and tail. The character's position is a little behind it, in the middle between the feet.
/// </param>
/// <param name="Spine">
/// Vector from the centre to the head. The tail is equally far in the opposite direction. Zero for a body that is as
/// long as wide.
/// </param>
/// <param name="Radius">Everything within this distance of the spine is part of the body.</param>
internal readonly record struct BodyShape(Vector2 Middle, Vector2 Spine, float Radius)
{
    /// <summary>Fraction of the body's length that is in front of the character's position.</summary>
    private const float FrontFraction = 0.6f;

    /// <param name="length">From nose to tail. Zero for a body that is as long as wide.</param>
    public static BodyShape At(Vector2 position, Vector3 forward, float length, float radius)
    {
        if (length / 2 <= radius) return new(position, Vector2.Zero, radius);
        var ahead = forward.ToGround().Normalized();
        return new(position + ahead * length * (FrontFraction - 0.5f), ahead * (length / 2 - radius), radius);
    }

    /// <summary>Returns the circle that covers the body while it turns on the spot.</summary>
    public static BodyShape WhileTurning(Vector2 position, float length, float radius) =>
        new(position, Vector2.Zero, Math.Max(length * FrontFraction, radius));

    public Vector2 Head => Middle + Spine;
    public Vector2 Tail => Middle - Spine;

    /// <summary>Returns the distance between two bodies in metres, or a negative number if they overlap.</summary>
    public float Gap(in BodyShape other)
    {
        float fromOther = Math.Min(FromSpine(other.Head), FromSpine(other.Tail));
        float nearest = Math.Min(fromOther, Math.Min(other.FromSpine(Head), other.FromSpine(Tail)));
        return (Crosses(other) ? 0 : nearest) - Radius - other.Radius;
    }

    private float FromSpine(Vector2 point) => Vector2.Distance(Geometry2D.Nearest(Tail, Head, point), point);

    private bool Crosses(in BodyShape other) =>
        AreOnBothSides(Spine, other.Tail - Middle, other.Head - Middle)
        && AreOnBothSides(other.Spine, Tail - other.Middle, Head - other.Middle);

    private static bool AreOnBothSides(Vector2 line, Vector2 a, Vector2 b) =>
        Geometry2D.Cross(line, a) * Geometry2D.Cross(line, b) < 0;
}
