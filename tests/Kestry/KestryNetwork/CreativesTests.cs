using Kestry.Configurations;
using Kestry.KestryNetwork;
using Kestry.Platforms;
using Kestry.Purchasing;
using Kestry.Serialization.Json;

namespace Kestry.Tests.KestryNetwork;

public sealed class CreativesTests : IDisposable
{
    private readonly TestContent _content = new();
    private readonly Play _play = new();

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private static T Read<T>(string text) where T : DynamicConfiguration
    {
        var configuration = DynamicConfiguration.Create<T>();
        configuration.LoadFromJsonString(text);
        return configuration;
    }

    [Fact]
    public void Creatives_are_chosen_by_weight_and_videos_by_country()
    {
        Read<KestryNetworkCreativesConfiguration>("""
            {"Tiers": {"Small": {"Resolution": "720", "Countries": ["XX"]}, "Any": {"Resolution": "9"}, "Broken": 5},
             "Creatives": {"BBA": {"IconURI": [{"URI": "a.png"}, {"URI": "b.png", "Weight": 300}, 7], "ImageURI": [{"URI": "c.png", "Weight": 0}], "VideoURI": [{"URI": "1080/bake_1080.avi"}, {"URI": "bare"}]}, "Broken": []}}
            """);
        var app = KestryNetworkCreativesConfiguration.GetAppMetadata("BBA")!;
        int heavyCount = Enumerable.Range(0, 1000).Count(_ => AppMetadata.SetWeightSelectedURI(app.IconURIInfo!) == "b.png");
        Assert.InRange(heavyCount, 700, 800);
        Assert.Equal("c.png", AppMetadata.SetWeightSelectedURI(app.ImageURIInfo!));
        Assert.Equal(["720/bake_720.avi", "bare"], app.VideoURIInfo!.Creatives.Select(static video => video.URI));
        Assert.Null(KestryNetworkCreativesConfiguration.GetAppMetadata("Broken"));
        Read<KestryNetworkCreativesConfiguration>("""{"Creatives": {}}""");
        Assert.Null(KestryNetworkCreativesConfiguration.GetAppMetadata("BBA"));
    }

    [Theory]
    [InlineData("BBA", "FR", false), InlineData("BBA", "fr", true), InlineData("BBA", "DE", true), InlineData("TWH", "FR", true), InlineData("None", "FR", true)]
    public void Apps_of_a_brand_can_be_blocked_in_a_country(string app, string country, bool isAvailable)
    {
        var distribution = Read<KestryNetworkDistributionConfiguration>("""{"APP_BRANDS": {"BBA": "Burrow", "TWH": 3}, "BRAND_BLOCKED": {"Burrow": ["FR"]}}""");
        Assert.Equal(isAvailable, distribution.IsAppAvailable(app, country));
    }

    [Theory]
    [InlineData(-1, "P00"), InlineData(0, "P00"), InlineData(0.005f, "P00"), InlineData(9.99f, "P01"), InlineData(9.995f, "P00"), InlineData(10, "P10"), InlineData(29.99f, "P20"), InlineData(1000, "P30")]
    public void Spending_tier_depends_on_the_players_total_spending(float total, string tier)
    {
        Assert.Equal("P00", KestryNetworkUser.PlayerSpendingTier);
        KestryNetworkUser.TotalSpending = () => total;
        Assert.Equal(tier, KestryNetworkUser.PlayerSpendingTier);
    }

    [Theory]
    [InlineData("en-US", "T1US"), InlineData("en-CA", "T1EN"), InlineData("zh-TW", "T1ZH"), InlineData("ja-JP", "TROW"), InlineData("", "TROW")]
    public void Country_tier_for_ads_is_derived_from_the_device_locale(string locale, string tier)
    {
        Phone.Current.LocaleId = locale;
        StoreLocalization.Initialize();
        Assert.Equal(tier, PlayerDefinition.CountryTierByLocale());
    }

    [Fact]
    public void Store_URL_contains_the_escaped_campaign_parameters()
    {
        var openedUrls = new List<string>();
        App.UrlOpener = address => openedUrls.Add(address.AbsoluteUri);
        Dictionary<string, object> parameters = new() { ["utm_campaign"] = "KQ_TRO_a&b", ["utm_medium"] = "Ico", ["utm_source"] = "Drawer" };
        _content.Write("test/Online/Services.asset.json", """{"type": "OnlineServices"}""");
        new GooglePlay().OpenProductPage("com.kestry.toy", parameters);
        Assert.Empty(openedUrls);                                // there is no StoreURL yet
        OnlineServices.Instance!.StoreURL = "https://shop.example/";
        new GooglePlay().OpenPreloadedProductPage("com.kestry.toy&id=other", parameters);
        Assert.Equal(["https://shop.example/store/apps/details?id=com.kestry.toy%26id%3Dother&utm_campaign=KQ_TRO_a%26b&utm_medium=Ico&utm_source=Drawer"], openedUrls);
    }
}
