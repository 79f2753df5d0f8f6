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

namespace Kestry.Tests.KestryNetwork;

/// <summary>Tests the cross-promotion tray, whose state depends on the number of launches.</summary>
/// <remarks>The tests set this number in the save data.</remarks>
public sealed class CrossPromotionTrayTests : IDisposable
{
    private readonly CrossPromotionFixture _fixture = new();
    private readonly RecordingTelemetryService _telemetry = new() { IsReady = true };

    public CrossPromotionTrayTests()
    {
        TelemetryServiceManager.Add(_telemetry);
        CoreServices.Set<IHardwareService>(new FakeHardware());
        WebHosts.Serve("toys.example", static _ => new HostResponse(200, new Texture(4, 4).EncodePng()));
        _fixture.Write("Prefabs/CrossPromoController.template", """
            {"name": "Tray", "layer": "UI", "rect": {}, "components": [
                {"type": "CrossPromoController", "_view": "#", "_itemTemplate": "#Toy", "_itemsContainer": "#Board"}, {"type": "CrossPromoCanvas", "Panel": "#Board", "_trayButton": "#Tab", "_hideButton": "#Close", "_advertisementText": "#Word"}],
             "children": [
                {"name": "Board", "rect": {"SizeDelta": [600, 100]}, "components": [{"type": "UIPanel"}]},
                {"name": "Tab", "rect": {}, "components": [{"type": "KUIButton"}]}, {"name": "Close", "rect": {}, "components": [{"type": "KUIButton"}]},
                {"name": "Word", "rect": {}, "components": [{"type": "KUIText"}]},
                {"name": "Toy", "rect": {}, "active": false, "components": [{"type": "KUIImage"}, {"type": "CrossPromoItem", "_icon": "#Toy"}]}]}
            """);
    }

    public void Dispose() => _fixture.Dispose();

    private static CrossPromoDrawer Drawer => CrossPromoDrawer.Instance;
    private static bool IsActive(string name) => Objects.Find(name) is not null;

