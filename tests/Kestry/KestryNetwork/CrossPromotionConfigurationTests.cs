using Kestry.CrossPromo;
using Kestry.KestryNetwork;
using Kestry.Saving;
using static Kestry.Tests.Network.CrossPromotionFixture;

namespace Kestry.Tests.Network;

public sealed class CrossPromotionConfigurationTests : IDisposable
{
    private CrossPromotionFixture? _toys;

    public void Dispose() => _toys?.Dispose();

    private void Begin(string owned = "") => _toys = new(owned.Split(' '));

    private static string[] Codes(string codes) => codes.Split(' ', StringSplitOptions.RemoveEmptyEntries);
    private static string ListOf(string codes) => "[" + string.Join(", ", Codes(codes).Select(static code => $"\"{code}\"")) + "]";

    [Theory]
    [InlineData("", "CCO LLO MGA", "", "CCO LLO MGA")]
    [InlineData("LLO", "CCO LLO MGA", "", "CCO MGA")]
    [InlineData("LLO", "CCO LLO MGA", """, "ShowInstalledApps": true""", "CCO MGA LLO")]
    [InlineData("LLO", "CCO LLO MGA", """, "ShowInstalledApps": true, "ReprioritizeInstalledApps": false""", "CCO LLO MGA")]
    [InlineData("", "BBA CCO", "", "CCO BBA")]                                        // one of them stands fifth, or last
    [InlineData("", "BBA CCO LLO MGA PPO TWH", "", "CCO LLO MGA PPO BBA TWH")]
    public void What_the_child_has_already_does_not_stand_on_the_shelf_or_comes_last(string owned, string apps, string more, string expected)
    {
        Begin(owned);
        var campaigns = Read<KestryNetworkHubCampaignConfiguration>($$$"""{"Campaigns": {"Shelf": {"Apps": {{{ListOf(apps)}}}}}{{{more}}}}""");
        Assert.Equal(Codes(expected), campaigns.GetLocationByType("Shelf")!.Apps);
    }

    [Theory]
    [InlineData("""{"Apps": ["CCO", "LLO", "MGA"], "MaxNbIconToShow": 2}""", "CCO LLO"), InlineData("""{"Apps": ["CCO"], "MaxNbIconToShow": 2}""", "CCO"), InlineData("""{"Apps": ["CCO"], "MaxNbIconToShow": -1}""", "")]
    [InlineData("{}", ""), InlineData("""{"Apps": 3}""", "Default"), InlineData("""{"Apps": ["CCO", 4, null], "Locations": "Everywhere", "CycleType": "Backwards"}""", "CCO")]
    public void A_strange_campaign_is_read_as_far_as_it_can_be(string campaign, string apps)
    {
        Begin();
        var campaigns = Read<KestryNetworkHubCampaignConfiguration>($$$"""{"Campaigns": {"Strange": {{{campaign}}}, "None": 3}}""");
        Assert.Equal(Codes(apps), Assert.Single(campaigns.Locations).Apps);
        campaigns.LoadFromJsonString("""{"Campaigns": []}""");
        Assert.Empty(campaigns.Locations);
    }

    [Theory, InlineData("ResumeCycle", "CCO LLO MGA CCO", "LLO"), InlineData("sessioncycle", "CCO LLO MGA CCO", "CCO"), InlineData("NoCycle", "CCO CCO CCO CCO", "CCO")]
    public void Toys_take_turns(string cycle, string shown, string afterRestart)
    {
        Begin();
        var document = $$$"""{"Campaigns": {"Places": {"CycleType": "{{{cycle}}}", "Apps": ["CCO", "LLO", "MGA"]} }}""";
        var places = Read<KestryNetworkHubCampaignConfiguration>(document).Locations[0];
        foreach (var toy in Codes(shown))
        {
            Assert.Equal(toy, places.GetApp());
            places.SaveAppCyclePosition();
        }
        Assert.Equal(afterRestart, Read<KestryNetworkHubCampaignConfiguration>(document).Locations[0].GetApp());
    }

    /// <summary>While a popup waits to be shown.</summary>
    [Fact]
    public void A_toy_has_had_its_turn_also_when_documents_are_read_anew_meanwhile()
    {
        Begin();
        _ = new KestryNetworkHubAdService();
        var campaigns = KestryNetworkHubAdService.Configuration!;
        Read(1);
        var popup = new CachedAd(default, campaigns.Locations[0]);
        Read(2);
        popup.CurrentServingRequest.SaveAppCyclePosition();
        Assert.Equal("LLO", campaigns.Locations[0].GetApp());

        void Read(int news) => campaigns.LoadFromJsonString($$$"""{"News": {{{news}}}, "Campaigns": {"Places": {"Apps": ["CCO", "LLO", "MGA"]} }}""");
    }

