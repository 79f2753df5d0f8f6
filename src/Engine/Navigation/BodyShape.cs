namespace Engine;

/// <summary>
/// Somebody as seen from above: longer than wide, with a head in front. Whoever keeps clear of others, stops before them or looks for a place to
/// stand asks it how much lies between two.
/// </summary>
/// <param name="Middle">Of the body. It stands a little behind it, since most of its length is before its legs.</param>
/// <param name="Spine">From the middle towards the head, and as far towards the tail; zero for who is as long as wide.</param>
/// <param name="Radius">What lies so near to the spine is body.</param>
internal readonly record struct BodyShape(Vector2 Middle, Vector2 Spine, float Radius)
{
    /// <summary>The part of the length that lies before the place where it stands.</summary>
    private const float Before = 0.6f;

    /// <param name="length">From nose to tail; zero stands for as long as wide.</param>
    public static BodyShape At(Vector2 place, Vector3 forward, float length, float radius)
    {
        if (length / 2 <= radius) return new(place, Vector2.Zero, radius);
        var ahead = forward.ToGround().Normalized();
        return new(place + ahead * length * (Before - 0.5f), ahead * (length / 2 - radius), radius);
    }

    /// <summary>All that it may take up while it turns about.</summary>
    public static BodyShape WhileTurning(Vector2 place, float length, float radius) => new(place, Vector2.Zero, Math.Max(length * Before, radius));

    public Vector2 Head => Middle + Spine;
    public Vector2 Tail => Middle - Spine;

    /// <summary>Metres between the two; below zero one stands in the other.</summary>
    public float Gap(in BodyShape other)
    {
        float nearest = Math.Min(Math.Min(FromSpine(other.Head), FromSpine(other.Tail)), Math.Min(other.FromSpine(Head), other.FromSpine(Tail)));
        return (Crosses(other) ? 0 : nearest) - Radius - other.Radius;
    }

    private float FromSpine(Vector2 point) => Vector2.Distance(Geometry2D.Nearest(Tail, Head, point), point);

    private bool Crosses(in BodyShape other) => AreApart(Spine, other.Tail - Middle, other.Head - Middle) && AreApart(other.Spine, Tail - other.Middle, Head - other.Middle);

    /// <summary>On both sides of a line.</summary>
    private static bool AreApart(Vector2 line, Vector2 a, Vector2 b) => Geometry2D.Cross(line, a) * Geometry2D.Cross(line, b) < 0;
}