    private void Begin(int launches, string location, string more = """, "AutoOpenTime": 0""", bool hasIcons = true, string apps = """["CCO"]""")
    {
        if (hasIcons)
        {
            KestryNetworkHubAdService.Media!.Download("https://toys.example/CCO_icon.png");
            _fixture.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount > 0, seconds: 5);
        }
        SaveManager.Instance.Save("CrossPromoLaunchCount", launches - 1);
        SaveManager.Instance.Save("CrossPromoGameLoopsCount", 3);
        _fixture.Write("Configs/KestryNetworkDrawer", $$$"""{"DestroyCrossPromoOnDisable": false, "AppDetails": {{{apps}}}, "Locations": {"Page": { {{{location}}} }, "Other": {"Enabled": false, "TrayHiddenUntilCount": 0} }{{{more}}}}""");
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
    public void Launch_count_and_settings_decide_the_initial_state_of_the_tray(
        int launches, string location, string state)
    {
        Begin(launches, location);
        Assert.Equal(state, Drawer.CurrentState.ToString());
        Assert.Equal(state == "SHOW", _telemetry.Events.Exists(static line => line.StartsWith("DisplayCrossPromoDrawer location=Page open_reason=startOpen")));
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Tray_is_scaled_when_the_aspect_ratio_changes(bool isOpen)
    {
        foreach (var name in (string[])["MainCamera", "GUICamera"]) _fixture.Write($"Prefabs/Cameras/{name}.template", $$"""{"name": "{{name}}", "components": [{"type": "Camera"}]}""");
        Kestry.Cameras.CameraManager.Init();
        Begin(isOpen ? 2 : 1, "");
        var panel = (LayoutRect)Objects.Find("Board")!.Transform;
        _fixture.Play.StepFor(1);
        foreach (var (width, scale) in ((float, float)[])[(1280, 4 / 3f), (960, 1), (1680, 1.75f)])
        {
            Display.Main.RenderingSize = new(width, 720);
            App.ChangeDisplays();
            _fixture.Play.Step();
            Assert.Equal(scale, panel.LocalScale.X, 0.001f);
            Assert.Equal(isOpen ? 0 : -100 * scale, panel.AnchoredPosition.Y, 0.1f);
        }
    }

    [Theory]
    [InlineData("tab", "SHOW", "open player"), InlineData("tab tab", "HIDE_WITH_TRAY_BUTTON", "open player, close player"), InlineData("tab close", "HIDE_WITH_TRAY_BUTTON", "open player, close player")]
    [InlineData("close", "HIDE_WITH_TRAY_BUTTON", "close player"), InlineData("wait", "SHOW", "open automatic"), InlineData("offline wait", "HIDE_WITHOUT_TRAY_BUTTON", "")]
    [InlineData("tab offline", "HIDE_WITHOUT_TRAY_BUTTON", "open player, close automatic"), InlineData("tab offline online", "HIDE_WITH_TRAY_BUTTON", "open player, close automatic")]
    [InlineData("tab leave", "HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON", "open player, close automatic"), InlineData("leave wait", "HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON", "")]
    [InlineData("tab unseen seen", "SHOW", "open player"), InlineData("tab elsewhere", "SHOW", "open player, close automatic, open startOpen")]
    [InlineData("pause tab", "SHOW", "open player"), InlineData("pause tab tab", "HIDE_WITH_TRAY_BUTTON", "open player, close player")]
    public void Tray_opens_and_closes_by_taps_timeout_and_connection_changes(string steps, string state, string events)
    {
        Begin(1, """ "TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9, "AllowTrayToClose": true """, more: """, "AutoOpenTime": 4""");
        foreach (var step in steps.Split(' '))
        {
            switch (step)
            {
                case "tab": Objects.Find("Tab")!.Get<KUIButton>()!.Click.Invoke(); break;
                case "close": Drawer.Controller!.Transform.Find("Close")!.Get<KUIButton>()!.Click.Invoke(); break;
                case "wait": _fixture.Play.StepFor(5); break;
                case "offline" or "online":
                    App.ReachabilitySource = () => step == "online" ? Reachability.LocalNetwork : Reachability.None;
                    KestryInternetReachability.Refresh();
                    break;
                case "leave": Drawer.Disable(); break;
                case "pause": Clock.TimeScale = 0; break;
                case "unseen" or "seen": Drawer.SetVisible(step == "seen", instant: false); break;
                case "elsewhere": Drawer.Enable("Other"); break;
            }
            _fixture.Play.StepFor(0.5f);
        }
        Assert.Equal(state, Drawer.CurrentState.ToString());
        Assert.Equal((state is "SHOW" or "HIDE_WITH_TRAY_BUTTON", state == "SHOW"), (IsActive("Tab"), Drawer.Controller!.View!.IsTrayOpen));
        Assert.Null(Drawer.Controller.View.Panel!.CurrentAnimation);              // the animation has ended
        var actualEvents = _telemetry.Events
            .Select(static line => line.Split(' '))
            .Where(static line => line[0].EndsWith("CrossPromoDrawer"))
            .Select(static line => line[0].StartsWith("Display")
                ? "open " + line[2].Split('=')[1]
                : "close " + line[4].Split('=')[1]);
        Assert.Equal(events, string.Join(", ", actualEvents));
    }

    [Fact]
    public void Tray_can_consist_of_world_space_objects()
    {
        static string Tab(string name) => $$"""{"name": "{{name}}", "children": [{"name": "{{name}}Face", "components": [{"type": "UIButton"}]}]}""";
        foreach (var name in (string[])["MainCamera", "GUICamera"]) _fixture.Write($"Prefabs/Cameras/{name}.template", """{"name": "Camera", "components": [{"type": "Camera", "Orthographic": true}]}""");
        _fixture.Write("UI/KUIStyle.asset", """{"type": "KUIStyle", "_styleResource": "Red"}""");
        _fixture.Write("Red.asset", """{"type": "KUIStyleResource", "_primaryColor": "FF0000"}""");
        _fixture.Write("Look.asset", """{"type": "Material", "shaderName": "Masked Icon"}""");
        _fixture.Write("Prefabs/CrossPromoScrollDataItem.template", """
            {"name": "Item", "components": [{"type": "ScrollDataItem", "ToBeDisplayed": "#Face"}], "children": [{"name": "Face", "components": [
                {"type": "MeshRenderer", "materials": ["Look"]}, {"type": "BoxCollider", "Size": [90, 90, 1]}, {"type": "UIButton"}, {"type": "CrossPromoItem", "Button": "#Face", "_iconRenderer": "#Face"}]}]}
            """);
        _fixture.Write("Prefabs/CrossPromoController.template", $$"""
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
        _fixture.Play.StepFor(1);
        Assert.Equal((true, false, false), (IsActive("Pull"), IsActive("Pulled"), IsActive("Close")));
        Assert.Equal(-460, tray.FindBelow("Board")!.Position.Y, 0.1f);
        Drawer.Disable();
        Assert.False(IsActive("Shade"));                       // without the shade, the view below receives touches
        Drawer.Enable("Page");

        tray.FindBelow("PullFace")!.Get<UIButton>()!.OnButtonFire();
        _fixture.Play.StepFor(1);
        Assert.Equal((false, true, true, true), (IsActive("Pull"), IsActive("Pulled"), IsActive("CloseFace"), IsActive("Shade")));
        Assert.Equal(-300, tray.FindBelow("Board")!.Position.Y, 0.1f);
        Assert.Equal(new Color(1, 0, 0), tray.FindBelow("Felt")!.Get<Renderer>()!.Material!.Color);
        float wordWidth = tray.FindBelow("Word")!.Get<TextMesh>()!.WorldBounds.Size.X;
        // The factor is 0.75 because the plate's parent is scaled by 4/3.
        Assert.Equal(0.75f * (25 + wordWidth), tray.FindBelow("Plate")!.LocalScale.X, 0.1f);

        var item = tray.Object.InChildren<CrossPromoItem>()!;
        Assert.Equal(4, item.Get<Renderer>()!.Material!.MainTexture!.Width);
        Drawer.Configuration!.LoadFromJsonString("""{"AppDetails": ["CCO"], "Locations": {}}""");      // new configuration, for which no icon has been chosen yet
        item.Button!.OnButtonFire();
        Assert.Equal("CCO_icon.png", Drawer.Configuration["CCO"]!.TrayIconImagePath);
        Assert.Contains(_telemetry.Events, static line => line.StartsWith("TapIconCrossPromoDrawer app=CCO"));

        tray.FindBelow("CloseFace")!.Get<UIButton>()!.OnButtonFire();
        _fixture.Play.StepFor(1);
        Assert.Equal((true, false, false), (IsActive("Pull"), IsActive("Pulled"), IsActive("CloseFace")));
    }

    [Fact]
    public void Tray_without_icons_is_hidden_until_they_are_available()
    {
        Begin(1, """ "TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9 """, more: """, "AutoOpenTime": 0, "HideTrayIfNoContent": true""", hasIcons: false);
        Assert.False(IsActive("Tab"));
        _fixture.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount > 0, seconds: 5);
        Assert.False(IsActive("Tab"));                         // icons that arrive late are shown next time
        foreach (var reachability in (Reachability[])[Reachability.None, Reachability.LocalNetwork])
        {
            App.ReachabilitySource = () => reachability;
            KestryInternetReachability.Refresh();
        }
        Assert.True(IsActive("Tab"));
    }

