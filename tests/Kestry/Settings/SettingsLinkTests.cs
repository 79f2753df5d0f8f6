using Kestry.Settings;
using Kestry.Tests.Parents.AgeGates;
using Kestry.UI;

namespace Kestry.Tests.Parents.Settings;

public sealed class SettingsLinkTests : IDisposable
{
    private readonly AgeGateFixture _fixture = new();
    private readonly List<string> _opened = [];

    public SettingsLinkTests()
    {
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        App.UrlOpener = address => _opened.Add(address.AbsoluteUri);
        _fixture.Write("Configs/UserAgreement_GooglePlay.json", """{"en": {"Content": ["Be kind."]}}""");
    }

    public void Dispose() => _fixture.Dispose();

    /// <summary>Creates a settings button with this effect and presses it.</summary>
    /// <remarks>The second parameter is the settings configuration, as JSON.</remarks>
    private void Tap(string effect, string settings)
    {
        var configuration = Kestry.Configurations.DynamicConfiguration.Create<SettingsConfiguration>();
        configuration.Load();
        configuration.LoadFromJsonString(settings);
        _fixture.Write("Interface/LinkToTry.template.json", $$"""{"name": "LinkToTry", "components": [{"type": "KUIButton"}, {{effect}}]}""");
        var button = Objects.Copy(Resources.Load<SceneObject>("Interface/LinkToTry")!);
        foreach (var part in button.AllInChildren<ISettingsConfigurable>(inactive: true))
            part.Configuration = configuration;
        var events = Objects.New("Events").Add<EventSystem>();
        button.Get<KUIButton>()!.OnSubmit(new(events));
        Objects.Destroy(events.Object);
        _fixture.Settle();
    }

    [Theory]
    [InlineData("an adult can open the page", "PrivacyPolicyButtonEffect", "AGE_GATE", "right", "https://maker.example/privacy")]
    [InlineData("a child can't open it", "PrivacyPolicyButtonEffect", "AGE_GATE", "wrong wrong", "")]
    [InlineData("closing the gate opens nothing", "PrivacyPolicyButtonEffect", "AGE_GATE", "close", "")]
    [InlineData("a text without a page needs no age gate", "UserAgreementButtonEffect", "DIALOG_PROMPT", "", "")]
    public void Web_pages_need_an_age_gate_but_texts_do_not(
        string why, string effect, string view, string steps, string expected)
    {
        Tap($$"""{"type": "{{effect}}", "_urlType": "{{(effect.StartsWith("Privacy", StringComparison.Ordinal) ? "PrivacyPolicy" : "UserAgreement")}}"}""", """{"PrivacyPolicyUrl": {"DEFAULT": "https://maker.example/privacy"}}""");
        Assert.True(view == AgeGateFixture.CurrentViewKey, why);
        foreach (var step in steps.Split(' ', StringSplitOptions.RemoveEmptyEntries)) _fixture.Perform(step);
        Assert.Equal(expected, string.Join(" ", _opened));
        if (steps.Length == 0)
        {
            Assert.Contains(Objects.FindActive<Text>(), static text => text.Value == "Be kind.");
            _fixture.Play.Tap("Yes");
        }
        _fixture.Settle();
        Assert.Equal("MEADOW", AgeGateFixture.CurrentViewKey);
    }

    [Fact]
    public void Missing_internet_is_reported_before_the_age_gate()
    {
        App.ReachabilitySource = static () => Reachability.None;
        Kestry.Networking.KestryInternetReachability.PrewarmInstance();
        Tap("""{"type": "OpenUrlButtonEffect", "_urlType": "Facebook"}""", """{"FacebookUrl": "https://maker.example"}""");
        Assert.Equal("DIALOG_PROMPT", AgeGateFixture.CurrentViewKey);
    }

    [Theory]
    [InlineData("Facebook", """{"FacebookUrl": "https://blocked.example"}""", "\"https://blocked.example\" was not opened: the document \"NativeWebView\" does not allow its domain")]
    [InlineData("Facebook", """{"FacebookUrl": "maker.example"}""", "\"maker.example\" is not opened: it has to begin with http, https or mailto")]
    [InlineData("Facebook", "{}", "has no web page to open: document \"Settings\" has no \"FacebookUrl\"", "MEADOW")]
    [InlineData("MoreFaq", "{}", "has no web page to open: document \"Help\" has no \"HelpAndFaqUrl\"", "MEADOW")]
    [InlineData("None", "{}", "has no web page to open: its OpenUrlButtonEffect has no \"_urlType\"", "MEADOW")]
    public void Page_that_cannot_be_opened_is_logged(string page, string settings, string message, string view = "DIALOG_PROMPT")
    {
        _fixture.Write("Configs/NativeWebView.json", """{"Blacklist": ["blocked.example"]}""");
        Tap($$"""{"type": "OpenUrlButtonEffect", "_urlType": "{{page}}"}""", settings);
        _fixture.Perform("right");
        _fixture.Settle();
        Assert.Equal((view, 0), (AgeGateFixture.CurrentViewKey, _opened.Count));
        var warning = Assert.Single(_fixture.Play.LogLines, static line =>
            line.Contains("Url") || line.Contains("_urlType") || line.Contains(".example"));
        Assert.EndsWith(message, warning);
    }

    [Theory]
    [InlineData("""{\"CanTap\": false, \"Url\": \"https://board.example\"}""", "MEADOW", "")]
    [InlineData("""{\"Url\": \"https://board.example\"}""", "AGE_GATE", "")]
    [InlineData("""{\"Url\": \"https://board.example\", \"UseAgeGate\": false}""", "MEADOW", "https://board.example/")]
    [InlineData("""{}""", "MEADOW", "")]
    public void Rating_board_logo_follows_the_configuration(string logo, string view, string expected)
    {
        Tap("""{"type": "Kestry.Settings.ButtonEffects.ESRBButtonEffect"}""", $$"""{"ESRB": "{{logo}}"}""");
        Assert.Equal((view, expected), (AgeGateFixture.CurrentViewKey, string.Join(" ", _opened)));
    }
}
