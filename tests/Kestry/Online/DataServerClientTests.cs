using Kestry.Authentication.Services;
using Kestry.Configurations;
using Kestry.Configurations.Initialization;
using Kestry.Core;
using Kestry.Hardware;
using Kestry.Initialization;
using Kestry.Legal;
using Kestry.Networking;
using Kestry.Saving;
using Kestry.Serialization.Json;
using PayloadChange = System.Func<string, object?>;
using ResponseChange = System.Func<Engine.HostResponse, Engine.HostResponse?>;

namespace Kestry.Tests;

public sealed class LampConfiguration : FilterableConfiguration
{
    public int Power { get; private set; }
    public string Color { get; private set; } = "warm";

    public override string Key => "Lamp";

    protected override void LoadFromJsonFile(JsonFile document)
    {
        Power = document.Read("Power", 0);
        Color = document.Read("Color", "warm")!;
    }
}

public sealed class BellConfiguration : FilterableConfiguration
{
    private static readonly Dictionary<string, int> s_tones = new() { ["high"] = 880, ["low"] = 220 };

    public int Tone { get; private set; } = 440;

    public override string Key => "Bell";

    protected override void LoadFromJsonFile(JsonFile document) => Tone = s_tones[document.Read("Tone", "high")!];
}

public sealed class DataServerClientTests : IDisposable
{
    public static readonly TheoryData<string, PayloadChange?, ResponseChange?> InvalidResponses = new()
    {
        { "changed", payload => payload.Replace("\"Power\":2", "\"Power\":9"), null },
        { "no signature", payload => payload.Split('\0')[0], null },
        { "an empty signature", payload => payload.Split('\0')[0] + "\0", null },
        { "invalid Base64", payload => payload + "?", null },
        { "three parts", payload => payload + "\0more", null },
        { "wrong signature", _ => """{"Power":9}""" + "\0" + Convert.ToBase64String(new byte[256]), null },
        { "unchanged, but not in the cache", _ => ":hash:same", null },
        { "a number", _ => 9, null },
        { "an error", _ => new Hashtable { ["error"] = "out of lamps" }, null },
        { "a web page", null, _ => HostResponse.Ok("<html>Welcome to the hotel</html>") },
        { "a number too large", null, _ => HostResponse.Ok("""{"query": 1e999}""") },
        { "a server error", null, _ => new HostResponse(500, []) },
        { "server unreachable", null, _ => HostResponse.Unreachable },
        { "no response", null, _ => null }
    };

    private readonly TestContent _content = new();
    private readonly Play _play = new();
    private readonly FakeDataServer _server;
    private LampConfiguration _lamp = null!;

    public DataServerClientTests()
    {
        _content.Write("a/Configs/Lamp.json", """{"Power": 1}""");
        _content.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Settings"]}""");
        _content.Write("a/Modules/Configurations.asset.json", """{"type": "ConfigurationsInitializer"}""");
        SetOffline(false);
        _server = new FakeDataServer(_content);
        _server.Documents["Lamp"] = """{"Power":2}""";
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private void SetOffline(bool offline) => _content.Write("a/Settings.asset.json",
        $$"""{"type": "ConfigurationsSettings", "_brandName": "Kestry & Co", "_appName": "Toys", "_isOffline": {{(offline ? "true" : "false")}}}""");

    /// <summary>Creates the configuration before the client, which is the normal order.</summary>
    private void CreateConfiguration()
    {
        CoreServices.Set<IHardwareService>(new HardwareService());
        SaveManager.PrewarmInstance();
        _lamp = DynamicConfiguration.Create<LampConfiguration>();
        _lamp.Load();
    }

    private static void StartClient()
    {
        var module = Resources.Load<ModuleInitializer>("Modules/Configurations")!;
        module.Initialize();
        Assert.True(module.IsInitialized);
    }

    private void Restart()
    {
        Statics.Reset();
        FrameLoop.WaitsForWork = true;
        _server.Start();
        _server.RequestedKeys.Clear();
    }

