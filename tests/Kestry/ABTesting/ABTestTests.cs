using Kestry.ABTesting;
using Kestry.Analytics;
using Kestry.Platforms;
using Kestry.Purchasing;
using Kestry.Saving;
using Kestry.Serialization.Json;
using Kestry.UserData;

namespace Kestry.Tests.Online;

public sealed class ABTestTests : IDisposable
{
    private const string Group = """{"Name": "Music", "Variant": "Loud", "Configs": ["Sounds", "Shop"]}""";

    private readonly Play play = new();

    public void Dispose() => play.Dispose();

    private static ABTestConfiguration Start(int installs = 1)
    {
        Kestry.Configurations.DataServerClient.IsOffline = true;
        UserDataManager.SaveString("KestryNetwork", $$"""{"TotalNbInstall":{{installs}}}""");
        ABTest.Initialize();
        return ABTest.Configuration!;
    }

    private static string? Fact(string name) => TelemetryServiceManager.GetUserProperty("ABTEST_" + name);

    private static Hashtable Sent() => ABTest.ParameterJsonContent().HashtableFromJson();

    [Fact]
    public void The_server_is_told_who_asks()
    {
        Phone.Current.LocaleId = "fr-CA";
        var facts = Start(installs: 2);
        Assert.Equal((false, true, true), (facts.IsUserNew, facts.IsUserReinstall, facts.IsUserEligible));
        Assert.Equal((false, true, 0), (Sent()["IsUserNew"], Sent()["IsUserReinstall"], ((ArrayList)Sent()["UserGroups"]!).Count));
        facts.LoadFromJsonString($$"""{"UserGroups": [{"Name": "Half", "Variant": "", "Configs": ["A"]}, {"Name": "Empty", "Variant": "A", "Configs": []}, "no group", {{Group}}]}""");
        var sent = (Hashtable)((ArrayList)Sent()["UserGroups"]!)[0]!;
        Assert.Equal(("Music", "Loud", "Sounds,Shop"), (sent["Name"], sent["Variant"], Fact("AFFECTED_CONFIGS")));
        Assert.Equal("abTest", TelemetryServiceManager.GetUserProperty("CONFIG_SHOP"));
        Assert.DoesNotContain("\"", ABTest.ParameterUriContent());
    }

    [Fact]
    public void Who_left_stays_outside_and_who_is_staff_stays_staff()
    {
        var facts = Start();
        facts.LoadFromJsonString("""{"IsUserEligible": false, "IsInternal": true, "StoreLocation": "XX", "IsUserNew": "perhaps"}""");
        facts.LoadFromJsonString("""{"IsUserEligible": true, "IsInternal": false}""");
        Assert.Equal((false, true, "XXX", true), (facts.IsUserEligible, facts.IsInternal, facts.StoreLocation, facts.IsUserNew));
    }

    [Fact]
    public void A_new_group_is_reported_and_a_known_one_is_not()
    {
        var log = new EventLog();
        KestryTelemetry.AddEventHandler(log);
        var facts = Start();
        facts.LoadFromJsonString($$"""{"UserGroups": [{{Group}}]}""");
        Assert.True(facts.DetailsUpdatedEventRequired);
        facts.LaunchTelemetryWasTriggered = true;
        facts.LoadFromJsonString($$"""{"Language": "fr", "UserGroups": [{{Group}}]}""");
        Assert.Equal(["ABTest_DetailsUpdated"], log.Names);

        SaveManager.Instance.Save();
        Statics.Reset();
        log = new EventLog();
        facts = Start();
        KestryTelemetry.AddEventHandler(log);
        Assert.Equal("Music", Fact("NAME"));
        facts.LaunchTelemetryWasTriggered = true;
        facts.LoadFromJsonString($$"""{"Language": "ja", "UserGroups": [{{Group}}]}""");
        Assert.Empty(log.Names);
        facts.ClearSavedData();
        Assert.False(SaveManager.Instance.ContainsEncryptedKey("ABTestUserGroupName"));
    }

    [Fact]
    public void Somebody_who_came_back_has_no_old_facts()
    {
        var facts = Start(installs: 3);
        facts.LoadFromJsonString("""{"UserGroups": [], "Language": "fr"}""");
        Assert.Equal(("N/A", "N/A"), (Fact("NAME"), Fact("LANGUAGE")));
    }

    [Fact]
    public void The_shop_tells_country_and_currency()
    {
        var heard = new List<string>();
        StoreLocalization.LocaleChanged += locale => heard.Add(locale.CountryCode + locale.CurrencyCode);
        StoreLocalization.Refresh();
        Phone.Current.LocaleId = "fr-CA";
        StoreLocalization.Initialize();
        StoreLocalization.Refresh();
        Phone.Current.ProductCurrencies = ["", null, "cad", "EUR"];
        StoreLocalization.Refresh();
        Assert.Equal(["CAXXX", "CACAD"], heard);
        Assert.Equal("4,99 $", StoreLocalization.Locale.FormatCurrencyString(4.99m).Replace('\u00A0', ' '));
    }

    private sealed class EventLog : IEventHandler
    {
        public List<string> Names { get; } = [];

        public void OnEventLogged(string name, Dictionary<string, string>? parameters, bool isWhitelisted) => Names.Add(name);
    }
}
