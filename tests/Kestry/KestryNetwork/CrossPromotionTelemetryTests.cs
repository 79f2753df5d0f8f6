using Kestry.Analytics;
using Kestry.CrossPromo;
using Kestry.KestryNetwork;
using Kestry.UserData;

namespace Kestry.Tests.KestryNetwork;

public sealed class CrossPromotionTelemetryTests : IDisposable
{
    private readonly CrossPromotionFixture _fixture = new("CCO");
    private readonly RecordingTelemetryService _telemetry = new() { IsReady = true };

    public CrossPromotionTelemetryTests() => TelemetryServiceManager.Add(_telemetry);

    public void Dispose() => _fixture.Dispose();

    private void AssertLastEvent(string name, string expected)
    {
        var parameters = _telemetry.Events.Last(line => line.StartsWith(name + " ", StringComparison.Ordinal)).Split(' ');
        Assert.All(expected.Split(' '), value => Assert.Contains(value, parameters));
    }

    [Fact]
    public void Hub_logs_telemetry_events_for_opening_each_tap_and_closing()
    {
        UserActivity.AddToHubTelemery("open_reason", "Player");
        UserActivity.CreativesDisplayed("CCO", "CCO_icon_all_192.png", clearCreativesList: false);
        UserActivity.CreativesDisplayed("LLO", "plain.png", clearCreativesList: false);
        UserActivity.OpenHub();
        AssertLastEvent("OpenHub", "open_reason=Player icon_button_tapped=Unknown nb_icons_displayed=2 hub_type=Unknown");

        foreach (var app in (string[])["LLO", "CCO"])
        {
            UserActivity.CreativesTapped(app, app + "_icon_all_192.png");
            UserActivity.AddHubButtonAppTappedPosition(app == "CCO" ? "1" : "2");
            UserActivity.TapCTAKQHub();
            UserActivity.PromptStore("token" + app);
        }
        AssertLastEvent("TapCTAKQHub", "list_download_tapped=CCO nb_icons_tapped_owned=1 list_games_displayed=CCO,LLO app_postion=Unknown");
        UserActivity.CloseHub();
        AssertLastEvent("CloseHub", "close_reason=Play position_game_tapped=2,1 campaign_name=tokenLLO,tokenCCO list_creatives_tapped=CCO_icon_all_192.png list_creatives_displayed=CCO_icon_all_192.png,plain.png");

        UserActivity.OpenHub();                              // the events of this visit contain no data of the last one
        UserActivity.CloseHub();
        AssertLastEvent("OpenHub", "open_reason=Unknown nb_icons_displayed=0");
        AssertLastEvent("CloseHub", "position_game_tapped=NoTap campaign_name=NoTap list_download_tapped=NoTap list_games_displayed=Unknown nb_icons_tapped_owned=0");
    }

    [Fact]
    public void Install_attribution_is_requested_until_a_complete_response_arrives()
    {
        var responses = new Queue<string>(["<html>Welcome to the hotel</html>", "{\"campaign\": \"Su", "{\"campaign\": \"Summer\"}"]);
        _fixture.Write("Online/Services.asset", """{"type": "OnlineServices", "AttributionURL": "https://who.example/"}""");
        WebHosts.Serve("who.example", _ => HostResponse.Ok(responses.Dequeue()));
        for (int i = 0; i < 4; i++)
        {
            KestryNetworkTelemetry.PostAttributionTokenEvent("token");
            _fixture.Play.Step(3);
            int events = _telemetry.Events.Count(static line => line.StartsWith("IdentifySource ", StringComparison.Ordinal));
            Assert.Equal(i < 2 ? 0 : 1, events);
        }
    }

    /// <summary>The request contains the ID of the player.</summary>
    [Fact]
    public void Install_attribution_is_not_requested_before_the_parents_have_agreed()
    {
        int requests = 0;
        _fixture.Write("Online/Services.asset", """{"type": "OnlineServices", "AttributionURL": "https://who.example/"}""");
        WebHosts.Serve("who.example", _ => HostResponse.Ok($"{{\"campaign\": \"{++requests}\"}}"));
        bool haveParentsAgreed = false;
        DataSharing.IsOnHold = () => !haveParentsAgreed;
        KestryNetworkTelemetry.PostAttributionTokenEvent("token");
        _fixture.Play.StepFor(2);
        Assert.Equal(0, requests);
        haveParentsAgreed = true;
        _fixture.Play.StepFor(2);
        Assert.Equal(1, requests);
    }

