namespace Engine;

/// <summary>Remembers where players keep tapping.</summary>
internal static class TapSpots
{
    private const double MaxPause = 1.5;                     // seconds between two taps

    /// <summary>Where a finger taps or has tapped repeatedly, with the time of the first and the latest tap.</summary>
    private readonly record struct Spot(Vector2 Position, double First, double Latest);

    private static readonly List<Spot> s_spots = [];

    public static void Reset() => s_spots.Clear();

    /// <summary>Has to be called for each new tap.</summary>
    /// <remarks>If the tap is ignored, this may be repeated while the finger stays on the screen.</remarks>
    public static void Notice(Vector2 position)
    {
        double now = Clock.UnscaledTime, first = now;
        for (int i = s_spots.Count - 1; i >= 0; i--)
        {
            var spot = s_spots[i];
            bool isOver = now >= spot.Latest + MaxPause;
            bool isRepeated = TapSeries.IsSamePosition(position, spot.Position);
            if (isRepeated && !isOver) first = Math.Min(first, spot.First);
            if (isRepeated || isOver) s_spots.RemoveAt(i);
        }
        s_spots.Add(new(position, first, now));
    }

    /// <summary>See <see cref="Input.HasTappedSince"/>.</summary>
    public static bool HaveTappedSince(double time, Vector2 position) =>
        s_spots.Exists(spot => spot.First <= time && TapSeries.IsSamePosition(spot.Position, position));
}
