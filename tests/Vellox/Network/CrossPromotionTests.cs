using Kestry.Advertisements;
using Kestry.AgeGates;
using Kestry.Analytics;
using Kestry.Cameras;
using Kestry.Characters;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.CrossPromo;
using Kestry.Flow;
using Kestry.KestryNetwork;
using Kestry.Networking;
using Kestry.Pausing;
using Kestry.UI;
using Kestry.Vellox.Activities;
using Kestry.Vellox.UI.Carousel;
using Servers;

namespace Kestry.Vellox.Tests.Network;

/// <summary>The whole game with all that its maker serves.</summary>
[Trait("Length", "Long")]
public sealed class CrossPromotionTests : IDisposable, IEventHandler
{
    private readonly string source = Directory.CreateTempSubdirectory("served-").FullName, usual = DevelopmentServers.Folder;
    private readonly List<string> told = [], pages = [];
    private readonly Play play = new();
    private bool areRunning = true;

    public CrossPromotionTests()
    {
        var written = Path.GetFullPath(Path.Combine(Files.Root, "..", "tests", "Servers"));
        Directory.CreateSymbolicLink(Path.Combine(source, "Pages"), Path.Combine(written, "Pages"));
        foreach (var (room, files) in (ReadOnlySpan<(string, string)>)[("Creatives", "*"), ("Documents", "Kestry*")])
            foreach (var file in Directory.GetFiles(Path.Combine(written, room), files, SearchOption.AllDirectories))
            {
                var copy = Path.Combine(source, Path.GetRelativePath(written, file));
                Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
                File.Copy(file, copy);
            }
        Serve("AdvertisementHelper", """{"Enabled": true, "ListOfAdServices": ["CROSSPROMO"], "CooldownIntervals": {}}""");
    }

    public void Dispose()
    {
        play.Dispose();
        DevelopmentServers.Folder = usual;
        Directory.Delete(Path.Combine(source, "Pages"));
        Directory.Delete(source, true);
    }

    private void Serve(string name, string document) => File.WriteAllText(Path.Combine(source, "Documents", name + ".json"), document);

    private void Join()
    {
        DevelopmentServers.Folder = Path.Combine(App.UserFolder, "servers");
        var servers = new PublisherServers(source);
        WebHosts.Serve("maker.example", call => areRunning ? servers.Answer(call) : null);
        App.ReachabilitySource = () => areRunning ? Reachability.LocalNetwork : Reachability.None;
        App.UrlOpener = address => pages.Add(address.PathAndQuery.Split('&')[0]);
        App.Starting += () => DevelopmentServers.Connect(new("https://maker.example/"), servers.Key.ToXmlString(includePrivateParameters: false));
        KestryTelemetry.AddEventHandler(this);
    }

    private void Begin()
    {
        Join();
        play.Start();
        play.StepUntil(static () => CoreServices.Get<ICrossPromotionService>()?.MediaProvider?.TextureCount >= 6, seconds: 30);
        play.StepFor(1);
    }

    void IEventHandler.OnEventLogged(string name, Dictionary<string, string>? parameters, bool isWhitelisted) => told.Add(name);

    private static KestryNetworkHubMoreKestry? Shelf => Objects.FindFirst<KestryNetworkHubMoreKestry>();
    private static int CamerasOn => Objects.FindActive<Camera>().Count(static camera => camera.Enabled);

    private void TapOn(string parent, string name) => play.Hand.Tap(Play.PointOf(Objects.Find(parent)!.Transform.FindBelow(name)!.Object));

    private void AnswerNumbers()
    {
        play.AwaitScreen("AgeGate");
        foreach (char digit in ((IAnswerableChallenge)Objects.FindActive<AgeGate>().Single().Challenge!).Answer) play.Tap("Key" + digit);
    }

