using Kestry.Analytics;
using Kestry.Configurations;
using Kestry.KestryNetwork;
using Kestry.Launch;
using Kestry.Ntp;
using Kestry.Platforms;
using Kestry.Saving;
using Kestry.UserData;

namespace Kestry.Tests.Network;

public sealed class InstallRecordTests : IDisposable
{
    private readonly TestContent _content = new();
    private readonly Play _play = new();
    private RecordingTelemetryService _diary = new();
    private DateTime _now = new(2031, 1, 31, 12, 0, 0, DateTimeKind.Utc);

    public InstallRecordTests()
    {
        foreach (var document in (string[])["KestryNetwork", "AdvertisementHelper", "ABTest"]) _content.Write($"test/Configs/{document}.json", """{"Enabled": false}""");
        _content.Write("test/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Settings"]}""");
        _content.Write("test/Settings.asset.json", """{"type": "KestryNetworkSettings", "ProjectID": "TOY"}""");
        _content.Write("test/Network.asset.json", """{"type": "KestryNetworkInitializer"}""");
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private KestryNetworkTracking Start()
    {
        DataServerClient.IsOffline = true;
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        Clock.CalendarSource = () => _now;
        ValidatedTime.UtcTime = _now;
        TelemetryServiceManager.Add(_diary = new() { IsReady = true });
        Resources.Load<KestryNetworkInitializer>("Network")!.Initialize();
        Resources.Create<LaunchTelemetryAction>().Invoke();
        _play.StepFor(3, 0.1f);
        return KestryNetworkService.User!.UserTelemetry;
    }

    private void End()
    {
        SaveManager.Instance.Save("FirstLaunch", 0);
        _play.Restart();
    }

    private string Events => string.Join(", ", _diary.Events.Select(static line => line.Split(' ')[0]).Where(static name => !name.StartsWith("Settings.") && !name.StartsWith('(')));

    [Fact]
    public void Launches_days_and_months_are_counted_over_the_years_of_an_install()
    {
        var first = Start();
        Assert.Equal((1, 1, "2031-01-31", "2031-01-31", null), (first.TotalNbInstall, first.TotalNbLaunch, first.FirstTimeInstallDate, first.InitialInstallDate, first.ReInstallDate));
        Assert.Equal("FirstInstall, Launch", Events);
        Assert.Contains(_diary.Events, static line => line.Contains("launch_from_first_install=true"));
        Assert.Equal(("1", "TRO"), (_diary.UserProperties["TOTAL_NB_ACTIVE_DAYS"], _diary.UserProperties["LIST_APP_CURRENT"]));
        End();

        _now = _now.AddDays(2);
        var second = Start();
        Assert.Equal((1, 2, 2), (second.TotalNbInstall, second.TotalNbLaunch, second.NbDaysSinceInitialInstall));
        Assert.Equal("Launch", Events);
        Assert.Equal(("2", "2", "1", "2", "2"), (_diary.UserProperties["TOTAL_NB_ACTIVE_DAYS"], _diary.UserProperties["TOTAL_PLAYTIME_CALENDAR_MONTHS"], _diary.UserProperties["TOTAL_PLAYTIME_30DAY_MONTHS"],
            _diary.UserProperties["TOTAL_NB_SESSIONS_CURRENT_INSTALL"], _diary.UserProperties["NB_DAYS_SINCE_LAST_LOGIN"]));
        End();

        _now = _now.AddYears(-1);                            // the clock was wrong, or is
        Assert.Equal(0, Start().NbDaysSinceInitialInstall);
        Assert.Equal("0", _diary.UserProperties["NB_DAYS_SINCE_LAST_LOGIN"]);
    }

    [Fact]
    public void Who_comes_back_with_the_id_alone_has_installed_the_game_again()
    {
        Start();
        var id = KestryUserData.Instance.PrivateId;
        _play.Restart();
        Preferences.DeleteAll();
        SaveManager.Instance.ClearPlayerPrefs();
        SaveManager.Instance.Save(KestryUserData.PrivateIdKey, id);
        var again = Start();
        Assert.Equal((2, "2031-01-31"), (again.TotalNbInstall, again.ReInstallDate));
        Assert.Equal("Reinstall, Launch", Events);
    }

    [Fact]
    public void A_damaged_record_begins_anew_and_is_kept_beside()
    {
        SaveManager.Instance.Save("KestryNetwork", "{\"TotalNbLaunch\": ");
        Assert.Equal(1, Start().TotalNbLaunch);
        Assert.Equal("{\"TotalNbLaunch\": ", SaveManager.Instance.Load("KestryNetwork.Damaged", ""));
        Assert.StartsWith("{\"ProjectID\":\"TOY\",\"KestryIDCreated\":true,\"TotalNbInstall\":1,\"TotalNbLaunch\":1,\"iCloudEnabled\":false", SaveManager.Instance.Load("KestryNetwork", "")!.Replace(" ", ""));
    }

    [Fact]
    public void A_long_absence_counts_as_a_launch_and_a_minute_of_play_as_a_minute()
    {
        Start();
        App.SetWindowState(isVisible: false, isFocused: false);
        ValidatedTime.UtcTime = _now.AddMinutes(90);
        App.SetWindowState(isVisible: true, isFocused: true);
        Assert.Contains("duration_minimized=90", Assert.Single(_diary.Events, static line => line.StartsWith("ResumeLaunch")));

        Advertisements.AdvertisementHelper.StartPlaytimeTracker();
        _play.StepFor(61, 0.1f);
        Assert.Equal(1, PlayTimeTrackerEvents.PlayTimeTracking!.TotalPlaytime);
    }

    [Theory]
    [InlineData("2030-12-15", "2031-01-10", 1), InlineData("2030-12-15", "2031-01-20", 2), InlineData("2031-03-01", "2031-03-31", 1), InlineData("2031-03-01", "2031-04-01", 2)]
    [InlineData("2031-04-01", "2031-01-01", 1), InlineData("2031-01-05", "2030-12-30", 2)]                  // the clock was wrong: by years it is not waited for
    public void Thirty_days_are_a_month_also_over_the_turn_of_the_year(string begin, string today, int months)
    {
        foreach (var day in (string[])[begin, today])
        {
            Clock.CalendarSource = () => DateTime.Parse(day + "T12:00Z", null, System.Globalization.DateTimeStyles.AdjustToUniversal);
            PlayTimeTrackerEvents.Initialize();
        }
        Assert.Equal(months, PlayTimeTrackerEvents.PlayTimeTracking!.Active30DayMonths);
    }

    [Fact]
    public void It_remembers_when_other_toys_came_and_went()
    {
        string Told(string code) => $"{_diary.UserProperties[$"DATE_{code}_INSTALL_PROXY"]} {_diary.UserProperties[$"DATE_{code}_UNINSTALL_PROXY"]}";

        Start();
        Assert.Equal("NotInstalled NotInstalled", Told("BBA"));
        foreach (var (isInstalled, expected) in (ReadOnlySpan<(bool, string)>)[(true, "2031-02-01 Installed"), (true, "2031-02-01 Installed"), (false, "2031-02-01 2031-02-03"), (false, "2031-02-01 2031-02-03"), (true, "2031-02-05 2031-02-03")])
        {
            End();
            _now = _now.AddDays(1);
            Phone.Current.InstalledPackages = isInstalled ? [App.Identifier, "com.kestry.burrowbakery", "com.kestry.authenticator"] : [App.Identifier];
            var record = Start();
            Assert.Equal(expected, Told("BBA"));
            Assert.Equal(isInstalled, AppFilter.IsAppInstalled("BBA"));
            Assert.False(AppFilter.IsAppInstalled("BB"));
        }
    }
}
