using System.Diagnostics;

namespace Engine;

/// <summary>
/// The time of the program. It moves only when a frame does, but for the real time. The world's may be slow or stand still, as under a menu; what lies on
/// a screen, what is heard, and what <see cref="UnscaledTimeAttribute">leads on</see> does not follow that.
/// </summary>
public static class Clock
{
    private static readonly long begin = Stopwatch.GetTimestamp();
    private static float worldDelta;

    /// <summary>Seconds since the last frame for whoever is at work: the world's in a step of one of its things, and <see cref="UnscaledDelta"/> in one of a screen's.</summary>
    public static float Delta => UsesUnscaledTime ? UnscaledDelta : worldDelta;

    /// <summary>Seconds of the world since the start. Moments are handed about, so this is the same for all; a screen notes <see cref="UnscaledTime"/>.</summary>
    public static double Time { get; private set; }

    public static float UnscaledDelta { get; private set; }
    public static double UnscaledTime { get; private set; }

    /// <summary>How fast the world's time goes by.</summary>
    public static float TimeScale { get; set => field = Math.Max(0, value); } = 1;

    /// <summary>The physics' own time and step.</summary>
    public static double FixedTime { get; internal set; }
    public static float FixedDelta { get; set; } = 1 / 60f;

    /// <summary>Goes on while a frame is under way. Can be replaced, as can the calendar.</summary>
    public static Func<double> RealTimeSource { get; set; } = MeasuredTime;
    public static Func<DateTime> CalendarSource { get; set; } = SystemTime;

    public static double RealTime => RealTimeSource();
    public static DateTime UtcNow => CalendarSource();

    // ---- Whose time it is ----

    /// <summary>Null for who is no part of any scene.</summary>
    internal static bool? UsesUnscaledTimeFor(object? whose) => whose switch
    {
        AudioSource => true,
        Component part => part.Object.UsesUnscaledTime,
        SceneObject thing => thing.UsesUnscaledTime,
        _ => null
    };

    /// <summary>Whoever is at work lives on real time.</summary>
    internal static bool UsesUnscaledTime { get; private set; }

    /// <summary>Somebody is at work until this ends, as each component is in its steps. Whoever calls others from elsewhere, such as a timer its owner, gives them their turn.</summary>
    public readonly ref struct Scope : IDisposable
    {
        private readonly bool before = UsesUnscaledTime;

        internal Scope(bool isReal) => UsesUnscaledTime = isReal;
        internal Scope(Component whose) : this(whose.Object.UsesUnscaledTime) { }
        /// <param name="whose">Who is no part of any scene is taken for one of the world.</param>
        public Scope(object? whose) : this(UsesUnscaledTimeFor(whose) ?? false) { }
        public void Dispose() => UsesUnscaledTime = before;
    }

    internal static void Advance(float seconds)
    {
        UnscaledDelta = seconds;
        UnscaledTime += seconds;
        worldDelta = seconds * TimeScale;
        Time += worldDelta;
    }

    internal static void Reset()
    {
        worldDelta = UnscaledDelta = 0;
        Time = UnscaledTime = FixedTime = 0;
        TimeScale = 1;
        FixedDelta = 1 / 60f;
        RealTimeSource = MeasuredTime;
        CalendarSource = SystemTime;
    }

    private static double MeasuredTime() => Stopwatch.GetElapsedTime(begin).TotalSeconds;

#pragma warning disable RS0030 // the one place that asks the system
    private static DateTime SystemTime() => DateTime.UtcNow;
#pragma warning restore RS0030
}

/// <summary>A moment to come, on the time of whoever waits for it.</summary>
internal readonly record struct Deadline(double Time, bool IsUnscaled)
{
    public static Deadline In(double seconds, bool isReal) => new(Now(isReal) + seconds, isReal);

    public bool HasPassed => Now(IsUnscaled) >= Time;

    /// <summary>Whoever waits may live on the other time by now.</summary>
    public Deadline ToClock(bool isReal) => isReal == IsUnscaled ? this : In(Time - Now(IsUnscaled), isReal);

    private static double Now(bool isReal) => isReal ? Clock.UnscaledTime : Clock.Time;
}

/// <summary>
/// The flow, a screen's root, a service: they go on while the world stands still, wherever they stand, and with them all components of the same object.
/// What hangs below it goes by itself: it may be a whole place.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class UnscaledTimeAttribute : Attribute;