    private void AnswerShirts()
    {
        play.AwaitScreen("AgeGate");
        play.StepFor(1);
        var answer = ((ExitGateChallenge)Objects.FindActive<AgeGate>().Single().Challenge!).Answer;
        play.Hand.Tap(Play.PointOf(Objects.FindActive<KUIButton>().First(shirt => shirt.Text is { } text && text != null && text.Value == answer).Object));
    }

    private void OpenShelf()
    {
        play.StepUntil(() => KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
        TapOn("Toys", "Face");
        AnswerNumbers();
        play.StepUntil(() => Shelf is not null);
        play.Step(2);
    }

    /// <summary>Until another toy presents itself on the way to the beach, if one does.</summary>
    private void GoToBeach(string kind, bool isShown = true)
    {
        Serve("KestryNetworkHub", $$"""
            {"Enabled": true, "InterstitialsFirstRun": true, "Locations": [{"Location": "EnterZone", "Enabled": true, "Type": "{{kind}}", "PaidFrequency": 1, "SecondsBetweenInterstitials": 0}]}
            """);
        Begin();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.StepFor(1);                                     // what came too late for this place is shown at the next one
        play.OpenMap();
        play.TapOnMap("Beach");
        if (isShown) play.StepUntil(() => Shelf is not null, seconds: 30);
        play.StepFor(1);
    }

    [Theory, InlineData("Interstitial"), InlineData("Video")]
    public void On_the_way_into_a_place_another_toy_may_present_itself(string kind)
    {
        GoToBeach(kind);
        TapOn("Shelf", "Open");
        AnswerShirts();
        play.StepUntil(() => pages.Count > 0);
        Assert.Equal([Page("CCO")], pages);
        play.StepFor(5);                                     // a film can be closed after that
        TapOn("Shelf", "Close");
        play.StepFor(1);
        Assert.Null(Shelf);
        Assert.Equal(["OpenInterstitial", "TapCTAKQHub", "CloseInterstitial"], Story());
        play.Arrive("Beach");
        play.Travel("SaltmereBay");
    }

    [Fact]
    public void What_is_got_ready_at_the_start_presents_itself_once_although_the_button_wants_the_shelf_in_the_same_moment()
    {
        Serve("KestryNetworkHub", """
            {"Enabled": true, "PreloadOnInitialize": true, "InterstitialsFirstRun": true, "Locations": [{"Location": "EnterZone", "Enabled": true, "Type": "Interstitial", "PaidFrequency": 1}]}
            """);
        Join();
        play.Start();
        Assert.Equal(0, CoreServices.Get<ICrossPromotionService>()!.MediaProvider!.TextureCount);       // both wait for the first picture
        KestryNetworkHubButtonManager.Instance.ShowHubButton("Adventure");
        play.StepUntil(static () => CoreServices.Get<ICrossPromotionService>()!.MediaProvider!.TextureCount >= 6, seconds: 30);
        play.StepFor(1);
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.StepFor(1);
        Assert.Single(Objects.FindActive<KestryNetworkHubMoreKestry>());
        TapOn("Shelf", "Close");
        play.StepFor(1);
        Assert.Null(Shelf);
    }

    [Theory, InlineData("Interstitial", false), InlineData("Video", false), InlineData("Video", true)]
    public void A_broken_picture_or_film_and_a_lost_net_do_not_stand_in_the_way(string kind, bool isNetLost)
    {
        var file = Path.Combine(source, "Creatives", "prod", kind == "Video" ? "CCO_run_all_180.avi" : "CCO_image_all_360.jpg");
        if (!isNetLost) File.WriteAllBytes(file, File.ReadAllBytes(file)[..(kind == "Video" ? 20000 : 2)]);
        GoToBeach(kind, isShown: kind == "Video");
        if (isNetLost)
        {
            areRunning = false;
            KestryInternetReachability.Refresh();
        }
        else if (kind == "Video")
        {
            play.StepFor(5);
            TapOn("Shelf", "Close");
        }
        play.StepFor(1);
        Assert.Null(Shelf);
        play.Arrive("Beach");
    }

    private static string Page(string toy) => "/pages/store/apps/details?id=" + KestryNetworkCreativesConfiguration.GetAppMetadata(toy)!.StoreKey;
    private string[] Story() => [.. told.Where(static name => name.EndsWith("Interstitial") || name.EndsWith("Hub"))];

    [Fact]
    public void The_tray_is_full_when_somebody_comes_for_the_first_time()
    {
        Begin();
        TapOn("Tray", "Tab");
        Assert.Equal(6, Objects.FindActive<CrossPromoItem>().Length);
    }

    [Fact]
    public void Until_a_screen_asks_for_it_the_tray_is_out_of_the_picture()
    {
        Join();
        play.Begin();                                        // somebody new sees a film
        play.StepUntil(static () => Objects.FindFirst<CrossPromoTray>() is not null);
        play.StepFor(1);
        var board = (LayoutRect)Objects.FindFirst<CrossPromoTray>()!.Transform.FindBelow("Board")!;
        Assert.True(CameraManager.Instance.GUICamera!.WorldToScreen(board.ToWorld(new(board.Rect.Max, 0))).Y <= 0);
    }

    [Fact]
    public void A_landing_page_that_the_maker_skips_leads_on_by_itself_from_the_first_time_on()
    {
        Serve("KestryNetworkDrawer", """{"SkipLandingPage": true}""");
        areRunning = false;
        Join();
        play.Start();
        play.StepFor(1);
        areRunning = true;                                   // the answer comes when the page is open
        KestryInternetReachability.Refresh();
        play.Arrive("SaltmereBay");
    }

    [Fact]
    public void The_shelf_on_the_map_can_be_visited_as_often_as_one_likes()
    {
        Begin();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.OpenMap();
        int cameras = CamerasOn, objects = 0;
        for (int visit = 0; visit < 12; visit++)
        {
            OpenShelf();
            if (visit == 0)
            {
                KestryNetworkHubButtonManager.Instance.OpenKestryNetworkHub();          // once more, by a way of an app's own
                TapOn("Shelf", "MGA");
                AnswerShirts();
                play.StepUntil(() => pages.Count > 0);
                Assert.Equal([Page("MGA")], pages);
                play.StepFor(1);
            }
            if (visit % 2 == 0) TapOn("Shelf", "Close");
            else play.Hand.PressKey(Key.Escape);
            play.StepUntil(() => Shelf is null);
            play.StepFor(1);
            Assert.Equal((cameras, "WorldMap"), (CamerasOn, FlowManager.Instance.CurrentView?.Name));
            if (visit == 1) objects = Objects.FindActive<Transform>().Count();
        }
        Assert.Equal(objects, Objects.FindActive<Transform>().Count());
        Assert.Equal(["OpenHub", "TapCTAKQHub", "CloseHub", "OpenHub", "CloseHub"], Story()[..5]);
        var button = new List<eKestryNetworkHubButtonStatus>();
        KestryNetworkHubButtonManager.Instance.OnKestryNetworkHubButtonStatusChanged += button.Add;
        play.TapOnMap("Beach");
        play.Arrive("Beach");
        Assert.Contains(eKestryNetworkHubButtonStatus.SLIDING_OUT, button);       // others make room for it, and take the room back
    }

    [Fact]
    public void The_shelf_can_be_closed_in_a_window_that_is_higher_than_wide()
    {
        Display.Main.RenderingSize = new(960, 1040);
        Begin();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.OpenMap();
        OpenShelf();
        play.StepFor(1);
        TapOn("Shelf", "Close");
        play.StepUntil(() => Shelf is null);
    }

    [Fact]
    public void A_game_that_makes_room_for_the_shelf_goes_on_also_when_that_does_not_come()
    {
        Begin();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.OpenMap();
        var button = KestryNetworkHubButtonManager.Instance;
        button.OnKestryNetworkHubButtonOpening += () =>
        {
            button.Pause(true);
            button.RemoveKestryNetworkHubButton(true);
        };
        button.OnKestryNetworkHubButtonFinished += () =>
        {
            button.Pause(false);
            button.ShowHubButton("Worldmap");
        };
        AdvertisementHelper.CanShowAdvertisements = static () => false;
        play.StepUntil(button.IsKestryNetworkHubButtonVisible);
        TapOn("Toys", "Face");
        AnswerNumbers();
        play.StepFor(1);
        Assert.False(PauseManager.Instance.IsPaused);
        AdvertisementHelper.CanShowAdvertisements = static () => true;
        OpenShelf();
        Assert.True(PauseManager.Instance.IsPaused);
    }

    [Fact]
    public void The_button_is_whole_as_soon_as_it_can_be_tapped()
    {
        Begin();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.StepUntil(static () => KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
        var button = Objects.FindFirst<KestryNetworkHubButton>()!;
        Assert.All(["_MainTex", "_MaskTex", "_OutlineTex"], part => Assert.Equal(192, button.ButtonRendererMaterial!.Get<Texture>(part)?.Width));
        Assert.Equal(192, button.Transform.FindBelow("Icon")!.Object.Get<KUIImage>()!.Sprite?.Texture?.Width);
    }

    [Fact]
    public void Who_asks_for_something_waits_until_the_shelf_is_closed()
    {
        Begin();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.Tap("Brisa");
        play.StepUntil(static () => Friend is not null && Objects.FindFirst<ActivityMissionNPCSpot>() is not null, seconds: 15);
        play.StepUntil(() => KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
        TapOn("Toys", "Face");
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(Objects.FindFirst<ActivityMissionNPCSpot>()!.NpcReference!.Position + new Vector3(0, 0, -1.2f));
        AnswerNumbers();
        play.StepUntil(() => Shelf is not null);
        play.StepFor(3);
        Assert.False(IsSomebodyHeard);
        TapOn("Shelf", "Close");
        play.StepUntil(static () => IsSomebodyHeard, seconds: 2);
    }

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static bool IsSomebodyHeard => CoreServices.Get<IActivitiesService>()!.IsMissionActive;

    [Fact]
    public void Escape_closes_the_question_and_not_the_trays_below_it()
    {
        Begin();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.Travel("CrystalLumenhall");
        for (int times = 0; times < 2; times++)
        {
            play.StepUntil(static () => KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
            TapOn("Toys", "Face");
            play.AwaitScreen("AgeGate");
            play.Hand.PressKey(Key.Escape);
            play.AwaitScreen("CrystalLumenhall_Stage");
            play.StepFor(1);
            Assert.True(Objects.Find("EditBar")!.Get<KUIPanel>()!.IsShown);
        }
        play.Hand.PressKey(Key.Escape);
        play.StepFor(1);
        Assert.False(Objects.Find("EditBar")!.Get<KUIPanel>()!.IsShown);
    }

    [Theory, InlineData("button"), InlineData("first question"), InlineData("shelf"), InlineData("second question"), InlineData("second question under way")]
    public void When_the_net_is_gone_the_game_is_still_there(string step)
    {
        Begin();
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.OpenMap();
        play.StepUntil(() => KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
        if (step == "first question")
        {
            TapOn("Toys", "Face");
            play.AwaitScreen("AgeGate");
        }
        else if (step != "button")
        {
            OpenShelf();
            if (step != "shelf") TapOn("Shelf", "MGA");
            if (step == "second question") play.AwaitScreen("AgeGate");
        }
        areRunning = false;
        KestryInternetReachability.Refresh();
        play.StepFor(1);
        if (step == "first question") AnswerNumbers();
        play.AwaitScreen("WorldMap");
        play.StepFor(1);
        Assert.Null(Shelf);
        Assert.False(KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
        Assert.Null(FlowManager.Instance.BackButtonReleasedAction());          // or Escape would do nothing from now on
        Assert.Empty(pages);
        play.TapOnMap("Beach");
        play.Arrive("Beach");
    }
}
