using Kestry.Audio;
using Kestry.Configurations;
using Kestry.Networking;
using Kestry.Platforms;
using Kestry.Ratings;
using Kestry.Ratings.Distribution;
using Kestry.Tests.Parents.Gate;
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
    [InlineData("who played before is asked after the second of the day", Page, 20, ".!..", "")]
    [InlineData("the operators want it sooner and twice", """{"Url": {"DEFAULT": "https://shop.example"}, "MinLoopsLifetime": 1, "MinLoopsSession": 1, "MaxPerSession": 2}""", 0, "!!.", "")]
    [InlineData("there is no page to rate on", """{"MinLoopsLifetime": 1}""", 20, "....", "")]
    [InlineData("values of the wrong kind are the usual ones", """{"Url": {"DEFAULT": "https://shop.example"}, "MinLoopsLifetime": [], "MaxPerSession": {}}""", 4, ".!.", "")]
    [InlineData("without internet nobody is asked", Page, 20, "....", "offline")]
    [InlineData("who has rated is left alone", Page, 20, "....", "rated")]
    [InlineData("the game says that it is too early", Page, 20, "....", "early")]
    public void Players_are_asked_for_a_rating_when_they_have_an_opinion(string why, string document, int loopsBefore, string expected, string state)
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
        Assert.Equal((loopsBefore + expected.Length, expected.Count(static c => c == '!')), (ratings.GameLoopsCompletedLifetime, _asked));
    }

    [Fact]
    public void Only_a_page_that_opened_counts_as_rated()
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
    public void What_an_address_says_cannot_add_to_it() =>
        Assert.Equal("?from=a%26b%3Dc&%C3%BC=1", AppDistributionPlatform.ToQueryString(new Dictionary<string, string> { ["from"] = "a&b=c", ["ü"] = "1" }));
}

public sealed class RatingDialogTests : IDisposable
{
    private readonly AgeGateFixture _stage = new();
    private readonly List<string> _opened = [];

    public RatingDialogTests()
    {
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        App.UrlOpener = address => _opened.Add(address.Host);
        _stage.Write("DynamicConfigs/RateThisApp.asset.json", """{"type": "RateThisAppConfiguration", "_googlePlayHost": "shop.example"}""");
        _stage.Write("Configs/RateThisApp_GooglePlay.json", """{"MaxPerSession": 2}""");            // says nothing of grown-ups
    }

    public void Dispose() => _stage.Dispose();

    [Theory]
    [InlineData("Yes right", "shop.example")]
    [InlineData("Yes wrong wrong", "")]
    [InlineData("Yes close", "")]
    [InlineData("Close", "")]
    public void Only_a_grown_up_is_led_to_the_shop_and_the_game_is_there_again(string steps, string expected)
    {
        Kestry.Flow.FlowManager.Instance.TriggerAction("GO_TO_SHOP");
        _stage.Settle();
        RateThisAppManager.Instance.TriggerRateThisApp();
        _stage.Settle();
        Assert.Equal("DIALOG_PROMPT", AgeGateFixture.Screen);
        foreach (var step in steps.Split(' '))
            if (step is "Yes" or "Close")
            {
                _stage.Play.Tap(step);
                _stage.Settle();
                Assert.Equal(step == "Yes" ? "AGE_GATE" : "SHOP", AgeGateFixture.Screen);
            }
            else _stage.Do(step);
        Assert.Equal(("SHOP", expected, expected.Length > 0), (AgeGateFixture.Screen, string.Join(" ", _opened), RateThisAppManager.Instance.IsAppRated));
    }

    [Theory, InlineData("CLOSE"), InlineData("LEAVE")]
    public void However_the_question_goes_voices_are_heard_again(string way)
    {
        _stage.Write("Scenes/OldGate.scene.json", """{"objects": [{"name": "OldGate", "components": [{"type": "RateThisAppView"}]}]}""");
        foreach (var (action, isSilent) in ((string, bool)[])[("GO_TO_OLD_GATE", true), (way, false)])
        {
            Kestry.Flow.FlowManager.Instance.TriggerAction(action);
            _stage.Settle();
            Assert.Equal((isSilent, isSilent), (VoiceoverManager.Instance.IsPaused, AudioManager.Instance.IsVOSFXPaused));
        }
    }
}
