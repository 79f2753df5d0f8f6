using Kestry.Extensions;
using Kestry.Ntp;

namespace Kestry.Timing;

/// <summary>
/// The current time: as a Unix timestamp of the device's clock, or as a date that a time server has confirmed.
/// </summary>
public static class Timestamp
{
    /// <summary>In whole seconds.</summary>
    public static double GetUnixTimestamp() => Clock.UtcNow.ToUnixTime();
    /// <summary>Returns whole seconds, despite its name.</summary>
    public static double GetUnixTimestampUnTruncated() => GetUnixTimestamp();
    public static double GetUnixTimestampMilliseconds() => Clock.UtcNow.ToUnixTimeMilliseconds();

    public static DateTime GetUTCDateTime() => ValidatedTime.UtcTime;
    public static DateTime GetDateTime() => ValidatedTime.UtcTime.Date;
}
