using Kestry.CrossPromo;
using Kestry.KestryNetwork;
using Kestry.Saving;
using static Kestry.Tests.KestryNetwork.CrossPromotionFixture;

namespace Kestry.Tests.KestryNetwork;

public sealed class CrossPromotionConfigurationTests : IDisposable
{
    private CrossPromotionFixture? _fixture;

    public void Dispose() => _fixture?.Dispose();

    private void Begin(string installed = "") => _fixture = new(installed.Split(' '));

    private static string[] SplitCodes(string codes) => codes.Split(' ', StringSplitOptions.RemoveEmptyEntries);

    private static string ToJsonArray(string codes) =>
        "[" + string.Join(", ", SplitCodes(codes).Select(static code => $"\"{code}\"")) + "]";

    [Theory]
    [InlineData("", "CCO LLO MGA", "", "CCO LLO MGA")]
    [InlineData("LLO", "CCO LLO MGA", "", "CCO MGA")]
    [InlineData("LLO", "CCO LLO MGA", """, "ShowInstalledApps": true""", "CCO MGA LLO")]
    [InlineData("LLO", "CCO LLO MGA", """, "ShowInstalledApps": true, "ReprioritizeInstalledApps": false""", "CCO LLO MGA")]
    [InlineData("", "BBA CCO", "", "CCO BBA")]                                        // BBA is always the fifth app, or the last one
    [InlineData("", "BBA CCO LLO MGA PPO TWH", "", "CCO LLO MGA PPO BBA TWH")]
    public void Installed_apps_are_hidden_in_the_hub_or_moved_to_the_end(
        string installed, string apps, string more, string expected)
    {
        Begin(installed);
        var campaigns = Read<KestryNetworkHubCampaignConfiguration>($$$"""{"Campaigns": {"Shelf": {"Apps": {{{ToJsonArray(apps)}}}}}{{{more}}}}""");
        Assert.Equal(SplitCodes(expected), campaigns.GetLocationByType("Shelf")!.Apps);
    }

    [Theory]
    [InlineData("""{"Apps": ["CCO", "LLO", "MGA"], "MaxNbIconToShow": 2}""", "CCO LLO"), InlineData("""{"Apps": ["CCO"], "MaxNbIconToShow": 2}""", "CCO"), InlineData("""{"Apps": ["CCO"], "MaxNbIconToShow": -1}""", "")]
    [InlineData("{}", ""), InlineData("""{"Apps": 3}""", "Default"), InlineData("""{"Apps": ["CCO", 4, null], "Locations": "Everywhere", "CycleType": "Backwards"}""", "CCO")]
    public void Campaign_with_invalid_values_is_still_read(string campaign, string apps)
    {
        Begin();
        var campaigns = Read<KestryNetworkHubCampaignConfiguration>($$$"""{"Campaigns": {"Strange": {{{campaign}}}, "None": 3}}""");
        Assert.Equal(SplitCodes(apps), Assert.Single(campaigns.Locations).Apps);
        campaigns.LoadFromJsonString("""{"Campaigns": []}""");
        Assert.Empty(campaigns.Locations);
    }

    [Theory, InlineData("ResumeCycle", "CCO LLO MGA CCO", "LLO"), InlineData("sessioncycle", "CCO LLO MGA CCO", "CCO"), InlineData("NoCycle", "CCO CCO CCO CCO", "CCO")]
    public void CycleType_decides_which_promoted_app_is_shown_next(string cycle, string shown, string afterRestart)
    {
        Begin();
        var configuration = $$$"""{"Campaigns": {"Places": {"CycleType": "{{{cycle}}}", "Apps": ["CCO", "LLO", "MGA"]} }}""";
        var campaign = Read<KestryNetworkHubCampaignConfiguration>(configuration).Locations[0];
        foreach (var app in SplitCodes(shown))
        {
            Assert.Equal(app, campaign.GetApp());
            campaign.SaveAppCyclePosition();
        }
        Assert.Equal(afterRestart, Read<KestryNetworkHubCampaignConfiguration>(configuration).Locations[0].GetApp());
    }

    /// <summary>Reads the configuration again while a popup is waiting to be shown.</summary>
    [Fact]
    public void Cycle_of_promoted_apps_advances_even_after_a_configuration_reload()
    {
        Begin();
        _ = new KestryNetworkHubAdService();
        var campaigns = KestryNetworkHubAdService.Configuration!;
        Read(1);
        var popup = new CachedAd(default, campaigns.Locations[0]);
        Read(2);
        popup.CurrentServingRequest.SaveAppCyclePosition();
        Assert.Equal("LLO", campaigns.Locations[0].GetApp());

        void Read(int version) => campaigns.LoadFromJsonString($$$"""{"News": {{{version}}}, "Campaigns": {"Places": {"Apps": ["CCO", "LLO", "MGA"]} }}""");
    }

