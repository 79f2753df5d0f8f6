using Kestry.Analytics;
using Kestry.Analytics.Services;
using Kestry.Configurations;
using Kestry.Saving;
using Kestry.Saving.Analytics;

namespace Kestry.Tests;

public class RecordingTelemetryService : TelemetryService
{
    public bool IsReady;

    public List<string> Events { get; } = [];
    public Dictionary<string, string?> UserProperties { get; } = [];

    public override string Name => "Recording";
    public override bool CanQueueEvents() => !IsReady;
    public override bool CanLogEvent(string eventName) => eventName != "Secret";

    public override void LogEvent(string eventName, Dictionary<string, string>? parameters)
    {
        var texts = (parameters ?? []).Select(pair => $" {pair.Key}={pair.Value}");
        Events.Add(eventName + string.Concat(texts));
    }

    public override void StartTimedEvent(string eventName, Dictionary<string, string>? parameters) =>
        Events.Add("(" + eventName);

    public override void EndTimedEvent(string eventName, Dictionary<string, string>? parameters) =>
        Events.Add(eventName + ")");

    public override void SetUserProperty(string key, string? value) => UserProperties[key] = value;
    public override void AddUserProperty(string key, Dictionary<string, string>? parameters) { }
    public override void AppendUserProperty(string key, Dictionary<string, string>? parameters) { }
    public override void RemoveUserProperty(string key) => UserProperties.Remove(key);
    public override void UpdateUserProperties() { }

    public void SetReady()
    {
        IsReady = true;
        LogInitEvents();
    }
}

public sealed class OtherTelemetryService : RecordingTelemetryService;

