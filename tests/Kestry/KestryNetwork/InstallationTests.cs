using Kestry.Analytics;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Hardware;
using Kestry.KestryNetwork;
using Kestry.Launch;
using Kestry.Ntp;
using Kestry.Platforms;
using Kestry.Saving;
using Kestry.Tests.Content.Downloads;
using Kestry.UserData;

namespace Kestry.Tests.KestryNetwork;

public sealed class InstallationTests : IDisposable
{
    private readonly TestContent _content = new();
    private readonly Play _play = new();
    private RecordingTelemetryService _telemetry = new();
    private DateTime _now = new(2031, 1, 31, 12, 0, 0, DateTimeKind.Utc);

    public InstallationTests()
    {
        foreach (var configuration in (string[])["KestryNetwork", "AdvertisementHelper", "ABTest"]) _content.Write($"test/Configs/{configuration}.json", """{"Enabled": false}""");
        _content.Write("test/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Settings"]}""");
        _content.Write("test/Settings.asset.json", """{"type": "KestryNetworkSettings", "ProjectID": "TOY"}""");
        _content.Write("test/Network.asset.json", """{"type": "KestryNetworkInitializer"}""");
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private KestryNetworkTracking Launch()
    {
        DataServerClient.IsOffline = true;
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        Clock.CalendarSource = () => _now;
        ValidatedTime.UtcTime = _now;
        TelemetryServiceManager.Add(_telemetry = new() { IsReady = true });
        Resources.Load<KestryNetworkInitializer>("Network")!.Initialize();
        Resources.Create<LaunchTelemetryAction>().Invoke();
        _play.StepFor(3, 0.1f);
        return KestryNetworkService.User!.UserTelemetry;
    }

    private void Quit()
    {
        SaveManager.Instance.Save("FirstLaunch", 0);
        _play.Restart();
    }

    private string Events
    {
        get
        {
            var names = _telemetry.Events.Select(static line => line.Split(' ')[0]);
            return string.Join(", ", names.Where(static name => !name.StartsWith("Settings.") && !name.StartsWith('(')));
        }
    }

    [Fact]
    public void Launches_days_and_months_are_counted_across_sessions()
    {
        var first = Launch();
        Assert.Equal((1, 1), (first.TotalNbInstall, first.TotalNbLaunch));
        Assert.Equal(
            ("2031-01-31", "2031-01-31", null),
            (first.FirstTimeInstallDate, first.InitialInstallDate, first.ReInstallDate));
        Assert.Equal("FirstInstall, Launch", Events);
        Assert.Contains(_telemetry.Events, static line => line.Contains("launch_from_first_install=true"));
        Assert.Equal(("1", "TRO"), (_telemetry.UserProperties["TOTAL_NB_ACTIVE_DAYS"], _telemetry.UserProperties["LIST_APP_CURRENT"]));
        Quit();

        _now = _now.AddDays(2);
        var second = Launch();
        Assert.Equal((1, 2, 2), (second.TotalNbInstall, second.TotalNbLaunch, second.NbDaysSinceInitialInstall));
        Assert.Equal("Launch", Events);
        Assert.Equal(("2", "2", "1", "2", "2"), (_telemetry.UserProperties["TOTAL_NB_ACTIVE_DAYS"], _telemetry.UserProperties["TOTAL_PLAYTIME_CALENDAR_MONTHS"], _telemetry.UserProperties["TOTAL_PLAYTIME_30DAY_MONTHS"],
            _telemetry.UserProperties["TOTAL_NB_SESSIONS_CURRENT_INSTALL"], _telemetry.UserProperties["NB_DAYS_SINCE_LAST_LOGIN"]));
        Quit();

        _now = _now.AddYears(-1);                            // the clock is set back: it was wrong before, or is now
        Assert.Equal(0, Launch().NbDaysSinceInitialInstall);
        Assert.Equal("0", _telemetry.UserProperties["NB_DAYS_SINCE_LAST_LOGIN"]);
    }

    [Fact]
    public void Restored_user_ID_without_save_data_counts_as_a_reinstallation()
    {
        Launch();
        var id = KestryUserData.Instance.PrivateId;
        _play.Restart();
        Preferences.DeleteAll();
        SaveManager.Instance.ClearPlayerPrefs();
        SaveManager.Instance.Save(KestryUserData.PrivateIdKey, id);
        var reinstalled = Launch();
        Assert.Equal((2, "2031-01-31"), (reinstalled.TotalNbInstall, reinstalled.ReInstallDate));
        Assert.Equal("Reinstall, Launch", Events);
    }

    [Fact]
    public void Damaged_data_is_reset_and_a_copy_is_kept()
    {
        SaveManager.Instance.Save("KestryNetwork", "{\"TotalNbLaunch\": ");
        Assert.Equal(1, Launch().TotalNbLaunch);
        Assert.Equal("{\"TotalNbLaunch\": ", SaveManager.Instance.Load("KestryNetwork.Damaged", ""));
        Assert.StartsWith("{\"ProjectID\":\"TOY\",\"KestryIDCreated\":true,\"TotalNbInstall\":1,\"TotalNbLaunch\":1,\"iCloudEnabled\":false", SaveManager.Instance.Load("KestryNetwork", "")!.Replace(" ", ""));
    }

    [Fact]
    public void Telemetry_reports_long_absences_and_play_time_in_minutes()
    {
        Launch();
        App.SetWindowState(isVisible: false, isFocused: false);
        ValidatedTime.UtcTime = _now.AddMinutes(90);
        App.SetWindowState(isVisible: true, isFocused: true);
        Assert.Contains("duration_minimized=90", Assert.Single(_telemetry.Events, static line => line.StartsWith("ResumeLaunch")));

        Advertisements.AdvertisementHelper.StartPlaytimeTracker();
        _play.StepFor(61, 0.1f);
        Assert.Equal(1, PlayTimeTrackerEvents.PlayTimeTracking!.TotalPlaytime);
    }

    [Fact]
    public void Telemetry_reports_every_percentage_of_battery_and_storage()
    {
        var hardware = new FakeHardware { TotalSize = 100 };
        CoreServices.Set<IHardwareService>(hardware);
        Launch();
        for (int percentage = 0; percentage <= 100; percentage++)
        {
            hardware.Level = percentage / 100f;
            hardware.AvailableFreeSpace = percentage;
            KestryNetworkTelemetry.SetHardwareInfoProperties();
            Assert.Equal($"{percentage}%", _telemetry.UserProperties["DEVICE_BATTERY_LEVEL"]);
            Assert.Equal($"{percentage}%", _telemetry.UserProperties["DEVICE_REMAINING_STORAGE"]);
        }
    }

    [Theory]
    [InlineData("2030-12-15", "2031-01-10", 1), InlineData("2030-12-15", "2031-01-20", 2), InlineData("2031-03-01", "2031-03-31", 1), InlineData("2031-03-01", "2031-04-01", 2)]
    [InlineData("2031-04-01", "2031-01-01", 1), InlineData("2031-01-05", "2030-12-30", 2)]                  // the clock was set back: an earlier year starts a new period
    public void Thirty_day_periods_are_counted_across_the_turn_of_the_year(string firstDay, string today, int months)
    {
        foreach (var day in (string[])[firstDay, today])
        {
            var noon = DateTime.Parse(day + "T12:00Z", null, System.Globalization.DateTimeStyles.AdjustToUniversal);
            Clock.CalendarSource = () => noon;
            PlayTimeTrackerEvents.Initialize();
        }
        Assert.Equal(months, PlayTimeTrackerEvents.PlayTimeTracking!.Active30DayMonths);
    }

    [Fact]
    public void Installation_dates_of_other_apps_are_remembered()
    {
        string Reported(string code) => $"{_telemetry.UserProperties[$"DATE_{code}_INSTALL_PROXY"]} {_telemetry.UserProperties[$"DATE_{code}_UNINSTALL_PROXY"]}";

        Launch();
        Assert.Equal("NotInstalled NotInstalled", Reported("BBA"));
        (bool, string)[] days =
        [
            (true, "2031-02-01 Installed"), (true, "2031-02-01 Installed"),
            (false, "2031-02-01 2031-02-03"), (false, "2031-02-01 2031-02-03"),
            (true, "2031-02-05 2031-02-03")
        ];
        foreach (var (isInstalled, expected) in days)
        {
            Quit();
            _now = _now.AddDays(1);
            Phone.Current.InstalledPackages = isInstalled ? [App.Identifier, "com.kestry.burrowbakery", "com.kestry.authenticator"] : [App.Identifier];
            var record = Launch();
            Assert.Equal(expected, Reported("BBA"));
            Assert.Equal(isInstalled, AppFilter.IsAppInstalled("BBA"));
            Assert.False(AppFilter.IsAppInstalled("BB"));
        }
    }
}
