using Kestry.Analytics.Amplitude;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Downloads;
using Kestry.Extensions;
using Kestry.Localization;
using Kestry.Proxies.Configurations;
using Kestry.Saving.Cloud;
using Kestry.Serialization.Json;
using Kestry.UI;

namespace Kestry.Tests.Online;

/// <summary>
/// Tests the warnings for app developers: one line for each fault, which names the file or the address, but contains no
/// data of the player.
/// </summary>
public sealed class WarningTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _content = new();

    public void Dispose()
    {
        _content.Dispose();
        _play.Dispose();
    }

    public static TheoryData<string, Action> Faults => new()
    {
        { "Configs/Prices", static () => JsonFileExtensions.ReadFile("Configs/Prices") },
        { "PriceList: document \"Configs/Price.json\" not found (is \"Prices\" meant?), nor received from the servers; the default values are used", static () =>
            {
                DataServerClient.IsOffline = true;
                DynamicConfiguration.Create<PriceList>().Load();
            }
        },
        { "document \"Price\": \"Coffe\" has no effect (is \"Coffee\" meant?)", static () => Read<PriceList>("""{"Coffe": 3, "Tea": {"Cup": 2}}""") },
        { "document \"Price\": \"Coffee\" is 2.5 and should be a whole number; it is rounded", static () => Read<PriceList>("""{"Coffee": 2.5}""") },
        { "document \"Price\": \"Cakes\" is [2, 3.5] and should be a list, each a whole number; it is rounded", static () => Read<PriceList>("""{"Cakes": [2, 3.5]}""") },
        { "document \"Price\": \"Filters\" has no effect", static () => Read<PriceList>("""{"Coffee": 3, "Filters": {}}""") },
        { "document \"Price\": Tea: \"Cap\" has no effect (is \"Cup\" meant?)", static () => Read<PriceList>("""{"Tea": {"Cap": 2}}""") },
        { "document \"ProxyResetRequests\": Requests[0]: \"ProxyGuid\" has no effect (is \"ProxyGuids\" meant?)", static () =>
            Read<ProxyResetConfiguration>("""{"Requests": [{"ID": "spring", "ProxyGuid": ["Beach/Bucket"]}]}""")
        },
        { "document \"Lamp\": Filters: DateTimeFilter: Content[0]: \"StartDate\" has no effect", static () => ReadWithDate("StartDate") },
        { "document \"Lamp\": Filters: DateTimeFilter: Content[0]: Overrides: \"Pwer\" has no effect (is \"Power\" meant?)", static () =>
            Read<LampConfiguration>("""{"Filters": {"DateTimeFilter": {"Content": [{"EndTime": "12/01/2020 00:00:00", "Overrides": {"Pwer": 5}}]}}}""")
        },
        { "DateTimeFilter: \"2031-12-01\" does not have the format \"MM/dd/yyyy HH:mm:ss\"", static () => ReadWithDate("StartTime") },
        { "HELLO", static () => Objects.New("Title").Add<KUIText>().LocalizationKey = "HELLO" },
        { "https://maker.example/accounts", static () => CloudRequest.Validate("https://maker.example/accounts", "secret", "secret", "", false, static _ => { }, static _ => { }) },
        { "https://maker.example/events", static () =>
            {
                var sender = new EventSender();
                sender.Initialize("key", "secret");
                sender.SetServerUrl("https://maker.example/events");
                sender.LogEvent("Hello", null);
            }
        },
        { "\"Manifest.json\" could not be downloaded from \"maker.example/content\"", static () => AssetDownloadRequest.CreateRequest("Manifest.json").StartDownload() },
        { "https://maker.example/hat.png", static () => new ContentProvider().Download("https://maker.example/hat.png?user=secret") }
    };

    [Theory, MemberData(nameof(Faults), DisableDiscoveryEnumeration = true)]
    public void Configuration_and_network_faults_are_logged_once(string message, Action causeFault)
    {
        _content.Write("app/Configs/Prices.json", "{\"Hat\": 3");
        _content.Write("app/AssetDownloader/AssetDownloaderConfiguration.asset.json", """{"type": "AssetDownloaderConfiguration", "_remoteHost": "maker.example/content"}""");
        _content.Write("app/Configs/Localization.json", """{"SupportedLocales": ["en"]}""");
        WebHosts.Fallback = static _ => new HostResponse(503, []);
        CoreServices.Set<ILocalizationService>(new LocalizationService([]) { Locale = Locale.Parse("en") });
        for (int i = 0; i < 2; i++)
        {
            causeFault();
            _play.StepFor(12);
        }
        Assert.Single(_play.LogLines, line => line.Contains(message));
        Assert.DoesNotContain(_play.LogLines, static line => line.Contains("secret"));
    }

    [Fact]
    public void Download_without_a_configured_content_server_is_logged()
    {
        AssetDownloadRequest.CreateRequest("Manifest.json").StartDownload();
        _play.StepFor(1);
        Assert.Contains("\"Manifest.json\" can't be downloaded: no content server is configured", _play.LogLines);
    }

    /// <summary>A newer version of the app may need these keys.</summary>
    [Fact]
    public void Unknown_keys_in_received_documents_are_not_logged()
    {
        DynamicConfiguration.Create<LampConfiguration>().LoadFromJsonString("""{"Power": 2, "Colour": "cold"}""");
        Assert.Empty(_play.LogLines);
    }

    private static void ReadWithDate(string name) =>
        Read<LampConfiguration>("""{"Filters": {"DateTimeFilter": {"Content": [{"?": "2031-12-01", "Overrides": {"Power": 5}}]}}}""".Replace("?", name));

    private static void Read<T>(string document) where T : DynamicConfiguration
    {
        DataServerClient.IsOffline = true;
        DynamicConfiguration.Create<T>().LoadFromJsonString(document);
    }

    internal sealed class PriceList : DynamicConfiguration
    {
        public override string Key => "Price";

        protected override void LoadFromJsonFile(JsonFile document)
        {
            document.Read("Coffee", 0);
            document.Read<List<int>>("Cakes", []);
            document.Read<Hashtable>("Tea", null)?.GetValue("Cup", 0);
        }
    }
}
