using System.Globalization;

namespace Kestry.Configurations;

/// <summary>A filter whose settings apply during a period of time. Start and end are in UTC.</summary>
public sealed class DateTimeFilter : ConfigurationFilter
{
    private const string StartKey = "StartTime", EndKey = "EndTime", Format = "MM/dd/yyyy HH:mm:ss";

    protected override bool AreRequirementsMet(Hashtable entry)
    {
        var now = Clock.UtcNow;
        var (start, end) = (ReadTime(StartKey), ReadTime(EndKey));
        return start <= now && end >= now;

        DateTime ReadTime(string key) => entry.ContainsKey(key) ? ParseDateTime(entry[key] as string, now) : now;
    }

    public static DateTime ParseDateTime(string? text, DateTime now)
    {
        const DateTimeStyles styles = DateTimeStyles.AssumeUniversal | DateTimeStyles.AdjustToUniversal;
        if (DateTime.TryParseExact(text, Format, CultureInfo.InvariantCulture, styles, out var time)) return time;
        Log.WarnOnce($"{nameof(DateTimeFilter)}: \"{text}\" does not have the format \"{Format}\"; the current time is used");
        return now;
    }
}
