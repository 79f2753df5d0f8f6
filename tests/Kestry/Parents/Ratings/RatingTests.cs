using Kestry.Audio;
using Kestry.Configurations;
using Kestry.Networking;
using Kestry.Platforms;
using Kestry.Ratings;
using Kestry.Ratings.Distribution;
using Kestry.Tests.Parents.AgeGates;
using Kestry.Voiceovers;

namespace Kestry.Tests.Parents.Ratings;

public sealed class RatingRuleTests : IDisposable
{
    private const string Page = """{"Url": {"GOOGLEPLAY": "https://shop.example/app?id={0}"}}""";

    private readonly TestContent _content = new();
    private readonly Play _play = new();
    private int _asked;

    public RatingRuleTests()
    {
        DataServerClient.IsOffline = true;
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        Phone.Current.RatingRequest = () => _asked++;
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    [Theory]
    [InlineData("a new player is asked after the sixth loop", Page, 0, ".....!...", "")]
    [InlineData("a returning player is asked after the second loop of the session", Page, 20, ".!..", "")]
    [InlineData("remote configuration can ask earlier and more often", """{"Url": {"DEFAULT": "https://shop.example"}, "MinLoopsLifetime": 1, "MinLoopsSession": 1, "MaxPerSession": 2}""", 0, "!!.", "")]
    [InlineData("players are not asked without a store page", """{"MinLoopsLifetime": 1}""", 20, "....", "")]
    [InlineData("invalid values are replaced by the defaults", """{"Url": {"DEFAULT": "https://shop.example"}, "MinLoopsLifetime": [], "MaxPerSession": {}}""", 4, ".!.", "")]
    [InlineData("players are not asked without internet", Page, 20, "....", "offline")]
    [InlineData("players who have rated the app are not asked", Page, 20, "....", "rated")]
    [InlineData("players are not asked until the game's own condition is met", Page, 20, "....", "early")]
    public void Rating_request_appears_after_the_configured_number_of_completed_rounds(
        string why, string document, int loopsBefore, string expected, string state)
    {
        _content.Write("test/Configs/RateThisApp.json", document);
        var ratings = RateThisAppManager.Instance;
        ratings.GameLoopsCompletedLifetime = loopsBefore;
        if (state == "offline")
        {
            App.ReachabilitySource = static () => Reachability.None;
            KestryInternetReachability.PrewarmInstance();
        }
        if (state == "rated") ratings.IsAppRated = true;
        if (state == "early") RateThisAppManager.HasCompletedInitialCondition = static () => false;

        Assert.True(expected == string.Concat(expected.Select(_ => ratings.TriggerPopup() ? '!' : '.')), why);
        int requests = expected.Count(static c => c == '!');
        Assert.Equal((loopsBefore + expected.Length, requests), (ratings.GameLoopsCompletedLifetime, _asked));
    }

    [Fact]
    public void App_counts_as_rated_only_if_the_store_page_opened()
    {
        _content.Write("test/Configs/RateThisApp.json", Page);
        var opened = new List<string>();
        App.UrlOpener = static _ => throw new InvalidOperationException("no browser");
        RateThisAppManager.Instance.HandleRateItPressed();
        Assert.False(RateThisAppManager.Instance.IsAppRated);
        App.UrlOpener = address => opened.Add(address.AbsoluteUri);
        RateThisAppManager.Instance.HandleRateItPressed();
        Assert.True(RateThisAppManager.Instance.IsAppRated);
        Assert.Equal(["https://shop.example/app?id=" + App.Identifier], opened);
    }

    [Fact]
    public void ToQueryString_escapes_special_characters() =>
        Assert.Equal("?from=a%26b%3Dc&%C3%BC=1", AppDistributionPlatform.ToQueryString(new Dictionary<string, string> { ["from"] = "a&b=c", ["ü"] = "1" }));
}

public sealed class RatingDialogTests : IDisposable
{
    private readonly AgeGateFixture _fixture = new();
    private readonly List<string> _opened = [];

    public RatingDialogTests()
    {
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        App.UrlOpener = address => _opened.Add(address.Host);
        _fixture.Write("DynamicConfigs/RateThisApp.asset.json", """{"type": "RateThisAppConfiguration", "_googlePlayHost": "shop.example"}""");
        _fixture.Write("Configs/RateThisApp_GooglePlay.json", """{"MaxPerSession": 2}""");            // without "UseAgeGate"
    }

    public void Dispose() => _fixture.Dispose();

    [Theory]
    [InlineData("Yes right", "shop.example")]
    [InlineData("Yes wrong wrong", "")]
    [InlineData("Yes close", "")]
    [InlineData("Close", "")]
    public void Store_page_opens_only_after_the_age_gate_is_passed(string steps, string expected)
    {
        Kestry.Flow.FlowManager.Instance.TriggerAction("GO_TO_SHOP");
        _fixture.Settle();
        RateThisAppManager.Instance.TriggerRateThisApp();
        _fixture.Settle();
        Assert.Equal("DIALOG_PROMPT", AgeGateFixture.CurrentViewKey);
        foreach (var step in steps.Split(' '))
            if (step is "Yes" or "Close")
            {
                _fixture.Play.Tap(step);
                _fixture.Settle();
                Assert.Equal(step == "Yes" ? "AGE_GATE" : "SHOP", AgeGateFixture.CurrentViewKey);
            }
            else _fixture.Perform(step);
        Assert.Equal(
            ("SHOP", expected, expected.Length > 0),
            (AgeGateFixture.CurrentViewKey, string.Join(" ", _opened), RateThisAppManager.Instance.IsAppRated));
    }

    [Theory, InlineData("CLOSE"), InlineData("LEAVE")]
    public void Closing_the_rating_view_resumes_paused_voiceovers(string closingAction)
    {
        _fixture.Write("Scenes/OldGate.scene.json", """{"objects": [{"name": "OldGate", "components": [{"type": "RateThisAppView"}]}]}""");
        foreach (var (action, isPaused) in ((string, bool)[])[("GO_TO_OLD_GATE", true), (closingAction, false)])
        {
            Kestry.Flow.FlowManager.Instance.TriggerAction(action);
            _fixture.Settle();
            Assert.Equal(
                (isPaused, isPaused),
                (VoiceoverManager.Instance.IsPaused, AudioManager.Instance.IsVOSFXPaused));
        }
    }
}
