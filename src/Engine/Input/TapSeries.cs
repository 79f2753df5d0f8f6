namespace Engine;

/// <summary>
/// Taps that follow each other at one place. Small children tap twice where once would do, or lay the whole hand on the screen, and mean the same each
/// time: what has come to lie under a finger only since the last tap does not feel it, unless it stays.
/// </summary>
public static class TapSeries
{
    private const double Seconds = 0.55;                     // after a tap that counts, and from one to the next while a hand drums
    private const double AtOnce = 0.15;                      // from one hand to the other
    private const float Reach = 0.08f;                       // of the screen's height

    private static (int Finger, Vector2 Place, SceneObject? Met, int Count, double End) last;
    private static int refusedIn;                            // the frame

    static TapSeries() => Statics.Resetting += static () => (last, refusedIn, FindInWorld) = (default, 0, null);

    /// <summary>Which button stands in the world at a place: whoever knows some says so here.</summary>
    public static Func<Vector2, SceneObject?>? FindInWorld { get; set; }

    /// <summary>Which one of its row the last tap was.</summary>
    internal static int Count => last.Count;

    /// <summary>Until when the next one may mean the same.</summary>
    internal static double End => last.End;

    /// <summary>
    /// Which one of its row a tap is; null as long as the finger cannot mean what it meets, which has come there only since the last tap. All things of
    /// the world count as one: they go their own ways, and whoever aims at them aims anew.
    /// </summary>
    internal static int? Begin(int finger, Vector2 place)
    {
        var met = Find(place);
        bool isNext = Clock.UnscaledTime < last.End && IsNear(place);
        if (isNext && !ReferenceEquals(met, last.Met) && !ReferenceEquals(Find(last.Place), last.Met))
        {
            bool isStaying = FrameLoop.FrameCount <= refusedIn + 1;
            if (met is not null && !isStaying) last.End = Extend(last.End);                      // the open world keeps nobody waiting
            refusedIn = FrameLoop.FrameCount;
            return null;
        }
        // The other hand cannot mean a screen that the first one has only just opened.
        if (Clock.UnscaledTime + Seconds < last.End + AtOnce && met?.Scene?.Began + Seconds >= last.End) return null;
        last = (finger, place, met, isNext ? last.Count + 1 : 1, Clock.UnscaledTime + Seconds);
        return last.Count;
    }

    /// <summary>A tap lasts as long as its finger stays. One that goes away scrolls or pulls, and the next one is the first of its row.</summary>
    internal static void Follow(int finger, Vector2 place)
    {
        if (finger == last.Finger) last.End = IsNear(place) ? Clock.UnscaledTime + Seconds : 0;
    }

    /// <summary>While a hand drums on.</summary>
    internal static double Extend(double end) => Math.Max(end, Clock.UnscaledTime + Seconds);

    private static bool IsNear(Vector2 place) => Vector2.Distance(place, last.Place) < Reach * Display.Main.RenderingSize.Y;

    /// <summary>The button there, on a screen or in the world; null where the world lies open.</summary>
    private static SceneObject? Find(Vector2 place) => FindInWorld?.Invoke(place) ?? Events.ControlAbove(EventSystem.FindFirst(place));
}
