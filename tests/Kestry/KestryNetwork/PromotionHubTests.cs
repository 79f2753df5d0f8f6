using Kestry.Advertisements;
using Kestry.AgeGates;
using Kestry.Cameras;
using Kestry.Configurations;
using Kestry.CrossPromo;
using Kestry.Flow;
using Kestry.Initialization;
using Kestry.KestryNetwork;
using Kestry.Tests.Parents.AgeGates;
using Kestry.Tests.UI.Flow;
using Kestry.UI;

namespace Kestry.Tests.KestryNetwork;

/// <summary>A section of the hub that turns the game's cameras off, as videos do.</summary>
public sealed class FakeVideoSection : MoreKestryView
{
    public override void CachedAd(CachedAd cachedAd)
    {
        base.CachedAd(cachedAd);
        CacheSuccess();
    }

    public override bool ShouldTurnOffInGameCameras() => true;
    public override int CloseButtonTimer() => CachedAdvertisement!.AdEntry.CloseButtonTimer;
}

public sealed class PromotionHubTests
{
    private static string CamerasOn
    {
        get
        {
            var cameras = CameraManager.Instance;
            return string.Join(' ', cameras.RegisteredKeys.Where(name => cameras[name]!.Enabled));
        }
    }

    [Theory, InlineData(1024, 768, "KestryNetworkHub", "HubCamera"), InlineData(768, 1024, null, "MainCamera GUICamera")]
    public void Hub_camera_renders_the_age_gate_except_in_portrait_mode(
        int width, int height, string? layer, string camerasDuringGate)
    {
        const string hubTemplate = """
            {"name": "Shelf", "components": [{"type": "KestryNetworkHubMoreKestry", "_layoutContainer": "#Parts", "_hubCamera": "#Eye"}],
             "children": [{"name": "Eye", "components": [{"type": "Camera", "CullingMask": ["KestryNetworkHub"], "Clear": "Depth"}]}, {"name": "Parts", "children": [{"name": "Preview"}]}]}
            """, sectionTemplate = """{"name": "Film", "components": [{"type": "FakeVideoSection"}]}""";
        var files = new Dictionary<string, string> { ["Layers"] = """{"KestryNetworkHub": 31}""" };
        foreach (var name in (string[])["MainCamera", "GUICamera"]) files[$"Prefabs/Cameras/{name}.template"] = $$"""{"name": "{{name}}", "components": [{"type": "Camera"}]}""";
        foreach (var aspect in (string[])["Landscape/_4x3", "Portrait/_3x4"])
            (files[$"Prefabs/Hub/{aspect}/KestryNetworkHubMoreKestry.template"], files[$"Prefabs/Layouts/{aspect}/Film.template"]) = (hubTemplate, sectionTemplate);
        using var fixture = new FlowFixture("""<flow><action key="GO_TO_AGE_GATE" view="P" popup="true"/> <view key="A" name="A"/> <view key="P" name="P"/></flow>""", files);
        Display.Main.RenderingSize = new(width, height);
        DataServerClient.IsOffline = true;
        fixture.Launch();
        Assert.Equal("MainCamera GUICamera", CamerasOn);

        _ = new KestryNetworkHubAdService();
        var hubs = KestryNetworkHubAdService.MoreKestryAdService!;
        var ad = new CachedAd(default, new("Toys")) { Layout = new(eLayout.VideoPopup, ["Film"]) };
        // The second hub replaces the first one.
        for (int times = 0; times < 2; times++) hubs.Cache(static _ => { }, ad);
        fixture.Play.Step(2);
        Assert.True(hubs.Show(ad));
        Assert.Equal(("HubCamera", ClearMode.Color), (CamerasOn, hubs.MoreKestryHub!.HubCamera!.Clear));
        Assert.Null(Objects.Find("Preview"));

        Assert.True(new KestryNetworkHubAgeGate().Show(ad, static _ => { }, null, ""));
        fixture.Settle();
        var ageGate = fixture.Flow.CurrentView!;
        ((Action)ageGate.GetParameter(AgeGateParameters.OpenedAction)!)();
        var parameters = (Dictionary<string, object?>)ageGate.GetParameter(AgeGateParameters.ChallengeParameters)!;
        Assert.Equal(layer, parameters.GetValueOrDefault(AgeGateChallengeParameters.Layer));
        Assert.Equal(camerasDuringGate, CamerasOn);
        var closeGate = (Action<AgeGateChallengeResult>)ageGate.GetParameter(AgeGateParameters.ClosedAction)!;
        closeGate(AgeGateChallengeResult.Cancelled);
        Assert.Equal("HubCamera", CamerasOn);

        hubs.MoreKestryHub.OnClosePressed();
        fixture.Play.Step(2);
        Assert.Equal("MainCamera GUICamera", CamerasOn);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Age_gate_over_a_hub_with_its_own_camera_is_visible_and_receives_touches(bool hasIcon)
    {
        using var fixture = new AgeGateFixture();
        DataServerClient.IsOffline = true;
        // The hub covers the whole screen, and is rendered after all other UI.
        fixture.Write("Prefabs/Hub/Landscape/_16x9/KestryNetworkHubMoreKestry.template.json", """
            {"name": "Shelf", "components": [{"type": "KestryNetworkHubMoreKestry", "_layoutContainer": "#Sheet", "_hubCamera": "#Eye"}], "children": [
                {"name": "Eye", "position": [0, 0, -600], "components": [{"type": "Camera", "Orthographic": true, "Depth": 20, "Clear": "Depth", "CullingMask": ["KestryNetworkHub"]}]},
                {"name": "Sheet", "layer": "KestryNetworkHub", "rect": {}, "components": [
                    {"type": "Canvas", "Mode": "ScreenCamera", "Camera": "#Eye", "SortingOrder": 170}, {"type": "CanvasRaycaster"}, {"type": "KUIImage", "Color": "39324AB0"}]}]}
            """);
        fixture.Write("Prefabs/Layouts/Landscape/_16x9/Film.template.json", """{"name": "Film", "rect": {}, "components": [{"type": "FakeVideoSection"}]}""");
        _ = new KestryNetworkHubAdService();
        var hubs = KestryNetworkHubAdService.MoreKestryAdService!;
        var ad = new CachedAd(new() { Type = "HubButton" }, new("Toys")) { Layout = new(eLayout.VideoPopup, ["Film"]) };
        hubs.Cache(static _ => { }, ad);
        fixture.Play.Step(2);
        Assert.True(hubs.Show(ad));

        AgeGateChallengeResult? result = null;
        var icon = hasIcon ? new Texture(4, 4) : null;
        Assert.True(new KestryNetworkHubAgeGate().Show(ad, challengeResult => result = challengeResult, icon, "Toy"));
        fixture.Settle();
        var ageGate = Objects.FindActive<AgeGateView>().Single().Object.InChildren<Canvas>()!;
        Assert.Contains(Camera.All, camera => camera.CullingMask.Has(ageGate.Object.Layer));
        fixture.Perform("right");
        Assert.Equal(AgeGateChallengeResult.Success, result);
    }

    private static CrossPromoItem CreateItem(AgeGateFixture fixture)
    {
        DataServerClient.IsOffline = true;
        DynamicConfiguration.Create<KestryNetworkCreativesConfiguration>().LoadFromJsonString("""{"Creatives": {"CCO": {} } }""");
        CrossPromoDrawer.Instance.Configuration!.LoadFromJsonString("""{"AppDetails": ["CCO"]}""");
        fixture.Write("Toy.template.json", """{"name": "Toy", "components": [{"type": "UIButton"}, {"type": "CrossPromoItem", "Button": "#"}]}""");
        var item = Objects.Copy(Resources.Load<SceneObject>("Toy")!).Get<CrossPromoItem>()!;
        item.SetStore("CCO", "toy.CCO");
        return item;
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Closing_the_age_gate_restores_the_previous_back_button_handler(bool isHandlerRemoved)
    {
        using var fixture = new AgeGateFixture();
        var item = CreateItem(fixture);
        Action handler = static () => { };
        var flow = FlowManager.Instance;
        flow.BackButtonReleased += handler;
        item.Button!.OnButtonFire();
        fixture.Settle();
        Assert.Equal(("AGE_GATE", null), (AgeGateFixture.CurrentViewKey, flow.BackButtonReleasedAction()));
        if (isHandlerRemoved) flow.BackButtonReleased -= handler;
        fixture.Perform("back");
        fixture.Settle();
        Assert.Equal(isHandlerRemoved ? null : handler, flow.BackButtonReleasedAction());
    }

    [Fact]
    public void Age_gate_is_shown_for_each_tapped_app()
    {
        using var fixture = new AgeGateFixture();
        var item = CreateItem(fixture);
        for (int taps = 0; taps < 2; taps++)
        {
            item.Button!.OnButtonFire();
            fixture.Settle();
            Assert.Equal("AGE_GATE", AgeGateFixture.CurrentViewKey);
            fixture.Perform("right");
        }
    }

    [Theory, InlineData("HubButton", "Wide"), InlineData("Interstitial", "Usual"), InlineData("Video", "Usual")]
    public void Hub_layout_depends_on_the_aspect_ratio_only_when_opened_by_its_button(string kind, string expected)
    {
        static string HubTemplate(string name) => $$"""{"name": "{{name}}", "components": [{"type": "KestryNetworkHubMoreKestry"}]}""";
        using var fixture = new FlowFixture(files: new() { ["Prefabs/Hub/Landscape/_16x9/KestryNetworkHubMoreKestry.template"] = HubTemplate("Wide"), ["Prefabs/Hub/Landscape/_4x3/KestryNetworkHubMoreKestry.template"] = HubTemplate("Usual") });
        DataServerClient.IsOffline = true;
        _ = new KestryNetworkHubAdService();
        var ad = new CachedAd(new() { Type = kind }, new("Toys"));
        KestryNetworkHubAdService.MoreKestryAdService!.Cache(static _ => { }, ad);
        Assert.StartsWith(expected, KestryNetworkHubAdService.MoreKestryAdService.MoreKestryHub!.Name);
    }

    [Fact]
    public void Close_button_of_a_video_appears_even_while_the_game_is_paused()
    {
        using var fixture = new FlowFixture(files: new()
        {
            ["Prefabs/Hub/Landscape/_4x3/KestryNetworkHubMoreKestry.template"] = """
                {"name": "Shelf", "components": [{"type": "KestryNetworkHubMoreKestry", "_closeButton": "#Close", "_closeButtonFade": "#Close"}], "children": [
                    {"name": "Close", "layer": "UI", "rect": {}, "components": [{"type": "KUIImage"}, {"type": "KUIButton"}, {"type": "UIImageAlpha", "_target": "#", "_speed": 0.1}]}]}
                """,
            ["Prefabs/Layouts/Landscape/_4x3/Film.template"] = """{"name": "Film", "components": [{"type": "FakeVideoSection"}]}"""
        }).Launch();
        DataServerClient.IsOffline = true;
        Clock.TimeScale = 0;
        _ = new KestryNetworkHubAdService();
        var hubs = KestryNetworkHubAdService.MoreKestryAdService!;
        var ad = new CachedAd(new() { CloseButtonTimer = 5 }, new("Toys")) { Layout = new(eLayout.VideoPopup, ["Film"]) };
        hubs.Cache(static _ => { }, ad);
        Assert.True(hubs.Show(ad));
        fixture.Play.StepFor(4);
        Assert.Null(Objects.Find("Close"));
        fixture.Play.StepFor(2);
        Assert.Equal(1, Objects.Find("Close")!.Get<KUIImage>()!.Alpha);
    }

    [Fact]
    public void Preloading_the_hub_keeps_a_preloaded_video_popup()
    {
        using var fixture = new FlowFixture(files: new()
        {
            ["Prefabs/Hub/Landscape/_4x3/KestryNetworkHubMoreKestry.template"] = """{"name": "Shelf", "components": [{"type": "KestryNetworkHubMoreKestry"}]}""",
            ["Prefabs/Layouts/Landscape/_4x3/Film.template"] = """{"name": "Film", "components": [{"type": "FakeVideoSection"}]}"""
        }).Launch();
        DataServerClient.IsOffline = true;
        _ = new KestryNetworkHubAdService();
        var hubs = KestryNetworkHubAdService.MoreKestryAdService!;
        eLayout[] layouts = [eLayout.VideoPopup, eLayout.LargeIcons];
        var ads = layouts.Select(static layout => new CachedAd(default, new("Toys")) { Layout = new(layout, ["Film"]) }).ToArray();
        foreach (var ad in ads) hubs.Cache(static _ => { }, ad);
        foreach (var ad in ads)
        {
            Assert.True(hubs.Show(ad));
            hubs.MoreKestryHub!.OnClosePressed();
        }
    }

    [Fact]
    public void Destroyed_video_popup_can_be_garbage_collected()
    {
        using var fixture = new FlowFixture().Launch();
        var popup = Make();
        fixture.Trigger("P");
        fixture.Settle();
        Objects.Destroy(Objects.Find("Film")!);
        fixture.Play.Step(2);
        GC.Collect();
        Assert.False(popup.TryGetTarget(out _));

        [System.Runtime.CompilerServices.MethodImpl(System.Runtime.CompilerServices.MethodImplOptions.NoInlining)]
        static WeakReference<MoreKestryView> Make()
        {
            var popup = Objects.New("Film").Add<MoreKestryVideoPopupView>();
            popup.CreateLayout(new(default, new("Toys")));
            return new(popup);
        }
    }

    /// <summary>The cross-promotion tray and the hub button only start when this event is raised.</summary>
    [Theory, InlineData("CROSSPROMO", null), InlineData("CROSSPROMO", "false"), InlineData("CROSSPROMO", "true"), InlineData("ELSEWHERE", null)]
    public void AdvertisementsReady_is_raised_even_without_the_hub(string listed, string? isOn)
    {
        using var content = new TestContent();
        using var play = new Play();
        var server = new FakeDataServer(content) { Documents = { ["AdvertisementHelper"] = $$"""{"ListOfAdServices": ["{{listed}}"]}""" } };
        if (isOn is not null) server.Documents["KestryNetworkHub"] = $$"""{"Enabled": {{isOn}}}""";
        content.Write("a/Layers.json", """{"KestryNetworkHub": 31}""");
        content.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings"}""");
        content.Write("a/Hub.asset.json", """{"type": "KestryNetworkHubInitializer"}""");
        content.Write("a/Advertisements.asset.json", """{"type": "AdvertisementHelperInitializer", "_adServices": ["Hub"]}""");
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        DataServerClient.Instance.Initialize(new(), null, DataServerCallbackMode.Additive);
        bool areReady = false;
        AdvertisementHelper.AdvertisementsReady += () => areReady = true;
        Resources.Load<ModuleInitializer>("Advertisements")!.Initialize();
        play.StepUntil(() => areReady, seconds: 5);
    }

    [Fact]
    public void Hub_configuration_ignores_unknown_layouts()
    {
        var layout = Kestry.KestryNetwork.Layout.FromHashtable(new() { ["Name"] = "LargeIcons", ["Sections"] = new ArrayList { "Top", "Icons" } });
        Assert.Equal((eLayout.LargeIcons, "Top Icons"), (layout.Name, string.Join(' ', layout.Sections)));
        var target = TargetedLocation.FromHashtable(new() { ["Location"] = "EnterZone", ["SupportedLayouts"] = new ArrayList { "LargeIcons", "Cupboard", "ImagePopup" } });
        Assert.Equal(("EnterZone", "LargeIcons ImagePopup"), (target.Location, string.Join(' ', target.SupportedLayouts)));
    }
}
