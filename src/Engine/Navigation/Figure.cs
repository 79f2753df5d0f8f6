namespace Engine;

/// <summary>
/// Somebody as seen from above: longer than wide, with a head in front. Whoever keeps clear of others, stops before them or looks for a place to
/// stand asks it how much lies between two.
/// </summary>
/// <param name="Spine">From the middle towards the head, and as far towards the tail; zero for who is as long as wide.</param>
/// <param name="Radius">What lies so near to the spine is body.</param>
internal readonly record struct Figure(Vector2 Middle, Vector2 Spine, float Radius)
{
    /// <param name="length">From nose to tail; zero stands for as long as wide.</param>
    public static Figure At(Vector2 middle, Vector3 forward, float length, float radius) =>
        new(middle, length / 2 > radius ? forward.OnGround().Normalized() * (length / 2 - radius) : Vector2.Zero, radius);

    public Vector2 Head => Middle + Spine;
    public Vector2 Tail => Middle - Spine;

    /// <summary>Metres between the two; below zero one stands in the other.</summary>
    public float Gap(in Figure other)
    {
        float nearest = Math.Min(Math.Min(FromSpine(other.Head), FromSpine(other.Tail)), Math.Min(other.FromSpine(Head), other.FromSpine(Tail)));
        return (Crosses(other) ? 0 : nearest) - Radius - other.Radius;
    }

    private float FromSpine(Vector2 point) => Vector2.Distance(Flat.Nearest(Tail, Head, point), point);

    private bool Crosses(in Figure other) => AreApart(Spine, other.Tail - Middle, other.Head - Middle) && AreApart(other.Spine, Tail - other.Middle, Head - other.Middle);

    /// <summary>On both sides of a line.</summary>
    private static bool AreApart(Vector2 line, Vector2 a, Vector2 b) => Flat.Cross(line, a) * Flat.Cross(line, b) < 0;
}
