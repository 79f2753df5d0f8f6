namespace Kestry.Extensions;

public static class DateTimeExtensions
{
    private static readonly DateTime s_epoch = DateTime.UnixEpoch;

    public static DateTime FromUnixTimeInSeconds(double seconds) => s_epoch.AddSeconds(seconds);
    public static DateTime FromUnixTimeInMilliseconds(double milliseconds) => s_epoch.AddMilliseconds(milliseconds);

    /// <summary>Returns the whole seconds since the start of 1970. Local times are not converted to UTC.</summary>
    public static long ToUnixTime(this DateTime dateTime) => (dateTime.Ticks - s_epoch.Ticks) / TimeSpan.TicksPerSecond;
    public static long ToUnixTimeMilliseconds(this DateTime dateTime) =>
        (dateTime.Ticks - s_epoch.Ticks) / TimeSpan.TicksPerMillisecond;
}

/// <remarks>Not used by this app.</remarks>
public static class TimeSpanExtensions
{
    private const float DaysPerMonth = 30.436875f;

    public static int GetTotalMonths(this TimeSpan timeSpan) => (int)(timeSpan.TotalDays / DaysPerMonth);
}