public sealed class TelemetryTests : IDisposable
{
    private readonly TestContent _content = new();
    private readonly Play _play = new();
    private readonly RecordingTelemetryService _recorder = new();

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
        _play.Dispose();
        _content.Dispose();
    }

    [Fact]
    public void Events_are_queued_until_the_service_is_ready()
    {
        TelemetryServiceManager.Add(_recorder);
        var shared = new Dictionary<string, string> { ["What"] = "Hat" };
        KestryTelemetry.LogEvent("Found", shared);
        shared["What"] = "Scarf";
        KestryTelemetry.LogEvent("Secret");
        KestryTelemetry.LogEvent("Menu..Tapped.");
        for (int i = 0; i < 20; i++) KestryTelemetry.LogEvent("More" + i);
        SaveManagerTelemetry.LogEvent("Saving", SavingTelemetryEventType.HashReadException);
        Assert.Empty(_recorder.Events);

        _recorder.SetReady();
        KestryTelemetry.LogEvent("Secret");
        Assert.Single(_play.LogLines, static line => line.Contains("\"Secret\""));
        KestryTelemetry.LogEvent("Later");
        Assert.Equal(["Found What=Hat", "Menu.UNKNOWN.Tapped.UNKNOWN", "More0"], _recorder.Events.Take(3));
        Assert.Equal(["More17", "NewInstall NEW_INSTALL_DATE=04/05/2031", "DEBUG eventType=HashReadException TYPE=Saving", "Later"], _recorder.Events.TakeLast(4));

        Preferences.Save();
        Statics.Reset();
        var next = new RecordingTelemetryService();
        TelemetryServiceManager.Add(next);
        next.SetReady();
        Assert.Empty(next.Events);
    }

    [Fact]
    public void Disabled_service_sends_no_events_that_were_queued_at_launch()
    {
        TelemetryServiceManager.Add(_recorder);
        KestryTelemetry.LogEvent("Found");
        _recorder.IsEnabled = false;
        _recorder.SetReady();
        KestryTelemetry.LogEvent("Later");
        Assert.Empty(_recorder.Events);
    }

    [Theory]
    [InlineData("{}", "both"), InlineData("""{"ListOfServices": []}""", "none"), InlineData("""{"ListOfServices": ["Recording"]}""", "recorder"), InlineData("""{"ListOfServices": ["OtherTelemetryService", "Unknown"]}""", "other")]
    public void Configuration_selects_the_services_that_receive_events(string document, string receivers)
    {
        _content.Write("a/Configs/Telemetry.json", document.Replace("{", """{"TimerCutoff": 5, """).Replace(", }", "}"));
        TelemetryServiceManager.Add(_recorder);
        KestryTelemetry.Initialize();
        var other = new OtherTelemetryService();
        for (int i = 0; i < 2; i++) TelemetryServiceManager.Add(other);          // a module can be initialized again
        _recorder.IsReady = other.IsReady = true;
        KestryTelemetry.LogEvent("Hello");
        KestryTelemetry.SetUserProperty("language", "fr");
        int expectedRecords = receivers is "both" or "recorder" ? 1 : 0;
        int expectedOthers = receivers is "both" or "other" ? 1 : 0;
        Assert.Equal((expectedRecords, expectedOthers), (_recorder.Events.Count, other.Events.Count));
        Assert.Equal(("fr", "fr", "XX"), (_recorder.UserProperties["LANGUAGE"], other.UserProperties["LANGUAGE"], other.UserProperties["DATA_SERVER_COUNTRY"]));
        Assert.Equal(5, KestryTelemetry.TimerCutoffThreshold);
    }

    [Fact]
    public void Unique_event_replaces_the_earlier_events_of_its_telemetry_context()
    {
        _recorder.IsReady = true;
        TelemetryServiceManager.Add(_recorder);
        KestryTelemetry.StartContext(new TelemetryContext("Root", true));
        KestryTelemetry.StartContext(new TelemetryContext("Shop", true));
        Assert.Equal("Root.Shop.", KestryTelemetry.GetFullContext());
        KestryTelemetry.GetCurrentContext()!.AddEvent(new Analytics.TelemetryEvent("Looked"));
        KestryTelemetry.GetCurrentContext()!.AddEvent(new Analytics.TelemetryEvent("Bought", isUniqueEvent: true));
        KestryTelemetry.EndContext();
        KestryTelemetry.EndContext();
        KestryTelemetry.EndContext();
        Assert.Equal(["Bought"], _recorder.Events);
    }

    private sealed class RecordingHandler(Action<string> record) : IEventHandler, IUserPropertyHandler
    {
        public void OnEventLogged(string name, Dictionary<string, string>? parameters, bool isWhitelisted) =>
            record(name);

        public void OnUserPropertyUpdated(string name, string? value) => record($"{name}={value}");
        public void OnUserPropertyUpdated(string name, Dictionary<string, string>? parameters) => record(name);
    }

    [Fact]
    public void Event_handler_can_add_another_handler_before_it_throws_an_exception()
    {
        _play.ExpectErrors();
        var events = new List<string>();
        var second = new RecordingHandler(events.Add);
        KestryTelemetry.AddEventHandler(new RecordingHandler(_ =>
        {
            KestryTelemetry.AddEventHandler(second);
            throw new InvalidOperationException("on purpose");
        }));
        KestryTelemetry.LogEvent("First");
        KestryTelemetry.LogEvent("Second");
        Assert.Equal(["Second"], events);
    }

    private sealed class FailingTelemetryService : RecordingTelemetryService
    {
        public override void LogEvent(string eventName, Dictionary<string, string>? parameters)
        {
            if (eventName == "Long") throw new InvalidOperationException("on purpose");
            base.LogEvent(eventName, parameters);
        }

        public override void SetUserProperty(string key, string? value)
        {
            if (key == "LONG") throw new InvalidOperationException("on purpose");
            base.SetUserProperty(key, value);
        }
    }

    [Fact]
    public void User_property_that_a_service_fails_to_set_does_not_affect_others()
    {
        _play.ExpectErrors();
        var failing = new FailingTelemetryService();
        KestryTelemetry.SetUserProperty("long", "story");
        KestryTelemetry.SetUserProperty("hat", "straw");
        TelemetryServiceManager.Add(failing);
        KestryTelemetry.SetUserProperty("mood", "merry");
        Assert.Equal(("straw", "merry"), (failing.UserProperties["HAT"], failing.UserProperties["MOOD"]));
    }

    [Fact]
    public void User_property_callback_can_set_another_property()
    {
        TelemetryServiceManager.Add(_recorder);
        KestryTelemetry.SetUserProperty("hat", static () =>
        {
            if (TelemetryServiceManager.GetUserProperty("mood") is null) KestryTelemetry.SetUserProperty("mood", static () => "merry");
            return "straw";
        });
        Assert.Equal(("straw", "merry"), (_recorder.UserProperties["HAT"], _recorder.UserProperties["MOOD"]));
    }

    [Fact]
    public void Event_that_a_service_fails_to_log_does_not_affect_other_queued_events()
    {
        _play.ExpectErrors();
        var failing = new FailingTelemetryService();
        TelemetryServiceManager.Add(failing);
        foreach (var name in (string[])["First", "Long", "Last"]) failing.QueueEvent(name, null);
        failing.LogPendingEventAndFlush();
        Assert.Equal(["First", "Last"], failing.Events);
    }

    [Fact]
    public void User_property_string_takes_precedence_over_a_callback()
    {
        int hats = 1;
        TelemetryServiceManager.Add(_recorder);
        KestryTelemetry.SetUserProperty("hats", () => hats.ToString());
        hats = 2;
        KestryTelemetry.SetUserProperty("mood", (string?)null);
        Assert.Equal(("2", "null"), (_recorder.UserProperties["HATS"], _recorder.UserProperties["MOOD"]));
        KestryTelemetry.SetUserProperty("HATS", "many");
        Assert.Equal("many", TelemetryServiceManager.GetUserProperty("hats"));
        TelemetryServiceManager.RemoveUserProperty("Hats");
        Assert.False(_recorder.UserProperties.ContainsKey("HATS"));
    }

    [Fact]
    public void Exception_in_a_user_property_callback_is_logged_and_sends_null()
    {
        bool isHatLost = false;
        TelemetryServiceManager.Add(_recorder);
        KestryTelemetry.SetUserProperty("hat", () => isHatLost ? throw new InvalidOperationException("the hat is lost") : "straw");
        isHatLost = true;
        KestryTelemetry.SetUserProperty("mood", "merry");
        KestryTelemetry.AddUserPropertyHandler(new RecordingHandler(static _ => { }));
        KestryTelemetry.SetUserProperty("cap", static () => throw new InvalidOperationException("on purpose"));
        Assert.Equal(
            ("null", "merry", "null"),
            (_recorder.UserProperties["HAT"], _recorder.UserProperties["MOOD"], TelemetryServiceManager.GetUserProperty("cap")));
        Assert.Single(_play.LogLines, static line => line.Contains("the hat is lost"));
    }
}
