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

    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    private static ABTestConfiguration Start(int installs = 1)
    {
        Kestry.Configurations.DataServerClient.IsOffline = true;
        UserDataManager.SaveString("KestryNetwork", $$"""{"TotalNbInstall":{{installs}}}""");
        ABTest.Initialize();
        return ABTest.Configuration!;
    }

    private static string? UserProperty(string name) => TelemetryServiceManager.GetUserProperty("ABTEST_" + name);

    private static Hashtable Sent() => ABTest.ParameterJsonContent().HashtableFromJson();

    [Fact]
    public void Server_request_contains_the_user_state_and_the_test_group()
    {
        Phone.Current.LocaleId = "fr-CA";
        var configuration = Start(installs: 2);
        Assert.Equal(
            (false, true, true),
            (configuration.IsUserNew, configuration.IsUserReinstall, configuration.IsUserEligible));
        Assert.Equal((false, true, 0), (Sent()["IsUserNew"], Sent()["IsUserReinstall"], ((ArrayList)Sent()["UserGroups"]!).Count));
        configuration.LoadFromJsonString($$"""{"UserGroups": [{"Name": "Half", "Variant": "", "Configs": ["A"]}, {"Name": "Empty", "Variant": "A", "Configs": []}, "no group", {{Group}}]}""");
        var sent = (Hashtable)((ArrayList)Sent()["UserGroups"]!)[0]!;
        Assert.Equal(("Music", "Loud", "Sounds,Shop"), (sent["Name"], sent["Variant"], UserProperty("AFFECTED_CONFIGS")));
        Assert.Equal("abTest", TelemetryServiceManager.GetUserProperty("CONFIG_SHOP"));
        Assert.DoesNotContain("\"", ABTest.ParameterUriContent());
    }

    [Fact]
    public void Server_cannot_make_ineligible_users_eligible_or_internal_devices_external()
    {
        var configuration = Start();
        configuration.LoadFromJsonString("""{"IsUserEligible": false, "IsInternal": true, "StoreLocation": "XX", "IsUserNew": "perhaps"}""");
        configuration.LoadFromJsonString("""{"IsUserEligible": true, "IsInternal": false}""");
        Assert.Equal("XXX", configuration.StoreLocation);
        Assert.Equal(
            (false, true, true),
            (configuration.IsUserEligible, configuration.IsInternal, configuration.IsUserNew));
    }

    [Fact]
    public void Test_group_is_only_reported_if_it_was_not_known_before()
    {
        var log = new EventLog();
        KestryTelemetry.AddEventHandler(log);
        var configuration = Start();
        configuration.LoadFromJsonString($$"""{"UserGroups": [{{Group}}]}""");
        Assert.True(configuration.DetailsUpdatedEventRequired);
        configuration.LaunchTelemetryWasTriggered = true;
        configuration.LoadFromJsonString($$"""{"Language": "fr", "UserGroups": [{{Group}}]}""");
        Assert.Equal(["ABTest_DetailsUpdated"], log.Names);

        SaveManager.Instance.Save();
        Statics.Reset();
        log = new EventLog();
        configuration = Start();
        KestryTelemetry.AddEventHandler(log);
        Assert.Equal("Music", UserProperty("NAME"));
        configuration.LaunchTelemetryWasTriggered = true;
        configuration.LoadFromJsonString($$"""{"Language": "ja", "UserGroups": [{{Group}}]}""");
        Assert.Empty(log.Names);
        configuration.ClearSavedData();
        Assert.False(SaveManager.Instance.ContainsEncryptedKey("ABTestUserGroupName"));
    }

    [Fact]
    public void Test_group_properties_of_the_user_are_reset_after_a_reinstall()
    {
        var configuration = Start(installs: 3);
        configuration.LoadFromJsonString("""{"UserGroups": [], "Language": "fr"}""");
        Assert.Equal(("N/A", "N/A"), (UserProperty("NAME"), UserProperty("LANGUAGE")));
    }

    [Fact]
    public void Store_locale_combines_the_device_country_and_the_product_currency()
    {
        var events = new List<string>();
        StoreLocalization.LocaleChanged += locale => events.Add(locale.CountryCode + locale.CurrencyCode);
        StoreLocalization.Refresh();
        Phone.Current.LocaleId = "fr-CA";
        StoreLocalization.Initialize();
        StoreLocalization.Refresh();
        Phone.Current.ProductCurrencies = ["", null, "cad", "EUR"];
        StoreLocalization.Refresh();
        Assert.Equal(["CAXXX", "CACAD"], events);
        Assert.Equal("4,99 $", StoreLocalization.Locale.FormatCurrencyString(4.99m).Replace('\u00A0', ' '));
    }

    private sealed class EventLog : IEventHandler
    {
        public List<string> Names { get; } = [];

        public void OnEventLogged(string name, Dictionary<string, string>? parameters, bool isWhitelisted) =>
            Names.Add(name);
    }
}
