using Kestry.Authentication.Services;
using Kestry.Configurations;
using Kestry.Configurations.Initialization;
using Kestry.Core;
using Kestry.Hardware;
using Kestry.Initialization;
using Kestry.Networking;
using Kestry.Saving;
using Kestry.Serialization.Json;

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
    private static readonly Dictionary<string, int> tones = new() { ["high"] = 880, ["low"] = 220 };

    public int Tone { get; private set; } = 440;

    public override string Key => "Bell";

    protected override void LoadFromJsonFile(JsonFile document) => Tone = tones[document.Read("Tone", "high")!];
}

public sealed class DataServerClientTests : IDisposable
{
    private readonly TestContent content = new();
    private readonly Play play = new();
    private readonly DataServer server;
    private LampConfiguration lamp = null!;

    public DataServerClientTests()
    {
        content.Write("a/Configs/Lamp.json", """{"Power": 1}""");
        content.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Settings"]}""");
        content.Write("a/Modules/Configurations.asset.json", """{"type": "ConfigurationsInitializer"}""");
        SetOffline(false);
        server = new DataServer(content);
        server.Documents["Lamp"] = """{"Power":2}""";
    }

    public void Dispose()
    {
        play.Dispose();
        content.Dispose();
    }

    private void SetOffline(bool offline) => content.Write("a/Settings.asset.json",
        $$"""{"type": "ConfigurationsSettings", "_brandName": "Kestry & Co", "_appName": "Toys", "_isOffline": {{(offline ? "true" : "false")}}}""");

    /// <summary>The configuration is there before the client, as most are.</summary>
    private void Begin()
    {
        CoreServices.Set<IHardwareService>(new HardwareService());
        SaveManager.PrewarmInstance();
        lamp = DynamicConfiguration.Create<LampConfiguration>();
        lamp.Load();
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
        server.Reopen();
        server.Questions.Clear();
    }

    [Fact]
    public void What_the_server_sent_serves_the_next_start_and_is_not_sent_twice()
    {
        Begin();
        Assert.Equal(1, lamp.Power);
        StartClient();
        play.StepFor(2);
        Assert.Equal((2, "FR", "Ontario"), (lamp.Power, DataServerClient.ClientCountryCode, DataServerClient.ClientRegionCode));
        Assert.StartsWith($"/query?v={App.Version}&b=Kestry%20%26%20Co&a=Toys&p=GooglePlay&s=%5B%22", server.Queries[0]);

        Restart();
        Begin();
        Assert.Equal(2, lamp.Power);                         // before anybody was asked
        int responses = 0, updates = 0;
        lamp.ServerResponseReceived += _ => responses++;
        lamp.Updated += _ => updates++;
        StartClient();
        play.StepFor(2);
        Assert.Contains(server.Questions.Single(), static entry => entry.StartsWith("Lamp:"));
        Assert.Equal((2, 1, 0), (lamp.Power, responses, updates));
    }

    [Fact]
    public void What_the_server_sent_is_there_without_a_net_also_where_the_program_has_no_document_of_its_own()
    {
        server.Documents["Bell"] = """{"Tone": "low"}""";
        for (int start = 0; start < 2; start++)
        {
            Begin();
            StartClient();
            var bell = DynamicConfiguration.Create<BellConfiguration>();
            bell.Load();
            play.StepFor(2);
            Assert.Equal(220, bell.Tone);
            Restart();
            server.SpoilAnswer = static _ => HostResponse.Unreachable;
        }
    }

    [Fact]
    public void A_listener_that_fails_keeps_no_other_from_the_answer()
    {
        play.ExpectErrors();
        Begin();
        int responses = 0;
        lamp.Updated += static _ => throw new InvalidOperationException("on purpose");
        lamp.ServerResponseReceived += static _ => throw new InvalidOperationException("on purpose");
        lamp.ServerResponseReceived += _ => responses++;
        StartClient();
        play.StepFor(2);
        Assert.Equal((2, 1), (lamp.Power, responses));
    }

    [Fact]
    public void A_kept_document_that_somebody_changed_does_not_count()
    {
        Begin();
        StartClient();
        play.StepFor(2);
        var file = Directory.GetFiles(DataServerClient.CachePath, "Lamp.json", SearchOption.AllDirectories).Single();
        File.WriteAllText(file, File.ReadAllText(file).Replace("\"Power\":2", "\"Power\":9"));
        Restart();
        Begin();
        Assert.Equal(1, lamp.Power);
        StartClient();
        play.StepFor(2);
        Assert.Contains("Lamp", server.Questions.Single());
        Assert.Equal(2, lamp.Power);
    }

    [Fact]
    public void What_counts_is_the_text_that_was_checked()
    {
        Begin();
        StartClient();
        play.StepFor(2);
        var file = Directory.GetFiles(DataServerClient.CachePath, "Lamp.json", SearchOption.AllDirectories).Single();
        File.WriteAllText(file, File.ReadAllText(file).Replace("\"Power\":2", "\"Power\":9"));
        var other = DynamicConfiguration.Create<LampConfiguration>();
        other.Load();
        Assert.Equal(2, other.Power);
    }

    [Theory, InlineData(""), InlineData("<RSAKeyValue/>"), InlineData("no key at all")]
    public void Without_the_servers_key_nothing_counts_and_the_log_says_why(string publicKey)
    {
        content.Write("a/Online/Services.asset.json", new Hashtable { ["type"] = "OnlineServices", ["ProductionURL"] = DataServer.Address, ["PublicKey"] = publicKey }.ToJson()!);
        Begin();
        StartClient();
        play.StepFor(2);
        Assert.Equal(1, lamp.Power);
        Assert.Contains(play.LogLines, line => line.StartsWith("the data server's public key"));
    }

    public static readonly TheoryData<string, Func<string, object?>?, Func<HostResponse, HostResponse?>?> Mischief = new()
    {
        { "changed", payload => payload.Replace("\"Power\":2", "\"Power\":9"), null },
        { "no signature", payload => payload.Split('\0')[0], null },
        { "an empty signature", payload => payload.Split('\0')[0] + "\0", null },
        { "no Base64", payload => payload + "?", null },
        { "three parts", payload => payload + "\0more", null },
        { "signed by somebody else", _ => """{"Power":9}""" + "\0" + Convert.ToBase64String(new byte[256]), null },
        { "says it is the same", _ => ":hash:same", null },
        { "a number", _ => 9, null },
        { "an error", _ => new Hashtable { ["error"] = "out of lamps" }, null },
        { "a web page", null, _ => HostResponse.Ok("<html>Welcome to the hotel</html>") },
        { "a number too large", null, _ => HostResponse.Ok("""{"query": 1e999}""") },
        { "a broken server", null, _ => new HostResponse(500, []) },
        { "nobody there", null, _ => HostResponse.Unreachable },
        { "silence", null, _ => null }
    };

    [Theory, MemberData(nameof(Mischief))]
    public void Whatever_else_comes_the_document_stays_and_the_next_good_one_counts(string what, Func<string, object?>? payload, Func<HostResponse, HostResponse?>? answer)
    {
        _ = what;
        (server.SpoilPayload, server.SpoilAnswer) = (payload, answer);
        Begin();
        int errors = 0;
        lamp.ErrorReceived += _ => errors++;
        StartClient();
        play.StepFor(13);                                    // longer than it waits
        Assert.Equal((1, 1), (lamp.Power, errors));
        Assert.Contains(play.LogLines, line => line.StartsWith("DataServerClient: "));

        (server.SpoilPayload, server.SpoilAnswer) = (null, null);
        lamp.Load();
        play.StepFor(2);
        Assert.Equal(2, lamp.Power);
    }

    [Fact]
    public void Many_wishes_go_out_in_few_questions_and_wait_for_the_net()
    {
        Begin();
        StartClient();
        play.StepFor(2);
        server.Questions.Clear();
        var monitor = KestryInternetReachability.Instance;
        monitor.InternetIsReachableCallback("true");
        monitor.InternetIsReachableCallback("false");
        int told = 0;
        for (int i = 0; i < 450; i++) new DataServerRequest("Wish" + i) { RequestCallback = _ => told++ }.Send();
        play.StepFor(5);
        Assert.Equal((0, 450), (server.Questions.Count, told));
        monitor.InternetIsReachableCallback("true");
        play.StepFor(1);
        Assert.Single(server.Questions);
        new DataServerRequest("OneMore") { RequestCallback = _ => told++ }.Send();
        play.StepFor(5);
        Assert.Equal([200, 200, 51], server.Questions.Select(entries => entries.Length));
        Assert.Equal(901, told);
    }

    [Fact]
    public void Offline_nobody_is_asked_also_not_for_those_who_asked_before()
    {
        SetOffline(true);
        Begin();
        var later = new DataServerRequest("Early");
        later.Send();
        StartClient();
        KestryInternetReachability.Instance.InternetIsReachableCallback("false");
        KestryInternetReachability.Instance.InternetIsReachableCallback("true");
        play.StepFor(5);
        Assert.Empty(server.Questions);
        Assert.Equal((1, true), (lamp.Power, lamp.DidReceiveDataFromServer));
    }

    [Fact]
    public void A_place_from_the_net_names_a_folder_and_no_way_out_of_it()
    {
        server.Country = "../../..";
        Begin();
        StartClient();
        play.StepFor(2);
        Assert.Equal(2, lamp.Power);
        var files = Directory.GetFiles(App.UserFolder, "Lamp.json", SearchOption.AllDirectories);
        Assert.StartsWith(Path.Combine(DataServerClient.CachePath, App.Version, "Lamp") + "/", files.Single());
        Assert.DoesNotContain("..", files.Single().Split('/'));
    }

    [Fact]
    public void Who_cannot_use_its_document_keeps_nobody_else_from_theirs()
    {
        play.ExpectErrors();
        server.Documents["Bell"] = """{"Loudness":3}""";
        Begin();
        new DataServerRequest("Bell") { RequestCallback = _ => throw new InvalidOperationException("hiccup") }.Send();
        server.Documents["Lamp"] = """{"Power":"bright","Color":"cold"}""";
        StartClient();
        play.StepFor(2);
        Assert.Equal((0, "cold"), (lamp.Power, lamp.Color));
        Assert.Single(play.LogLines, line => line.Contains("\"Power\" is \"bright\" and should be a whole number"));
        Assert.Single(play.LogErrors);
    }

    [Fact]
    public void A_document_that_cannot_be_applied_is_as_if_it_had_not_come_at_any_start()
    {
        content.Write("a/Configs/Bell.json", """{"Tone": "low"}""");
        const string later = """{"Tone": "high", "Filters": {"DateTimeFilter": {"Content": [{"StartTime": "12/01/2031 00:00:00", "EndTime": "12/31/2031 00:00:00", "Overrides": {"Tone": "shrill"}}]}}}""";
        foreach (var (document, month, atStart, tone) in ((string, int, int, int)[])
            [("""{"Tone": "shrill"}""", 1, 220, 220), ("""{"Tone": "high"}""", 1, 220, 880), ("""{"Tone": "shrill"}""", 1, 880, 880), (later, 1, 880, 880), (later, 12, 220, 220)])
        {
            Clock.CalendarSource = () => new DateTime(2031, month, 4, 0, 0, 0, DateTimeKind.Utc);
            server.Documents["Bell"] = document;
            Begin();
            var bell = DynamicConfiguration.Create<BellConfiguration>();
            int answers = 0;
            bell.ServerResponseReceived += _ => answers++;
            bell.Load();
            Assert.Equal(atStart, bell.Tone);
            StartClient();
            play.StepFor(2);
            Assert.Equal((2, tone, 1), (lamp.Power, bell.Tone, answers));
            Restart();
        }
    }

    [Fact]
    public void Who_hears_that_no_document_came_may_ask_again()
    {
        server.SpoilAnswer = static _ => HostResponse.Unreachable;
        Begin();
        lamp.ErrorReceived += static configuration => configuration.Load();
        StartClient();
        play.StepFor(4);
        server.SpoilAnswer = null;
        play.StepFor(3);
        Assert.Equal(2, lamp.Power);
    }

    [Fact]
    public void In_another_country_where_the_server_has_nothing_new_the_next_start_still_has_what_it_sent()
    {
        int before = 1;
        foreach (var (country, power) in ((string, int)[])[("FR", 2), ("CH", 2), ("CH", 3), ("FR", 3)])
        {
            server.Country = country;
            server.Documents["Lamp"] = $$"""{"Power":{{power}}}""";
            Begin();
            Assert.Equal(before, lamp.Power);
            StartClient();
            play.StepFor(2);
            before = power;
            Restart();
        }
        Begin();
        Assert.Equal(("FR", 3), (DataServerClient.ClientCountryCode, lamp.Power));
    }

    [Fact]
    public void What_holds_for_a_place_does_so_as_soon_as_somebody_knows_where_this_is()
    {
        content.Write("a/Configs/Bell.json", """{"Tone": "low", "Filters": {"RegionFilter": {"Content": [{"Countries": ["FR"], "Overrides": {"Tone": "high"}}]}}}""");
        Begin();
        var bell = DynamicConfiguration.Create<BellConfiguration>();
        int heard = 0;
        bell.Updated += _ => heard = bell.Tone;
        bell.Load();
        StartClient();
        Assert.Equal((220, 220), (bell.Tone, heard));
        play.StepFor(4);
        Assert.Equal((880, 880), (bell.Tone, heard));
        Assert.Equal(1, server.Questions.Count(static entries => entries.Contains("Bell")));
    }

    [Fact]
    public void Who_leaves_a_screen_and_opens_it_again_before_the_answer_has_it_there()
    {
        Begin();
        StartClient();
        lamp.Updated += _ => Assert.Fail("it is gone");
        Objects.Destroy(lamp);
        var next = DynamicConfiguration.Create<LampConfiguration>();
        next.Load();
        play.StepFor(2);
        Assert.Equal(2, next.Power);
    }

    private sealed class Forgetful : IParameterProvider
    {
        public string Key => "name";
        public string Value => throw new InvalidOperationException("it slipped my mind");
    }

    [Fact]
    public void Who_cannot_tell_its_fact_keeps_nobody_from_asking()
    {
        play.ExpectErrors();
        Begin();
        StartClient();
        DataServerClient.Instance.Add(new Forgetful());
        play.StepFor(2);
        Assert.Equal(2, lamp.Power);
    }

    [Fact]
    public void Who_no_longer_wants_a_document_hears_of_no_failure_and_is_in_nobodys_way()
    {
        Begin();
        StartClient();
        play.StepFor(2);
        KestryInternetReachability.Instance.InternetIsReachableCallback("true");
        KestryInternetReachability.Instance.InternetIsReachableCallback("false");
        var told = new List<string>();
        foreach (var (name, key) in ((string, string)[])[("first", "Bell"), ("second", "Bell"), ("third", "Drum")])
        {
            var request = new DataServerRequest(key) { RequestCallback = request => told.Add($"{name} {request.ErrorType}") };
            request.Send();
            if (name != "second") request.Cancel();
        }
        play.StepFor(1.5f);
        Assert.Equal(["second NoInternet"], told);
    }

    [Fact]
    public void A_server_without_an_address_is_asked_once()
    {
        content.Write("a/Online/Services.asset.json", """{"type": "OnlineServices", "ProductionURL": "nowhere"}""");
        Begin();
        int errors = 0;
        lamp.ErrorReceived += _ => errors++;
        StartClient();
        play.StepFor(5);
        Assert.Equal((1, 1), (lamp.Power, errors));
    }

    [Fact]
    public void A_developers_copy_that_cannot_be_written_keeps_nobody_from_the_news()
    {
        play.ExpectErrors();
        Begin();
        CoreServices.Set<IAuthenticationService>(new Developer());
        Directory.CreateDirectory(DataServerClient.GetDebugFilePath("Lamp")!);
        int updates = 0;
        lamp.Updated += _ => updates++;
        lamp.LoadFromJsonString("""{"Power": 5}""");
        Assert.Equal((5, 1), (lamp.Power, updates));
    }

    private sealed class Developer : IAuthenticationService
    {
        public event Action<IAuthenticationService>? Updated { add { } remove { } }
        public bool IsAuthenticated => true;
        public void Refresh() { }
    }
}