    [Fact]
    public void Received_document_is_used_at_the_next_launch_and_not_sent_again()
    {
        CreateConfiguration();
        Assert.Equal(1, _lamp.Power);
        StartClient();
        _play.StepFor(2);
        Assert.Equal((2, "FR", "Ontario"), (_lamp.Power, DataServerClient.ClientCountryCode, DataServerClient.ClientRegionCode));
        Assert.StartsWith($"/query?v={App.Version}&b=Kestry%20%26%20Co&a=Toys&p=GooglePlay&s=%5B%22", _server.Queries[0]);

        Restart();
        CreateConfiguration();
        Assert.Equal(2, _lamp.Power);                        // the saved document is used before any query is sent
        int responses = 0, updates = 0;
        _lamp.ServerResponseReceived += _ => responses++;
        _lamp.Updated += _ => updates++;
        StartClient();
        _play.StepFor(2);
        Assert.Contains(_server.RequestedKeys.Single(), static entry => entry.StartsWith("Lamp:"));
        Assert.Equal((2, 1, 0), (_lamp.Power, responses, updates));
    }

    [Fact]
    public void Received_document_is_used_offline_even_without_an_installed_one()
    {
        _server.Documents["Bell"] = """{"Tone": "low"}""";
        for (int start = 0; start < 2; start++)
        {
            CreateConfiguration();
            StartClient();
            var bell = DynamicConfiguration.Create<BellConfiguration>();
            bell.Load();
            _play.StepFor(2);
            Assert.Equal(220, bell.Tone);
            Restart();
            _server.ChangeResponse = static _ => HostResponse.Unreachable;
        }
    }

    [Fact]
    public void Exceptions_in_event_handlers_do_not_affect_other_handlers()
    {
        _play.ExpectErrors();
        CreateConfiguration();
        int responses = 0;
        _lamp.Updated += static _ => throw new InvalidOperationException("on purpose");
        _lamp.ServerResponseReceived += static _ => throw new InvalidOperationException("on purpose");
        _lamp.ServerResponseReceived += _ => responses++;
        StartClient();
        _play.StepFor(2);
        Assert.Equal((2, 1), (_lamp.Power, responses));
    }

    [Fact]
    public void Modified_cache_file_is_ignored()
    {
        CreateConfiguration();
        StartClient();
        _play.StepFor(2);
        var file = Directory.GetFiles(DataServerClient.CachePath, "Lamp.json", SearchOption.AllDirectories).Single();
        File.WriteAllText(file, File.ReadAllText(file).Replace("\"Power\":2", "\"Power\":9"));
        Restart();
        CreateConfiguration();
        Assert.Equal(1, _lamp.Power);
        StartClient();
        _play.StepFor(2);
        Assert.Contains("Lamp", _server.RequestedKeys.Single());
        Assert.Equal(2, _lamp.Power);
    }

    [Fact]
    public void Verified_document_stays_valid_in_memory_if_its_cache_file_changes()
    {
        CreateConfiguration();
        StartClient();
        _play.StepFor(2);
        var file = Directory.GetFiles(DataServerClient.CachePath, "Lamp.json", SearchOption.AllDirectories).Single();
        File.WriteAllText(file, File.ReadAllText(file).Replace("\"Power\":2", "\"Power\":9"));
        var other = DynamicConfiguration.Create<LampConfiguration>();
        other.Load();
        Assert.Equal(2, other.Power);
    }

    [Theory, InlineData(""), InlineData("<RSAKeyValue/>"), InlineData("no key at all"), InlineData("<RSAKeyValue><Modulus>?</Modulus><Exponent>AQAB</Exponent></RSAKeyValue>")]
    public void Documents_are_ignored_without_a_valid_public_key(string publicKey)
    {
        _content.Write("a/Online/Services.asset.json", new Hashtable { ["type"] = "OnlineServices", ["ProductionURL"] = FakeDataServer.Address, ["PublicKey"] = publicKey }.ToJson()!);
        CreateConfiguration();
        StartClient();
        _play.StepFor(2);
        Assert.Equal(1, _lamp.Power);
        Assert.Contains(_play.LogLines, line => line.StartsWith("The data server's public key"));
    }

