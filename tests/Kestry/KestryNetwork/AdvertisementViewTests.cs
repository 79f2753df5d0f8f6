using Kestry.Advertisements;
using Kestry.AgeGates;
using Kestry.Configurations;
using Kestry.Saving;
using Kestry.Tests.Frame.Flow;

namespace Kestry.Tests.Network;

public sealed class AdvertisementViewTests
{
    private const string Graph = """
        <flow>
            <action key="WARN" view="Warning"/> <action key="INTRO" view="Intro"/> <action key="GO_TO_MAIN_MENU" view="B" queue="true"/> <action key="NEXT" view="B" queue="true"/> <action key="CLOSE" queue="true"/>
            <action key="GO_TO_AGE_GATE" view="P" popup="true" queue="true"/> <action key="GO_TO_DIALOG_PROMPT" view="Q" popup="true" queue="true"/>
            <view key="A" name="A"/> <view key="B" name="B"/> <view key="P" name="P"/> <view key="Q" name="Q"/> <view key="Warning" name="Warning"/> <view key="Intro" name="Intro"/>
        </flow>
        """;

    private static FlowFixture Begin(string document, int frequency = 1)
    {
        var stage = new FlowFixture(Graph, new()
        {
            ["Configs/AdvertisementHelper"] = document,
            ["Configs/FIRST"] = $$"""{"Enabled": true, "InterstitialsFirstRun": true, "Locations": [{"Location": "IntroVideo", "Type": "Interstitial", "Enabled": true, "PaidFrequency": {{frequency}}}]}""",
            ["Scenes/Warning.scene"] = """{"objects": [{"name": "Warning", "components": [{"type": "AdvertisementWarningView"}]}]}""",
            ["Scenes/Intro.scene"] = """{"objects": [{"name": "Intro", "components": [{"type": "AdvertisementIntroView", "_actionKey": "NEXT"}]}]}"""
        });
        DataServerClient.IsOffline = true;
        stage.Launch();
        AdvertisementHelper.Initialize();
        return stage;
    }

    private static string Top => Kestry.Flow.FlowManager.Instance.CurrentView!.Name;

    [Theory]
    [InlineData("{\"Enabled\": false}", 0, "B")]
    [InlineData("{\"AdvertisementWarningEnabled\": true}", 0, "B")]
    [InlineData("{\"AdvertisementWarningEnabled\": true, \"WarningViewAction\": \"MESSAGE_BOX\"}", 0, "Q")]
    [InlineData("{\"AdvertisementWarningEnabled\": true, \"PriorityType\": null, \"WarningViewAction\": \"MESSAGE_BOX\"}", 0, "Q")]
    [InlineData("{\"AdvertisementWarningEnabled\": true, \"WarningViewAction\": \"AGE_GATE\"}", 0, "P")]
    [InlineData("{\"AdvertisementWarningEnabled\": true, \"WarningViewAction\": \"AGE_GATE\"}", 1990, "B")]
    [InlineData("{\"AdvertisementWarningEnabled\": true, \"WarningViewAction\": \"AGE_GATE\", \"FilterActions\": {\"EnabledMixedAudienceAgeGate\": {\"Countries\": [\"US\"]}}}", 0, "Q")]
    public void Parents_are_warned_and_asked_as_the_document_wants(string document, int birthYear, string expected)
    {
        using var stage = Begin(document);
        if (birthYear > 0) SaveManager.Instance.Save("BIRTHYEAR", birthYear);
        stage.Trigger("WARN");
        stage.Settle();
        Assert.Equal(expected, Top);
    }

