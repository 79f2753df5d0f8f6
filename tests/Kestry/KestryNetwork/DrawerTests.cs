using Kestry.Analytics;
using Kestry.Core;
using Kestry.CrossPromo;
using Kestry.Hardware;
using Kestry.KestryNetwork;
using Kestry.Localization;
using Kestry.Networking;
using Kestry.Saving;
using Kestry.Tests.Content.Downloads;
using Kestry.UI;
using Kestry.UI.Components;

namespace Kestry.Tests.Network;

/// <summary>The tray of the maker's other toys, with a save that says how often the program was started.</summary>
public sealed class DrawerTests : IDisposable
{
    private readonly CrossPromotionFixture _toys = new();
    private readonly RecordingTelemetryService _diary = new() { IsReady = true };

    public DrawerTests()
    {
        TelemetryServiceManager.Add(_diary);
        CoreServices.Set<IHardwareService>(new Drive());
        WebHosts.Serve("toys.example", static _ => new HostResponse(200, new Texture(4, 4).EncodePng()));
        _toys.Write("Prefabs/CrossPromoController.template", """
            {"name": "Tray", "layer": "UI", "rect": {}, "components": [
                {"type": "CrossPromoController", "_view": "#", "_itemTemplate": "#Toy", "_itemsContainer": "#Board"}, {"type": "CrossPromoCanvas", "Panel": "#Board", "_trayButton": "#Tab", "_hideButton": "#Close", "_advertisementText": "#Word"}],
             "children": [
                {"name": "Board", "rect": {"SizeDelta": [600, 100]}, "components": [{"type": "UIPanel"}]},
                {"name": "Tab", "rect": {}, "components": [{"type": "KUIButton"}]}, {"name": "Close", "rect": {}, "components": [{"type": "KUIButton"}]},
                {"name": "Word", "rect": {}, "components": [{"type": "KUIText"}]},
                {"name": "Toy", "rect": {}, "active": false, "components": [{"type": "KUIImage"}, {"type": "CrossPromoItem", "_icon": "#Toy"}]}]}
            """);
    }

    public void Dispose() => _toys.Dispose();

    private static CrossPromoDrawer Drawer => CrossPromoDrawer.Instance;
    private static bool IsSeen(string name) => Objects.Find(name) is not null;

