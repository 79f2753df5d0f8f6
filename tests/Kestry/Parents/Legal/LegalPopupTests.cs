using Kestry.Core;
using Kestry.Flow;
using Kestry.Legal;
using Kestry.Localization;
using Kestry.Tests.Parents.AgeGates;
using Kestry.UI;

namespace Kestry.Tests.Parents.Legal;

/// <summary>Opens the legal view on the way from one view, the meadow, to the next, the shop.</summary>
public sealed class LegalPopupTests : IDisposable
{
    private const string Message = "\"Enabled\": true, \"TitleKey\": \"OK\", \"MessageKey\": \"RATE_THIS_APP_MSG\"";

    private readonly AgeGateFixture _fixture = new();
    private readonly List<string> _opened = [];
    private int _shopLoads;

    public LegalPopupTests()
    {
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        App.UrlOpener = address => _opened.Add(address.Host);
        var texts = new LocalizationService([]);
        texts.SetLocale(Locale.Parse("en")!);
        CoreServices.Set<ILocalizationService>(texts);
        _fixture.Write("XML/Flow.xml", """
            <flow>
                <view key="MEADOW" name="Meadow"/> <view key="SHOP" name="Shop"/> <action key="GO_TO_SHOP" view="SHOP" reload="true" queue="true"/>
                <view key="TERMS" name="Legal"><parameter key="NEXT_ACTION" type="string">GO_TO_SHOP</parameter></view> <action key="GO_TO_TERMS" view="TERMS" popup="true" queue="true" overlay="false"/>
            </flow>
            """);
        FlowManager.Instance.Launch("XML/Flow", "MEADOW");
        _fixture.Settle();
        Scene.WasLoaded += OnSceneLoaded;
        LegalRequirementsManager.Initialize();
    }

    public void Dispose()
    {
        Scene.WasLoaded -= OnSceneLoaded;
        _fixture.Dispose();
    }

    private void OnSceneLoaded(Scene scene) => _shopLoads += scene.Name == "Shop" ? 1 : 0;

    private void Enter(string document)
    {
        _fixture.Write("Configs/LegalPopup_GooglePlay.json", "{" + document + "}");
        FlowManager.Instance.TriggerAction("GO_TO_TERMS");
        Settle();
    }

    // Waits several times, because each view can open another one.
    private void Settle()
    {
        for (int i = 0; i < 3; i++) _fixture.Settle();
    }

    [Theory]
    [InlineData("Yes", 1)]
    [InlineData("Close", 2)]
    [InlineData("back", 2)]
    public void Legal_message_is_shown_again_until_it_is_confirmed(string answer, int shown)
    {
        for (int i = 0; i < 2; i++)
        {
            Enter(Message + ", \"ShowCloseButton\": true");
            if (AgeGateFixture.CurrentViewKey == "LEGAL_PROMPT")
            {
                _fixture.Play.StepFor(1);                     // buttons ignore taps right after they have appeared
                if (answer == "back") _fixture.Play.Hand.PressKey(Key.Escape);
                else _fixture.Play.Tap(answer);
                Settle();
            }
            Assert.Equal(("SHOP", i + 1), (AgeGateFixture.CurrentViewKey, _shopLoads));
        }
        Assert.Equal(shown, _fixture.Events.Count(static e => e == "LegalPopup.PopupShown"));
        Assert.Equal(answer == "Yes" ? 1 : 0, _fixture.Events.Count(static e => e == "LegalPopup.ConfirmPressed"));
        Enter(Message.Replace("RATE_THIS_APP_MSG", "RATE_THIS_APP_YES"));
        Assert.Equal("LEGAL_PROMPT", AgeGateFixture.CurrentViewKey);
    }

    [Theory]
    [InlineData("\"Enabled\": false, \"MessageKey\": \"RATE_THIS_APP_MSG\"")]
    [InlineData("\"Enabled\": true")]
    [InlineData("\"Enabled\": true, \"MessageKey\": \"NOBODY_WROTE_THIS\"")]
    [InlineData("\"Enabled\": true, \"MessageKey\": [\"RATE_THIS_APP_MSG\"]")]
    public void Next_view_opens_immediately_if_there_is_no_legal_message(string document)
    {
        Enter(document);
        Assert.Equal(("SHOP", 1), (AgeGateFixture.CurrentViewKey, _shopLoads));
        Assert.Empty(_fixture.Events);
    }

    [Fact]
    public void Links_open_behind_an_age_gate_unless_it_is_disabled()
    {
        Enter(Message + """
            , "Links": ["?", {"Text": "RATE_APP_BTN", "URL": {"DEFAULT": "https://terms.example", "de": "https://bedingungen.example"}},
                        {"Text": "RATE_THIS_APP_YES", "UseAgeGate": false, "URL": {"en": "https://open.example"}}]
            """);
        Link(1);
        _fixture.Perform("wrong");
        _fixture.Perform("wrong");
        Assert.Equal(("LEGAL_PROMPT", 0), (AgeGateFixture.CurrentViewKey, _opened.Count));
        Link(1);
        _fixture.Perform("right");
        Link(2);
        Assert.Equal(["terms.example", "open.example"], _opened);
        Assert.Equal(["Link Link=Rate this game", "Link Link=Rate it"], _fixture.Events.Where(static e => e.StartsWith("Link", StringComparison.Ordinal)));
        Assert.Equal(("LEGAL_PROMPT", 0, true), (AgeGateFixture.CurrentViewKey, _shopLoads, Input.MultiTouch));

        void Link(int number)
        {
            var links = Objects.FindActive<LegalLink>().OrderByDescending(static link => link.Transform.Position.Y);
            _fixture.Play.Hand.Tap(Play.PointOf(links.ElementAt(number - 1).Object));
            _fixture.Settle();
        }
    }
}