    [Theory, MemberData(nameof(InvalidResponses))]
    public void Invalid_responses_are_ignored_until_a_valid_one_arrives(
        string name, PayloadChange? payload, ResponseChange? response)
    {
        _ = name;
        (_server.ChangePayload, _server.ChangeResponse) = (payload, response);
        CreateConfiguration();
        int errors = 0;
        _lamp.ErrorReceived += _ => errors++;
        StartClient();
        _play.StepFor(13);                                   // long enough for a request without a response to time out
        Assert.Equal((1, 1), (_lamp.Power, errors));
        Assert.Contains(_play.LogLines, line => line.StartsWith("DataServerClient: "));

        (_server.ChangePayload, _server.ChangeResponse) = (null, null);
        _lamp.Load();
        _play.StepFor(2);
        Assert.Equal(2, _lamp.Power);
    }

    [Fact]
    public void Requests_are_sent_in_batches_when_the_internet_is_available()
    {
        CreateConfiguration();
        StartClient();
        _play.StepFor(2);
        _server.RequestedKeys.Clear();
        var monitor = KestryInternetReachability.Instance;
        monitor.InternetIsReachableCallback("true");
        monitor.InternetIsReachableCallback("false");
        int callbacks = 0;
        for (int i = 0; i < 450; i++) new DataServerRequest("Key" + i) { RequestCallback = _ => callbacks++ }.Send();
        _play.StepFor(5);
        Assert.Equal((0, 450), (_server.RequestedKeys.Count, callbacks));
        monitor.InternetIsReachableCallback("true");
        _play.StepFor(1);
        Assert.Single(_server.RequestedKeys);
        new DataServerRequest("OneMore") { RequestCallback = _ => callbacks++ }.Send();
        _play.StepFor(5);
        Assert.Equal([200, 200, 51], _server.RequestedKeys.Select(entries => entries.Length));
        Assert.Equal(901, callbacks);
    }

    [Fact]
    public void Requests_sent_before_the_client_starts_respect_the_offline_setting()
    {
        SetOffline(true);
        CreateConfiguration();
        var later = new DataServerRequest("Early");
        later.Send();
        StartClient();
        KestryInternetReachability.Instance.InternetIsReachableCallback("false");
        KestryInternetReachability.Instance.InternetIsReachableCallback("true");
        _play.StepFor(5);
        Assert.Empty(_server.RequestedKeys);
        Assert.Equal((1, true), (_lamp.Power, _lamp.DidReceiveDataFromServer));
    }

    [Fact]
    public void Country_name_from_the_server_cannot_lead_outside_the_cache_folder()
    {
        _server.Country = "../../..";
        CreateConfiguration();
        StartClient();
        _play.StepFor(2);
        Assert.Equal(2, _lamp.Power);
        var files = Directory.GetFiles(App.UserFolder, "Lamp.json", SearchOption.AllDirectories);
        Assert.StartsWith(Path.Combine(DataServerClient.CachePath, App.Version, "Lamp") + "/", files.Single());
        Assert.DoesNotContain("..", files.Single().Split('/'));
    }

    [Fact]
    public void Failing_callbacks_and_invalid_values_do_not_affect_other_documents()
    {
        _play.ExpectErrors();
        _server.Documents["Bell"] = """{"Loudness":3}""";
        CreateConfiguration();
        new DataServerRequest("Bell") { RequestCallback = _ => throw new InvalidOperationException("on purpose") }.Send();
        _server.Documents["Lamp"] = """{"Power":"bright","Color":"cold"}""";
        StartClient();
        _play.StepFor(2);
        Assert.Equal((0, "cold"), (_lamp.Power, _lamp.Color));
        Assert.Single(_play.LogLines, line => line.Contains("\"Power\" is \"bright\" and should be a whole number"));
        Assert.Single(_play.LogErrors);
    }

    private sealed class FailingHardware : IHardwareService
    {
        public string DeviceModel => "";
        public string DeviceName => "";
        public string DeviceType => "";
        public int SystemMemorySize { get; set; }
        public T GetDevice<T>(int index = 0) where T : class, IHardwareDevice => throw new IOException("on purpose");
        public IReadOnlyList<T?>? GetDevices<T>() where T : class, IHardwareDevice => null;
    }

