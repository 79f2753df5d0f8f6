using Kestry.Core;
using Kestry.Hardware;
using Kestry.KestryNetwork;
using Kestry.Tests.Content.Downloads;

namespace Kestry.Tests.KestryNetwork;

public sealed class HubButtonTests : IDisposable
{
    private readonly CrossPromotionFixture _fixture = new();

    public void Dispose() => _fixture.Dispose();

    private static HostResponse Respond(HostRequest request) => request.Address.AbsolutePath switch
    {
        "/CCO_icon.png" => new(200, new Texture(4, 4).EncodePng()),
        "/LLO_icon.png" => new(200, new Texture(8, 8).EncodePng()),
        _ => HostResponse.NotFound
    };

    [Fact]
    public void Icon_mask_and_outline_follow_the_configuration()
    {
        CoreServices.Set<IHardwareService>(new FakeHardware());
        WebHosts.Serve("toys.example", Respond);
        var button = KestryNetworkHubButtonManager.Instance;
        button.Initialize(true);
        (string, int?, int?)[] cases =
        [
            ("""{"Mask": "CCO_icon.png"}""", 4, null),
            ("""{"Mask": "LLO_icon.png", "Outline": "CCO_icon.png"}""", 8, 4),
            ("""{"Apps": []}""", null, null)
        ];
        foreach (var (configuration, mask, outline) in cases)
        {
            foreach (var app in (string[])["CCO", "LLO"]) KestryNetworkHubAdService.Media!.Download($"https://toys.example/{app}_icon.png");
            _fixture.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount == 2, seconds: 5);
            button.Configuration!.LoadFromJsonString(configuration);
            Assert.Equal((mask, outline), (button.GetMaskTexture()?.Width, button.GetOutlineTexture()?.Width));
        }
    }

    [Fact]
    public void Anchoring_a_world_space_button_again_does_not_move_it()
    {
        _fixture.Write("Corner.template", """
            {"name": "Corner", "components": [{"type": "KestryNetworkHubButtonUIAnchorScale", "_screenPosition": "TOP_RIGHT", "_container": "#Holder", "_buttonTransform": "#Button"}],
             "children": [{"name": "Holder", "position": [7, 7, 7], "children": [{"name": "Button", "position": [0, 0, 3], "scale": [2, 1, 1]}]}]}
            """);
        var corner = Objects.Copy(Resources.Load<SceneObject>("Corner")!).Get<KestryNetworkHubButtonUIAnchorScale>()!;
        for (int times = 0; times < 2; times++)
        {
            corner.SetAnchorPoint();
            Assert.Equal(new Vector3(-1, -0.5f, 3), corner.Transform.FindBelow("Holder")!.LocalPosition);
        }
    }

    [Fact]
    public void World_space_hub_button_shows_apps_in_turn_and_ignores_taps_while_moving()
    {
        CoreServices.Set<IHardwareService>(new FakeHardware());
        WebHosts.Serve("toys.example", Respond);
        foreach (var app in (string[])["CCO", "LLO"]) KestryNetworkHubAdService.Media!.Download($"https://toys.example/{app}_icon.png");
        _fixture.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount == 2, seconds: 5);
        _fixture.Write("Configs/KestryNetworkHubButton", """{"Apps": ["BBA", "CCO", "LLO"]}""");
        _fixture.Write("Look.asset", """{"type": "Material", "shaderName": "Masked Icon"}""");
        _fixture.Write("Button.template", """
            {"name": "Button", "position": [200, 0, 0], "components": [
                {"type": "KestryNetworkHubButtonUIPanel", "HiddenPositionDiff": [50, 0, 0], "AnimationDuration": 0.5, "ShouldHideOnStart": true},
                {"type": "KestryNetworkHubButton", "Button": "#Face", "ButtonCollider": "#Face", "_panel": "#", "_effect": "#"}, {"type": "KestryNetworkHubButtonUISparkle", "_renderer": "#Face"}],
             "children": [{"name": "Face", "components": [{"type": "MeshRenderer", "materials": ["Look"]}, {"type": "BoxCollider", "Size": [30, 20, 1]}, {"type": "KestryNetworkHubButtonUI"}]}]}
            """);
        KestryNetworkHubButtonManager.Instance.Initialize(true);
        var button = Objects.Copy(Resources.Load<SceneObject>("Button")!).Get<KestryNetworkHubButton>()!;
        var events = new List<string>();
        button.Service.StatusChanged += status => events.Add($"{status} {button.Button!.IsActive}");
        var settings = new Hashtable
        {
            ["AppCycleTimeInSecs"] = 2,
            ["CycleStartDelayInSecs"] = 1,
            ["ButtonOffsetPercentage"] = "10,0"
        };
        button.InitializeButton(KestryNetworkHubButtonConfig.LocationEntry.FromHashtable(settings), "Map");
        Assert.Equal((180, 30), (button.Transform.LocalPosition.X, button.ButtonColliderWidth));
        _fixture.Play.Step(2);
        events.Clear();

        button.ShowButton();
        _fixture.Play.StepFor(2);
        Assert.Equal((4, "CCO"), (button.ButtonRendererMaterial!.MainTexture!.Width, button.GetCurrentImage()));
        _fixture.Play.StepFor(2);
        Assert.Equal((8, "LLO"), (button.ButtonRendererMaterial!.MainTexture!.Width, button.GetCurrentImage()));
        button.Hide();
        _fixture.Play.StepFor(1);
        Assert.Equal("WILL_DISPLAY False, SLIDING_IN False, DISPLAYED True, SWITCH_ICON True, SLIDING_OUT False, HIDDEN False", string.Join(", ", events));

        var sparkle = button.Get<KestryNetworkHubButtonUISparkle>()!;
        sparkle.StartEffect();
        _fixture.Play.StepFor(0.2f);
        Assert.NotEqual(0, sparkle.RendererMaterial!.Get<float>("_FlashAmount"));
        sparkle.StopEffect(true);
        Assert.Equal(0, sparkle.RendererMaterial!.Get<float>("_FlashAmount"));
    }

    private KestryNetworkHubButton CreateButton()
    {
        CoreServices.Set<IHardwareService>(new FakeHardware());
        WebHosts.Serve("toys.example", Respond);
        _fixture.Write("Configs/KestryNetworkHubButton", """{"Apps": ["CCO"]}""");
        _fixture.Write("Button.template", """
            {"name": "Button", "position": [200, 0, 0], "components": [
                {"type": "KestryNetworkHubButtonUIPanel", "HiddenPositionDiff": [50, 0, 0], "AnimationDuration": 0.5, "ShouldHideOnStart": true}, {"type": "KestryNetworkHubButton", "_panel": "#", "_effect": "#"},
                {"type": "KestryNetworkHubButtonUIBlurbWave", "_introSparkles": "#"}, {"type": "ParticleSystem", "PlaysWhenEnabled": false}]}
            """);
        KestryNetworkHubButtonManager.Instance.Initialize(true);
        var button = Objects.Copy(Resources.Load<SceneObject>("Button")!).Get<KestryNetworkHubButton>()!;
        button.InitializeButton(KestryNetworkHubButtonConfig.LocationEntry.Empty, "Map");
        return button;
    }

    [Fact]
    public void Exception_in_a_status_handler_does_not_keep_the_button_hidden()
    {
        _fixture.Play.ExpectErrors();
        var button = CreateButton();
        button.Service.StatusChanged += static _ => throw new InvalidOperationException("on purpose");
        KestryNetworkHubAdService.Media!.Download("https://toys.example/CCO_icon.png");
        _fixture.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount == 1, seconds: 5);
        button.ShowButton();
        _fixture.Play.StepFor(1);
        Assert.True(button.IsVisible);
    }

    [Fact]
    public void Button_without_icons_appears_at_its_position_once_an_icon_is_loaded()
    {
        var button = CreateButton();
        button.ShowButton();
        _fixture.Play.Step(2);
        Assert.Equal(250, button.Transform.LocalPosition.X);
        KestryNetworkHubAdService.Media!.Download("https://toys.example/CCO_icon.png");
        _fixture.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount == 1, seconds: 5);
        button.ShowButton();
        _fixture.Play.StepFor(1);
        Assert.Equal(200, button.Transform.LocalPosition.X);
    }

    [Fact]
    public void Sparkles_end_if_the_button_is_hidden_while_it_slides_in()
    {
        var button = CreateButton();
        KestryNetworkHubAdService.Media!.Download("https://toys.example/CCO_icon.png");
        _fixture.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount == 1, seconds: 5);
        var sparkles = button.Get<ParticleSystem>()!;
        button.ShowButton();
        _fixture.Play.StepFor(0.2f);
        Assert.True(sparkles.IsEmitting);
        button.Hide();
        Assert.False(sparkles.IsEmitting);
    }
}
