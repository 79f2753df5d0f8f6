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
using Kestry.Vellox.Ftux;
using Kestry.Vellox.UI.Carousel;
using Kestry.Vellox.WorldMap;
using Servers;

namespace Kestry.Vellox.Tests.Network;

/// <summary>Cross-promotion in the whole game, with development servers in place of the publisher's.</summary>
[Trait("Process", "2")]
public sealed class CrossPromotionTests : IDisposable, IEventHandler
{
    private readonly string _servedFolder = Directory.CreateTempSubdirectory("served-").FullName;
    private readonly string _previousFolder = DevelopmentServers.Folder;
    private readonly List<string> _events = [], _pages = [], _requests = [];
    private readonly Play _play = new();
    private bool _isOnline = true;

    public CrossPromotionTests()
    {
        var originalFolder = Path.GetFullPath(Path.Combine(Files.Root, "..", "tests", "Servers"));
        Directory.CreateSymbolicLink(Path.Combine(_servedFolder, "Pages"), Path.Combine(originalFolder, "Pages"));
        foreach (var (folder, pattern) in (ReadOnlySpan<(string, string)>)[("Creatives", "*"), ("Documents", "Kestry*")])
        {
            var source = Path.Combine(originalFolder, folder);
            foreach (var file in Directory.GetFiles(source, pattern, SearchOption.AllDirectories))
            {
                var copy = Path.Combine(_servedFolder, Path.GetRelativePath(originalFolder, file));
                Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
                File.Copy(file, copy);
            }
        }
        Serve("AdvertisementHelper", """{"Enabled": true, "ListOfAdServices": ["CROSSPROMO"], "CooldownIntervals": {}}""");
    }

    public void Dispose()
    {
        _play.Dispose();
        DevelopmentServers.Folder = _previousFolder;
        Directory.Delete(Path.Combine(_servedFolder, "Pages"));
        Directory.Delete(_servedFolder, true);
    }

    private void Serve(string name, string document) =>
        File.WriteAllText(Path.Combine(_servedFolder, "Documents", name + ".json"), document);

    private void ConnectToServers()
    {
        DevelopmentServers.Folder = Path.Combine(App.UserFolder, "servers");
        var servers = new PublisherServers(_servedFolder);
        WebHosts.Serve("maker.example", call =>
        {
            _requests.Add(call.Address.PathAndQuery);
            return _isOnline ? servers.Answer(call) : null;
        });
        App.ReachabilitySource = () => _isOnline ? Reachability.LocalNetwork : Reachability.None;
        App.UrlOpener = address => _pages.Add(address.PathAndQuery.Split('&')[0]);
        App.Starting += () =>
        {
            var key = servers.Key.ToXmlString(includePrivateParameters: false);
            DevelopmentServers.Connect(new("https://maker.example/"), key);
        };
        KestryTelemetry.AddEventHandler(this);
    }

    private void StartOnline()
    {
        ConnectToServers();
        _play.Start();
        _play.StepUntil(
            static () => CoreServices.Get<ICrossPromotionService>()?.MediaProvider?.TextureCount >= 6,
            seconds: 30);
        _play.StepFor(1);
    }

    void IEventHandler.OnEventLogged(string name, Dictionary<string, string>? parameters, bool isWhitelisted) =>
        _events.Add(name);

    private static KestryNetworkHubMoreKestry? Hub => Objects.FindFirst<KestryNetworkHubMoreKestry>();
    private static int ActiveCameraCount => Objects.FindActive<Camera>().Count(static camera => camera.Enabled);

    private void TapOn(string parent, string name) =>
        _play.Tap(Objects.Find(parent)!.Transform.FindBelow(name)!.Object);

    private void AnswerNumberChallenge()
    {
        _play.AwaitView("AgeGate");
        var challenge = (IAnswerableChallenge)Objects.FindActive<AgeGate>().Single().Challenge!;
        foreach (char digit in challenge.Answer) _play.Tap("Key" + digit);
    }

    private void AnswerShirtChallenge()
    {
        _play.AwaitView("AgeGate");
        _play.StepFor(1);
        var answer = ((ExitGateChallenge)Objects.FindActive<AgeGate>().Single().Challenge!).Answer;
        var shirts = Objects.FindActive<KUIButton>();
        _play.Tap(shirts.First(shirt => shirt.Text.OrNull()?.Value == answer).Object);
    }

