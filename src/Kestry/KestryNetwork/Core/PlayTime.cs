using System.Globalization;
using Kestry.Analytics;
using Kestry.Saving;
using Kestry.Utilities;

namespace Kestry.KestryNetwork;

/// <summary>Saved play time statistics.</summary>
/// <remarks>The names and the order of the properties are part of the save format.</remarks>
public sealed class PlayTimeTracking
{
    // In minutes.
    public int TotalPlaytime { get; set; }
    public int TotalPlaytimeCurrentInstall { get; set; }
    /// <summary>Always 0, and only kept for the save format.</summary>
    /// <remarks>Telemetry reports <see cref="TotalPlaytime"/> divided by <see cref="ActiveDays"/>.</remarks>
    public int DailyPlayTime { get; set; }
    public int ActiveDays { get; set; } = 1;
    public int ActiveCalendarMonths { get; set; } = 1;
    public int Active30DayMonths { get; set; } = 1;
    public int SessionsCurrentInstall { get; set; } = 1;
}

/// <summary>Counts days, months and sessions at each launch, and minutes while the game is played.</summary>
public static class PlayTimeTrackerEvents
{
    private const string Key = "PlayTimeTrackingTelemetry", LastLaunchKey = "LastLaunchDateTracker", PeriodStartKey = "Last30DayPeriodStartTracker";

    static PlayTimeTrackerEvents() => Statics.Resetting += static () => PlayTimeTracking = null;

    /// <summary>Null until <see cref="Initialize"/> was called.</summary>
    public static PlayTimeTracking? PlayTimeTracking { get; private set; }

    private static DateTime Today => Clock.UtcNow.ToLocalTime().Date;

    public static void Initialize()
    {
        var t = PlayTimeTracking = JsonStorage.Load<PlayTimeTracking>(Key) ?? FromEarlierVersion();
        var (saved, today, lastLaunch) = (SaveManager.Instance, Today, Read(LastLaunchKey));
        if (lastLaunch is { } day && day != today)
        {
            t.ActiveDays++;
            if (day.Month != today.Month || day.Year != today.Year) t.ActiveCalendarMonths++;
        }
        SaveToday(LastLaunchKey);
        var periodStart = Read(PeriodStartKey);
        if (periodStart is null) SaveToday(PeriodStartKey);
        // If the period starts in a future year, the clock was wrong.
        else if ((today - periodStart.Value).Days > 30 || today.Year < periodStart.Value.Year)
        {
            t.Active30DayMonths++;
            SaveToday(PeriodStartKey);
        }
        t.ActiveDays = Math.Max(1, t.ActiveDays);
        t.ActiveCalendarMonths = Math.Max(1, t.ActiveCalendarMonths);
        t.Active30DayMonths = Math.Max(1, t.Active30DayMonths);
        if (saved.IsFirstLaunch) (t.TotalPlaytimeCurrentInstall, t.SessionsCurrentInstall) = (0, 1);
        else t.SessionsCurrentInstall++;
        ReportAndSave(new()
        {
            ["TOTAL_PLAYTIME_MIN_CURRENT_INSTALL"] = t.TotalPlaytimeCurrentInstall, ["DAILY_PLAYTIME"] = DailyPlaytime(t), ["TOTAL_NB_SESSIONS_CURRENT_INSTALL"] = t.SessionsCurrentInstall,
            ["TOTAL_NB_ACTIVE_DAYS"] = t.ActiveDays, ["TOTAL_PLAYTIME_CALENDAR_MONTHS"] = t.ActiveCalendarMonths, ["TOTAL_PLAYTIME_30DAY_MONTHS"] = t.Active30DayMonths
        });
    }

    /// <summary>Adds a minute of play time. Called once a minute.</summary>
    public static void UpdatePlayTimeTelemetry()
    {
        if (PlayTimeTracking is not { } t)
        {
            Log.Error("PlayTimeTracking not initialized from Initialization.Launch");
            return;
        }
        t.TotalPlaytime++;
        t.TotalPlaytimeCurrentInstall++;
        ReportAndSave(new() { ["TOTAL_PLAYTIME_MIN"] = t.TotalPlaytime, ["TOTAL_PLAYTIME_MIN_CURRENT_INSTALL"] = t.TotalPlaytimeCurrentInstall, ["DAILY_PLAYTIME"] = DailyPlaytime(t) });
    }

    private static int DailyPlaytime(PlayTimeTracking t) => t.ActiveDays == 0 ? 0 : t.TotalPlaytime / t.ActiveDays;

    private static PlayTimeTracking FromEarlierVersion()
    {
        var saved = SaveManager.Instance;
        return new()
        {
            ActiveDays = saved.Load("ActiveDays", 1), TotalPlaytime = saved.Load("TotalPlayTime", 0), TotalPlaytimeCurrentInstall = saved.Load("TotalPlayTimeCurrentInstall", 0),
            SessionsCurrentInstall = saved.Load("SessionsCurrentInstall", 1)
        };
    }

    private static void ReportAndSave(Hashtable properties)
    {
        KestryTelemetry.SetUserProperties(properties);
        JsonStorage.Save(Key, PlayTimeTracking!);
    }

    private static DateTime? Read(string key)
    {
        var text = SaveManager.Instance.Load(key, "");
        return DateTime.TryParse(text, CultureInfo.InvariantCulture, out var date) ? date.Date : null;
    }

    private static void SaveToday(string key) =>
        SaveManager.Instance.Save(key, Today.ToString("G", CultureInfo.InvariantCulture));
}

/// <summary>Counts the minutes while the app runs, even while the game is paused.</summary>
/// <param name="seconds">Time between two counts. Each count adds a minute, so this has to be 60.</param>
public sealed class PlayTimeTracker(float seconds)
{
    private readonly Timer _timer = new(seconds, useUnscaledTime: true);

    public void StartTimer()
    {
        if (_timer.IsStarted) return;
        UpdateRunner.UpdateCallback += _timer.Update;
        _timer.OnDone = OnMinute;
        _timer.Start();
    }

    public void StopTimer()
    {
        UpdateRunner.UpdateCallback -= _timer.Update;
        _timer.OnDone = null;
        _timer.Stop();
    }

    private void OnMinute()
    {
        StopTimer();
        PlayTimeTrackerEvents.UpdatePlayTimeTelemetry();
        StartTimer();
    }
}
