using Kestry.Advertisements;
using Kestry.AgeGates;
using Kestry.Configurations;
using Kestry.Saving;
using Kestry.Tests.UI.Flow;

namespace Kestry.Tests.KestryNetwork;

public sealed class AdvertisementViewTests
{
    private const string Graph = """
        <flow>
            <action key="WARN" view="Warning"/> <action key="INTRO" view="Intro"/> <action key="GO_TO_MAIN_MENU" view="B" queue="true"/> <action key="NEXT" view="B" queue="true"/> <action key="CLOSE" queue="true"/>
            <action key="GO_TO_AGE_GATE" view="P" popup="true" queue="true"/> <action key="GO_TO_DIALOG_PROMPT" view="Q" popup="true" queue="true"/>
            <view key="A" name="A"/> <view key="B" name="B"/> <view key="P" name="P"/> <view key="Q" name="Q"/> <view key="Warning" name="Warning"/> <view key="Intro" name="Intro"/>
        </flow>
        """;

    private static FlowFixture Begin(string configuration, int frequency = 1)
    {
        var fixture = new FlowFixture(Graph, new()
        {
            ["Configs/AdvertisementHelper"] = configuration,
            ["Configs/FIRST"] = $$"""{"Enabled": true, "InterstitialsFirstRun": true, "Locations": [{"Location": "IntroVideo", "Type": "Interstitial", "Enabled": true, "PaidFrequency": {{frequency}}}]}""",
            ["Scenes/Warning.scene"] = """{"objects": [{"name": "Warning", "components": [{"type": "AdvertisementWarningView"}]}]}""",
            ["Scenes/Intro.scene"] = """{"objects": [{"name": "Intro", "components": [{"type": "AdvertisementIntroView", "_actionKey": "NEXT"}]}]}"""
        });
        DataServerClient.IsOffline = true;
        fixture.Launch();
        AdvertisementHelper.Initialize();
        return fixture;
    }

    private static string OpenView => Kestry.Flow.FlowManager.Instance.CurrentView!.Name;

    [Theory]
    [InlineData("{\"Enabled\": false}", 0, "B")]
    [InlineData("{\"AdvertisementWarningEnabled\": true}", 0, "B")]
    [InlineData("{\"AdvertisementWarningEnabled\": true, \"WarningViewAction\": \"MESSAGE_BOX\"}", 0, "Q")]
    [InlineData("{\"AdvertisementWarningEnabled\": true, \"PriorityType\": null, \"WarningViewAction\": \"MESSAGE_BOX\"}", 0, "Q")]
    [InlineData("{\"AdvertisementWarningEnabled\": true, \"WarningViewAction\": \"AGE_GATE\"}", 0, "P")]
    [InlineData("{\"AdvertisementWarningEnabled\": true, \"WarningViewAction\": \"AGE_GATE\"}", 1990, "B")]
    [InlineData("{\"AdvertisementWarningEnabled\": true, \"WarningViewAction\": \"AGE_GATE\", \"FilterActions\": {\"EnabledMixedAudienceAgeGate\": {\"Countries\": [\"US\"]}}}", 0, "Q")]
    public void Ad_warning_view_opens_the_configured_dialog_or_age_gate(
        string configuration, int birthYear, string expected)
    {
        using var fixture = Begin(configuration);
        if (birthYear > 0) SaveManager.Instance.Save("BIRTHYEAR", birthYear);
        fixture.Trigger("WARN");
        fixture.Settle();
        Assert.Equal(expected, OpenView);
    }

    [Fact]
    public void Ad_warning_is_skipped_after_its_age_gate_was_passed_once()
    {
        using var fixture = Begin("""{"AdvertisementWarningEnabled": true, "AdvertisementWarningShowOnce": true, "WarningViewAction": "AGE_GATE"}""");
        fixture.Trigger("WARN");
        fixture.Settle();
        var ageGate = Kestry.Flow.FlowManager.Instance.CurrentView!;
        var closeGate = (Action<AgeGateChallengeResult>)ageGate.GetParameter(AgeGateParameters.ClosedAction)!;
        fixture.Trigger("CLOSE");
        fixture.Settle();
        fixture.TakeEvents();
        closeGate(AgeGateChallengeResult.Success);
        fixture.Settle();
        Assert.Equal(("B loaded, B open", true), (fixture.TakeEvents(), SaveManager.Instance.Load("PASSED_ADVERTISEMENT_AGEGATE", false)));
        fixture.Trigger("WARN");
        fixture.Settle();
        Assert.Equal("B", OpenView);
    }

