using System.Diagnostics;

namespace Engine;

/// <summary>The time of the game. Except for <see cref="RealTime"/>, it only advances from frame to frame.</summary>
public static class Clock
{
    private static readonly long s_begin = Stopwatch.GetTimestamp();
    private static float s_worldDelta;

    /// <summary>
    /// Seconds since the last frame. <see cref="TimeScale"/> affects this value for objects in the world, but not for
    /// the UI.
    /// </summary>
    /// <remarks>
    /// Returns <see cref="UnscaledDelta"/> while the callback of a component that uses unscaled time is running.
    /// </remarks>
    public static float Delta => UsesUnscaledTime ? UnscaledDelta : s_worldDelta;

    /// <summary>
    /// Scaled seconds since the start. Unlike <see cref="Delta"/> it is the same for all callers, so timestamps can be
    /// passed between objects. The UI uses <see cref="UnscaledTime"/> instead.
    /// </summary>
    public static double Time { get; private set; }

    public static float UnscaledDelta { get; private set; }
    public static double UnscaledTime { get; private set; }

    /// <summary>Speed of the objects in the world: 1 is normal, 0 is paused, for example behind a menu.</summary>
    /// <remarks>Does not affect the UI, sounds, and objects with an <see cref="UnscaledTimeAttribute"/>.</remarks>
    public static float TimeScale { get; set => field = Math.Max(0, value); } = 1;

    /// <summary>
    /// Time of the physics simulation, which advances by <see cref="FixedDelta"/> in each of its steps.
    /// </summary>
    public static double FixedTime { get; internal set; }
    public static float FixedDelta { get; set; } = 1 / 60f;

    /// <summary>Provides <see cref="RealTime"/>, which also advances during a frame.</summary>
    /// <remarks>Tests can replace it, like <see cref="CalendarSource"/>.</remarks>
    public static Func<double> RealTimeSource { get; set; } = MeasuredTime;
    public static Func<DateTime> CalendarSource { get; set; } = SystemTime;

    public static double RealTime => RealTimeSource();
    public static DateTime UtcNow => CalendarSource();

    // ---- Scaled or unscaled ----

    /// <summary>Returns whether an object uses unscaled time, or null if the object belongs to no scene.</summary>
    internal static bool? UsesUnscaledTimeFor(object? owner) => owner switch
    {
        AudioSource => true,
        Component component => component.Object.UsesUnscaledTime,
        SceneObject sceneObject => sceneObject.UsesUnscaledTime,
        _ => null
    };

    /// <summary>True while the callback of a component that uses unscaled time is running.</summary>
    internal static bool UsesUnscaledTime { get; private set; }

    /// <summary>
    /// Selects whether <see cref="Delta"/> returns scaled or unscaled time, until the scope is disposed.
    /// </summary>
    /// <remarks>
    /// The engine creates a scope around each callback of a component, so that <see cref="Delta"/> is correct for this
    /// component. Code that calls callbacks by itself, such as a timer, has to do the same.
    /// </remarks>
    public readonly ref struct Scope : IDisposable
    {
        private readonly bool _previous = UsesUnscaledTime;

        internal Scope(bool isUnscaled) => UsesUnscaledTime = isUnscaled;
        internal Scope(Component owner) : this(owner.Object.UsesUnscaledTime) { }
        /// <param name="owner">
        /// The object that determines whether scaled or unscaled time is used. An object that belongs to no scene uses
        /// scaled time.
        /// </param>
        public Scope(object? owner) : this(UsesUnscaledTimeFor(owner) ?? false) { }
        public void Dispose() => UsesUnscaledTime = _previous;
    }

    internal static void Advance(float seconds)
    {
        UnscaledDelta = seconds;
        UnscaledTime += seconds;
        s_worldDelta = seconds * TimeScale;
        Time += s_worldDelta;
    }

    internal static void Reset()
    {
        s_worldDelta = UnscaledDelta = 0;
        Time = UnscaledTime = FixedTime = 0;
        TimeScale = 1;
        FixedDelta = 1 / 60f;
        RealTimeSource = MeasuredTime;
        CalendarSource = SystemTime;
    }

    private static double MeasuredTime() => Stopwatch.GetElapsedTime(s_begin).TotalSeconds;

#pragma warning disable RS0030 // the only place that may read the system clock
    private static DateTime SystemTime() => DateTime.UtcNow;
#pragma warning restore RS0030
}

/// <summary>A point in time, on the scaled or the unscaled clock.</summary>
internal readonly record struct Deadline(double Time, bool IsUnscaled)
{
    public static Deadline In(double seconds, bool isUnscaled) => new(Now(isUnscaled) + seconds, isUnscaled);

    public bool HasPassed => Now(IsUnscaled) >= Time;

    /// <summary>Converts the deadline to the scaled or the unscaled clock. The remaining time stays the same.</summary>
    public Deadline ToClock(bool isUnscaled) =>
        isUnscaled == IsUnscaled ? this : In(Time - Now(IsUnscaled), isUnscaled);

    private static double Now(bool isUnscaled) => isUnscaled ? Clock.UnscaledTime : Clock.Time;
}

/// <summary>Makes its object use unscaled time, so that the object keeps running while the game is paused.</summary>
/// <remarks>
/// Affects all components of the object, but not its child objects. So a view keeps running while the stage inside it
/// is paused with the game.
/// </remarks>
[AttributeUsage(AttributeTargets.Class)]
public sealed class UnscaledTimeAttribute : Attribute;
