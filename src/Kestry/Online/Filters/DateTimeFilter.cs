using System.Globalization;

namespace Kestry.Configurations;

/// <summary>Between two moments, both in UTC.</summary>
public sealed class DateTimeFilter : ConfigurationFilter
{
    private const string StartKey = "StartTime", EndKey = "EndTime", Format = "MM/dd/yyyy HH:mm:ss";

    protected override bool AreRequirementsMet(Hashtable entry)
    {
        var now = Clock.UtcNow;
        var (start, end) = (At(StartKey), At(EndKey));
        return start <= now && end >= now;

        DateTime At(string key) => entry.ContainsKey(key) ? ParseDateTime(entry[key] as string, now) : now;
    }

    public static DateTime ParseDateTime(string? text, DateTime now)
    {
        if (DateTime.TryParseExact(text, Format, CultureInfo.InvariantCulture, DateTimeStyles.AssumeUniversal | DateTimeStyles.AdjustToUniversal, out var time)) return time;
        Log.WarnOnce($"{nameof(DateTimeFilter)}: \"{text}\" has not the form \"{Format}\", and counts as now");
        return now;
    }
}
