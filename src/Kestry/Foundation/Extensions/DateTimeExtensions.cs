namespace Kestry.Extensions;

public static class DateTimeExtensions
{
    private static readonly DateTime s_epoch = DateTime.UnixEpoch;

    public static DateTime FromUnixTimeInSeconds(double seconds) => s_epoch.AddSeconds(seconds);
    public static DateTime FromUnixTimeInMilliseconds(double milliseconds) => s_epoch.AddMilliseconds(milliseconds);

    /// <summary>Whole seconds; a local time is taken as it stands.</summary>
    public static long ToUnixTime(this DateTime dateTime) => (dateTime.Ticks - s_epoch.Ticks) / TimeSpan.TicksPerSecond;
    public static long ToUnixTimeMilliseconds(this DateTime dateTime) => (dateTime.Ticks - s_epoch.Ticks) / TimeSpan.TicksPerMillisecond;
}

/// <remarks>Nobody in this program uses it.</remarks>
public static class TimeSpanExtensions
{
    private const float DaysPerMonth = 30.436875f;

    public static int GetTotalMonths(this TimeSpan timeSpan) => (int)(timeSpan.TotalDays / DaysPerMonth);
}
