using Kestry.Settings;
using Kestry.Tests.Parents.Gate;
using Kestry.UI;

namespace Kestry.Tests.Parents.Settings;

public sealed class LinkTests : IDisposable
{
    private readonly AgeGateFixture _stage = new();
    private readonly List<string> _opened = [];

    public LinkTests()
    {
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        App.UrlOpener = address => _opened.Add(address.AbsoluteUri);
        _stage.Write("Configs/UserAgreement_GooglePlay.json", """{"en": {"Content": ["Be kind."]}}""");
    }

    public void Dispose() => _stage.Dispose();

    /// <summary>Taps a button of the settings that has the effect.</summary>
    private void Tap(string effect, string settings)
    {
        var configuration = Kestry.Configurations.DynamicConfiguration.Create<SettingsConfiguration>();
        configuration.Load();
        configuration.LoadFromJsonString(settings);
        _stage.Write("Interface/LinkToTry.template.json", $$"""{"name": "LinkToTry", "components": [{"type": "KUIButton"}, {{effect}}]}""");
        var button = Objects.Copy(Resources.Load<SceneObject>("Interface/LinkToTry")!);
        foreach (var part in button.AllInChildren<ISettingsConfigurable>(inactive: true)) part.Configuration = configuration;
        var events = Objects.New("Events").Add<EventSystem>();
        button.Get<KUIButton>()!.OnSubmit(new(events));
        Objects.Destroy(events.Object);
        _stage.Settle();
    }

    [Theory]
    [InlineData("a grown-up reads the page", "PrivacyPolicyButtonEffect", "AGE_GATE", "right", "https://maker.example/privacy")]
    [InlineData("a child does not", "PrivacyPolicyButtonEffect", "AGE_GATE", "wrong wrong", "")]
    [InlineData("nobody answers", "PrivacyPolicyButtonEffect", "AGE_GATE", "close", "")]
    [InlineData("a text without a page needs no grown-up", "UserAgreementButtonEffect", "DIALOG_PROMPT", "", "")]
    public void Pages_are_for_grown_ups_and_texts_for_everybody(string why, string effect, string screen, string steps, string expected)
    {
        Tap($$"""{"type": "{{effect}}", "_urlType": "{{(effect.StartsWith("Privacy", StringComparison.Ordinal) ? "PrivacyPolicy" : "UserAgreement")}}"}""", """{"PrivacyPolicyUrl": {"DEFAULT": "https://maker.example/privacy"}}""");
        Assert.True(screen == AgeGateFixture.Screen, why);
        foreach (var step in steps.Split(' ', StringSplitOptions.RemoveEmptyEntries)) _stage.Do(step);
        Assert.Equal(expected, string.Join(" ", _opened));
        if (steps.Length == 0)
        {
            Assert.Contains(Objects.FindActive<Text>(), static text => text.Value == "Be kind.");
            _stage.Play.Tap("Yes");
        }
        _stage.Settle();
        Assert.Equal("MEADOW", AgeGateFixture.Screen);
    }

    [Fact]
    public void Without_internet_a_page_says_so_before_anybody_is_asked()
    {
        App.ReachabilitySource = static () => Reachability.None;
        Kestry.Networking.KestryInternetReachability.PrewarmInstance();
        Tap("""{"type": "OpenUrlButtonEffect", "_urlType": "Facebook"}""", """{"FacebookUrl": "https://maker.example"}""");
        Assert.Equal("DIALOG_PROMPT", AgeGateFixture.Screen);
    }

    [Theory]
    [InlineData("Facebook", """{"FacebookUrl": "https://blocked.example"}""", "\"https://blocked.example\" is not among the pages that may be shown")]
    [InlineData("Facebook", """{"FacebookUrl": "maker.example"}""", "\"maker.example\" is no address to open")]
    [InlineData("Facebook", "{}", "leads nowhere: document \"Settings\" has no \"FacebookUrl\"", "MEADOW")]
    [InlineData("MoreFaq", "{}", "leads nowhere: document \"Help\" has no \"HelpAndFaqUrl\"", "MEADOW")]
    [InlineData("None", "{}", "leads nowhere: its OpenUrlButtonEffect has no \"_urlType\"", "MEADOW")]
    public void Whoever_has_answered_for_a_page_that_cannot_be_shown_is_told_so_and_its_maker_of_one_without_address(string page, string settings, string line, string screen = "DIALOG_PROMPT")
    {
        _stage.Write("Configs/NativeWebView.json", """{"Blacklist": ["blocked.example"]}""");
        Tap($$"""{"type": "OpenUrlButtonEffect", "_urlType": "{{page}}"}""", settings);
        _stage.Do("right");
        _stage.Settle();
        Assert.Equal((screen, 0), (AgeGateFixture.Screen, _opened.Count));
        Assert.EndsWith(line, Assert.Single(_stage.Play.LogLines, static told => told.Contains("Url") || told.Contains("_urlType") || told.Contains(".example")));
    }

    [Theory]
    [InlineData("""{\"CanTap\": false, \"Url\": \"https://board.example\"}""", "MEADOW", "")]
    [InlineData("""{\"Url\": \"https://board.example\"}""", "AGE_GATE", "")]
    [InlineData("""{\"Url\": \"https://board.example\", \"UseAgeGate\": false}""", "MEADOW", "https://board.example/")]
    [InlineData("""{}""", "MEADOW", "")]
    public void The_rating_boards_mark_follows_its_document(string logo, string screen, string expected)
    {
        Tap("""{"type": "Kestry.Settings.ButtonEffects.ESRBButtonEffect"}""", $$"""{"ESRB": "{{logo}}"}""");
        Assert.Equal((screen, expected), (AgeGateFixture.Screen, string.Join(" ", _opened)));
    }
}