    [Fact]
    public void Requests_fail_and_can_be_repeated_if_processing_the_response_throws()
    {
        _play.ExpectErrors();
        CreateConfiguration();
        int errors = 0, responses = 0;
        _lamp.ErrorReceived += _ => errors++;
        _lamp.ServerResponseReceived += _ => responses++;
        StartClient();
        CoreServices.Set<IHardwareService>(new FailingHardware());
        _play.StepFor(5);
        Assert.Equal((1, 0), (errors, responses));
        Assert.StartsWith("Exception encountered whilst parsing", Assert.Single(_play.LogErrors));

        CoreServices.Set<IHardwareService>(new HardwareService());
        _lamp.Load();
        _play.StepFor(2);
        Assert.Equal((1, 1, 2), (errors, responses, _lamp.Power));
    }

    [Fact]
    public void Unusable_document_is_ignored_in_this_session_and_the_next()
    {
        _content.Write("a/Configs/Bell.json", """{"Tone": "low"}""");
        const string laterDocument = """{"Tone": "high", "Filters": {"DateTimeFilter": {"Content": [{"StartTime": "12/01/2031 00:00:00", "EndTime": "12/31/2031 00:00:00", "Overrides": {"Tone": "shrill"}}]}}}""";
        (string, int, int, int)[] cases =
        [
            ("""{"Tone": "shrill"}""", 1, 220, 220),
            ("""{"Tone": "high"}""", 1, 220, 880),
            ("""{"Tone": "shrill"}""", 1, 880, 880),
            (laterDocument, 1, 880, 880),
            (laterDocument, 12, 220, 220)
        ];
        foreach (var (document, month, atStart, tone) in cases)
        {
            Clock.CalendarSource = () => new DateTime(2031, month, 4, 0, 0, 0, DateTimeKind.Utc);
            _server.Documents["Bell"] = document;
            CreateConfiguration();
            var bell = DynamicConfiguration.Create<BellConfiguration>();
            int responses = 0;
            bell.ServerResponseReceived += _ => responses++;
            bell.Load();
            Assert.Equal(atStart, bell.Tone);
            StartClient();
            _play.StepFor(2);
            Assert.Equal((2, tone, 1), (_lamp.Power, bell.Tone, responses));
            Restart();
        }
    }

    [Fact]
    public void Configuration_can_be_reloaded_in_its_error_handler()
    {
        _server.ChangeResponse = static _ => HostResponse.Unreachable;
        CreateConfiguration();
        _lamp.ErrorReceived += static configuration => configuration.Load();
        StartClient();
        _play.StepFor(4);
        _server.ChangeResponse = null;
        _play.StepFor(3);
        Assert.Equal(2, _lamp.Power);
    }

    [Fact]
    public void Received_documents_persist_when_only_the_country_changes()
    {
        int before = 1;
        foreach (var (country, power) in ((string, int)[])[("FR", 2), ("CH", 2), ("CH", 3), ("FR", 3)])
        {
            _server.Country = country;
            _server.Documents["Lamp"] = $$"""{"Power":{{power}}}""";
            CreateConfiguration();
            Assert.Equal(before, _lamp.Power);
            StartClient();
            _play.StepFor(2);
            before = power;
            Restart();
        }
        CreateConfiguration();
        Assert.Equal(("FR", 3), (DataServerClient.ClientCountryCode, _lamp.Power));
    }

    [Fact]
    public void Region_filter_is_applied_once_the_server_reports_the_country()
    {
        _content.Write("a/Configs/Bell.json", """{"Tone": "low", "Filters": {"RegionFilter": {"Content": [{"Countries": ["FR"], "Overrides": {"Tone": "high"}}]}}}""");
        CreateConfiguration();
        var bell = DynamicConfiguration.Create<BellConfiguration>();
        int lastTone = 0;
        bell.Updated += _ => lastTone = bell.Tone;
        bell.Load();
        StartClient();
        Assert.Equal((220, 220), (bell.Tone, lastTone));
        _play.StepFor(4);
        Assert.Equal((880, 880), (bell.Tone, lastTone));
        Assert.Equal(1, _server.RequestedKeys.Count(static entries => entries.Contains("Bell")));
    }

