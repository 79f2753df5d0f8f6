using Kestry.Core;
using Kestry.Flow;
using Kestry.Legal;
using Kestry.Localization;
using Kestry.Tests.Parents.Gate;
using Kestry.UI;

namespace Kestry.Tests.Parents.Legal;

/// <summary>On the way from the meadow to the shop.</summary>
public sealed class LegalPopupTests : IDisposable
{
    private const string Message = "\"Enabled\": true, \"TitleKey\": \"OK\", \"MessageKey\": \"RATE_THIS_APP_MSG\"";

    private readonly AgeGateFixture _stage = new();
    private readonly List<string> _opened = [];
    private int _ledOn;

    public LegalPopupTests()
    {
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        App.UrlOpener = address => _opened.Add(address.Host);
        var texts = new LocalizationService([]);
        texts.SetLocale(Locale.Parse("en")!);
        CoreServices.Set<ILocalizationService>(texts);
        _stage.Write("XML/Flow.xml", """
            <flow>
                <view key="MEADOW" name="Meadow"/> <view key="SHOP" name="Shop"/> <action key="GO_TO_SHOP" view="SHOP" reload="true" queue="true"/>
                <view key="TERMS" name="Legal"><parameter key="NEXT_ACTION" type="string">GO_TO_SHOP</parameter></view> <action key="GO_TO_TERMS" view="TERMS" popup="true" queue="true" overlay="false"/>
            </flow>
            """);
        FlowManager.Instance.Launch("XML/Flow", "MEADOW");
        _stage.Settle();
        Scene.WasLoaded += OnSceneLoaded;
        LegalRequirementsManager.Initialize();
    }

    public void Dispose()
    {
        Scene.WasLoaded -= OnSceneLoaded;
        _stage.Dispose();
    }

    private void OnSceneLoaded(Scene scene) => _ledOn += scene.Name == "Shop" ? 1 : 0;

    private void Enter(string document)
    {
        _stage.Write("Configs/LegalPopup_GooglePlay.json", "{" + document + "}");
        FlowManager.Instance.TriggerAction("GO_TO_TERMS");
        Settle();
    }

    // One screen leads to the next.
    private void Settle()
    {
        for (int i = 0; i < 3; i++) _stage.Settle();
    }

    [Theory]
    [InlineData("Yes", 1)]
    [InlineData("Close", 2)]
    [InlineData("back", 2)]
    public void A_message_leads_on_once_and_comes_back_until_it_is_confirmed(string answer, int shown)
    {
        for (int i = 0; i < 2; i++)
        {
            Enter(Message + ", \"ShowCloseButton\": true");
            if (AgeGateFixture.Screen == "LEGAL_PROMPT")
            {
                _stage.Play.StepFor(1);                     // nobody means a button that has just come
                if (answer == "back") _stage.Play.Hand.PressKey(Key.Escape);
                else _stage.Play.Tap(answer);
                Settle();
            }
            Assert.Equal(("SHOP", i + 1), (AgeGateFixture.Screen, _ledOn));
        }
        Assert.Equal(shown, _stage.Events.Count(static e => e == "LegalPopup.PopupShown"));
        Assert.Equal(answer == "Yes" ? 1 : 0, _stage.Events.Count(static e => e == "LegalPopup.ConfirmPressed"));
        Enter(Message.Replace("RATE_THIS_APP_MSG", "RATE_THIS_APP_YES"));
        Assert.Equal("LEGAL_PROMPT", AgeGateFixture.Screen);
    }

    [Theory]
    [InlineData("\"Enabled\": false, \"MessageKey\": \"RATE_THIS_APP_MSG\"")]
    [InlineData("\"Enabled\": true")]
    [InlineData("\"Enabled\": true, \"MessageKey\": \"NOBODY_WROTE_THIS\"")]
    [InlineData("\"Enabled\": true, \"MessageKey\": [\"RATE_THIS_APP_MSG\"]")]
    public void Without_a_message_nobody_is_held_up(string document)
    {
        Enter(document);
        Assert.Equal(("SHOP", 1), (AgeGateFixture.Screen, _ledOn));
        Assert.Empty(_stage.Events);
    }

    [Fact]
    public void Links_ask_a_grown_up_unless_they_say_otherwise_and_the_message_stays()
    {
        Enter(Message + """
            , "Links": ["?", {"Text": "RATE_APP_BTN", "URL": {"DEFAULT": "https://terms.example", "de": "https://bedingungen.example"}},
                        {"Text": "RATE_THIS_APP_YES", "UseAgeGate": false, "URL": {"en": "https://open.example"}}]
            """);
        Link(1);
        _stage.Do("wrong");
        _stage.Do("wrong");
        Assert.Equal(("LEGAL_PROMPT", 0), (AgeGateFixture.Screen, _opened.Count));
        Link(1);
        _stage.Do("right");
        Link(2);
        Assert.Equal(["terms.example", "open.example"], _opened);
        Assert.Equal(["Link Link=Rate this game", "Link Link=Rate it"], _stage.Events.Where(static e => e.StartsWith("Link", StringComparison.Ordinal)));
        Assert.Equal(("LEGAL_PROMPT", 0, true), (AgeGateFixture.Screen, _ledOn, Input.MultiTouch));

        void Link(int number)
        {
            _stage.Play.Hand.Tap(Play.PointOf(Objects.FindActive<LegalLink>().OrderByDescending(static link => link.Transform.Position.Y).ElementAt(number - 1).Object));
            _stage.Settle();
        }
    }
}