    [Theory]
    [InlineData("CCO", 5, 0, "BBA LLO MGA PPO TWH"), InlineData("CCO", 6, 0, "BBA LLO MGA PPO TWH CCO"), InlineData("", 5, 2, "BBA CCO"), InlineData("BBA TWH", 5, 5, "CCO LLO MGA PPO BBA")]
    public void The_button_shows_what_is_new_first(string owned, int enough, int most, string expected)
    {
        Begin(owned);
        var button = Read<KestryNetworkHubButtonConfiguration>($$"""{"Apps": {{ListOf("BBA CCO LLO MGA PPO TWH")}}, "IconCountToReprioritizeInstalledApps": {{enough}}, "MaxNbIconToShow": {{most}}}""");
        Assert.Equal(Codes(expected), button.Apps);
    }

    [Fact]
    public void The_button_stands_only_where_its_document_says()
    {
        Begin();
        var button = Read<KestryNetworkHubButtonConfiguration>("""
            {"Apps": ["BBA_summer", "CCO", "Unknown"], "Mask": "M.png", "FetchFromServerInHours": 0, "CycleType": "Sideways",
             "Locations": {"Map": {"EnabledForPaidUser": true, "ButtonOffsetPercentage": "2.5,-10", "ButtonTypes": []}, "Room": 5, "Beach": {"EnabledForPaidUser": "perhaps", "ButtonOffsetPercentage": "far"}}}
            """);
        Assert.Equal((1, KestryNetworkHubCycle.eType.NoCycle), (button.FetchFromServerInHours, button.CycleType));
        Assert.Equal(["https://toys.example/M.png", "https://toys.example/CCO_icon.png", "https://toys.example/M.png", "https://toys.example/M.png"], button.TextureUris);
        var map = button.GetLocation("Map")!;
        Assert.Equal((true, new Vector2(2.5f, -10), 0, 10), (map.EnabledForPaidUser, map.ButtonOffsetPercentage, map.ButtonTypes.Count, map.CycleStartDelayInSecs));
        Assert.Equal((false, Vector2.Zero, "Complex"), (button.GetLocation("Beach")!.EnabledForPaidUser, button.GetLocation("Beach")!.ButtonOffsetPercentage, button.GetLocation("Beach")!.ButtonTypes.Single()));
        Assert.All(["Room", "Elsewhere", null], place => Assert.Null(button.GetLocation(place)));
        Assert.Equal(2, KestryNetworkHubButtonConfiguration.GetLocationEntries(button.Locations).Count);
        button.LoadFromJsonString("""{"Apps": ["CCO"]}""");
        Assert.NotEmpty(button.Locations);                   // an empty table would take away the button that is there
        Assert.All(["MainMenu", "InGame", "Map"], place => Assert.Null(button.GetLocation(place)));
    }

    [Theory]
    [InlineData("LLO", "CCO LLO MGA", "", "CCO MGA"), InlineData("CCO", "CCO LLO MGA", """, "ShowInstalledApps": true""", "LLO MGA CCO")]
    [InlineData("", "CCO Unknown CCO LLO MGA", """, "MaxNbIconToShow": 2""", "CCO LLO"), InlineData("", "BBA CCO LLO", "", "CCO LLO BBA")]
    [InlineData("", "CCO LLO MGA", """, "CycleType": "ResumeCycle" """, "MGA CCO LLO"), InlineData("", "CCO LLO MGA", """, "CycleType": "SESSIONCYCLE" """, "LLO MGA CCO")]
    [InlineData("", "", "", ""), InlineData("", "CCO LLO", """, "CycleType": "Sideways" """, "CCO LLO")]
    public void The_tray_has_its_own_order(string owned, string apps, string more, string expected)
    {
        Begin(owned);
        SaveManager.Instance.Save("KestryNetworkDrawerAppPosition", 2);
        var drawer = Read<CrossPromoConfiguration>($$"""{"AppDetails": {{ListOf(apps)}}{{more}}}""");
        Assert.Equal(Codes(expected), drawer.AppDetails);
    }

    [Fact]
    public void The_tray_turns_with_each_new_document_and_remembers_how_often_it_was_seen()
    {
        Begin();
        string Document(int news) => $$$"""{"AppDetails": ["CCO", "LLO", "MGA"], "CycleType": "SessionCycle", "News": {{{news}}}, "Filters": {}, "Locations": {"Landing": {"TrayOrientation": "TOP"}, "Broken": 7}}""";

        var drawer = Read<CrossPromoConfiguration>(Document(1));
        Assert.Equal(eTrayOrientation.TOP, Assert.Single(drawer.Locations).Value.TrayOrientation);
        drawer.Locations["Landing"].CurrentCountTrayWasAvailable = 2;
        drawer.LoadFromJsonString(Document(1));              // nothing new
        Assert.Equal("LLO", drawer.AppDetails[0]);
        drawer.LoadFromJsonString(Document(2));
        Assert.Equal(("MGA", 2), (drawer.AppDetails[0], drawer.Locations["Landing"].CurrentCountTrayWasAvailable));
    }
}