    /// <summary>Otherwise, data about the player would be sent too early.</summary>
    [Fact]
    public void Installed_legal_notice_does_not_count_as_received_when_its_filters_are_applied()
    {
        const string document = """{"MessageKey": "A", "Filters": {"RegionFilter": {"Content": [{"Countries": ["FR"], "Overrides": {"MessageKey": "B"}}]}}}""";
        _content.Write("a/Configs/LegalPopup.json", document);
        _server.Documents["LegalPopup"] = document;
        _server.ChangePayload = static payload => payload.Split('\0')[0];                // without a signature
        CreateConfiguration();
        var popup = DynamicConfiguration.Create<LegalPopupConfiguration>();
        popup.Load();
        StartClient();
        _play.StepFor(4);
        Assert.Equal(("B", false), (popup.MessageKey, popup.IsFromServer));

        _server.ChangePayload = null;
        popup.Load();
        _play.StepFor(2);
        Assert.True(popup.IsFromServer);
    }

    [Fact]
    public void New_configuration_receives_the_response_that_a_destroyed_one_has_requested()
    {
        CreateConfiguration();
        StartClient();
        _lamp.Updated += _ => Assert.Fail("a destroyed configuration was updated");
        Objects.Destroy(_lamp);
        var next = DynamicConfiguration.Create<LampConfiguration>();
        next.Load();
        _play.StepFor(2);
        Assert.Equal(2, next.Power);
    }

    private sealed class FailingParameterProvider : IParameterProvider
    {
        public string Key => "name";
        public string Value => throw new InvalidOperationException("on purpose");
    }

    [Fact]
    public void Exception_in_a_parameter_provider_does_not_prevent_the_query()
    {
        _play.ExpectErrors();
        CreateConfiguration();
        StartClient();
        DataServerClient.Instance.Add(new FailingParameterProvider());
        _play.StepFor(2);
        Assert.Equal(2, _lamp.Power);
    }

    [Fact]
    public void Cancelled_request_gets_no_error_and_does_not_affect_others()
    {
        CreateConfiguration();
        StartClient();
        _play.StepFor(2);
        KestryInternetReachability.Instance.InternetIsReachableCallback("true");
        KestryInternetReachability.Instance.InternetIsReachableCallback("false");
        var events = new List<string>();
        foreach (var (name, key) in ((string, string)[])[("first", "Bell"), ("second", "Bell"), ("third", "Drum")])
        {
            var request = new DataServerRequest(key)
            {
                RequestCallback = request => events.Add($"{name} {request.ErrorType}")
            };
            request.Send();
            if (name != "second") request.Cancel();
        }
        _play.StepFor(1.5f);
        Assert.Equal(["second NoInternet"], events);
    }

    [Fact]
    public void Invalid_server_address_is_reported_once()
    {
        _content.Write("a/Online/Services.asset.json", """{"type": "OnlineServices", "ProductionURL": "nowhere"}""");
        CreateConfiguration();
        int errors = 0;
        _lamp.ErrorReceived += _ => errors++;
        StartClient();
        _play.StepFor(5);
        Assert.Equal((1, 1), (_lamp.Power, errors));
    }

    [Fact]
    public void Update_is_raised_even_if_the_debug_copy_cannot_be_written()
    {
        _play.ExpectErrors();
        CreateConfiguration();
        CoreServices.Set<IAuthenticationService>(new InternalDevice());
        Directory.CreateDirectory(DataServerClient.GetDebugFilePath("Lamp")!);
        int updates = 0;
        _lamp.Updated += _ => updates++;
        _lamp.LoadFromJsonString("""{"Power": 5}""");
        Assert.Equal((5, 1), (_lamp.Power, updates));
    }

    private sealed class InternalDevice : IAuthenticationService
    {
        public event Action<IAuthenticationService>? Updated { add { } remove { } }
        public bool IsAuthenticated => true;
        public void Refresh() { }
    }
}