    [Fact]
    public void Closing_a_popup_logs_its_count_and_shortened_image_names()
    {
        for (int i = 0; i < 3; i++)
        {
            UserActivity.CreativesDisplayed("CCO", "CCO_image_all_360.jpg", clearCreativesList: true);
            UserActivity.CreativesDisplayed("LLO", "bare.jpg", clearCreativesList: false);
            UserActivity.OpenInterstitial();
            UserActivity.SetCDNAnalytics(null);
            UserActivity.CloseInterstitial();
        }
        AssertLastEvent("CloseInterstitial", "position_number_session=3 list_creatives_displayed=CCO_image_all creative_format=360.jpg list_creatives_tapped=NoTap campaign_name=NoTap close_reason=Play loaded_from_cache=True " +
            "serving_info=Local KB_size=0");
    }

    [Fact]
    public void Landing_page_telemetry_lists_the_apps_tapped_in_its_tray()
    {
        App.ReachabilitySource = static () => Reachability.None;
        DrawerUserActivity.CloseKQLandingPage();
        AssertLastEvent("CloseLandingPage", "nb_icons_tapped=0 list_icons_tapped=NoTap campaign_name=NoTap position_game_tapped=NoTap drawer_displayed=false list_icons_displayed=NoApps nb_icons_displayed=0 duration=0 " +
            "close_reason=Play early_concept_response=N/A list_apps_owned=TRO,CCO nb_apps_owned=2 connection_status=offline");

        DrawerUserActivity.AddTelemetry("entry_point", "LandingPage");
        DrawerUserActivity.AddTelemetry("list_icons_displayed", "CCO,LLO");
        DrawerUserActivity.AddTelemetry("nb_icons_displayed", "2");
        DrawerUserActivity.OpenKQDrawer();
        AssertLastEvent("OpenKQDrawer", "entry_point=LandingPage list_icons_displayed=CCO,LLO nb_apps_owned=2");
        DrawerUserActivity.AddTelemetry("drawer_displayed", "true");
        foreach (var app in (string[])["CCO", "LLO"])
        {
            DrawerUserActivity.AddTelemetry("app_name", app);
            DrawerUserActivity.IconTapped(app, app + "_icon.png");
            DrawerUserActivity.AddDrawerAppTappedPosition(app == "CCO" ? "1" : "2");
            DrawerUserActivity.PromptStore("token" + app);
            DrawerUserActivity.OpenKQPromptDrawer();
            AssertLastEvent("OpenKQPromptDrawer", $"app_name={app} app_currently_installed={(app == "CCO" ? "true" : "false")}");
        }
        DrawerUserActivity.CloseKQLandingPage();
        AssertLastEvent("CloseLandingPage", "entry_point=LandingPage nb_icons_tapped=2 list_icons_tapped=CCO,LLO list_icons_tapped_details=CCO_icon.png,LLO_icon.png nb_icons_tapped_owned=1 campaign_name=tokenCCO,tokenLLO " +
            "position_game_tapped=1,2 nb_icons_displayed=2");
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Landing_page_reports_the_visit_once_when_the_app_quits(bool isCovered)
    {
        var page = Objects.New("Page").Add<CrossPromoView>();
        page.OnViewLoaded(null);
        page.OpenView(null);
        if (isCovered) page.LoseFocus(null);                 // as when the player quits through the quit dialog
        else App.SetWindowState(isVisible: false, isFocused: false);
        App.Quit();
        _fixture.Play.Step();
        AssertLastEvent("CloseLandingPage", "entry_point=LandingPage close_reason=CloseApp");
        Assert.Single(_telemetry.Events, line => line.StartsWith("CloseLandingPage ", StringComparison.Ordinal));
    }
}