    [Theory]
    [InlineData("CCO", 5, 0, "BBA LLO MGA PPO TWH"), InlineData("CCO", 6, 0, "BBA LLO MGA PPO TWH CCO"), InlineData("", 5, 2, "BBA CCO"), InlineData("BBA TWH", 5, 5, "CCO LLO MGA PPO BBA")]
    public void Hub_button_shows_installed_apps_last(string installed, int minCount, int maxCount, string expected)
    {
        Begin(installed);
        var button = Read<KestryNetworkHubButtonConfiguration>($$"""{"Apps": {{ToJsonArray("BBA CCO LLO MGA PPO TWH")}}, "IconCountToReprioritizeInstalledApps": {{minCount}}, "MaxNbIconToShow": {{maxCount}}}""");
        Assert.Equal(SplitCodes(expected), button.Apps);
    }

    [Fact]
    public void Hub_button_settings_are_read_for_each_location()
    {
        Begin();
        var button = Read<KestryNetworkHubButtonConfiguration>("""
            {"Apps": ["BBA_summer", "CCO", "Unknown"], "Mask": "M.png", "FetchFromServerInHours": 0, "CycleType": "Sideways",
             "Locations": {"Map": {"EnabledForPaidUser": true, "ButtonOffsetPercentage": "2.5,-10", "ButtonTypes": []}, "Room": 5, "Beach": {"EnabledForPaidUser": "perhaps", "ButtonOffsetPercentage": "far"}}}
            """);
        Assert.Equal((1, KestryNetworkHubCycle.eType.NoCycle), (button.FetchFromServerInHours, button.CycleType));
        Assert.Equal(["https://toys.example/M.png", "https://toys.example/CCO_icon.png", "https://toys.example/M.png", "https://toys.example/M.png"], button.TextureUris);
        var map = button.GetLocation("Map")!;
        Assert.Equal(
            (true, new Vector2(2.5f, -10), 0, 10),
            (map.EnabledForPaidUser, map.ButtonOffsetPercentage, map.ButtonTypes.Count, map.CycleStartDelayInSecs));
        var beach = button.GetLocation("Beach")!;
        Assert.Equal(
            (false, Vector2.Zero, "Complex"),
            (beach.EnabledForPaidUser, beach.ButtonOffsetPercentage, beach.ButtonTypes.Single()));
        Assert.All(["Room", "Elsewhere", null], location => Assert.Null(button.GetLocation(location)));
        Assert.Equal(2, KestryNetworkHubButtonConfiguration.GetLocationEntries(button.Locations).Count);
        button.LoadFromJsonString("""{"Apps": ["CCO"]}""");
        // If there are no locations, the default ones are used: an empty table would remove a visible button.
        Assert.NotEmpty(button.Locations);
        Assert.All(["MainMenu", "InGame", "Map"], location => Assert.Null(button.GetLocation(location)));
    }

    [Theory]
    [InlineData("LLO", "CCO LLO MGA", "", "CCO MGA"), InlineData("CCO", "CCO LLO MGA", """, "ShowInstalledApps": true""", "LLO MGA CCO")]
    [InlineData("", "CCO Unknown CCO LLO MGA", """, "MaxNbIconToShow": 2""", "CCO LLO"), InlineData("", "BBA CCO LLO", "", "CCO LLO BBA")]
    [InlineData("", "CCO LLO MGA", """, "CycleType": "ResumeCycle" """, "MGA CCO LLO"), InlineData("", "CCO LLO MGA", """, "CycleType": "SESSIONCYCLE" """, "LLO MGA CCO")]
    [InlineData("", "", "", ""), InlineData("", "CCO LLO", """, "CycleType": "Sideways" """, "CCO LLO")]
    public void Tray_order_depends_on_installed_apps_and_the_cycle_type(
        string installed, string apps, string more, string expected)
    {
        Begin(installed);
        SaveManager.Instance.Save("KestryNetworkDrawerAppPosition", 2);
        var drawer = Read<CrossPromoConfiguration>($$"""{"AppDetails": {{ToJsonArray(apps)}}{{more}}}""");
        Assert.Equal(SplitCodes(expected), drawer.AppDetails);
    }

    [Fact]
    public void Reloading_the_tray_configuration_selects_the_next_app_and_keeps_the_counters()
    {
        Begin();
        string GetConfiguration(int version) => $$$"""{"AppDetails": ["CCO", "LLO", "MGA"], "CycleType": "SessionCycle", "News": {{{version}}}, "Filters": {}, "Locations": {"Landing": {"TrayOrientation": "TOP"}, "Broken": 7}}""";

        var drawer = Read<CrossPromoConfiguration>(GetConfiguration(1));
        Assert.Equal(eTrayOrientation.TOP, Assert.Single(drawer.Locations).Value.TrayOrientation);
        drawer.Locations["Landing"].CurrentCountTrayWasAvailable = 2;
        drawer.LoadFromJsonString(GetConfiguration(1));              // the same configuration again
        Assert.Equal("LLO", drawer.AppDetails[0]);
        drawer.LoadFromJsonString(GetConfiguration(2));
        Assert.Equal(("MGA", 2), (drawer.AppDetails[0], drawer.Locations["Landing"].CurrentCountTrayWasAvailable));
    }
}
