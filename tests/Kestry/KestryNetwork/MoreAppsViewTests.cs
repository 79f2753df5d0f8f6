using Kestry.Advertisements;
using Kestry.AgeGates;
using Kestry.Cameras;
using Kestry.Configurations;
using Kestry.CrossPromo;
using Kestry.Flow;
using Kestry.Initialization;
using Kestry.KestryNetwork;
using Kestry.Tests.Frame.Flow;
using Kestry.Tests.Parents.Gate;
using Kestry.UI;

namespace Kestry.Tests.Network;

/// <summary>Wants the machine for itself.</summary>
public sealed class FilmOnShelf : MoreKestryView
{
    public override void CachedAd(CachedAd cachedAd)
    {
        base.CachedAd(cachedAd);
        CacheSuccess();
    }

    public override bool ShouldTurnOffInGameCameras() => true;
    public override int CloseButtonTimer() => CachedAdvertisement!.AdEntry.CloseButtonTimer;
}

public sealed class MoreAppsViewTests
{
    private static string CamerasOn => string.Join(' ', CameraManager.Instance.RegisteredKeys.Where(static name => CameraManager.Instance[name]!.Enabled));

    [Theory, InlineData(1024, 768, "KestryNetworkHub", "HubCamera"), InlineData(768, 1024, null, "MainCamera GUICamera")]
    public void A_shelf_with_its_own_camera_shows_the_question_too_or_makes_room_for_it(int width, int height, string? layer, string whileAsked)
    {
        const string hub = """
            {"name": "Shelf", "components": [{"type": "KestryNetworkHubMoreKestry", "_layoutContainer": "#Parts", "_hubCamera": "#Eye"}],
             "children": [{"name": "Eye", "components": [{"type": "Camera", "CullingMask": ["KestryNetworkHub"], "Clear": "Depth"}]}, {"name": "Parts", "children": [{"name": "Preview"}]}]}
            """, film = """{"name": "Film", "components": [{"type": "FilmOnShelf"}]}""";
        var files = new Dictionary<string, string> { ["Layers"] = """{"KestryNetworkHub": 31}""" };
        foreach (var name in (string[])["MainCamera", "GUICamera"]) files[$"Prefabs/Cameras/{name}.template"] = $$"""{"name": "{{name}}", "components": [{"type": "Camera"}]}""";
        foreach (var shape in (string[])["Landscape/_4x3", "Portrait/_3x4"])
            (files[$"Prefabs/Hub/{shape}/KestryNetworkHubMoreKestry.template"], files[$"Prefabs/Layouts/{shape}/Film.template"]) = (hub, film);
        using var stage = new FlowFixture("""<flow><action key="GO_TO_AGE_GATE" view="P" popup="true"/> <view key="A" name="A"/> <view key="P" name="P"/></flow>""", files);
        Display.Main.RenderingSize = new(width, height);
        DataServerClient.IsOffline = true;
        stage.Launch();
        Assert.Equal("MainCamera GUICamera", CamerasOn);

        _ = new KestryNetworkHubAdService();
        var shelves = KestryNetworkHubAdService.MoreKestryAdService!;
        var toy = new CachedAd(default, new("Toys")) { Layout = new(eLayout.VideoPopup, ["Film"]) };
        for (int times = 0; times < 2; times++) shelves.Cache(static _ => { }, toy);       // the second takes the place of the first
        stage.Play.Step(2);
        Assert.True(shelves.Show(toy));
        Assert.Equal(("HubCamera", ClearMode.Color), (CamerasOn, shelves.MoreKestryHub!.HubCamera!.Clear));
        Assert.Null(Objects.Find("Preview"));

        Assert.True(new KestryNetworkHubAgeGate().Show(toy, static _ => { }, null, ""));
        stage.Settle();
        var question = stage.Flow.CurrentView!;
        ((Action)question.GetParameter(AgeGateParameters.OpenedAction)!)();
        Assert.Equal((layer, whileAsked), (((Dictionary<string, object?>)question.GetParameter(AgeGateParameters.ChallengeParameters)!).GetValueOrDefault(AgeGateChallengeParameters.Layer), CamerasOn));
        ((Action<AgeGateChallengeResult>)question.GetParameter(AgeGateParameters.ClosedAction)!)(AgeGateChallengeResult.Cancelled);
        Assert.Equal("HubCamera", CamerasOn);

        shelves.MoreKestryHub.OnClosePressed();
        stage.Play.Step(2);
        Assert.Equal("MainCamera GUICamera", CamerasOn);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_question_over_a_shelf_with_its_own_camera_is_seen_and_answered_by_a_finger(bool hasPicture)
    {
        using var stage = new AgeGateFixture();
        DataServerClient.IsOffline = true;
        // It covers all, and is drawn after all other screens.
        stage.Write("Prefabs/Hub/Landscape/_16x9/KestryNetworkHubMoreKestry.template.json", """
            {"name": "Shelf", "components": [{"type": "KestryNetworkHubMoreKestry", "_layoutContainer": "#Sheet", "_hubCamera": "#Eye"}], "children": [
                {"name": "Eye", "position": [0, 0, -600], "components": [{"type": "Camera", "Orthographic": true, "Depth": 20, "Clear": "Depth", "CullingMask": ["KestryNetworkHub"]}]},
                {"name": "Sheet", "layer": "KestryNetworkHub", "rect": {}, "components": [
                    {"type": "Canvas", "Mode": "ScreenCamera", "Camera": "#Eye", "SortingOrder": 170}, {"type": "CanvasRaycaster"}, {"type": "KUIImage", "Color": "39324AB0"}]}]}
            """);
        stage.Write("Prefabs/Layouts/Landscape/_16x9/Film.template.json", """{"name": "Film", "rect": {}, "components": [{"type": "FilmOnShelf"}]}""");
        _ = new KestryNetworkHubAdService();
        var shelves = KestryNetworkHubAdService.MoreKestryAdService!;
        var toy = new CachedAd(new() { Type = "HubButton" }, new("Toys")) { Layout = new(eLayout.VideoPopup, ["Film"]) };
        shelves.Cache(static _ => { }, toy);
        stage.Play.Step(2);
        Assert.True(shelves.Show(toy));

        AgeGateChallengeResult? answer = null;
        Assert.True(new KestryNetworkHubAgeGate().Show(toy, given => answer = given, hasPicture ? new Texture(4, 4) : null, "Toy"));
        stage.Settle();
        var question = Objects.FindActive<AgeGateView>().Single().Object.InChildren<Canvas>()!;
        Assert.Contains(Camera.All, eye => eye.CullingMask.Has(question.Object.Layer));
        stage.Do("right");
        Assert.Equal(AgeGateChallengeResult.Success, answer);
    }

    private static CrossPromoItem MakeToy(AgeGateFixture stage)
    {
        DataServerClient.IsOffline = true;
        DynamicConfiguration.Create<KestryNetworkCreativesConfiguration>().LoadFromJsonString("""{"Creatives": {"CCO": {} } }""");
        CrossPromoDrawer.Instance.Configuration!.LoadFromJsonString("""{"AppDetails": ["CCO"]}""");
        stage.Write("Toy.template.json", """{"name": "Toy", "components": [{"type": "UIButton"}, {"type": "CrossPromoItem", "Button": "#"}]}""");
        var toy = Objects.Copy(Resources.Load<SceneObject>("Toy")!).Get<CrossPromoItem>()!;
        toy.SetStore("CCO", "toy.CCO");
        return toy;
    }

    [Theory, InlineData(false), InlineData(true)]
    public void A_toy_that_asks_gives_the_back_button_back_to_a_screen_that_is_still_there(bool screenGoes)
    {
        using var stage = new AgeGateFixture();
        var toy = MakeToy(stage);
        Action closeScreen = static () => { };
        var flow = FlowManager.Instance;
        flow.BackButtonReleased += closeScreen;
        toy.Button!.OnButtonFire();
        stage.Settle();
        Assert.Equal(("AGE_GATE", null), (AgeGateFixture.Screen, flow.BackButtonReleasedAction()));
        if (screenGoes) flow.BackButtonReleased -= closeScreen;
        stage.Do("back");
        stage.Settle();
        Assert.Equal(screenGoes ? null : closeScreen, flow.BackButtonReleasedAction());
    }

    [Fact]
    public void Who_has_answered_for_one_toy_is_asked_for_the_next_one_too()
    {
        using var stage = new AgeGateFixture();
        var toy = MakeToy(stage);
        for (int taps = 0; taps < 2; taps++)
        {
            toy.Button!.OnButtonFire();
            stage.Settle();
            Assert.Equal("AGE_GATE", AgeGateFixture.Screen);
            stage.Do("right");
        }
    }

    [Theory, InlineData("HubButton", "Wide"), InlineData("Interstitial", "Usual"), InlineData("Video", "Usual")]
    public void Only_what_the_button_opens_is_made_for_each_shape_of_screen(string kind, string expected)
    {
        static string Shelf(string name) => $$"""{"name": "{{name}}", "components": [{"type": "KestryNetworkHubMoreKestry"}]}""";
        using var stage = new FlowFixture(files: new() { ["Prefabs/Hub/Landscape/_16x9/KestryNetworkHubMoreKestry.template"] = Shelf("Wide"), ["Prefabs/Hub/Landscape/_4x3/KestryNetworkHubMoreKestry.template"] = Shelf("Usual") });
        DataServerClient.IsOffline = true;
        _ = new KestryNetworkHubAdService();
        KestryNetworkHubAdService.MoreKestryAdService!.Cache(static _ => { }, new CachedAd(new() { Type = kind }, new("Toys")));
        Assert.StartsWith(expected, KestryNetworkHubAdService.MoreKestryAdService.MoreKestryHub!.Name);
    }

    [Fact]
    public void A_film_can_be_closed_after_a_while_also_when_the_game_stands_still()
    {
        using var stage = new FlowFixture(files: new()
        {
            ["Prefabs/Hub/Landscape/_4x3/KestryNetworkHubMoreKestry.template"] = """
                {"name": "Shelf", "components": [{"type": "KestryNetworkHubMoreKestry", "_closeButton": "#Close", "_closeButtonFade": "#Close"}], "children": [
                    {"name": "Close", "layer": "UI", "rect": {}, "components": [{"type": "KUIImage"}, {"type": "KUIButton"}, {"type": "UIImageAlpha", "_target": "#", "_speed": 0.1}]}]}
                """,
            ["Prefabs/Layouts/Landscape/_4x3/Film.template"] = """{"name": "Film", "components": [{"type": "FilmOnShelf"}]}"""
        }).Launch();
        DataServerClient.IsOffline = true;
        Clock.TimeScale = 0;
        _ = new KestryNetworkHubAdService();
        var shelves = KestryNetworkHubAdService.MoreKestryAdService!;
        var toy = new CachedAd(new() { CloseButtonTimer = 5 }, new("Toys")) { Layout = new(eLayout.VideoPopup, ["Film"]) };
        shelves.Cache(static _ => { }, toy);
        Assert.True(shelves.Show(toy));
        stage.Play.StepFor(4);
        Assert.Null(Objects.Find("Close"));
        stage.Play.StepFor(2);
        Assert.Equal(1, Objects.Find("Close")!.Get<KUIImage>()!.Alpha);
    }

    [Fact]
    public void A_popup_stays_ready_while_the_button_gets_its_shelf()
    {
        using var stage = new FlowFixture(files: new()
        {
            ["Prefabs/Hub/Landscape/_4x3/KestryNetworkHubMoreKestry.template"] = """{"name": "Shelf", "components": [{"type": "KestryNetworkHubMoreKestry"}]}""",
            ["Prefabs/Layouts/Landscape/_4x3/Film.template"] = """{"name": "Film", "components": [{"type": "FilmOnShelf"}]}"""
        }).Launch();
        DataServerClient.IsOffline = true;
        _ = new KestryNetworkHubAdService();
        var shelves = KestryNetworkHubAdService.MoreKestryAdService!;
        CachedAd[] toys = [.. ((eLayout[])[eLayout.VideoPopup, eLayout.LargeIcons]).Select(static look => new CachedAd(default, new("Toys")) { Layout = new(look, ["Film"]) })];
        foreach (var toy in toys) shelves.Cache(static _ => { }, toy);
        foreach (var toy in toys)
        {
            Assert.True(shelves.Show(toy));
            shelves.MoreKestryHub!.OnClosePressed();
        }
    }

    /// <summary>The tray and the button begin when all services are there.</summary>
    [Theory, InlineData("CROSSPROMO", null), InlineData("CROSSPROMO", "false"), InlineData("CROSSPROMO", "true"), InlineData("ELSEWHERE", null)]
    public void Nothing_else_waits_for_a_shelf_that_does_not_come(string listed, string? isOn)
    {
        using var content = new TestContent();
        using var play = new Play();
        var server = new DataServer(content) { Documents = { ["AdvertisementHelper"] = $$"""{"ListOfAdServices": ["{{listed}}"]}""" } };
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
    public void Looks_of_the_shelf_can_be_read_from_tables()
    {
        var layout = Kestry.KestryNetwork.Layout.FromHashtable(new() { ["Name"] = "LargeIcons", ["Sections"] = new ArrayList { "Top", "Icons" } });
        Assert.Equal((eLayout.LargeIcons, "Top Icons"), (layout.Name, string.Join(' ', layout.Sections)));
        var place = TargetedLocation.FromHashtable(new() { ["Location"] = "EnterZone", ["SupportedLayouts"] = new ArrayList { "LargeIcons", "Cupboard", "ImagePopup" } });
        Assert.Equal(("EnterZone", "LargeIcons ImagePopup"), (place.Location, string.Join(' ', place.SupportedLayouts)));
    }
}
