using Kestry.Analytics;
using Kestry.Analytics.Amplitude;
using Kestry.Authentication.Services;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Platforms;
using Servers;

namespace Kestry.Tests.Online;

public sealed class AnalyticsTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _content = new();
    private readonly Sdk _sdk = new();

    public void Dispose()
    {
        _content.Dispose();
        _play.Dispose();
    }

    private void Start(string document)
    {
        _content.Write("a/Configs/Amplitude.json", document);
        DataServerClient.IsOffline = true;
        DataServerClient.PrewarmInstance();
        AmplitudeWrapper.Sdk = _sdk;
        KestryTelemetry.SetUserProperty("Place", "Beach");
        AmplitudeWrapper.Load();
    }

    [Theory]
    [InlineData("""{"Enabled": true, "TelemetryEnabled": true, "TelemetryWhitelist": ["Launch", "Tap"], "TelemetryBlacklist": ["Tap"]}""", "Launch")]
    [InlineData("""{"Enabled": true, "TelemetryEnabled": true}""", "")]
    [InlineData("""{"Enabled": true, "TelemetryWhitelist": ["Launch"]}""", "")]
    [InlineData("""{"TelemetryEnabled": true, "TelemetryWhitelist": ["Launch"]}""", "")]
    public void Only_whitelisted_events_are_sent(string document, string sent)
    {
        Start(document);
        KestryTelemetry.LogEvent("Launch");
        KestryTelemetry.LogEvent("Tap");
        KestryTelemetry.LogEvent("Other");
        Assert.Equal(sent, string.Join(' ', _sdk.Events));
        Assert.Equal(sent.Length > 0, _sdk.Properties?.GetValueOrDefault("PLACE") is "Beach" && _sdk.Events.Count > 0);
    }

    [Fact]
    public void Analytics_of_internal_devices_use_their_own_key_and_no_user_ID()
    {
        Phone.Current.InstalledPackages = [AndroidInternalAppAuthenticationService.InternalAppPackageId];
        var authentication = new AndroidInternalAppAuthenticationService();
        authentication.Refresh();
        CoreServices.Set<IAuthenticationService>(authentication);
        Start("""{"Enabled": true, "UseID": false, "ApiKey": "all", "InternalDevApiKey": "staff", "TelemetryBlacklist": null, "TrackingOptions": {"disableCity": false, "disableCarrier": "nonsense"}}""");
        Assert.Equal(("staff", null, true), (_sdk.Key, _sdk.User, _sdk.IsForChildren));
        Assert.Equal(["disableCity"], _sdk.Options!.Where(option => !option.Value).Select(option => option.Key));
    }

    [Theory, InlineData(null, 0), InlineData("nonsense", 0), InlineData("""{"InstallReferrer": "page=friends", "InstallBeginTimestampSeconds": 5}""", 2)]
    public void Install_referrer_is_requested_once_and_reported_at_each_launch(string? referrer, int expectedCount)
    {
        var events = new List<string>();
        for (int start = 0; start < 2; start++)
        {
            Preferences.Save();
            Statics.Reset();
            KestryTelemetry.AddEventHandler(new EventRecorder(events));
            if (start == 0) Phone.Current.InstallReferrer = referrer;
            new GooglePlayTelemetry().LogInstallReferrerDetails();
            _play.Step(2);
        }
        Assert.Equal(Enumerable.Repeat("InstallReferral page=friends", expectedCount), events);
    }

    [Fact]
    public void Telemetry_console_displays_events_and_sends_them_by_email()
    {
        _content.Write("a/Configs/Telemetry.json", """{"ShowConsoleWindow": true, "EmailRecipient": "qa@maker.example"}""");
        string? email = null;
        App.UrlOpener = address => email = address.AbsoluteUri;
        _content.Write("a/Prefabs/TelemetryConsole.template.json", """{"name": "Console", "components": [{"type": "TelemetryConsole"}]}""");
        _content.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": []}""");
        _content.Write("a/Modules/Analytics.asset.json", """{"type": "AnalyticsInitializer"}""");
        DataServerClient.IsOffline = true;
        Resources.Load<Kestry.Initialization.ModuleInitializer>("Modules/Analytics")!.Initialize();
        KestryTelemetry.Configuration.IsEventNameCollectionEnabled = true;
        KestryTelemetry.LogEvent("Tap", new() { ["On"] = "Gift" }, ignoreWhitelist: true);
        _play.Step(3);
        int CountGlyphIndices()
        {
            var panelRenderer = Renderer.All.First(renderer => renderer.IsOverlay && renderer.SortingOrder > 0);
            return panelRenderer.DrawnMesh!.PartEnds[^1];
        }
        int countBefore = CountGlyphIndices();
        void Press(float height) => _play.Hand.Tap(new Vector2(62 + 840, 768 - 84 - height) * 720 / 768);
        Press(289);                                          // shows the parameters of the logged event
        _play.Step(2);
        Assert.True(CountGlyphIndices() > countBefore);
        Press(40);                                           // hides the console: the next tap has no effect
        _play.Step(2);
        Press(541);
        Assert.Null(email);
        Press(40);
        _play.Step(2);
        Press(541);                                          // sends the events by email
        Assert.EndsWith("Tap%281%29%0A", email);
    }

    [Fact]
    public void Telemetry_test_panel_logs_events_and_starts_contexts()
    {
        var events = new List<string>();
        KestryTelemetry.AddEventHandler(new EventRecorder(events));
        // Opens a second window, so that the panel is not the only one.
        Advertisements.AdvertisementConsole.ToggleGUIConsole(true);
        Objects.New("Panel").Add<GuiTelemetryTest>();
        _play.Step(2);
        // The loop taps each button several times. How often depends on the height of the buttons, and therefore on the
        // font. The first button turns the logging on or off: if it is off after the first round, it is on again after
        // the second one.
        for (int round = 0; round < 2; round++)
            for (int y = 40; y < 280; y += 8) _play.Hand.Tap(new Vector2(100, Display.Main.RenderingSize.Y - y));
        Assert.Contains("GuiTelemetryTest ", events);
        // The name of a new context is a number.
        Assert.Contains(events, static line => int.TryParse(line, out _));
    }

    [Fact]
    public void Events_are_kept_until_the_server_accepts_them()
    {
        var file = Path.Combine(App.PersistentFolder, "Events.jsonl");
        var server = new EventServer(file);
        int calls = 0, status = 503;
        void StartAnalytics()
        {
            WebHosts.Serve("events.example", call =>
            {
                calls++;
                return status == 200 ? server.Answer(call) : new HostResponse(status, []);
            });
            DataServerClient.IsOffline = true;
            DataServerClient.PrewarmInstance();
            AmplitudeWrapper.Sdk = new EventSender();
            KestryTelemetry.SetUserProperty("Place", "Beach");
            AmplitudeWrapper.Load();
        }
        _content.Write("a/Configs/Amplitude.json", """{"Enabled": true, "TelemetryEnabled": true, "TelemetryWhitelist": ["Tap"], "ServerUrlOverride": "http://events.example/"}""");
        StartAnalytics();
        for (int i = 0; i < 400; i++) KestryTelemetry.LogEvent("Tap", new() { ["On"] = $"Gift{i}" });
        _play.StepFor(6);
        Assert.Equal(1, calls);
        status = 200;
        _play.StepFor(11);
        Assert.Equal(2, calls);
        var events = File.ReadAllLines(file);
        Assert.Equal(300, events.Length);
        Assert.Contains("Gift399", events[^1]);
        Assert.Contains("Beach", events[0]);                 // user properties are only sent when they have changed
        Assert.DoesNotContain(UserData.KestryUserData.Instance.PrivateId, string.Concat(events));

        KestryTelemetry.LogEvent("Tap");
        _play.StepFor(6);
        KestryTelemetry.SetUserProperty("Place", "Town");
        KestryTelemetry.LogEvent("Tap");
        _play.StepFor(6);
        var lines = File.ReadAllLines(file);
        Assert.Equal((4, false, true), (calls, lines[^2].Contains("PLACE"), lines[^1].Contains("Town")));

        var savedFile = Path.Combine(App.PersistentFolder, "Events.json");
        Assert.False(File.Exists(savedFile));                     // nothing is saved while the server accepts events
        KestryTelemetry.LogEvent("Tap", new() { ["On"] = "TheWayOut" });
        _play.Restart();
        StartAnalytics();
        status = 503;
        KestryTelemetry.LogEvent("Tap", new() { ["On"] = "Tunnel" });
        _play.StepFor(6);
        _play.Crash();
        status = 200;
        for (int start = 0; start < 2; start++)
        {
            StartAnalytics();
            _play.StepFor(11);
            _play.Restart();
        }
        var all = File.ReadAllLines(file);
        Assert.Equal((1, 1, false), (CountEvents("TheWayOut"), CountEvents("Tunnel"), File.Exists(savedFile)));

        int CountEvents(string name) => all.Count(line => line.Contains(name));
    }

    private sealed class EventRecorder(List<string> events) : IEventHandler
    {
        public void OnEventLogged(string name, Dictionary<string, string>? parameters, bool isWhitelisted) =>
            events.Add($"{name} {parameters?.GetValueOrDefault("InstallReferrer")}");
    }

    private sealed class Sdk : IAmplitudeSdk
    {
        public List<string> Events { get; } = [];
        public Dictionary<string, object>? Properties { get; private set; }
        public IReadOnlyDictionary<string, bool>? Options { get; private set; }
        public string? Key { get; private set; }
        public string? User { get; private set; }
        public bool IsForChildren { get; private set; }

        public void SetTrackingOptions(IReadOnlyDictionary<string, bool> options) => Options = options;
        public void EnableCoppaControl() => IsForChildren = true;
        public void TrackSessionEvents(bool isEnabled) { }
        public void Initialize(string apiKey, string? userId) => (Key, User) = (apiKey, userId);
        public void SetServerUrl(string url) { }
        public void SetLogging(bool isEnabled) { }
        public void SetOnceUserProperty(string name, string value) { }
        public void AddUserProperty(string name, int value) { }
        public void AddUserProperty(string name, Dictionary<string, object> values) { }
        public void AppendUserProperty(string name, Dictionary<string, object> values) { }
        public void SetUserProperties(Dictionary<string, object> properties) => Properties = properties;
        public void LogEvent(string name, Dictionary<string, object>? parameters) => Events.Add(name);
    }
}
