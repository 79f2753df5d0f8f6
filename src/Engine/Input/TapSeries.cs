namespace Engine;

/// <summary>Groups successive taps at the same position. Small children tap twice where one tap would do, or put the whole hand on the screen.</summary>
/// <remarks>
/// All taps of a series are meant for the control that the first tap has hit. If another control appears under the finger during the series, it ignores the
/// taps, unless the finger stays on it until the series is over.
/// </remarks>
public static class TapSeries
{
    private const double Duration = 0.55;                    // a series of taps is over after this many seconds without another tap
    internal const double SimultaneousTime = 0.15;           // taps of two fingers within this many seconds count as simultaneous
    private const float MaxDistance = 0.08f;                 // maximum distance between the taps of a series, relative to the height of the screen

    private static (int TouchId, Vector2 Position, SceneObject? Target, int Count, double End) last;
    private static int lastIgnoredFrame;

    static TapSeries() => Statics.Resetting += static () => (last, lastIgnoredFrame, FindInWorld) = (default, 0, null);

    /// <summary>Returns the button in the world at a screen position. Set by the module that manages such buttons.</summary>
    public static Func<Vector2, SceneObject?>? FindInWorld { get; set; }

    /// <summary>Number of taps so far in the latest series.</summary>
    internal static int Count => last.Count;

    /// <summary>The unscaled time at which the current series of taps ends, unless another tap continues it.</summary>
    internal static double End => last.End;

    /// <summary>Returns the number of a tap within its series, or null if the tap must be ignored.</summary>
    internal static int? Begin(int touchId, Vector2 position)
    {
        // Objects in the world that are not buttons all have the same target: null. So no tap is ignored when the player quickly taps several moving objects.
        var target = Find(position);
        bool continuesSeries = Clock.UnscaledTime < last.End && IsNear(position);
        // Ignore this tap if another control has appeared under the finger since the last one.
        if (continuesSeries && !ReferenceEquals(target, last.Target) && !ReferenceEquals(Find(last.Position), last.Target))
        {
            bool isHeld = FrameLoop.FrameCount <= lastIgnoredFrame + 1;     // while the finger stays down, an ignored tap is passed to this method in each frame
            // If the tap has hit a control, prolong the series, so that further taps are ignored, too. If not, players can soon tap other objects in the world.
            if (target is not null && !isHeld) last.End = Extend(last.End);
            lastIgnoredFrame = FrameLoop.FrameCount;
            return null;
        }
        // Two fingers have touched the screen at almost the same time. If the first touch has opened a new view, the second one must not press a control in it.
        if (Clock.UnscaledTime + Duration < last.End + SimultaneousTime && target?.Scene?.LoadTime + Duration >= last.End) return null;
        last = (touchId, position, target, continuesSeries ? last.Count + 1 : 1, Clock.UnscaledTime + Duration);
        return last.Count;
    }

    /// <summary>Prolongs the series of taps when a finger is lifted. If it has moved away, it scrolls or drags, so the next tap begins a new series.</summary>
    /// <remarks>Does not prolong the series while the finger rests on the screen, because the player may tap beside it with other fingers.</remarks>
    internal static void Follow(int touchId, Vector2 position, bool isLifted)
    {
        if (touchId != last.TouchId) return;
        if (!IsNear(position)) last.End = 0;
        else if (isLifted) last.End = Clock.UnscaledTime + Duration;
    }

    /// <summary>
    /// Prolongs a series of taps after one of its taps was ignored, because the player may still be drumming on the screen. Returns the time at which the
    /// series now ends.
    /// </summary>
    internal static double Extend(double end) => Math.Max(end, Clock.UnscaledTime + Duration);

    private static bool IsNear(Vector2 position) => Vector2.Distance(position, last.Position) < MaxDistance * Display.Main.RenderingSize.Y;

    /// <summary>Returns the control at a screen position, in the UI or in the world, or null if there is none.</summary>
    private static SceneObject? Find(Vector2 position) => FindInWorld?.Invoke(position) ?? Events.ControlAbove(EventSystem.FindFirst(position));
}
