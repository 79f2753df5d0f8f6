using System.Globalization;
using Kestry.ABTesting;
using Kestry.Analytics;
using Kestry.Authentication.Services;
using Kestry.Core;
using Kestry.Hardware;
using Kestry.Initialization;
using Kestry.KestryNetwork;
using Kestry.Localization;
using Kestry.Platforms;
using Kestry.Saving;
using Kestry.Settings.Configurations;

namespace Kestry.Launch;

/// <summary>
/// Sets the user properties for analytics, such as language, location and device, and logs the launch of the game.
/// </summary>
public sealed class LaunchTelemetryAction : ScriptableAction
{
    private const string LastLaunchKey = "DefaultDynamicUserProperties.LastLaunchDate", Unknown = "Unknown";

    private static string s_daysSinceLastLaunch = "";

    static LaunchTelemetryAction() => Statics.Resetting += static () => s_daysSinceLastLaunch = "";

    private static string Language => CoreServices.Get<ILocalizationService>()?.Locale?.ID ?? Unknown;
    private static IDisplay? Screen => CoreServices.Get<IHardwareService>()?.GetDevice<IDisplay>();

    public override void Invoke()
    {
        foreach (var (key, getValue) in (ReadOnlySpan<(string, Func<string?>)>)
        [
            ("DEVICE_LOCATION", static () => TelemetryLocationInfo.DeviceLocation),
            ("INTERNAL_DEVICE", static () => (CoreServices.Get<IAuthenticationService>()?.IsAuthenticated == true).ToString()),
            ("IS_MUSIC_ENABLED", static () => UserPreferences.MusicEnabled.ToString()),
            ("IS_VOICEOVER_ENABLED", static () => UserPreferences.VoiceoversEnabled.ToString()),
            ("LANGUAGE", static () => Language),
            ("LOCATION", static () => TelemetryLocationInfo.StoreLocation),
            ("NB_DAYS_SINCE_LAST_LOGIN", DaysSinceLastLaunch),
            ("PLATFORM", static () => "Google"),
            ("DEVICE_DISPLAY_WIDTH", static () => TextOf(Screen?.Resolution.X ?? 0)),
            ("DEVICE_DISPLAY_HEIGHT", static () => TextOf(Screen?.Resolution.Y ?? 0)),
            ("DEVICE_DISPLAY_DPI", static () => TextOf(Screen?.DensityDpi ?? 0)),
            ("DEVICE_DISPLAY_SIZE", static () => TextOf(Screen?.PhysicalSize ?? 0))
        ]) TelemetryServiceManager.SetUserProperty(key, getValue);

        PlayTimeTrackerEvents.Initialize();
        // Values that PlayTimeTrackerEvents has reported take precedence over these.
        SetPlayTimeProperty("TOTAL_PLAYTIME_MIN", static t => t.TotalPlaytime);
        SetPlayTimeProperty("TOTAL_PLAYTIME_MIN_CURRENT_INSTALL", static t => t.TotalPlaytimeCurrentInstall);
        SetPlayTimeProperty("TOTAL_PLAYTIME_CALENDAR_MONTHS", static t => t.ActiveCalendarMonths);
        SetPlayTimeProperty("TOTAL_PLAYTIME_30DAY_MONTHS", static t => t.Active30DayMonths);
        SetPlayTimeProperty("DAILY_PLAYTIME", static t => t.DailyPlayTime);
        SetPlayTimeProperty("TOTAL_NB_SESSIONS_CURRENT_INSTALL", static t => t.SessionsCurrentInstall);
        SetPlayTimeProperty("TOTAL_NB_ACTIVE_DAYS", static t => t.ActiveDays);

        TelemetryServiceManager.SetUserProperty("APP_VERSION", App.Version);
        var revision = CoreServices.Get<IApplicationService>()?.Revision;
        TelemetryServiceManager.SetUserProperty("BUILD_NUMBER", string.IsNullOrEmpty(revision) ? "dev" : revision);
        TelemetryLocationInfo.InfoChanged += TelemetryServiceManager.UpdateUserProperties;
        TelemetryLocationInfo.Initialize();
        TriggerTelemetryEvents();
    }

    private static void SetPlayTimeProperty(string key, Func<PlayTimeTracking, int> read)
    {
        TelemetryServiceManager.SetUserProperty(key, Read);

        string Read() => TextOf(PlayTimeTrackerEvents.PlayTimeTracking is { } t ? read(t) : 0);
    }

    private static void TriggerTelemetryEvents()
    {
        KestryTelemetry.StartTimedEvent("Timer.AppLaunchToHome");
        LogSetting("Language", Language);
        LogSetting("Music", OnOrOff(UserPreferences.MusicEnabled));
        LogSetting("SoundEffects", OnOrOff(UserPreferences.SoundEffectsEnabled));
        LogSetting("VoiceOvers", OnOrOff(UserPreferences.VoiceoversEnabled));
        if (KestryNetworkService.User is { } user)
        {
            user.BuildUserProperties();
            user.LogInitEvents();
        }
        if (ABTest.Configuration is not { } test) return;
        test.LaunchTelemetryWasTriggered = true;
        if (test.DetailsUpdatedEventRequired)
            KestryTelemetry.LogEvent("ABTest_DetailsUpdated", null, ignoreWhitelist: true);
    }

    private static void LogSetting(string name, string value) =>
        KestryTelemetry.LogEvent("Settings.Settings_" + name, new() { ["result"] = value });
    private static string OnOrOff(bool isOn) => isOn ? "On" : "Off";
    private static string TextOf(float number) => number.ToString(CultureInfo.InvariantCulture);

    /// <summary>
    /// Returns the days since the previous launch, and saves the date of this one. The result is kept for the whole
    /// session, because the previous date is overwritten.
    /// </summary>
    private static string DaysSinceLastLaunch()
    {
        if (s_daysSinceLastLaunch.Length > 0) return s_daysSinceLastLaunch;
        var (saved, now) = (SaveManager.Instance, Clock.UtcNow.ToLocalTime());
        bool isKnown = DateTime.TryParse(saved.Load(LastLaunchKey, ""), CultureInfo.InvariantCulture, out var last);
        int days = isKnown ? Math.Max(0, (now.Date - last.Date).Days) : 0;
        saved.Save(LastLaunchKey, now.ToString("d", CultureInfo.InvariantCulture));
        return s_daysSinceLastLaunch = TextOf(days);
    }
}
