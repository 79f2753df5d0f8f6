using Kestry.Extensions;
using Kestry.Ntp;

namespace Kestry.Timing;

/// <summary>What time it is: in figures, by the device's clock, or as a date that the time server has confirmed.</summary>
public static class Timestamp
{
    /// <summary>In whole seconds.</summary>
    public static double GetUnixTimestamp() => Clock.UtcNow.ToUnixTime();
    /// <summary>The same, in spite of its name.</summary>
    public static double GetUnixTimestampUnTruncated() => GetUnixTimestamp();
    public static double GetUnixTimestampMilliseconds() => Clock.UtcNow.ToUnixTimeMilliseconds();

    public static DateTime GetUTCDateTime() => ValidatedTime.UtcTime;
    public static DateTime GetDateTime() => ValidatedTime.UtcTime.Date;
}
