using Kestry.Core;
using Kestry.Hardware;
using Kestry.KestryNetwork;
using Kestry.Tests.Content.Downloads;

namespace Kestry.Tests.Network;

public sealed class HubButtonTests : IDisposable
{
    private readonly CrossPromotionFixture _toys = new();

    public void Dispose() => _toys.Dispose();

    private static HostResponse Picture(HostRequest call) => call.Address.AbsolutePath switch
    {
        "/CCO_icon.png" => new(200, new Texture(4, 4).EncodePng()), "/LLO_icon.png" => new(200, new Texture(8, 8).EncodePng()), _ => HostResponse.NotFound
    };

    [Fact]
    public void The_shape_of_its_icons_is_what_the_last_document_names()
    {
        CoreServices.Set<IHardwareService>(new Drive());
        WebHosts.Serve("toys.example", Picture);
        var button = KestryNetworkHubButtonManager.Instance;
        button.Initialize(true);
        foreach (var (document, mask, outline) in (ReadOnlySpan<(string, int?, int?)>)[("""{"Mask": "CCO_icon.png"}""", 4, null), ("""{"Mask": "LLO_icon.png", "Outline": "CCO_icon.png"}""", 8, 4), ("""{"Apps": []}""", null, null)])
        {
            foreach (var toy in (string[])["CCO", "LLO"]) KestryNetworkHubAdService.Media!.Download($"https://toys.example/{toy}_icon.png");
            _toys.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount == 2, seconds: 5);
            button.Configuration!.LoadFromJsonString(document);
            Assert.Equal((mask, outline), (button.GetMaskTexture()?.Width, button.GetOutlineTexture()?.Width));
        }
    }

    [Fact]
    public void In_a_corner_of_the_world_it_stays_however_often_it_is_put_there()
    {
        _toys.Write("Corner.template", """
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
    public void In_the_world_it_shows_one_toy_after_the_other_and_is_touched_only_while_it_stands()
    {
        CoreServices.Set<IHardwareService>(new Drive());
        WebHosts.Serve("toys.example", Picture);
        foreach (var toy in (string[])["CCO", "LLO"]) KestryNetworkHubAdService.Media!.Download($"https://toys.example/{toy}_icon.png");
        _toys.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount == 2, seconds: 5);
        _toys.Write("Configs/KestryNetworkHubButton", """{"Apps": ["BBA", "CCO", "LLO"]}""");
        _toys.Write("Look.asset", """{"type": "Material", "shaderName": "Masked Icon"}""");
        _toys.Write("Button.template", """
            {"name": "Button", "position": [200, 0, 0], "components": [
                {"type": "KestryNetworkHubButtonUIPanel", "HiddenPositionDiff": [50, 0, 0], "AnimationDuration": 0.5, "ShouldHideOnStart": true},
                {"type": "KestryNetworkHubButton", "Button": "#Face", "ButtonCollider": "#Face", "_panel": "#", "_effect": "#"}, {"type": "KestryNetworkHubButtonUISparkle", "_renderer": "#Face"}],
             "children": [{"name": "Face", "components": [{"type": "MeshRenderer", "materials": ["Look"]}, {"type": "BoxCollider", "Size": [30, 20, 1]}, {"type": "KestryNetworkHubButtonUI"}]}]}
            """);
        KestryNetworkHubButtonManager.Instance.Initialize(true);
        var button = Objects.Copy(Resources.Load<SceneObject>("Button")!).Get<KestryNetworkHubButton>()!;
        var told = new List<string>();
        button.Service.StatusChanged += status => told.Add($"{status} {button.Button!.IsActive}");
        button.InitializeButton(KestryNetworkHubButtonConfig.LocationEntry.FromHashtable(new() { ["AppCycleTimeInSecs"] = 2, ["CycleStartDelayInSecs"] = 1, ["ButtonOffsetPercentage"] = "10,0" }), "Map");
        Assert.Equal((180, 30), (button.Transform.LocalPosition.X, button.ButtonColliderWidth));
        _toys.Play.Step(2);
        told.Clear();

        button.ShowButton();
        _toys.Play.StepFor(2);
        Assert.Equal((4, "CCO"), (button.ButtonRendererMaterial!.MainTexture!.Width, button.GetCurrentImage()));
        _toys.Play.StepFor(2);
        Assert.Equal((8, "LLO"), (button.ButtonRendererMaterial!.MainTexture!.Width, button.GetCurrentImage()));
        button.Hide();
        _toys.Play.StepFor(1);
        Assert.Equal("WILL_DISPLAY False, SLIDING_IN False, DISPLAYED True, SWITCH_ICON True, SLIDING_OUT False, HIDDEN False", string.Join(", ", told));

        var sparkle = button.Get<KestryNetworkHubButtonUISparkle>()!;
        sparkle.StartEffect();
        _toys.Play.StepFor(0.2f);
        Assert.NotEqual(0, sparkle.RendererMaterial!.Get<float>("_FlashAmount"));
        sparkle.StopEffect(true);
        Assert.Equal(0, sparkle.RendererMaterial!.Get<float>("_FlashAmount"));
    }

    private KestryNetworkHubButton MakeButton()
    {
        CoreServices.Set<IHardwareService>(new Drive());
        WebHosts.Serve("toys.example", Picture);
        _toys.Write("Configs/KestryNetworkHubButton", """{"Apps": ["CCO"]}""");
        _toys.Write("Button.template", """
            {"name": "Button", "position": [200, 0, 0], "components": [
                {"type": "KestryNetworkHubButtonUIPanel", "HiddenPositionDiff": [50, 0, 0], "AnimationDuration": 0.5, "ShouldHideOnStart": true}, {"type": "KestryNetworkHubButton", "_panel": "#"}]}
            """);
        KestryNetworkHubButtonManager.Instance.Initialize(true);
        var button = Objects.Copy(Resources.Load<SceneObject>("Button")!).Get<KestryNetworkHubButton>()!;
        button.InitializeButton(KestryNetworkHubButtonConfig.LocationEntry.Empty, "Map");
        return button;
    }

    [Fact]
    public void A_listener_that_fails_once_does_not_keep_it_away()
    {
        _toys.Play.ExpectErrors();
        var button = MakeButton();
        button.Service.StatusChanged += static _ => throw new InvalidOperationException("on purpose");
        KestryNetworkHubAdService.Media!.Download("https://toys.example/CCO_icon.png");
        _toys.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount == 1, seconds: 5);
        button.ShowButton();
        _toys.Play.StepFor(1);
        Assert.True(button.IsVisible);
    }

    [Fact]
    public void Asked_for_before_any_picture_is_here_it_comes_to_its_place_with_the_first()
    {
        var button = MakeButton();
        button.ShowButton();
        _toys.Play.Step(2);
        Assert.Equal(250, button.Transform.LocalPosition.X);
        KestryNetworkHubAdService.Media!.Download("https://toys.example/CCO_icon.png");
        _toys.Play.StepUntil(static () => KestryNetworkHubAdService.Media!.TextureCount == 1, seconds: 5);
        button.ShowButton();
        _toys.Play.StepFor(1);
        Assert.Equal(200, button.Transform.LocalPosition.X);
    }
}
