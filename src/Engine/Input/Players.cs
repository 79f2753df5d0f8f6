namespace Engine;

/// <summary>
/// Notices whether several players tap, and ignores taps that were meant for what a new control has covered.
/// </summary>
/// <remarks>
/// Players need a moment to see what another player has opened. Until then, their taps are meant for what was at this
/// position before. So a control that has just appeared ignores all touches for that moment. A finger that stays on the
/// control presses it afterwards.
/// <para>
/// A single player has opened the control, and may know where it appears. So none of this applies unless two hands have
/// recently tapped at the same time.
/// </para>
/// </remarks>
internal static class Players
{
    // Seconds
    private const double ReactionTime = 0.7;                 // until players have seen a new control
    /// <summary>The same where a player keeps tapping. Also the longest pause between two of these taps.</summary>
    private const double DrummingTime = 1.5;
    private const double MemoryTime = 30;                    // after the latest sign of several players

    /// <summary>Where a finger taps or has tapped repeatedly, with the time of the first and the latest tap.</summary>
    private readonly record struct Spot(Vector2 Position, double First, double Latest);

    private static readonly List<Spot> spots = [];
    private static double severalEnd;                        // until then, several players are playing

    public static bool AreSeveral => Clock.UnscaledTime < severalEnd;

    public static void Reset()
    {
        spots.Clear();
        severalEnd = 0;
    }

    /// <summary>Has to be called for each new tap.</summary>
    /// <remarks>If the tap is ignored, this may be repeated while the finger stays on the screen.</remarks>
    /// <param name="isSimultaneous">True if another hand is tapping somewhere else at this moment.</param>
    public static void Notice(Vector2 position, bool isSimultaneous)
    {
        double now = Clock.UnscaledTime, first = now;
        if (isSimultaneous) severalEnd = now + MemoryTime;
        for (int i = spots.Count - 1; i >= 0; i--)
        {
            var spot = spots[i];
            bool isOver = now >= spot.Latest + DrummingTime;
            bool isRepeated = TapSeries.IsSamePosition(position, spot.Position);
            if (isRepeated && !isOver) first = Math.Min(first, spot.First);
            if (isRepeated || isOver) spots.RemoveAt(i);
        }
        spots.Add(new(position, first, now));
    }

    /// <summary>See <see cref="Input.HasTappedSince"/>.</summary>
    public static bool HaveTappedSince(double time, Vector2 position) =>
        spots.Exists(spot => spot.First <= time && TapSeries.IsSamePosition(spot.Position, position));

    /// <summary>
    /// Returns whether a tap on this control has to be ignored, because the control has only just appeared.
    /// </summary>
    /// <remarks>Call <see cref="Notice"/> first.</remarks>
    public static bool HaveNotSeen(SceneObject? control, Vector2 position)
    {
        if (control is not { IsInUI: true } || !AreSeveral) return false;
        // While a list scrolls, it shows new entries all the time.
        double appearance = (control.InParents<ScrollRect>()?.Object ?? control).ActivationTime;
        double seenTime = 0;
        foreach (var spot in spots)
        {
            if (spot.First >= appearance) continue;         // nobody has tapped there before the control appeared
            bool isDrumming = spot.Position == position;    // Notice has just updated the spot of this tap
            seenTime = Math.Max(seenTime, appearance + (isDrumming ? DrummingTime : ReactionTime));
        }
        return Clock.UnscaledTime < seenTime;
    }
}