    [Fact]
    public void Age_gate_is_shown_again_in_another_country()
    {
        using var fixture = Begin("""{"AdvertisementWarningEnabled": true, "AdvertisementWarningShowOnce": true, "WarningViewAction": "AGE_GATE"}""");
        var openViews = "";
        foreach (var country in (string[])["FR", "FR", "DE"])
        {
            fixture.Play.Restart();
            DataServerClient.IsOffline = true;
            DataServerClient.Locale.CountryCode = country;
            fixture.Launch();
            AdvertisementHelper.Initialize();
            fixture.Trigger("WARN");
            fixture.Settle();
            openViews += OpenView;
        }
        Assert.Equal("PBP", openViews);
    }

    [Theory]
    [InlineData("", 1, "B"), InlineData("yy", 1, "B"), InlineData("n", 1, "B"), InlineData("-", 3, "Intro"), InlineData("-", 7, "B")]
    public void Intro_view_continues_if_no_ad_loads_in_time(string script, float seconds, string expected)
    {
        using var fixture = Begin("""{"Enabled": true, "ListOfAdServices": ["First"], "CooldownIntervals": {}}""");
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        if (script.Length > 0) AdWrapper.RegisterService<FirstService>("FIRST");
        foreach (char result in script)
            ((ScriptedService)AdvertisementHelper.GetAdWrapper<FirstService>()!).Script.Enqueue(result);
        fixture.Trigger("INTRO");
        fixture.Play.StepFor(seconds);
        Assert.Equal(expected, OpenView);
    }

    [Fact]
    public void Intro_ad_can_be_shown_on_every_third_visit()
    {
        using var fixture = Begin("""{"Enabled": true, "ListOfAdServices": ["First"], "CooldownIntervals": {}}""", frequency: 3);
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        AdWrapper.RegisterService<FirstService>("FIRST");
        var visits = "";
        AdvertisementHelper.OnAdSuccess += () => visits += "!";
        foreach (char result in "yyyy")
            ((ScriptedService)AdvertisementHelper.GetAdWrapper<FirstService>()!).Script.Enqueue(result);
        for (int visit = 1; visit <= 7; visit++)
        {
            visits += visit;
            fixture.Trigger("INTRO");
            fixture.Play.StepFor(1);
            Assert.Equal("B", OpenView);
        }
        Assert.Equal("123!456!7", visits);
    }

    [Theory]
    [InlineData(AdvertisementServiceStatus.AdClosedByUser, "B"), InlineData(AdvertisementServiceStatus.AdDisplayFailed, "B"), InlineData(AdvertisementServiceStatus.AdPlaying, "Intro")]
    public void Intro_view_stays_open_until_the_ad_has_ended(AdvertisementServiceStatus status, string expected)
    {
        using var fixture = Begin("""{"Enabled": true, "ListOfAdServices": ["First"], "CooldownIntervals": {}}""");
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        AdWrapper.RegisterService<FirstService>("FIRST");
        var service = AdvertisementHelper.GetAdServiceFromName("FIRST")!;
        // "y" means that the ad is loaded successfully; the test itself sends all further statuses.
        ((FirstService)service.Advertisement).Script.Enqueue('y');
        fixture.Trigger("INTRO");
        fixture.Play.StepFor(1);
        service.Listener.SendServiceStatus(AdvertisementServiceStatus.AdDisplayed);
        fixture.Play.StepFor(20);
        Assert.Equal("Intro", OpenView);
        service.Listener.SendServiceStatus(status);
        fixture.Play.StepFor(1);
        Assert.Equal(expected, OpenView);
    }
}
