using Kestry.Analytics;
using Kestry.Analytics.Services;
using Kestry.Configurations;
using Kestry.Saving;
using Kestry.Saving.Analytics;

namespace Kestry.Tests;

public class RecordingTelemetryService : TelemetryService
{
    public List<string> Events { get; } = [];
    public Dictionary<string, string?> UserProperties { get; } = [];
    public bool IsReady;

    public override string Name => "Recording";
    public override bool CanQueueEvents() => !IsReady;
    public override bool CanLogEvent(string eventName) => eventName != "Secret";
    public override void LogEvent(string eventName, Dictionary<string, string>? parameters) => Events.Add(eventName + string.Concat((parameters ?? []).Select(pair => $" {pair.Key}={pair.Value}")));
    public override void StartTimedEvent(string eventName, Dictionary<string, string>? parameters) => Events.Add("(" + eventName);
    public override void EndTimedEvent(string eventName, Dictionary<string, string>? parameters) => Events.Add(eventName + ")");
    public override void SetUserProperty(string key, string? value) => UserProperties[key] = value;
    public override void AddUserProperty(string key, Dictionary<string, string>? parameters) { }
    public override void AppendUserProperty(string key, Dictionary<string, string>? parameters) { }
    public override void RemoveUserProperty(string key) => UserProperties.Remove(key);
    public override void UpdateUserProperties() { }

    public void BeReady()
    {
        IsReady = true;
        LogInitEvents();
    }
}

public sealed class OtherTelemetryService : RecordingTelemetryService;

public sealed class TelemetryTests : IDisposable
{
    private readonly TestContent content = new();
    private readonly Play play = new();
    private readonly RecordingTelemetryService diary = new();

    public TelemetryTests()
    {
        Clock.RealTimeSource = static () => 0;
        Clock.CalendarSource = static () => new DateTime(2031, 5, 4, 23, 0, 0, DateTimeKind.Utc);
        Ntp.ValidatedTime.UtcTime = Clock.UtcNow;
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        DataServerClient.IsOffline = true;
    }

    public void Dispose()
    {
        play.Dispose();
        content.Dispose();
    }

    [Fact]
    public void What_happens_before_a_back_end_is_ready_waits_for_it()
    {
        TelemetryServiceManager.Add(diary);
        var shared = new Dictionary<string, string> { ["What"] = "Hat" };
        KestryTelemetry.LogEvent("Found", shared);
        shared["What"] = "Scarf";
        KestryTelemetry.LogEvent("Secret");
        KestryTelemetry.LogEvent("Menu..Tapped.");
        for (int i = 0; i < 20; i++) KestryTelemetry.LogEvent("More" + i);
        SaveManagerTelemetry.LogEvent("Saving", SavingTelemetryEventType.HashReadException);
        Assert.Empty(diary.Events);

        diary.BeReady();
        KestryTelemetry.LogEvent("Secret");
        Assert.Single(play.LogLines, static line => line.Contains("\"Secret\""));
        KestryTelemetry.LogEvent("Later");
        Assert.Equal(["Found What=Hat", "Menu.UNKNOWN.Tapped.UNKNOWN", "More0"], diary.Events.Take(3));
        Assert.Equal(["More17", "NewInstall NEW_INSTALL_DATE=04/05/2031", "DEBUG eventType=HashReadException TYPE=Saving", "Later"], diary.Events.TakeLast(4));

        Preferences.Save();
        Statics.Reset();
        var next = new RecordingTelemetryService();
        TelemetryServiceManager.Add(next);
        next.BeReady();
        Assert.Empty(next.Events);
    }

    [Theory]
    [InlineData("{}", "both"), InlineData("""{"ListOfServices": []}""", "none"), InlineData("""{"ListOfServices": ["Recording"]}""", "diary"), InlineData("""{"ListOfServices": ["OtherTelemetryService", "Unknown"]}""", "other")]
    public void The_document_says_which_back_ends_hear_of_events_all_know_the_user(string document, string who)
    {
        content.Write("a/Configs/Telemetry.json", document.Replace("{", """{"TimerCutoff": 5, """).Replace(", }", "}"));
        TelemetryServiceManager.Add(diary);
        KestryTelemetry.Initialize();
        var other = new OtherTelemetryService();
        for (int i = 0; i < 2; i++) TelemetryServiceManager.Add(other);          // its module may start again
        diary.IsReady = other.IsReady = true;
        KestryTelemetry.LogEvent("Hello");
        KestryTelemetry.SetUserProperty("language", "fr");
        Assert.Equal((who is "both" or "diary" ? 1 : 0, who is "both" or "other" ? 1 : 0), (diary.Events.Count, other.Events.Count));
        Assert.Equal(("fr", "fr", "XX"), (diary.UserProperties["LANGUAGE"], other.UserProperties["LANGUAGE"], other.UserProperties["DATA_SERVER_COUNTRY"]));
        Assert.Equal(5, KestryTelemetry.TimerCutoffThreshold);
    }