    [Fact]
    public void A_warning_that_is_to_be_shown_once_is_shown_once_and_the_gate_leads_on_once()
    {
        using var stage = Begin("""{"AdvertisementWarningEnabled": true, "AdvertisementWarningShowOnce": true, "WarningViewAction": "AGE_GATE"}""");
        stage.Trigger("WARN");
        stage.Settle();
        var answer = (Action<AgeGateChallengeResult>)Kestry.Flow.FlowManager.Instance.CurrentView!.GetParameter(AgeGateParameters.ClosedAction)!;
        stage.Trigger("CLOSE");
        stage.Settle();
        stage.TakeEvents();
        answer(AgeGateChallengeResult.Success);
        stage.Settle();
        Assert.Equal(("B loaded, B open", true), (stage.TakeEvents(), SaveManager.Instance.Load("PASSED_ADVERTISEMENT_AGEGATE", false)));
        stage.Trigger("WARN");
        stage.Settle();
        Assert.Equal("B", Top);
    }

    [Fact]
    public void After_a_move_to_another_country_a_parent_is_asked_again()
    {
        using var stage = Begin("""{"AdvertisementWarningEnabled": true, "AdvertisementWarningShowOnce": true, "WarningViewAction": "AGE_GATE"}""");
        var seen = "";
        foreach (var country in (string[])["FR", "FR", "DE"])
        {
            stage.Play.Restart();
            DataServerClient.IsOffline = true;
            DataServerClient.Locale.CountryCode = country;
            stage.Launch();
            AdvertisementHelper.Initialize();
            stage.Trigger("WARN");
            stage.Settle();
            seen += Top;
        }
        Assert.Equal("PBP", seen);
    }

    [Theory]
    [InlineData("", 1, "B"), InlineData("yy", 1, "B"), InlineData("n", 1, "B"), InlineData("-", 3, "Intro"), InlineData("-", 7, "B")]
    public void An_introduction_holds_nobody_up(string script, float seconds, string expected)
    {
        using var stage = Begin("""{"Enabled": true, "ListOfAdServices": ["First"], "CooldownIntervals": {}}""");
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        if (script.Length > 0) AdWrapper.RegisterService<FirstService>("FIRST");
        foreach (char answer in script) ((ScriptedService)AdvertisementHelper.GetAdWrapper<FirstService>()!).Script.Enqueue(answer);
        stage.Trigger("INTRO");
        stage.Play.StepFor(seconds);
        Assert.Equal(expected, Top);
    }

    [Fact]
    public void An_introduction_may_come_at_each_third_visit()
    {
        using var stage = Begin("""{"Enabled": true, "ListOfAdServices": ["First"], "CooldownIntervals": {}}""", frequency: 3);
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        AdWrapper.RegisterService<FirstService>("FIRST");
        var visits = "";
        AdvertisementHelper.OnAdSuccess += () => visits += "!";
        foreach (char answer in "yyyy") ((ScriptedService)AdvertisementHelper.GetAdWrapper<FirstService>()!).Script.Enqueue(answer);
        for (int visit = 1; visit <= 7; visit++)
        {
            visits += visit;
            stage.Trigger("INTRO");
            stage.Play.StepFor(1);
            Assert.Equal("B", Top);
        }
        Assert.Equal("123!456!7", visits);
    }

    [Theory]
    [InlineData(AdvertisementServiceStatus.AdClosedByUser, "B"), InlineData(AdvertisementServiceStatus.AdDisplayFailed, "B"), InlineData(AdvertisementServiceStatus.AdPlaying, "Intro")]
    public void What_is_shown_as_an_introduction_keeps_a_player_until_its_service_says_that_it_is_over(AdvertisementServiceStatus status, string expected)
    {
        using var stage = Begin("""{"Enabled": true, "ListOfAdServices": ["First"], "CooldownIntervals": {}}""");
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        AdWrapper.RegisterService<FirstService>("FIRST");
        var service = AdvertisementHelper.GetAdServiceFromName("FIRST")!;
        ((FirstService)service.Advertisement).Script.Enqueue('y');                 // it is ready, and then nobody answers for it but this test
        stage.Trigger("INTRO");
        stage.Play.StepFor(1);
        service.Listener.SendServiceStatus(AdvertisementServiceStatus.AdDisplayed);
        stage.Play.StepFor(20);
        Assert.Equal("Intro", Top);
        service.Listener.SendServiceStatus(status);
        stage.Play.StepFor(1);
        Assert.Equal(expected, Top);
    }
}