    private void Begin(int launches, string location, string more = """, "AutoOpenTime": 0""", bool hasIcons = true, string apps = """["CCO"]""")
    {
        if (hasIcons)
        {
            KestryNetworkHubAdService.Media!.Download("https://toys.example/CCO_icon.png");
            _toys.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount > 0, seconds: 5);
        }
        SaveManager.Instance.Save("CrossPromoLaunchCount", launches - 1);
        SaveManager.Instance.Save("CrossPromoGameLoopsCount", 3);
        _toys.Write("Configs/KestryNetworkDrawer", $$$"""{"DestroyCrossPromoOnDisable": false, "AppDetails": {{{apps}}}, "Locations": {"Page": { {{{location}}} }, "Other": {"Enabled": false, "TrayHiddenUntilCount": 0} }{{{more}}}}""");
        Drawer.LoadConfiguration();
        Drawer.Enable("Page");
    }

    [Theory]
    [InlineData(1, "", "HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON"), InlineData(2, "", "SHOW")]
    [InlineData(1, """ "TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 2, "TrayOpenFrequency": 3 """, "HIDE_WITH_TRAY_BUTTON")]
    [InlineData(2, """ "TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 2, "TrayOpenFrequency": 3 """, "SHOW")]
    [InlineData(3, """ "TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 2, "TrayOpenFrequency": 3 """, "HIDE_WITHOUT_TRAY_BUTTON")]
    [InlineData(5, """ "TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 2, "TrayOpenFrequency": -3 """, "SHOW")]
    [InlineData(2, """ "TrayOpenFrequency": 0 """, "HIDE_WITHOUT_TRAY_BUTTON"), InlineData(2, """ "Enabled": false """, "HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON")]
    [InlineData(9, """ "FrequencyCountType": "GAME_LOOPS", "TrayClosedUntilCount": 4 """, "HIDE_WITH_TRAY_BUTTON"), InlineData(2, """ "SkipUntilSessionCount": 3 """, "HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON")]
    public void How_it_begins_depends_on_how_often_somebody_was_here(int launches, string location, string state)
    {
        Begin(launches, location);
        Assert.Equal(state, Drawer.CurrentState.ToString());
        Assert.Equal(state == "SHOW", _diary.Events.Exists(static line => line.StartsWith("DisplayCrossPromoDrawer location=Page open_reason=startOpen")));
    }

    [Theory, InlineData(false), InlineData(true)]
    public void In_a_window_that_gets_another_shape_it_is_as_large_as_if_it_had_begun_there(bool isOpen)
    {
        foreach (var name in (string[])["MainCamera", "GUICamera"]) _toys.Write($"Prefabs/Cameras/{name}.template", $$"""{"name": "{{name}}", "components": [{"type": "Camera"}]}""");
        Kestry.Cameras.CameraManager.Init();
        Begin(isOpen ? 2 : 1, "");
        var board = (LayoutRect)Objects.Find("Board")!.Transform;
        _toys.Play.StepFor(1);
        foreach (var (width, scale) in ((float, float)[])[(1280, 4 / 3f), (960, 1), (1680, 1.75f)])
        {
            Display.Main.RenderingSize = new(width, 720);
            App.ChangeDisplays();
            _toys.Play.Step();
            Assert.Equal(scale, board.LocalScale.X, 0.001f);
            Assert.Equal(isOpen ? 0 : -100 * scale, board.AnchoredPosition.Y, 0.1f);
        }
    }

    [Theory]
    [InlineData("tab", "SHOW", "open player"), InlineData("tab tab", "HIDE_WITH_TRAY_BUTTON", "open player, close player"), InlineData("tab close", "HIDE_WITH_TRAY_BUTTON", "open player, close player")]
    [InlineData("close", "HIDE_WITH_TRAY_BUTTON", "close player"), InlineData("wait", "SHOW", "open automatic"), InlineData("offline wait", "HIDE_WITHOUT_TRAY_BUTTON", "")]
    [InlineData("tab offline", "HIDE_WITHOUT_TRAY_BUTTON", "open player, close automatic"), InlineData("tab offline online", "HIDE_WITH_TRAY_BUTTON", "open player, close automatic")]
    [InlineData("tab leave", "HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON", "open player, close automatic"), InlineData("leave wait", "HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON", "")]
    [InlineData("tab unseen seen", "SHOW", "open player"), InlineData("tab elsewhere", "SHOW", "open player, close automatic, open startOpen")]
    [InlineData("pause tab", "SHOW", "open player"), InlineData("pause tab tab", "HIDE_WITH_TRAY_BUTTON", "open player, close player")]
    public void It_opens_and_closes(string steps, string state, string told)
    {
        Begin(1, """ "TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9, "AllowTrayToClose": true """, more: """, "AutoOpenTime": 4""");
        foreach (var step in steps.Split(' '))
        {
            switch (step)
            {
                case "tab": Objects.Find("Tab")!.Get<KUIButton>()!.Click.Invoke(); break;
                case "close": Drawer.Controller!.Transform.Find("Close")!.Get<KUIButton>()!.Click.Invoke(); break;
                case "wait": _toys.Play.StepFor(5); break;
                case "offline" or "online":
                    App.ReachabilitySource = () => step == "online" ? Reachability.LocalNetwork : Reachability.None;
                    KestryInternetReachability.Refresh();
                    break;
                case "leave": Drawer.Disable(); break;
                case "pause": Clock.TimeScale = 0; break;
                case "unseen" or "seen": Drawer.SetVisible(step == "seen", instant: false); break;
                case "elsewhere": Drawer.Enable("Other"); break;
            }
            _toys.Play.StepFor(0.5f);
        }
        Assert.Equal(state, Drawer.CurrentState.ToString());
        Assert.Equal((state is "SHOW" or "HIDE_WITH_TRAY_BUTTON", state == "SHOW"), (IsSeen("Tab"), Drawer.Controller!.View!.IsTrayOpen));
        Assert.Null(Drawer.Controller.View.Panel!.CurrentAnimation);              // it has arrived
        Assert.Equal(told, string.Join(", ", _diary.Events.Select(static line => line.Split(' ')).Where(static line => line[0].EndsWith("CrossPromoDrawer"))
            .Select(static line => line[0].StartsWith("Display") ? "open " + line[2].Split('=')[1] : "close " + line[4].Split('=')[1])));
    }

    [Fact]
    public void It_can_be_made_of_parts_in_the_world()
    {
        static string Tab(string name) => $$"""{"name": "{{name}}", "children": [{"name": "{{name}}Face", "components": [{"type": "UIButton"}]}]}""";
        foreach (var name in (string[])["MainCamera", "GUICamera"]) _toys.Write($"Prefabs/Cameras/{name}.template", """{"name": "Camera", "components": [{"type": "Camera", "Orthographic": true}]}""");
        _toys.Write("UI/KUIStyle.asset", """{"type": "KUIStyle", "_styleResource": "Red"}""");
        _toys.Write("Red.asset", """{"type": "KUIStyleResource", "_primaryColor": "FF0000"}""");
        _toys.Write("Look.asset", """{"type": "Material", "shaderName": "Masked Icon"}""");
        _toys.Write("Prefabs/CrossPromoScrollDataItem.template", """
            {"name": "Item", "components": [{"type": "ScrollDataItem", "ToBeDisplayed": "#Face"}], "children": [{"name": "Face", "components": [
                {"type": "MeshRenderer", "materials": ["Look"]}, {"type": "BoxCollider", "Size": [90, 90, 1]}, {"type": "UIButton"}, {"type": "CrossPromoItem", "Button": "#Face", "_iconRenderer": "#Face"}]}]}
            """);
        _toys.Write("Prefabs/CrossPromoController.template", $$"""
            {"name": "Tray", "components": [
                {"type": "CrossPromoController", "_view": "#", "_list": "#List", "_itemsContainer": "#Items"},
                {"type": "CrossPromoUI", "Panel": "#Board", "TouchBlocker": "#Shade", "Root": "#Root", "BottomScreenAnchor": "#Bottom", "TopPanel": "#Edge", "Background": "#Felt", "HideButtonAnchor": "#Close", "HideButtonTop": "#CloseFace",
                 "AdvertisementText": "#Word", "AdvertisementTextBackground": "#Plate", "TopShowTrayButtonParent": "#Pulled", "TopHideTrayButtonParent": "#Pull", "TopShowTrayButton": "#PulledFace", "TopHideTrayButton": "#PullFace"}],
             "children": [
                {"name": "Shade"}, {"name": "Bottom", "position": [0, -300, 0]}, {"name": "Frame", "children": [{"name": "Edge", "components": [{"type": "UIPanel"}], "children": [{{Tab("Pull")}}, {{Tab("Pulled")}}]}]},
                {"name": "Root", "children": [{"name": "Board", "components": [{"type": "UIPanel"}], "children": [
                    {"name": "Felt", "components": [{"type": "MeshRenderer", "materials": ["Look"]}]}, {"name": "Close", "children": [{{Tab("CloseSide")}}, {"name": "Up", "children": [{"name": "CloseFace", "components": [{"type": "UIButton"}]}]}]},
                    {"name": "Word", "components": [{"type": "TextMesh", "CharacterSize": 20}, {"type": "LocalizedText"}]}, {"name": "Plate", "components": [{"type": "MeshRenderer"}]},
                    {"name": "Begin", "position": [-300, 0, 0]}, {"name": "End", "position": [300, 0, 0]},
                    {"name": "List", "components": [{"type": "ScrollItemController", "_beginClippingPoint": "#Begin", "_endClippingPoint": "#End"}]}, {"name": "Items", "components": [{"type": "CrossPromoScrollData"}]}]}]}]}
            """);
        Begin(1, """ "TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9, "AllowTrayToClose": true """);
        var tray = Drawer.Controller!.Transform;
        _toys.Play.StepFor(1);
        Assert.Equal((true, false, false), (IsSeen("Pull"), IsSeen("Pulled"), IsSeen("Close")));
        Assert.Equal(-460, tray.FindBelow("Board")!.Position.Y, 0.1f);
        Drawer.Disable();
        Assert.False(IsSeen("Shade"));                       // the page below can be touched
        Drawer.Enable("Page");

        tray.FindBelow("PullFace")!.Get<UIButton>()!.OnButtonFire();
        _toys.Play.StepFor(1);
        Assert.Equal((false, true, true, true), (IsSeen("Pull"), IsSeen("Pulled"), IsSeen("CloseFace"), IsSeen("Shade")));
        Assert.Equal(-300, tray.FindBelow("Board")!.Position.Y, 0.1f);
        Assert.Equal(new Color(1, 0, 0), tray.FindBelow("Felt")!.Get<Renderer>()!.Material!.Color);
        Assert.Equal(0.75f * (25 + tray.FindBelow("Word")!.Get<TextMesh>()!.WorldBounds.Size.X), tray.FindBelow("Plate")!.LocalScale.X, 0.1f);      // its edge is larger by a third

        var toy = tray.Object.InChildren<CrossPromoItem>()!;
        Assert.Equal(4, toy.Get<Renderer>()!.Material!.MainTexture!.Width);
        Drawer.Configuration!.LoadFromJsonString("""{"AppDetails": ["CCO"], "Locations": {}}""");      // a new document, which has chosen no picture yet
        toy.Button!.OnButtonFire();
        Assert.Equal("CCO_icon.png", Drawer.Configuration["CCO"]!.TrayIconImagePath);
        Assert.Contains(_diary.Events, static line => line.StartsWith("TapIconCrossPromoDrawer app=CCO"));

        tray.FindBelow("CloseFace")!.Get<UIButton>()!.OnButtonFire();
        _toys.Play.StepFor(1);
        Assert.Equal((true, false, false), (IsSeen("Pull"), IsSeen("Pulled"), IsSeen("CloseFace")));
    }

    [Fact]
    public void Without_toys_there_is_no_tray_and_it_comes_with_them()
    {
        Begin(1, """ "TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9 """, more: """, "AutoOpenTime": 0, "HideTrayIfNoContent": true""", hasIcons: false);
        Assert.False(IsSeen("Tab"));
        _toys.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount > 0, seconds: 5);
        Assert.False(IsSeen("Tab"));                         // what comes late is shown the next time
        foreach (var reachability in (Reachability[])[Reachability.None, Reachability.LocalNetwork])
        {
            App.ReachabilitySource = () => reachability;
            KestryInternetReachability.Refresh();
        }
        Assert.True(IsSeen("Tab"));
    }

    private static void LoseNetAndFindItAgain()
    {
        foreach (var reachability in (Reachability[])[Reachability.None, Reachability.LocalNetwork])
        {
            App.ReachabilitySource = () => reachability;
            KestryInternetReachability.Refresh();
        }
    }

    [Fact]
    public void It_comes_with_the_first_document_that_has_toys()
    {
        _toys.Write("Configs/KestryNetworkDrawer", """{"DestroyCrossPromoOnDisable": false, "AppDetails": []}""");
        Drawer.LoadConfiguration();
        Drawer.Enable("Page");
        Assert.False(IsSeen("Tab"));
        _toys.Write("Configs/KestryNetworkDrawer", """{"AppDetails": ["CCO"], "HideTrayIfNoContent": true, "AutoOpenTime": 0, "Locations": {"Page": {"TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9}}}""");
        foreach (var state in (CrossPromoController.eState[])[CrossPromoController.eState.HIDE_WITHOUT_TRAY_BUTTON, CrossPromoController.eState.HIDE_WITH_TRAY_BUTTON])
        {
            LoseNetAndFindItAgain();
            LoseNetAndFindItAgain();
            Assert.Equal((state, state == CrossPromoController.eState.HIDE_WITH_TRAY_BUTTON), (Drawer.CurrentState, IsSeen("Tab")));
            _toys.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount > 0, seconds: 5);         // the toys' pictures come after them
        }
    }

    [Theory, InlineData(1, false), InlineData(2, true), InlineData(3, false)]
    public void The_second_start_is_told_by_a_page_that_comes_before_its_tray(int start, bool isTold)
    {
        SaveManager.Instance.Save("CrossPromoLaunchCount", start - 1);
        Objects.New("Page").Add<CrossPromoView>();
        Assert.Equal(isTold, _diary.Events.Exists(static line => line.StartsWith("LandingPageSession2")));
    }

    [Fact]
    public void It_is_there_whenever_somebody_comes_to_the_page()
    {
        _toys.Write("Configs/KestryNetworkDrawer", """{"AppDetails": ["CCO"], "Locations": {"LandingPage": {"TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9}}}""");
        Drawer.LoadConfiguration();
        for (int visit = 0; visit < 3; visit++)
        {
            var page = Objects.New("Page").Add<CrossPromoView>();
            page.OnViewLoaded(null);
            _toys.Play.Step(2);
            Assert.Equal((visit, true), (visit, IsSeen("Tab")));
            if (visit == 1) page.OnReplaced();               // something that lay over it has led on
            else page.CloseView(null);
            Objects.Destroy(page.Object);
            _toys.Play.Step(2);
            Assert.Null(Objects.FindFirst<CrossPromoController>());
        }
    }

    [Fact]
    public void A_screen_that_has_waited_for_it_sees_it_open_with_its_toys()
    {
        Begin(2, "", apps: "[]");
        _toys.Write("Configs/KestryNetworkDrawer", """{"AppDetails": ["CCO"], "AutoOpenTime": 0, "Locations": {"Page": { } }}""");
        LoseNetAndFindItAgain();
        Assert.Contains("DisplayCrossPromoDrawer location=Page open_reason=startOpen nb_icon_displayed=1", _diary.Events);
    }

    [Fact]
    public void Who_is_listed_still_stays_when_the_net_is_back_and_wears_what_the_last_documents_name()
    {
        Begin(1, """ "TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9 """);
        WebHosts.Serve("toys.example", static _ => new HostResponse(200, new Texture(8, 8).EncodePng()));
        KestryNetworkHubAdService.Media!.Download("https://toys.example/New.png");
        _toys.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount == 2, seconds: 5);
        var toy = Objects.FindFirst<CrossPromoItem>()!;
        Texture Picture() => toy.Get<KUIImage>()!.Sprite!.Texture!;
        var first = Picture();                               // a question for grown-ups may still show it
        foreach (var (apps, icon, width) in (ReadOnlySpan<(string, string, int)>)[("""["CCO"]""", "New", 8), ("[]", "New", 8), ("""["CCO"]""", "CCO_icon", 4)])
        {
            CrossPromotionFixture.Read<KestryNetworkCreativesConfiguration>("{\"Creatives\": {\"CCO\": {\"IconURI\": [{\"URI\": \"" + icon + ".png\"}]}}}");
            _toys.Write("Configs/KestryNetworkDrawer", $$$"""{"DestroyCrossPromoOnDisable": false, "AppDetails": {{{apps}}}, "AutoOpenTime": 0, "Locations": {"Page": { } }}""");
            LoseNetAndFindItAgain();
            _toys.Play.Step(2);
            Assert.Equal((apps.Length > 2, width, true), (Objects.FindFirst<CrossPromoItem>() == toy, Picture().Width, first != null));
        }
    }

    [Theory, InlineData(3, 500), InlineData(4, -500), InlineData(9, -3000)]
    public void Toys_that_do_not_all_fit_go_round_without_a_gap_and_follow_the_finger(int count, float speed)
    {
        var toys = string.Join(',', Enumerable.Range(0, count).Select(static i => $$"""  {"name": "Toy{{i}}", "rect": {}, "components": [{"type": "LayoutElement", "PreferredWidth": 100}]}  """));
        _toys.Write("Window.template", $$"""
            {"name": "Canvas", "rect": {}, "components": [{"type": "Canvas"}, {"type": "CanvasRaycaster"}, {"type": "EventSystem"}], "children": [
                {"name": "Window", "rect": {"SizeDelta": [300, 100]}, "components": [{"type": "EndlessScrollRect", "Content": "#Row", "Vertical": false}, {"type": "Image", "Color": "FF0000"}], "children": [
                    {"name": "Row", "rect": {"AnchorMin": [0, 0], "AnchorMax": [0, 1], "Pivot": [0, 0.5]}, "components": [{"type": "HorizontalLayoutGroup", "Spacing": 10}, {"type": "ContentSizeFitter", "HorizontalFit": "PreferredSize"}],
                     "children": [ {{toys}} ]}]}]}
            """);
        var window = Objects.Copy(Resources.Load<SceneObject>("Window")!).InChildren<EndlessScrollRect>()!;
        var (row, first) = (window.Content!, new HashSet<string>());
        _toys.Play.Step(2);
        for (int frame = 0; frame < 600; frame++)
        {
            window.Velocity = new(speed, 0);
            _toys.Play.Step();
            first.Add(row.Child(0).Name);
            Assert.InRange(Left(row.Child(0)), -1000, 34);                        // they stand farther apart where there are few
            Assert.InRange(Left(row.Child(count - 1)), 300 - 134, 1000);
        }
        Assert.Equal(count, first.Count);

        window.Velocity = default;
        var (held, finger) = (row.Children.First(toy => Left(toy) is > 50 and < 250), Display.Main.RenderingSize / 2);
        _toys.Play.Hand.Press(finger);
        _toys.Play.Hand.Move(finger + new Vector2(20, 0));   // so far it may be a tap
        float before = Left(held) - 20;
        foreach (int way in (int[])[60, 100, 60, 0, -60, -100, -140, -180]) _toys.Play.Hand.Move(finger + new Vector2(way, 0));
        Assert.Equal(before - 180, Left(held), 0.5f);

        float Left(Transform toy) => window.View.ToLocal(((LayoutRect)toy).ToWorld(new(((LayoutRect)toy).Rect.Min, 0))).X + 150;
    }

    /// <summary>There is no store here.</summary>
    [Theory, InlineData("", "https://cobbler.example/"), InlineData("toy.CCO", "")]
    public void Only_a_toy_that_is_in_no_store_has_a_page_of_its_own(string inStore, string opened)
    {
        CrossPromotionFixture.Read<KestryNetworkCreativesConfiguration>($$$"""{"Creatives": {"CCO": {"StoreKey": "{{{inStore}}}", "IconURI": [{"URI": "CCO_icon.png"}], "Url": "https://cobbler.example/"} } }""");
        Begin(2, "");
        var pages = new List<string>();
        App.UrlOpener = address => pages.Add(address.AbsoluteUri);
        Objects.FindFirst<CrossPromoItem>()!.OpenProductPage(eStoreLoading.OPEN_STORE);
        Assert.Equal(opened, string.Concat(pages));
    }

    [Fact]
    public void In_the_world_they_lie_in_the_order_of_their_document()
    {
        _toys.Write("Configs/KestryNetworkDrawer", """{"AppDetails": ["MGA", "CCO", "LLO"]}""");
        Drawer.LoadConfiguration();
        var list = Objects.New("List").Add<CrossPromoScrollData>();
        foreach (var code in Drawer.Configuration!.AppDetails) Objects.New(code, list.Transform).Add<Kestry.UI.Scrollers.ScrollDataItem>().ItemID = code;
        list.Initialization(force: true);
        Assert.Equal(Drawer.Configuration.AppDetails, list.ComponentList.Select(static toy => toy.ItemID));
    }

    [Fact]
    public void Its_word_follows_the_language_while_it_is_open()
    {
        _toys.Write("Configs/Localization", """{"SupportedLocales": ["en", "de"], "DefaultLocale": "en"}""");
        foreach (var (language, word) in (ReadOnlySpan<(string, string)>)[("en", "Ad"), ("de", "Werbung")]) _toys.Write($"Configs/Localization/{language}/strings", $$"""{"AD_WORD": "{{word}}"}""");
        var texts = new LocalizationService([]) { Locale = Locale.Parse("en") };
        CoreServices.Set<ILocalizationService>(texts);
        Begin(2, "");
        Assert.Equal("Ad", Objects.Find("Word")!.Get<KUIText>()!.Value);
        texts.Locale = Locale.Parse("de");
        Assert.Equal("Werbung", Objects.Find("Word")!.Get<KUIText>()!.Value);
    }

    [Fact]
    public void It_can_be_there_and_open_only_so_often_in_one_run()
    {
        Begin(2, """ "MaxCountTrayAvailablePerSession": 3, "MaxCountTrayOpenPerSession": 1 """);
        var states = new List<CrossPromoController.eState> { Drawer.CurrentState };
        for (int i = 0; i < 3; i++)
        {
            Drawer.Disable();
            Drawer.Enable("Page");
            states.Add(Drawer.CurrentState);
        }
        Assert.Equal([CrossPromoController.eState.SHOW, .. Enumerable.Repeat(CrossPromoController.eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON, 3)], states);
        var location = Drawer.Configuration!.Locations["Page"];
        Assert.Equal((3, 1), (location.CurrentCountTrayWasAvailable, location.CurrentCountTrayStartedOpen));
    }

    [Fact]
    public void An_opening_that_had_to_wait_for_the_net_counts_too()
    {
        App.ReachabilitySource = static () => Reachability.None;
        KestryInternetReachability.Refresh();
        Begin(2, """ "MaxCountTrayOpenPerSession": 1 """, more: """, "HideTrayIfNoContent": true, "AutoOpenTime": 0""", hasIcons: false);
        _toys.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount > 0, seconds: 5);
        LoseNetAndFindItAgain();
        Assert.Equal(CrossPromoController.eState.SHOW, Drawer.CurrentState);
        Drawer.Disable();
        Drawer.Enable("Page");
        Assert.Equal(CrossPromoController.eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON, Drawer.CurrentState);
    }
}
