using System.Diagnostics;

namespace Engine;

/// <summary>The time of the game. It moves only when a frame does, but for the real time.</summary>
public static class Clock
{
    private static readonly long begin = Stopwatch.GetTimestamp();

    /// <summary>Seconds since the last frame and since the start, at the speed of <see cref="TimeScale"/>.</summary>
    public static float Delta { get; private set; }
    public static double Time { get; private set; }

    public static float UnscaledDelta { get; private set; }
    public static double UnscaledTime { get; private set; }

    public static float TimeScale { get; set => field = Math.Max(0, value); } = 1;

    /// <summary>The physics' own time and step.</summary>
    public static double FixedTime { get; internal set; }
    public static float FixedDelta { get; set; } = 1 / 60f;

    /// <summary>Goes on while a frame is under way. Can be replaced, as can the calendar.</summary>
    public static Func<double> RealTimeSource { get; set; } = MeasuredTime;
    public static Func<DateTime> CalendarSource { get; set; } = SystemTime;

    public static double RealTime => RealTimeSource();
    public static DateTime UtcNow => CalendarSource();

    internal static void Advance(float seconds)
    {
        UnscaledDelta = seconds;
        UnscaledTime += seconds;
        Delta = seconds * TimeScale;
        Time += Delta;
    }

    internal static void Reset()
    {
        Delta = UnscaledDelta = 0;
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