    private static void Reconnect()
    {
        foreach (var reachability in (Reachability[])[Reachability.None, Reachability.LocalNetwork])
        {
            App.ReachabilitySource = () => reachability;
            KestryInternetReachability.Refresh();
        }
    }

    [Fact]
    public void Tray_appears_when_configuration_lists_apps()
    {
        _fixture.Write("Configs/KestryNetworkDrawer", """{"DestroyCrossPromoOnDisable": false, "AppDetails": []}""");
        Drawer.LoadConfiguration();
        Drawer.Enable("Page");
        Assert.False(IsActive("Tab"));
        _fixture.Write("Configs/KestryNetworkDrawer", """{"AppDetails": ["CCO"], "HideTrayIfNoContent": true, "AutoOpenTime": 0, "Locations": {"Page": {"TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9}}}""");
        CrossPromoController.eState[] states =
        [
            CrossPromoController.eState.HIDE_WITHOUT_TRAY_BUTTON,
            CrossPromoController.eState.HIDE_WITH_TRAY_BUTTON
        ];
        foreach (var state in states)
        {
            Reconnect();
            Reconnect();
            bool hasTab = state == CrossPromoController.eState.HIDE_WITH_TRAY_BUTTON;
            Assert.Equal((state, hasTab), (Drawer.CurrentState, IsActive("Tab")));
            // The icons are loaded after the configuration.
            _fixture.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount > 0, seconds: 5);
        }
    }

    [Theory, InlineData(1, false), InlineData(2, true), InlineData(3, false)]
    public void Landing_page_telemetry_event_is_sent_on_the_second_launch_only(int launch, bool isReported)
    {
        SaveManager.Instance.Save("CrossPromoLaunchCount", launch - 1);
        Objects.New("Page").Add<CrossPromoView>();
        Assert.Equal(isReported, _telemetry.Events.Exists(static line => line.StartsWith("LandingPageSession2")));
    }

    [Fact]
    public void Tray_is_shown_on_each_visit_to_the_landing_page()
    {
        _fixture.Write("Configs/KestryNetworkDrawer", """{"AppDetails": ["CCO"], "Locations": {"LandingPage": {"TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9}}}""");
        Drawer.LoadConfiguration();
        for (int visit = 0; visit < 3; visit++)
        {
            var view = Objects.New("Page").Add<CrossPromoView>();
            view.OnViewLoaded(null);
            _fixture.Play.Step(2);
            Assert.Equal((visit, true), (visit, IsActive("Tab")));
            if (visit == 1) view.OnReplaced();               // as when a popup above the view has opened another view
            else view.CloseView(null);
            Objects.Destroy(view.Object);
            _fixture.Play.Step(2);
            Assert.Null(Objects.FindFirst<CrossPromoController>());
        }
    }

    [Fact]
    public void Tray_of_an_open_view_opens_when_a_new_configuration_lists_apps()
    {
        Begin(2, "", apps: "[]");
        _fixture.Write("Configs/KestryNetworkDrawer", """{"AppDetails": ["CCO"], "AutoOpenTime": 0, "Locations": {"Page": { } }}""");
        Reconnect();
        Assert.Contains("DisplayCrossPromoDrawer location=Page open_reason=startOpen nb_icon_displayed=1", _telemetry.Events);
    }

    [Fact]
    public void Reconnecting_keeps_the_items_and_updates_their_icons()
    {
        Begin(1, """ "TrayHiddenUntilCount": 0, "TrayClosedUntilCount": 9 """);
        WebHosts.Serve("toys.example", static _ => new HostResponse(200, new Texture(8, 8).EncodePng()));
        KestryNetworkHubAdService.Media!.Download("https://toys.example/New.png");
        _fixture.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount == 2, seconds: 5);
        var item = Objects.FindFirst<CrossPromoItem>()!;
        Texture GetTexture() => item.Get<KUIImage>()!.Sprite!.Texture!;
        var first = GetTexture();                               // an open age gate may still show it, so it must stay
        foreach (var (apps, icon, width) in (ReadOnlySpan<(string, string, int)>)[("""["CCO"]""", "New", 8), ("[]", "New", 8), ("""["CCO"]""", "CCO_icon", 4)])
        {
            CrossPromotionFixture.Read<KestryNetworkCreativesConfiguration>("{\"Creatives\": {\"CCO\": {\"IconURI\": [{\"URI\": \"" + icon + ".png\"}]}}}");
            _fixture.Write("Configs/KestryNetworkDrawer", $$$"""{"DestroyCrossPromoOnDisable": false, "AppDetails": {{{apps}}}, "AutoOpenTime": 0, "Locations": {"Page": { } }}""");
            Reconnect();
            _fixture.Play.Step(2);
            bool isSameItem = Objects.FindFirst<CrossPromoItem>() == item;
            Assert.Equal((apps.Length > 2, width, true), (isSameItem, GetTexture().Width, first != null));
        }
    }

    [Theory, InlineData(3, 500), InlineData(4, -500), InlineData(9, -3000)]
    public void Endless_scrolling_has_no_gaps_and_follows_the_touch(int count, float speed)
    {
        var items = string.Join(',', Enumerable.Range(0, count).Select(static i => $$"""  {"name": "Toy{{i}}", "rect": {}, "components": [{"type": "LayoutElement", "PreferredWidth": 100}]}  """));
        _fixture.Write("Window.template", $$"""
            {"name": "Canvas", "rect": {}, "components": [{"type": "Canvas"}, {"type": "CanvasRaycaster"}, {"type": "EventSystem"}], "children": [
                {"name": "Window", "rect": {"SizeDelta": [300, 100]}, "components": [{"type": "EndlessScrollRect", "Content": "#Row", "Vertical": false}, {"type": "Image", "Color": "FF0000"}], "children": [
                    {"name": "Row", "rect": {"AnchorMin": [0, 0], "AnchorMax": [0, 1], "Pivot": [0, 0.5]}, "components": [{"type": "HorizontalLayoutGroup", "Spacing": 10}, {"type": "ContentSizeFitter", "HorizontalFit": "PreferredSize"}],
                     "children": [ {{items}} ]}]}]}
            """);
        var scrollRect = Objects.Copy(Resources.Load<SceneObject>("Window")!).InChildren<EndlessScrollRect>()!;
        var (row, first) = (scrollRect.Content!, new HashSet<string>());
        _fixture.Play.Step(2);
        for (int frame = 0; frame < 600; frame++)
        {
            scrollRect.Velocity = new(speed, 0);
            _fixture.Play.Step();
            first.Add(row.Child(0).Name);
            // The gaps are 10 wide, but up to 34 if there are few items.
            Assert.InRange(Left(row.Child(0)), -1000, 34);
            Assert.InRange(Left(row.Child(count - 1)), 300 - 134, 1000);
        }
        Assert.Equal(count, first.Count);

        scrollRect.Velocity = default;
        var draggedItem = row.Children.First(item => Left(item) is > 50 and < 250);
        var position = Display.Main.RenderingSize / 2;
        _fixture.Play.Hand.Press(position);
        _fixture.Play.Hand.Move(position + new Vector2(20, 0));   // no scrolling yet, because it may still be a tap
        float before = Left(draggedItem) - 20;
        foreach (int distance in (int[])[60, 100, 60, 0, -60, -100, -140, -180])
            _fixture.Play.Hand.Move(position + new Vector2(distance, 0));
        Assert.Equal(before - 180, Left(draggedItem), 0.5f);

        float Left(Transform item)
        {
            var rectangle = (LayoutRect)item;
            return scrollRect.View.ToLocal(rectangle.ToWorld(new(rectangle.Rect.Min, 0))).X + 150;
        }
    }

    /// <summary>No StoreURL is configured, so store pages cannot open.</summary>
    [Theory, InlineData("", "https://cobbler.example/"), InlineData("toy.CCO", "")]
    public void Web_page_opens_only_for_apps_that_are_in_no_store(string inStore, string opened)
    {
        CrossPromotionFixture.Read<KestryNetworkCreativesConfiguration>($$$"""{"Creatives": {"CCO": {"StoreKey": "{{{inStore}}}", "IconURI": [{"URI": "CCO_icon.png"}], "Url": "https://cobbler.example/"} } }""");
        Begin(2, "");
        var openedUrls = new List<string>();
        App.UrlOpener = address => openedUrls.Add(address.AbsoluteUri);
        Objects.FindFirst<CrossPromoItem>()!.OpenProductPage(eStoreLoading.OPEN_STORE);
        Assert.Equal(opened, string.Concat(openedUrls));
    }

    [Fact]
    public void World_space_list_keeps_the_configured_order()
    {
        _fixture.Write("Configs/KestryNetworkDrawer", """{"AppDetails": ["MGA", "CCO", "LLO"]}""");
        Drawer.LoadConfiguration();
        var list = Objects.New("List").Add<CrossPromoScrollData>();
        foreach (var code in Drawer.Configuration!.AppDetails)
        {
            var item = Objects.New(code, list.Transform).Add<Kestry.UI.Scrollers.ScrollDataItem>();
            item.ItemID = code;
        }
        list.Initialization(force: true);
        Assert.Equal(Drawer.Configuration.AppDetails, list.ComponentList.Select(static toy => toy.ItemID));
    }

    [Fact]
    public void Open_tray_updates_its_label_when_the_language_changes()
    {
        _fixture.Write("Configs/Localization", """{"SupportedLocales": ["en", "de"], "DefaultLocale": "en"}""");
        foreach (var (language, text) in (ReadOnlySpan<(string, string)>)[("en", "Ad"), ("de", "Werbung")])
            _fixture.Write($"Configs/Localization/{language}/strings", $$"""{"AD_WORD": "{{text}}"}""");
        var localization = new LocalizationService([]) { Locale = Locale.Parse("en") };
        CoreServices.Set<ILocalizationService>(localization);
        Begin(2, "");
        Assert.Equal("Ad", Objects.Find("Word")!.Get<KUIText>()!.Value);
        localization.Locale = Locale.Parse("de");
        Assert.Equal("Werbung", Objects.Find("Word")!.Get<KUIText>()!.Value);
    }

    [Fact]
    public void Tray_is_available_and_opens_only_a_limited_number_of_times_per_session()
    {
        Begin(2, """ "MaxCountTrayAvailablePerSession": 3, "MaxCountTrayOpenPerSession": 1 """);
        var states = new List<CrossPromoController.eState> { Drawer.CurrentState };
        for (int i = 0; i < 3; i++)
        {
            Drawer.Disable();
            Drawer.Enable("Page");
            states.Add(Drawer.CurrentState);
        }
        var hidden = Enumerable.Repeat(CrossPromoController.eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON, 3);
        Assert.Equal([CrossPromoController.eState.SHOW, .. hidden], states);
        var location = Drawer.Configuration!.Locations["Page"];
        Assert.Equal((3, 1), (location.CurrentCountTrayWasAvailable, location.CurrentCountTrayStartedOpen));
    }

    [Fact]
    public void Delayed_opening_of_the_tray_counts_towards_its_limit_per_session()
    {
        App.ReachabilitySource = static () => Reachability.None;
        KestryInternetReachability.Refresh();
        Begin(2, """ "MaxCountTrayOpenPerSession": 1 """, more: """, "HideTrayIfNoContent": true, "AutoOpenTime": 0""", hasIcons: false);
        _fixture.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount > 0, seconds: 5);
        Reconnect();
        Assert.Equal(CrossPromoController.eState.SHOW, Drawer.CurrentState);
        Drawer.Disable();
        Drawer.Enable("Page");
        Assert.Equal(CrossPromoController.eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON, Drawer.CurrentState);
    }
}
