namespace Engine;

/// <summary>
/// Groups successive taps at the same position. Small children tap twice where one tap would do, or put the whole hand
/// on the screen.
/// </summary>
/// <remarks>
/// All taps of a series are meant for the control that the first tap has hit. If another control appears under the
/// finger during the series, it ignores the taps, unless the finger stays on it until the series is over. Both hands
/// can tap at the same time, each in a series of its own.
/// <para>
/// A control of the UI also ignores all touches in the moment after it has appeared, see <see cref="ReactionTime"/>.
/// They were meant for what it has covered: a hand wipes the screen, or another child is playing. A finger that stays
/// on the control presses it afterwards.
/// </para>
/// </remarks>
public static class TapSeries
{
    // Seconds
    private const double Duration = 0.55;                    // without another tap, after which a series is over

    // Relative to the height of the screen
    private const float MaxDistance = 0.08f;                 // between the taps of a series

    private const int MaxSeries = 2;                         // one for each hand

    private static readonly List<Series> s_current = [];     // the latest last

    static TapSeries() => Statics.Resetting += static () =>
    {
        s_current.Clear();
        TapSpots.Reset();
        ReactionTime = 0;
        FindInWorld = null;
    };

    /// <summary>Returns the button in the world at a screen position.</summary>
    /// <remarks>Set by the module that manages such buttons.</remarks>
    public static Func<Vector2, SceneObject?>? FindInWorld { get; set; }

    /// <summary>
    /// Seconds that a player needs to see a new control and to touch it. Until then, controls of the UI ignore touches.
    /// </summary>
    /// <remarks>
    /// With real devices, at least the shortest time in which anybody can react. An app for small children needs a
    /// longer one. Zero in tests, so that controls react at once.
    /// </remarks>
    public static float ReactionTime { get; set; }

    /// <summary>The unscaled time at which all current series end, unless another tap continues one of them.</summary>
    internal static double End
    {
        get
        {
            double end = 0;
            foreach (var series in s_current) end = Math.Max(end, series.End);
            return end;
        }
    }

    /// <summary>The unscaled time at which a series ends if its latest tap is now.</summary>
    internal static double NextEnd => Clock.UnscaledTime + Duration;

    /// <summary>Returns whether two taps are so close together that they are meant for the same thing.</summary>
    public static bool IsSamePosition(Vector2 one, Vector2 other) =>
        Vector2.Distance(one, other) < MaxDistance * Display.Main.RenderingSize.Y;

    /// <summary>The latest tap of a series, and the number of taps so far.</summary>
    private sealed class Series(int touchId, Vector2 position, SceneObject? target, int count)
    {
        private readonly double _start = Clock.UnscaledTime;
        private bool _isHeld = true;

        public int Count => count;
        public double End { get; set; } = NextEnd;
        public int LastIgnoredFrame { get; set; }

        public bool IsOver => !_isHeld && Clock.UnscaledTime >= End;
        public bool IsMadeBy(int id) => _isHeld && id == touchId;

        public bool IsContinuedBy(Vector2 next) => Clock.UnscaledTime < End && IsNear(next);

        public bool IsNear(Vector2 other) => IsSamePosition(position, other);

        /// <summary>
        /// Returns whether a tap on this control has to be ignored, because another control was under the finger when
        /// the series began.
        /// </summary>
        public bool HasLostTarget(SceneObject? next) =>
            !ReferenceEquals(next, target) && !ReferenceEquals(Find(position), target);

        public void Follow(bool isLifted)
        {
            if (!isLifted) return;
            _isHeld = false;
            // The control may have appeared while the finger was resting on the screen. In that case, the player has
            // seen it before the next tap.
            if (Clock.UnscaledTime >= _start + Duration) target = Find(position);
            End = NextEnd;
        }
    }

    /// <summary>Returns the number of a tap within its series, or null if the tap must be ignored.</summary>
    internal static int? Begin(int touchId, Vector2 position)
    {
        // Objects in the world that are not buttons all have the same target: null. So no tap is ignored when the
        // player quickly taps several moving objects.
        var target = Find(position);
        TapSpots.Notice(position);
        s_current.RemoveAll(static series => series.IsOver);
        Series? continued = null;
        foreach (var series in s_current)
        {
            if (!series.IsContinuedBy(position)) continue;
            // Ignore this tap if another control has appeared under the finger since the last one.
            if (series.HasLostTarget(target))
            {
                // While the finger stays down, an ignored tap is passed to this method in each frame.
                bool isHeld = FrameLoop.FrameCount <= series.LastIgnoredFrame + 1;
                // If the tap has hit a control, prolong the series, so that further taps are ignored, too. If not,
                // players can soon tap other objects in the world.
                if (target is not null && !isHeld) series.End = NextEnd;
                series.LastIgnoredFrame = FrameLoop.FrameCount;
                return null;
            }
            continued = series;
        }
        if (HasJustAppeared(target)) return null;
        if (continued is not null) s_current.Remove(continued);
        else if (s_current.Count == MaxSeries) s_current.RemoveAt(0);
        s_current.Add(new(touchId, position, target, (continued?.Count ?? 0) + 1));
        return s_current[^1].Count;
    }

    /// <summary>Returns whether a control still ignores touches, because it has only just appeared.</summary>
    public static bool HasJustAppeared(SceneObject? control)
    {
        if (control is not { IsInUI: true }) return false;
        // While a list scrolls, it shows new entries all the time.
        var shown = control.InParents<ScrollRect>()?.Object ?? control;
        return Clock.UnscaledTime < shown.ActivationTime + ReactionTime;
    }

    /// <summary>
    /// Prolongs the series of taps when a finger is lifted. If it has moved away, it scrolls or drags, so the next tap
    /// begins a new series.
    /// </summary>
    /// <remarks>
    /// Does not prolong the series while the finger rests on the screen, because the player may tap beside it with
    /// other fingers.
    /// </remarks>
    internal static void Follow(int touchId, Vector2 position, bool isLifted)
    {
        for (int i = 0; i < s_current.Count; i++)
        {
            if (!s_current[i].IsMadeBy(touchId)) continue;
            if (s_current[i].IsNear(position)) s_current[i].Follow(isLifted);
            else s_current.RemoveAt(i);
            return;
        }
    }

    /// <summary>
    /// Returns the control at a screen position, in the UI or in the world, or null if there is none.
    /// </summary>
    internal static SceneObject? Find(Vector2 position) => FindInWorld?.Invoke(position) ?? FindInUI(position);
    internal static SceneObject? FindInUI(Vector2 position) => Events.ControlAbove(EventSystem.FindFirst(position));
}