    private void OpenHub()
    {
        _play.StepUntil(() => KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
        TapOn("Toys", "Face");
        AnswerNumberChallenge();
        _play.StepUntil(() => Hub is not null);
        _play.Step(2);
    }

    /// <summary>Travels to the beach. If an advertisement is expected on the way, returns while it is open.</summary>
    private void TravelToBeach(string kind, bool isShown = true)
    {
        Serve("KestryNetworkHub", $$"""
            {"Enabled": true, "InterstitialsFirstRun": true, "Locations": [{"Location": "EnterZone", "Enabled": true, "Type": "{{kind}}", "PaidFrequency": 1, "SecondsBetweenInterstitials": 0}]}
            """);
        StartOnline();
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        // An advertisement that has loaded too late is shown on the way to the next location.
        _play.StepFor(1);
        _play.OpenMap();
        _play.TapOnMap("Beach");
        if (isShown) _play.StepUntil(() => Hub is not null, seconds: 30);
        _play.StepFor(1);
    }

    [Theory, InlineData("Interstitial"), InlineData("Video")]
    public void Advertisement_is_shown_on_the_way_to_another_location(string kind)
    {
        TravelToBeach(kind);
        TapOn("Shelf", "Open");
        AnswerShirtChallenge();
        _play.StepUntil(() => _pages.Count > 0);
        Assert.Equal([Page("CCO")], _pages);
        _play.StepFor(5);                                    // after this time, a video can be closed
        TapOn("Shelf", "Close");
        _play.StepFor(1);
        Assert.Null(Hub);
        Assert.Equal(["OpenInterstitial", "TapCTAKQHub", "CloseInterstitial"], GetHubEvents());
        _play.Arrive("Beach");
        _play.Travel("SaltmereBay");
    }

    [Fact]
    public void Preloaded_advertisement_is_shown_only_once_while_the_hub_is_preloaded_too()
    {
        Serve("KestryNetworkHub", """
            {"Enabled": true, "PreloadOnInitialize": true, "InterstitialsFirstRun": true, "Locations": [{"Location": "EnterZone", "Enabled": true, "Type": "Interstitial", "PaidFrequency": 1}]}
            """);
        ConnectToServers();
        _play.Start();
        // The advertisement and the hub are both waiting for their first image.
        Assert.Equal(0, CoreServices.Get<ICrossPromotionService>()!.MediaProvider!.TextureCount);
        KestryNetworkHubButtonManager.Instance.ShowHubButton("Adventure");
        _play.StepUntil(
            static () => CoreServices.Get<ICrossPromotionService>()!.MediaProvider!.TextureCount >= 6,
            seconds: 30);
        _play.StepFor(1);
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.StepFor(1);
        Assert.Single(Objects.FindActive<KestryNetworkHubMoreKestry>());
        TapOn("Shelf", "Close");
        _play.StepFor(1);
        Assert.Null(Hub);
    }

    [Theory, InlineData("Interstitial", false), InlineData("Video", false), InlineData("Video", true)]
    public void Broken_media_and_a_lost_connection_do_not_prevent_travelling(string kind, bool isConnectionLost)
    {
        var file = Path.Combine(_servedFolder, "Creatives", "prod", kind == "Video" ? "CCO_run_all_180.avi" : "CCO_image_all_360.jpg");
        if (!isConnectionLost) File.WriteAllBytes(file, File.ReadAllBytes(file)[..(kind == "Video" ? 20000 : 2)]);
        TravelToBeach(kind, isShown: kind == "Video");
        if (isConnectionLost)
        {
            _isOnline = false;
            KestryInternetReachability.Refresh();
        }
        else if (kind == "Video")
        {
            _play.StepFor(5);
            TapOn("Shelf", "Close");
        }
        _play.StepFor(1);
        Assert.Null(Hub);
        _play.Arrive("Beach");
    }

    private static string Page(string app) => "/pages/store/apps/details?id=" + KestryNetworkCreativesConfiguration.GetAppMetadata(app)!.StoreKey;
    private string[] GetHubEvents() => [.. _events.Where(static name => name.EndsWith("Interstitial") || name.EndsWith("Hub"))];

    [Fact]
    public void Nothing_about_the_player_is_sent_until_the_legal_notice_is_confirmed()
    {
        var documents = Path.Combine(Files.Root, "..", "tests", "Servers", "Documents");
        foreach (var name in (string[])["LegalPopup", "LocalizationOverrides", "CloudSaving", "SaveManager", "Amplitude"])
            Serve(name, File.ReadAllText(Path.Combine(documents, name + ".json")));
        Preferences.Set("Intro_WasShown", 1);
        // At the first launch, the notice arrives too late to be shown, because there is no intro.
        foreach (var view in (string[])["LandingPage", "LegalPrompt"])
        {
            _play.Restart();
            ConnectToServers();
            _play.Begin();
            _play.AwaitView(view);
            _play.StepFor(8);                                // events are sent every five seconds
        }
        string[] parts = ["uuid=", "/accounts", "/events", "/creatives"];
        Assert.DoesNotContain(_requests, address => parts.Any(address.Contains));
        _play.Tap("Yes");
        _play.StepUntil(() => parts.All(part => _requests.Exists(address => address.Contains(part))), seconds: 20);
    }

    [Fact]
    public void Cross_promotion_tray_is_complete_on_the_first_launch()
    {
        StartOnline();
        TapOn("Tray", "Tab");
        Assert.Equal(6, Objects.FindActive<CrossPromoItem>().Length);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Age_gate_of_the_tray_names_the_app_even_without_its_image(bool hasImage)
    {
        Serve("KestryNetworkDrawer", $$"""
            {"AppDetails": ["MGA"], "ShowAgeGateImage": {{(hasImage ? "true" : "false")}}, "Locations": {"LandingPage": {"TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9} } }
            """);
        StartOnline();
        TapOn("Tray", "Tab");
        _play.StepFor(1);
        _play.Tap(Objects.FindActive<CrossPromoItem>().Single().Object);
        _play.AwaitView("AgeGate");
        var app = KestryNetworkCreativesConfiguration.GetAppMetadata("MGA")!;
        Assert.Contains(app.EndCardText!, Objects.Find("First")!.Get<KUIText>()!.Value);
        Assert.Equal(hasImage, Objects.Find("ExitPicture") is not null);
        AnswerShirtChallenge();
        _play.StepUntil(() => _pages.Count > 0);
        Assert.Equal([Page("MGA")], _pages);
    }

    [Fact]
    public void Cross_promotion_tray_is_off_screen_until_a_view_requests_it()
    {
        ConnectToServers();
        _play.Begin();                                      // first-time players see the intro video
        _play.StepUntil(static () => Objects.FindFirst<CrossPromoTray>() is not null);
        _play.StepFor(1);
        var board = (LayoutRect)Objects.FindFirst<CrossPromoTray>()!.Transform.FindBelow("Board")!;
        Assert.True(CameraManager.Instance.GUICamera!.WorldToScreen(board.ToWorld(new(board.Rect.Max, 0))).Y <= 0);
    }

    [Fact]
    public void Configuration_that_arrives_late_can_still_skip_the_landing_page()
    {
        Serve("KestryNetworkDrawer", """{"SkipLandingPage": true}""");
        _isOnline = false;
        ConnectToServers();
        _play.Start();
        _play.StepFor(1);
        // The configuration arrives when the landing page is already open.
        _isOnline = true;
        KestryInternetReachability.Refresh();
        _play.Arrive("SaltmereBay");
    }

    [Fact]
    public void Repeated_visits_to_the_hub_leave_no_objects_behind()
    {
        StartOnline();
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.OpenMap();
        int cameras = ActiveCameraCount, objects = 0;
        for (int visit = 0; visit < 12; visit++)
        {
            OpenHub();
            if (visit == 0)
            {
                // No second hub opens if an app sends the request twice.
                KestryNetworkHubButtonManager.Instance.OpenKestryNetworkHub();
                TapOn("Shelf", "MGA");
                AnswerShirtChallenge();
                _play.StepUntil(() => _pages.Count > 0);
                Assert.Equal([Page("MGA")], _pages);
                _play.StepFor(1);
            }
            if (visit % 2 == 0) TapOn("Shelf", "Close");
            else _play.Hand.PressKey(Key.Escape);
            _play.StepUntil(() => Hub is null);
            _play.StepFor(1);
            Assert.Equal((cameras, "WorldMap"), (ActiveCameraCount, FlowManager.Instance.CurrentView?.Name));
            if (visit == 1) objects = Objects.FindActive<Transform>().Count();
        }
        Assert.Equal(objects, Objects.FindActive<Transform>().Count());
        Assert.Equal(["OpenHub", "TapCTAKQHub", "CloseHub", "OpenHub", "CloseHub"], GetHubEvents()[..5]);
        var button = new List<eKestryNetworkHubButtonStatus>();
        KestryNetworkHubButtonManager.Instance.OnKestryNetworkHubButtonStatusChanged += button.Add;
        _play.TapOnMap("Beach");
        _play.Arrive("Beach");
        // This status tells other UI elements that they can use the space of the button again.
        Assert.Contains(eKestryNetworkHubButtonStatus.SLIDING_OUT, button);
    }

    [Fact]
    public void Hub_can_be_closed_in_a_portrait_window()
    {
        Display.Main.RenderingSize = new(960, 1040);
        StartOnline();
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.OpenMap();
        OpenHub();
        _play.StepFor(1);
        TapOn("Shelf", "Close");
        _play.StepUntil(() => Hub is null);
    }

    [Fact]
    public void Game_that_pauses_for_the_hub_resumes_if_the_hub_does_not_open()
    {
        StartOnline();
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.OpenMap();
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
        _play.StepUntil(button.IsKestryNetworkHubButtonVisible);
        TapOn("Toys", "Face");
        AnswerNumberChallenge();
        _play.StepFor(1);
        Assert.False(PauseManager.Instance.IsPaused);
        AdvertisementHelper.CanShowAdvertisements = static () => true;
        OpenHub();
        Assert.True(PauseManager.Instance.IsPaused);
    }

    [Fact]
    public void Hub_button_has_all_its_textures_when_it_becomes_visible()
    {
        StartOnline();
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.StepUntil(static () => KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
        var button = Objects.FindFirst<KestryNetworkHubButton>()!;
        Assert.All(["_MainTex", "_MaskTex", "_OutlineTex"], part => Assert.Equal(192, button.ButtonRendererMaterial!.Get<Texture>(part)?.Width));
        Assert.Equal(192, button.Transform.FindBelow("Icon")!.Object.Get<KUIImage>()!.Sprite?.Texture?.Width);
    }

    /// <summary>The tutorial hides the map button, and the hub button is only shown together with it.</summary>
    [Fact]
    public void Hub_button_is_also_available_on_the_first_visit_after_the_tutorial()
    {
        ConnectToServers();
        Preferences.Set("Intro_WasShown", 1);
        _play.Begin();
        _play.AwaitView("LandingPage");
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        CoreServices.Get<IFtuxService>()!.SetAdventureFtuxCompleted(true);
        Objects.FindFirst<WorldMapPanel>()!.Show();
        _play.StepUntil(static () => KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
    }

    [Fact]
    public void Mission_does_not_start_until_the_hub_is_closed()
    {
        StartOnline();
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.Tap("Brisa");
        _play.StepUntil(
            static () => Character is not null && Objects.FindFirst<ActivityMissionNPCSpot>() is not null,
            seconds: 15);
        _play.StepUntil(() => KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
        TapOn("Toys", "Face");
        var questGiver = Objects.FindFirst<ActivityMissionNPCSpot>()!.NpcReference!;
        var nearQuestGiver = questGiver.Position + new Vector3(0, 0, -1.2f);
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(nearQuestGiver);
        AnswerNumberChallenge();
        _play.StepUntil(() => Hub is not null);
        _play.StepFor(3);
        Assert.False(IsMissionActive);
        TapOn("Shelf", "Close");
        _play.StepUntil(static () => IsMissionActive, seconds: 2);
    }

    private static ICharacter? Character => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static bool IsMissionActive => CoreServices.Get<IActivitiesService>()!.IsMissionActive;

    [Fact]
    public void Escape_closes_the_age_gate_but_not_the_trays_behind_it()
    {
        StartOnline();
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.Travel("CrystalLumenhall");
        for (int i = 0; i < 2; i++)
        {
            _play.StepUntil(static () => KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
            TapOn("Toys", "Face");
            _play.AwaitView("AgeGate");
            _play.Hand.PressKey(Key.Escape);
            _play.AwaitView("CrystalLumenhall_Stage");
            _play.StepFor(1);
            Assert.True(Objects.Find("EditBar")!.Get<KUIPanel>()!.IsShown);
        }
        _play.Hand.PressKey(Key.Escape);
        _play.StepFor(1);
        Assert.False(Objects.Find("EditBar")!.Get<KUIPanel>()!.IsShown);
    }

    [Theory, InlineData("button"), InlineData("first age gate"), InlineData("hub"), InlineData("second age gate"), InlineData("opening the second age gate")]
    public void Game_continues_when_the_connection_is_lost(string step)
    {
        StartOnline();
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.OpenMap();
        _play.StepUntil(() => KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
        if (step == "first age gate")
        {
            TapOn("Toys", "Face");
            _play.AwaitView("AgeGate");
        }
        else if (step != "button")
        {
            OpenHub();
            if (step != "hub") TapOn("Shelf", "MGA");
            if (step == "second age gate") _play.AwaitView("AgeGate");
        }
        _isOnline = false;
        KestryInternetReachability.Refresh();
        _play.StepFor(1);
        if (step == "first age gate") AnswerNumberChallenge();
        _play.AwaitView("WorldMap");
        _play.StepFor(1);
        Assert.Null(Hub);
        Assert.False(KestryNetworkHubButtonManager.Instance.IsKestryNetworkHubButtonVisible());
        // A remaining action would block the Escape key.
        Assert.Null(FlowManager.Instance.BackButtonReleasedAction());
        Assert.Empty(_pages);
        _play.TapOnMap("Beach");
        _play.Arrive("Beach");
    }
}