    [Fact]
    public void Screens_log_what_they_gathered_when_they_end()
    {
        diary.IsReady = true;
        TelemetryServiceManager.Add(diary);
        KestryTelemetry.StartContext(new TelemetryContext("Root", true));
        KestryTelemetry.StartContext(new TelemetryContext("Shop", true));
        Assert.Equal("Root.Shop.", KestryTelemetry.GetFullContext());
        KestryTelemetry.GetCurrentContext()!.AddEvent(new Analytics.TelemetryEvent("Looked"));
        KestryTelemetry.GetCurrentContext()!.AddEvent(new Analytics.TelemetryEvent("Bought", isUniqueEvent: true));
        KestryTelemetry.EndContext();
        KestryTelemetry.EndContext();
        KestryTelemetry.EndContext();
        Assert.Equal(["Bought"], diary.Events);
    }

    private sealed class Listener(Action<string> hear) : IEventHandler, IUserPropertyHandler
    {
        public void OnEventLogged(string name, Dictionary<string, string>? parameters, bool isWhitelisted) => hear(name);
        public void OnUserPropertyUpdated(string name, string? value) => hear($"{name}={value}");
        public void OnUserPropertyUpdated(string name, Dictionary<string, string>? parameters) => hear(name);
    }

    [Fact]
    public void Who_hears_of_an_event_may_fail_or_have_others_listen_too()
    {
        play.ExpectErrors();
        var heard = new List<string>();
        var second = new Listener(heard.Add);
        KestryTelemetry.AddEventHandler(new Listener(_ =>
        {
            KestryTelemetry.AddEventHandler(second);
            throw new InvalidOperationException("no ink");
        }));
        KestryTelemetry.LogEvent("First");
        KestryTelemetry.LogEvent("Second");
        Assert.Equal(["Second"], heard);
    }

    private sealed class ClumsyTelemetryService : RecordingTelemetryService
    {
        public override void LogEvent(string eventName, Dictionary<string, string>? parameters)
        {
            if (eventName == "Long") throw new InvalidOperationException("the page is full");
            base.LogEvent(eventName, parameters);
        }

        public override void SetUserProperty(string key, string? value)
        {
            if (key == "LONG") throw new InvalidOperationException("the page is full");
            base.SetUserProperty(key, value);
        }
    }

    [Fact]
    public void A_fact_that_a_back_end_cannot_take_costs_it_no_other()
    {
        play.ExpectErrors();
        var clumsy = new ClumsyTelemetryService();
        KestryTelemetry.SetUserProperty("long", "story");
        KestryTelemetry.SetUserProperty("hat", "straw");
        TelemetryServiceManager.Add(clumsy);
        KestryTelemetry.SetUserProperty("mood", "merry");
        Assert.Equal(("straw", "merry"), (clumsy.UserProperties["HAT"], clumsy.UserProperties["MOOD"]));
    }

    [Fact]
    public void Who_is_asked_for_a_fact_may_have_others_to_tell()
    {
        TelemetryServiceManager.Add(diary);
        KestryTelemetry.SetUserProperty("hat", static () =>
        {
            if (TelemetryServiceManager.GetUserProperty("mood") is null) KestryTelemetry.SetUserProperty("mood", static () => "merry");
            return "straw";
        });
        Assert.Equal(("straw", "merry"), (diary.UserProperties["HAT"], diary.UserProperties["MOOD"]));
    }

    [Fact]
    public void An_event_that_a_back_end_cannot_take_costs_it_none_of_those_that_waited_with_it()
    {
        play.ExpectErrors();
        var clumsy = new ClumsyTelemetryService();
        TelemetryServiceManager.Add(clumsy);
        foreach (var name in (string[])["First", "Long", "Last"]) clumsy.QueueEvent(name, null);
        clumsy.LogPendingEventAndFlush();
        Assert.Equal(["First", "Last"], clumsy.Events);
    }

    [Fact]
    public void A_fact_may_be_asked_for_each_time_and_a_text_wins_over_a_question()
    {
        int hats = 1;
        TelemetryServiceManager.Add(diary);
        KestryTelemetry.SetUserProperty("hats", () => hats.ToString());
        hats = 2;
        KestryTelemetry.SetUserProperty("mood", (string?)null);
        Assert.Equal(("2", "null"), (diary.UserProperties["HATS"], diary.UserProperties["MOOD"]));
        KestryTelemetry.SetUserProperty("HATS", "many");
        Assert.Equal("many", TelemetryServiceManager.GetUserProperty("hats"));
        TelemetryServiceManager.RemoveUserProperty("Hats");
        Assert.False(diary.UserProperties.ContainsKey("HATS"));
    }

    [Fact]
    public void A_question_that_fails_stops_nobody_who_reports_something_else()
    {
        bool isGone = false;
        TelemetryServiceManager.Add(diary);
        KestryTelemetry.SetUserProperty("hat", () => isGone ? throw new InvalidOperationException("nobody wears it") : "straw");
        isGone = true;
        KestryTelemetry.SetUserProperty("mood", "merry");
        KestryTelemetry.AddUserPropertyHandler(new Listener(static _ => { }));
        KestryTelemetry.SetUserProperty("cap", static () => throw new InvalidOperationException("lost"));
        Assert.Equal(("null", "merry", "null"), (diary.UserProperties["HAT"], diary.UserProperties["MOOD"], TelemetryServiceManager.GetUserProperty("cap")));
        Assert.Single(play.LogLines, static line => line.Contains("nobody wears it"));
    }
}
